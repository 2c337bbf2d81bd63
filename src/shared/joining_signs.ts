/*
 * Accents, vowel signs, skin tones, joiners and marks of direction stand with the letter before them. A browser measures all of them
 * again for each: some thousands in a row stop a window, also with tags between them. No writing has more than a few.
 */

const most = 30;
const joining = String.raw`[\p{M}\p{Emoji_Modifier}\p{Cf}]`;
const oneSign = new RegExp(`^${joining}$`, 'u');
const many = String.raw`(?:${joining}(?:<[^<>]*>)*)`;
const surplus = new RegExp(`${many}{${most + 1}}`, 'u');
/** Asked first, since it takes a fraction of the time and is true of few texts in Latin letters. */
const mayHaveSurplus = /(?:[\u0300-\uFFFF](?:<[^<>]*>)*){31}/;
const longRuns = new RegExp(`${many}{${most + 1},}`, 'gu');

/** Whether a text, or one within a list or record, has more of them in a row. */
export function hasSurplusSigns(value: unknown): boolean {
  if (typeof value === 'string') return value.length > most && mayHaveSurplus.test(value) && surplus.test(value);
  return typeof value === 'object' && value !== null && Object.values(value).some(hasSurplusSigns);
}

/** The value itself wherever people have written it. */
export const withoutSurplusSigns = <T>(value: T): T => (hasSurplusSigns(value) ? (shortened(value) as T) : value);

function shortened(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(longRuns, shortRun);
  if (Array.isArray(value)) return value.map(shortened);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, shortened(member)]));
}

function shortRun(run: string): string {
  let count = 0;
  return run.replace(/<[^<>]*>|./gsu, (part) => (part.startsWith('<') || count++ < most ? part : ''));
}

/** Markup may name such signs by their numbers. */
export const withSignsWritten = (markup: string): string =>
  markup.replace(/&#(?:x([\da-f]{3,6})|(\d{3,7}));?/gi, (whole, hexadecimal?: string, decimal?: string) => {
    const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
    const sign = code <= 0x10ffff ? String.fromCodePoint(code) : '';
    return oneSign.test(sign) ? sign : whole;
  });
