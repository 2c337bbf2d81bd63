import { groupBy } from './group_by';
import { isRecord } from './json';
import type { RichTextBlock, RichTextDocument, RichTextStyleRange } from './protocol/fields/paper_item';

/** A piece of text that looks the same throughout. */
export interface StyledRun {
  readonly text: string;
  /** In the order in which the stored ranges name them: of two sizes the last one counts. Unknown names are kept. */
  readonly styles: readonly string[];
}

export interface EditorBlock {
  readonly key: string;
  readonly type: string;
  readonly depth: number;
  readonly runs: readonly StyledRun[];
  readonly entityRanges: readonly unknown[];
  readonly data: Readonly<Record<string, unknown>>;
}

/** A label as editors hold it: paragraphs made of runs in place of overlapping ranges. */
export interface EditorState {
  readonly blocks: readonly EditorBlock[];
  readonly entityMap: Readonly<Record<string, unknown>>;
}

/** A key for a new paragraph. */
export const newBlockKey = (): string => crypto.randomUUID().slice(0, 8);
export const genKey = newBlockKey;

export const isRichText = (value: unknown): value is RichTextDocument =>
  isRecord(value) && Array.isArray(value['blocks']) && value['blocks'].every(isBlock);

const isBlock = (value: unknown): value is RichTextBlock => isRecord(value) && typeof value['text'] === 'string';

/** Reads a stored label; throws when it is none, so that its plain text can be shown in its place. */
export function rawToEditorState(document: unknown): EditorState {
  if (!isRichText(document)) throw new Error('Malformed rich text: a list of blocks with texts is expected');
  const blocks = document.blocks.map((block) => ({
    key: block.key || newBlockKey(),
    type: block.type || 'unstyled',
    depth: block.depth ?? 0,
    runs: styledRuns(block.text, block.inlineStyleRanges ?? []),
    entityRanges: block.entityRanges ?? [],
    data: block.data ?? {},
  }));
  return { blocks, entityMap: document.entityMap ?? {} };
}
export const convertFromRaw = rawToEditorState;

/** The label as it is stored. */
export const editorStateToRaw = ({ blocks, entityMap }: EditorState): Required<RichTextDocument> => ({
  blocks: blocks.map(({ key, type, depth, runs, entityRanges, data }) => ({
    key,
    text: runs.map(({ text }) => text).join(''),
    type,
    depth,
    inlineStyleRanges: styleRanges(runs),
    entityRanges: [...entityRanges],
    data: { ...data },
  })),
  entityMap: { ...entityMap },
});

/** No letter has so many looks, and every piece names all of its own. */
const mostStyles = 50;

/** Cuts a text where its looks change. Ranges count UTF-16 units, may overlap and, when they came from elsewhere, be wrong. */
export function styledRuns(text: string, ranges: readonly RichTextStyleRange[]): StyledRun[] {
  const known = ranges.flatMap(({ offset, length, style }, order) => {
    const from = wholeCharacter(text, offset);
    const to = wholeCharacter(text, offset + length);
    return style && to > from ? { from, to, style, order } : [];
  });
  const cuts = new Set([0, text.length, ...known.flatMap(({ from, to }) => [from, to])]);
  const ends = [...cuts].toSorted((a, b) => a - b);
  const [beginning, ending] = [groupBy(known, ({ from }) => from), groupBy(known, ({ to }) => to)];
  /** Those around the present piece, in the order in which they are stored. */
  const around: typeof known = [];
  return ends.slice(1).map((to, index) => {
    const from = ends[index] ?? 0;
    for (const range of ending.get(from) ?? []) around.splice(around.indexOf(range), 1);
    for (const range of beginning.get(from) ?? []) {
      around.splice(around.findLastIndex(({ order }) => order < range.order) + 1, 0, range);
    }
    const styles = new Set(around.slice(-mostStyles).map(({ style }) => style));
    return { text: text.slice(from, to), styles: [...styles] };
  });
}

/** A place within the text and never within one character of two units, such as an emoji. */
function wholeCharacter(text: string, offset: number): number {
  const place = Math.min(text.length, Math.max(0, Math.trunc(offset) || 0));
  return isWithinPair(text, place) ? place - 1 : place;
}

const isWithinPair = (text: string, place: number): boolean =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(Math.max(0, place - 1), place + 1));

/** The ranges that stand for these runs, each as long as possible, in an order that gives the same runs again. */
export function styleRanges(runs: readonly StyledRun[]): RichTextStyleRange[] {
  const ranges: RichTextStyleRange[] = [];
  /** The last range of each style. */
  const latest = new Map<string, number>();
  let offset = 0;
  for (const { text, styles } of runs) {
    // The ranges of a run must follow each other as its styles do, so one that would come too early begins anew.
    let last = -1;
    for (const style of styles) {
      const open = latest.get(style) ?? -1;
      const range = open > last ? ranges[open] : undefined;
      if (range && range.offset + range.length === offset) {
        range.length += text.length;
        last = open;
        continue;
      }
      ranges.push({ offset, length: text.length, style });
      last = ranges.length - 1;
      latest.set(style, last);
    }
    offset += text.length;
  }
  return ranges;
}
