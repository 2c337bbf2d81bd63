import { fromRightToLeft, isRightToLeft } from '../../shared/direction';

// Office programs are told on which side each text stands, and which of its letters run from right to left.

const right = String.raw`[\p{L}&&${fromRightToLeft}]`;
const left = String.raw`[\p{L}--${fromRightToLeft}]`;
const [letter, rightLetter] = [/\p{L}/u, new RegExp(right, 'v')];

/**
 * The first word may be a name or a quote, so all words count, an address and a Chinese sign as one each: with more than a third the text
 * stands on the right, and one that begins there counts twice. There it takes its parts along, on the left only those without letters.
 */
export function standsRight(text: string, around?: boolean): boolean | undefined {
  const words = around ? [] : text.split(/\s+|(?=\p{Ideographic})/u).filter((word) => letter.test(word));
  const count = words.filter((word) => rightLetter.test(word)).length + Number(isRightToLeft(text));
  return words.length ? 3 * count > words.length : around;
}

/** Words of one direction, with the signs between them and the numbers after them. */
const wordsOf = (own: string, other: string): RegExp =>
  new RegExp(String.raw`(${own}(?:[^${other}]*[${own}\p{M}\d])?)`, 'v');
const [rightWords, leftWords] = [wordsOf(right, left), wordsOf(left, right)];

/** Cuts a text where its direction turns. Every second part runs against the text as a whole. */
export const turnsOf = (text: string, isRight: boolean): string[] => text.split(isRight ? leftWords : rightWords);
