/** The source of a pattern for one letter of a script that is written from right to left. It needs the flag "u" or "v". */
export const fromRightToLeft = String.raw`[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]`;
const beginning = new RegExp(String.raw`^\P{L}*(?=\p{L})${fromRightToLeft}`, 'u');

/** Told by the first letter, as for `dir="auto"`. */
export const isRightToLeft = (text: string): boolean => beginning.test(text);
