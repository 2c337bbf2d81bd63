import { beginsLine, type Difference, differencesOf } from './differences';
import { isEqual } from './json';
import type { RichTextBlock, RichTextDocument } from './protocol/fields/paper_item';
import { isRichText, styledRuns, styleRanges } from './rich_text';

/*
 * Two people have written in the same text. Both keep what they wrote; where they have changed the very same words, the later ones
 * stand. Page and service work it out alike.
 */

/** A word, a space, a sign or a tag. The looks of a piece, if it has any, are no part of its text. */
interface Piece {
  readonly text: string;
  readonly look?: string;
}

/** What becomes of `held` when somebody who began from `base` writes `mine`: plain text, HTML or a document of styled blocks. */
export function mergedText(base: unknown, mine: unknown, held: unknown): unknown {
  const isUntouched = isEqual(held ?? '', base ?? '');
  if (isUntouched || held === null || held === undefined || isEqual(mine, held)) return mine;
  const texts = [base ?? '', mine ?? '', held];
  if (texts.every((text) => typeof text === 'string')) {
    const [from, own, other] = texts.map(piecesOf);
    if (!from || !own || !other) return mine;
    const merged = mergedPieces(from, own, other);
    const isNested = [own, other].every((pieces) => nested(pieces).length === pieces.length);
    return joined(isNested ? nested(merged) : merged) || mine;
  }
  if (!texts.every((text) => typeof text === 'string' || isRichText(text))) return mine;
  const [from, own, other] = texts.map((text) => blockPieces(text as string | RichTextDocument));
  return from && own && other ? documentOf(mergedPieces(from, own, other)) : mine;
}

const piecesOf = (text: string): Piece[] =>
  (text.match(/<\/?[a-z][^<>]*>|&#?\w+;|[\p{L}\p{M}\p{N}_]+|[^\S\n]+|./gsu) ?? []).map((piece) => ({ text: piece }));

const joined = (pieces: readonly Piece[]): string => pieces.map(({ text }) => text).join('');

const textsOf = (pieces: readonly Piece[]): string[] => pieces.map(({ text }) => text);

/** One writer's text beside the one that both began from. */
class Version {
  readonly differences: readonly Difference[];
  /** For each piece of the first text, what it has become; none where it is gone. */
  readonly kept: (Piece | undefined)[] = [];
  /** For each piece that is gone, the difference that it went with. */
  readonly #gone: (Difference | undefined)[] = [];
  /** Where something was added and nothing taken away. */
  readonly #additions = new Set<number>();

  constructor(
    base: readonly Piece[],
    private readonly pieces: readonly Piece[],
  ) {
    const texts = textsOf(base);
    this.differences = differencesOf(texts, textsOf(pieces)).flatMap((one) => linesOfRemoval(one, texts));
    let place = 0;
    for (const difference of this.differences) {
      const { from, to, end } = difference;
      while (this.kept.length < from) this.kept.push(pieces[place++]);
      for (let gone = from; gone < to; gone++) this.#gone[gone] = difference;
      if (from === to) this.#additions.add(from);
      this.kept.length = to;
      place = end;
    }
    while (this.kept.length < base.length) this.kept.push(pieces[place++]);
  }

  added(difference: Difference | undefined): readonly Piece[] {
    return difference ? this.pieces.slice(difference.start, difference.end) : [];
  }

  /** Whether it has other words in place of some that went with the difference. */
  hasChanged(difference: Difference): boolean {
    return range(difference).some((place) => {
      const gone = this.#gone[place];
      return gone !== undefined && !(isRemoval(gone) && isRemoval(difference));
    });
  }

  /** Whether it has something new amidst what the difference only takes away. */
  hasAddedWithin(difference: Difference): boolean {
    return (
      isRemoval(difference) && range(difference).some((place) => place > difference.from && this.#additions.has(place))
    );
  }
}

const isRemoval = ({ start, end }: Difference): boolean => start === end;
const range = ({ from, to }: Difference): number[] => Array.from({ length: to - from }, (_, index) => from + index);

/** Each line that was taken away counts by itself: one that somebody else writes on stays, the others go. */
function linesOfRemoval(difference: Difference, texts: readonly string[]): Difference[] {
  if (!isRemoval(difference)) return [difference];
  const begins = range(difference).filter((place) => place === difference.from || beginsLine(texts, place));
  return begins.map((from, index) => ({ ...difference, from, to: begins[index + 1] ?? difference.to }));
}

/** Whether all words of a text stand in the other one, in the same order. */
function isWithin(part: readonly Piece[], whole: readonly Piece[]): boolean {
  let place = 0;
  return part.every(({ text }) => {
    if (!text.trim()) return true;
    while (place < whole.length && whole[place]?.text !== text) place++;
    return place++ < whole.length;
  });
}

const isWord = (piece: Piece | undefined): boolean => /^[\p{L}\p{N}]/u.test(piece?.text ?? '');
const endsSentence = (piece: Piece | undefined): boolean => /^\p{P}$/u.test(piece?.text ?? '');

function mergedPieces(base: readonly Piece[], mine: readonly Piece[], held: readonly Piece[]): Piece[] {
  const [own, other] = [new Version(base, mine), new Version(base, held)];
  const byPlace = (differences: readonly Difference[]): Map<number, Difference> =>
    new Map(differences.map((one) => [one.from, one]));
  const ownAt = byPlace(own.differences.filter((one) => !other.hasAddedWithin(one)));
  const otherAt = byPlace(other.differences.filter((one) => !own.hasChanged(one) && !own.hasAddedWithin(one)));
  const between = { text: joined(base).trim() ? ' ' : '\n' };
  const merged: Piece[] = [];
  let goneUntil = 0;
  for (let place = 0; place <= base.length; place++) {
    const [first, second] = [otherAt.get(place), ownAt.get(place)];
    const [theirs, ours] = [other.added(first), own.added(second)];
    // What was put before a word stays before it, also when somebody else has replaced the word.
    const isOursFirst = second?.to === place && first !== undefined && first.to > place;
    const [before, after] = isOursFirst ? [ours, theirs] : [theirs, ours];
    // A text that was taken in already is not taken in again, whatever has been added to it since.
    if (isWithin(before, after)) merged.push(...after);
    else if (isWithin(after, before)) merged.push(...before);
    else merged.push(...before, ...(endsSentence(before.at(-1)) && isWord(after[0]) ? [between] : []), ...after);
    goneUntil = Math.max(goneUntil, first?.to ?? 0, second?.to ?? 0);
    const piece = base[place];
    if (!piece || place < goneUntil) continue;
    const [written, found] = [own.kept[place] ?? piece, other.kept[place] ?? piece];
    merged.push(written.look === piece.look ? found : written);
  }
  // Two words meet only where both have written.
  return merged.flatMap((piece, index) => (isWord(piece) && isWord(merged[index - 1]) ? [between, piece] : [piece]));
}

const emptyTags = new Set(['br', 'hr', 'img', 'input', 'wbr', 'col']);

/** Without the ends of tags that are not open, and with those that are missing. */
function nested(pieces: readonly Piece[]): Piece[] {
  const open: string[] = [];
  const found: Piece[] = [];
  const close = (depth: number): void => {
    while (open.length > depth) found.push({ text: `</${open.pop()}>` });
  };
  for (const piece of pieces) {
    const [, slash, name = ''] = /^<(\/?)([a-z][\w-]*)/i.exec(piece.text) ?? [];
    const tag = name.toLowerCase();
    if (slash) {
      const depth = open.lastIndexOf(tag);
      if (depth < 0) continue;
      close(depth + 1);
      open.pop();
    } else if (tag && !emptyTags.has(tag)) open.push(tag);
    found.push(piece);
  }
  close(0);
  return found;
}

/** Each block begins with a line end whose look is all that is known of the block; that of a word are its styles. */
function blockPieces(document: string | RichTextDocument): Piece[] {
  const lines = (text: string): RichTextBlock[] => text.split('\n').map((line) => ({ text: line }));
  const blocks = typeof document === 'string' ? lines(document) : document.blocks;
  return blocks.flatMap(({ text, inlineStyleRanges = [], ...block }) => [
    { text: '\n', look: JSON.stringify({ ...block, entityRanges: [] }) },
    ...styledRuns(text, inlineStyleRanges).flatMap((run) =>
      piecesOf(run.text).map((piece) => ({ ...piece, look: JSON.stringify(run.styles) })),
    ),
  ]);
}

function documentOf(pieces: readonly Piece[]): RichTextDocument {
  const blocks: { look: string; runs: { text: string; styles: string[] }[] }[] = [];
  for (const { text, look = text === '\n' ? '{}' : '[]' } of pieces) {
    // A break within a block is styled like a word.
    if (look.startsWith('{')) blocks.push({ look, runs: [] });
    else blocks.at(-1)?.runs.push({ text, styles: JSON.parse(look) as string[] });
  }
  return {
    blocks: blocks.map(({ look, runs }) => ({
      ...(JSON.parse(look) as object),
      text: joined(runs),
      inlineStyleRanges: styleRanges(runs),
    })),
    entityMap: {},
  };
}
