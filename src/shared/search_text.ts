/**
 * A text as it is compared with what somebody searches for: without capitals, and with each accent in its letter. Texts out of some
 * files, and what some keyboards give, have the accent as a sign of its own.
 */
export const searchable = (text: string): string => text.normalize().toLowerCase();
