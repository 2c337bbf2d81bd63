import { htmlOfText, textOfHtml } from '../../shared/html_text';

/** Editors leave a lone zero-width space in a field that was emptied. */
export const isBlankText = (text: string): boolean => ['', '\u200B'].includes(text.trim());

/** The rich notes; where there are none yet, the plain ones of older records, shown as they were written. */
export const notesAsHtml = (richNotes: string | null, plainNotes: string | null): string =>
  richNotes ?? htmlOfText(textOfHtml(plainNotes ?? ''));
