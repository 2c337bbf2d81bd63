/** Outlives a reload of the tab, and nothing else. */
const key = 'guest-token';

/** Of the guest as whom this tab has opened a public board. */
export const readGuestToken = (): string | null => sessionStorage.getItem(key);
export const keepGuestToken = (token: string): void => sessionStorage.setItem(key, token);
