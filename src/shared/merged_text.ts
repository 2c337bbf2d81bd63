import { beginsLine, type Difference, differencesOf } from './differences';
import { isEqual } from './json';
import { mergedParts } from './merged_parts';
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
    const [from = '', own = '', other = ''] = texts;
    return (isLong(texts) ? mergedSentences(from, own, other) : mergedWords(from, own, other)) || mine;
  }
  if (!texts.every((text) => typeof text === 'string' || isRichText(text))) return mine;
  const [from, own, other] = texts.map((text) => blocksOf(text as string | RichTextDocument));
  if (!from || !own || !other) return mine;
  return isLong([from, own, other].flat().map(lookOf))
    ? mergedBlocks(from, own, other)
    : mergedLabels(from, own, other);
}

/** With more letters than this, comparing every word would keep everybody else waiting. */
const maxLetters = 60_000;
const isLong = (texts: readonly string[]): boolean => texts.reduce((sum, { length }) => sum + length, 0) > maxLetters;

function mergedWords(base: string, mine: string, held: string): string {
  const [own, other] = [piecesOf(mine), piecesOf(held)];
  const merged = mergedPieces(piecesOf(base), own, other);
  const isNested = [own, other].every((pieces) => nested(pieces).length === pieces.length);
  return joined(isNested ? nested(merged) : merged);
}

/** Sentences and lines; a few short ones may stand together. */
const sentencesOf = (text: string): string[] =>
  text.match(/[^]{40}[^.!?\n>]*(?:[.!?](?!\s)[^.!?\n>]*)*(?:[.!?]\s|[\n>])?|[^]+/g) ?? [];

/** Looks at the words of those sentences only that both have changed. Where they are too many, both versions stay. */
const mergedSentences = (base: string, mine: string, held: string): string =>
  mergedParts(
    sentencesOf(base),
    sentencesOf(mine),
    sentencesOf(held),
    inTurn((...parts) => {
      const [from = '', own = '', other = ''] = parts.map((sentences) => sentences.join(''));
      return [mergedWords(from, own, other)];
    }),
  ).join('');

const mergedLabels = (...versions: [RichTextBlock[], RichTextBlock[], RichTextBlock[]]): RichTextDocument => {
  const [base, mine, held] = versions.map(blockPieces);
  return documentOf(mergedPieces(base ?? [], mine ?? [], held ?? []));
};

/** The same for a document, by blocks. */
function mergedBlocks(...versions: [RichTextBlock[], RichTextBlock[], RichTextBlock[]]): RichTextDocument {
  const read = (blocks: readonly string[]): RichTextBlock[] =>
    blocks.map((block) => JSON.parse(block) as RichTextBlock);
  const [base = [], mine = [], held = []] = versions.map((blocks) => blocks.map(lookOf));
  const merge = inTurn((...parts) => {
    const [from = [], own = [], other = []] = parts.map(read);
    return mergedLabels(from, own, other).blocks.map(lookOf);
  });
  return { blocks: read(mergedParts(base, mine, held, merge)), entityMap: {} };
}

type Merge = Parameters<typeof mergedParts>[3];

/** Merges as many stretches as may be looked at closely; of the others both versions stay. */
function inTurn(merge: Merge): Merge {
  let letters = 0;
  return (...parts) => {
    letters += parts.flat().reduce((sum, { length }) => sum + length, 0);
    const [, mine, held] = parts;
    return letters > maxLetters ? [...held, ...mine] : merge(...parts);
  };
}

const lookOf = (block: RichTextBlock): string => JSON.stringify(block);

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
  const counts = new Map<string, number>();
  const found: Piece[] = [];
  const count = (tag: string, more: number): void => void counts.set(tag, (counts.get(tag) ?? 0) + more);
  const close = (depth: number): void => {
    for (const tag of open.splice(depth).toReversed()) {
      count(tag, -1);
      found.push({ text: `</${tag}>` });
    }
  };
  for (const piece of pieces) {
    const [, slash, name = ''] = /^<(\/?)([a-z][\w-]*)/i.exec(piece.text) ?? [];
    const tag = name.toLowerCase();
    if (slash) {
      if (!counts.get(tag)) continue;
      close(open.lastIndexOf(tag) + 1);
      open.pop();
      count(tag, -1);
    } else if (tag && !emptyTags.has(tag)) {
      open.push(tag);
      count(tag, 1);
    }
    found.push(piece);
  }
  close(0);
  return found;
}

const blocksOf = (document: string | RichTextDocument): RichTextBlock[] =>
  typeof document === 'string' ? document.split('\n').map((line) => ({ text: line })) : document.blocks;

/** Each block begins with a line end whose look is all that is known of the block; that of a word are its styles. */
function blockPieces(blocks: readonly RichTextBlock[]): Piece[] {
  return blocks.flatMap(({ text, inlineStyleRanges = [], ...block }) => [
    { text: '\n', look: JSON.stringify({ ...block, entityRanges: [] }) },
    ...styledRuns(text, inlineStyleRanges).flatMap((run) => {
      // Once for all its words: the names of styles may be longer than those.
      const look = JSON.stringify(run.styles);
      return piecesOf(run.text).map((piece) => ({ ...piece, look }));
    }),
  ]);
}

function documentOf(pieces: readonly Piece[]): RichTextDocument {
  const blocks: { look: string; runs: { text: string; styles: string[] }[] }[] = [];
  let former = '';
  let styles: string[] = [];
  for (const { text, look = text === '\n' ? '{}' : '[]' } of pieces) {
    // A break within a block is styled like a word.
    if (look.startsWith('{')) {
      blocks.push({ look, runs: [] });
      continue;
    }
    if (look !== former) styles = JSON.parse(look) as string[];
    former = look;
    blocks.at(-1)?.runs.push({ text, styles });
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
