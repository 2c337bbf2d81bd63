import { fromRightToLeft } from '../../shared/direction';

// Office programs are told on which side each text stands, and which of its letters run from right to left.

const right = String.raw`[\p{L}&&${fromRightToLeft}]`;
const left = String.raw`[\p{L}--${fromRightToLeft}]`;
const [letters, rightLetters] = [/\p{L}/gu, new RegExp(right, 'gv')];

/**
 * The first word may be a name or a quote, so all letters count: from a third on the text stands on the right, as words without vowels are
 * short. There it takes its parts along, on the left only those without letters.
 */
export function standsRight(text: string, around?: boolean): boolean | undefined {
  const count = around ? undefined : text.match(letters)?.length;
  return count === undefined ? around : 3 * (text.match(rightLetters)?.length ?? 0) > count;
}

/** Words of one direction, with the signs between them and the numbers after them. */
const wordsOf = (own: string, other: string): RegExp =>
  new RegExp(String.raw`(${own}(?:[^${other}]*[${own}\p{M}\d])?)`, 'v');
const [rightWords, leftWords] = [wordsOf(right, left), wordsOf(left, right)];

/** Cuts a text where its direction turns. Every second part runs against the text as a whole. */
export const turnsOf = (text: string, isRight: boolean): string[] => text.split(isRight ? leftWords : rightWords);
