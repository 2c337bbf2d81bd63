import type { RichTextBlock, RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { textOfHtml } from '../../../shared/html_text';
import { locateEmoji, mayHaveEmoji } from '../../base/emoji/convert';
import { surelyFits, type TextFont, textWidth } from '../../base/measure/text_width';
import { clipPlain } from '../../base/text/clip';
import { cssFontFamily, standardFontFamily } from '../../base/text/font_families';
import { isRichText } from '../../../shared/rich_text';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { type RichTextSpan, TextUtils } from '../renderer/shape/core/text_utils';

/** A run of a label. Without a colour of its own (an empty text) it takes the item's. */
export interface LabelSpan extends RichTextSpan {
  width: number;
}

export interface LabelLine {
  readonly spans: LabelSpan[];
  width: number;
  height: number;
}

/** The text of an item, broken into lines and measured. Blank text has no lines. */
export interface Label {
  readonly lines: readonly LabelLine[];
  readonly width: number;
  readonly height: number;
}

export type Paragraph = readonly RichTextSpan[];

export const noLabel: Label = { lines: [], width: 0, height: 0 };
/** In sizes of the font. */
export const lineHeight = 1.36;
export const defaultFontSize = 14;
const heightOfLine = (size: number): number => Math.round(size * lineHeight);

/** What the editors take is a fifth of this. Measuring a longer one, from elsewhere, would hold up the whole map. */
const mostLetters = 5000;

/** No line of a map has room for more, and the browser takes seconds to lay some hundred longer ones along their curves. */
const mostOnLine = 500;

/** Stands for a line break while the runs are cut: they would take a real one for a blank. */
const lineBreak = '\u2028';

/** Where a tab ends hangs on all that stands before it in its line. */
const withoutTabs = (text: string): string => text.replaceAll('\t', ' ');

export const fontFamilyOf = (board: Pick<Paper, 'getBoardFont'>, store: EntityStore): string =>
  board.getBoardFont() || store.user?.getSetting('defaultFontFamily') || standardFontFamily;

const cssFamilies = new Map<string, string>();

export function fontOf({ fontFamily, weight, style }: RichTextSpan): TextFont {
  let family = cssFamilies.get(fontFamily);
  if (!family) cssFamilies.set(fontFamily, (family = cssFontFamily(fontFamily)));
  return { family, weight, style };
}

/** The runs of each paragraph of an item's text, or of the document that is being typed in its place. */
export function paragraphsOf(
  item: PaperItem,
  paper: Paper,
  store: EntityStore,
  document: RichTextDocument | string | null = item.getRichText(),
): Paragraph[] {
  const { size: styleSize = defaultFontSize, style = '' } = item.getTextProperties();
  const size = TextUtils.getSizeOnBoard(item, paper, store) ?? styleSize;
  const fontFamily = fontFamilyOf(paper, store);
  if (isRichText(document)) {
    const label = clipped(document);
    return runsIn(hasLooks(label) ? TextUtils.ensureStyled(label, item, paper, store) : label, size, fontFamily);
  }
  if (document && typeof document !== 'string') {
    console.warn('richText could not be parsed correctly for paperItem', item.id);
  }
  const plain = item.getText() || (typeof document === 'string' ? textOfHtml(document) : '');
  const looks = {
    size,
    style: style.includes('italic') ? 'italic' : 'normal',
    weight: style.includes('bold') ? 'bold' : 'normal',
    decor: style.includes('underline') ? 'underline' : 'none',
    color: '',
    fontFamily,
  };
  return withoutTabs(clipPlain(plain, mostLetters))
    .split('\n')
    .map((text) => [{ text, ...looks }]);
}

const hasLooks = ({ blocks }: RichTextDocument): boolean => blocks.some((block) => block.inlineStyleRanges?.length);

/** The runs of each paragraph. Size and font are those of text that has none of its own. */
export function runsIn(document: RichTextDocument, size: number, fontFamily: string): Paragraph[] {
  const textOf = ({ text }: RichTextBlock): string => withoutTabs(text).replaceAll('\n', lineBreak);
  const looks = { size, style: 'normal', weight: 'normal', decor: 'none', color: '', fontFamily };
  // As most are: cutting thousands into runs would hold up the opening of their map.
  if (!hasLooks(document))
    return document.blocks.map((block) => (block.text ? [{ text: textOf(block), ...looks }] : []));
  return document.blocks.map((block) => {
    const blocks = [{ ...block, text: textOf(block) }];
    return TextUtils.buildRichTextSpans({ blocks }, size, 'normal', 'normal', 'none', '', fontFamily);
  });
}

function clipped(document: RichTextDocument): RichTextDocument {
  let room = mostLetters;
  const blocks = [];
  for (const block of document.blocks) {
    if (room <= 0) break;
    blocks.push({ ...block, text: clipPlain(block.text, room) });
    room -= block.text.length + 1;
  }
  return { ...document, blocks };
}

const isBlank = (paragraphs: readonly Paragraph[]): boolean =>
  paragraphs.every((spans) => spans.every(({ text }) => !/[^\s\u200b]/.test(text)));

/** For a text that runs along a line. */
export function labelOnOneLine(paragraphs: readonly Paragraph[]): Label {
  if (isBlank(paragraphs)) return noLabel;
  const line: LabelLine = { spans: [], width: 0, height: 0 };
  let room = mostOnLine;
  for (const spans of paragraphs) {
    for (const [index, span] of spans.entries()) {
      const run = span.text.replaceAll(lineBreak, ' ');
      const words = line.spans.length ? (index ? '' : ' ') + run : run.trimStart();
      const text = room > 0 ? clipPlain(words, room) : '';
      room -= words.length;
      if (text) append(line, { span, text, width: widthWithPictures(text, fontOf(span), span.size) });
    }
  }
  return { lines: [line], width: line.width, height: line.height };
}

interface Piece {
  span: RichTextSpan;
  text: string;
  width: number;
}

/** What stays together on a line; its looks may change within. */
interface Word {
  /** The blanks before it, which vanish at the start of a line that was broken for lack of room. */
  gap: Piece[];
  pieces: Piece[];
  width: number;
  startsLine: boolean;
}

/** Scripts without blanks may go on in the next line after each sign; a sign that ends a phrase stays with its own. */
const tokens =
  /(\u2028)|([^\S\u2028]+)|([\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}][\p{Po}\p{Pe}ー]*)|[^\s\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}-]+-?|-/gu;

/** Emoji are pictures, so many sizes of the font wide. */
export const pictureWidth = 1.25;

export function widthWithPictures(text: string, font: TextFont, size: number): number {
  const pictures = mayHaveEmoji(text) ? locateEmoji(text) : [];
  if (!pictures.length) return textWidth(text, font, size);
  const ends = [0, ...pictures.map(({ to }) => to)];
  const words = ends.map((end, index) => text.slice(end, pictures[index]?.from)).join('');
  return textWidth(words, font, size) + pictures.length * pictureWidth * size;
}

function wordsOf(paragraphs: readonly Paragraph[]): Word[] {
  const words: Word[] = [];
  const begin = (startsLine: boolean): Word => {
    const made = { gap: [], pieces: [], width: 0, startsLine };
    words.push(made);
    return made;
  };
  for (const spans of paragraphs) {
    let word = begin(true);
    let isEnded = false;
    for (const span of spans) {
      const font = fontOf(span);
      for (const [text, isBreak, isGap, isSign] of span.text.matchAll(tokens)) {
        if (isBreak) word = begin(true);
        else if (word.pieces.length && (isGap || isSign || isEnded)) word = begin(false);
        isEnded = Boolean(isSign) || text.endsWith('-');
        if (isBreak) continue;
        const width = widthWithPictures(text, font, span.size);
        (isGap ? word.gap : word.pieces).push({ span, text, width });
        if (!isGap) word.width += width;
      }
    }
  }
  return words;
}

/**
 * Breaks the text into lines of this width. Rather than tear a word apart the lines grow, up to `mostWidth`; for one that is longer still
 * they are at least as wide as `tornWidth`.
 */
export function wrapLabel(
  paragraphs: readonly Paragraph[],
  width: number,
  mostWidth = width,
  tornWidth = mostWidth,
): Label {
  if (isBlank(paragraphs)) return noLabel;
  const words = wordsOf(paragraphs);
  const room = words.reduce((most, word) => Math.max(most, word.width <= mostWidth ? word.width : tornWidth), width);
  const lines: LabelLine[] = [];
  let line: LabelLine = { spans: [], width: 0, height: 0 };
  const breakLine = (): void => void lines.push((line = { spans: [], width: 0, height: 0 }));
  for (const { gap, pieces, width: wordWidth, startsLine } of words) {
    if (startsLine) breakLine();
    if (!pieces.length) continue;
    const gapWidth = gap.reduce((sum, piece) => sum + piece.width, 0);
    if (line.spans.length && line.width + gapWidth + wordWidth > room) breakLine();
    else for (const piece of gap) append(line, piece);
    for (const piece of wordWidth > room ? pieces.flatMap(lettersOf) : pieces) {
      if (wordWidth > room && line.spans.length && line.width + piece.width > room) breakLine();
      append(line, piece);
    }
  }
  const emptyHeight = lines.find(({ height }) => height)?.height ?? 0;
  const label = { lines, width: 0, height: 0 };
  for (const each of lines) {
    label.width = Math.max(label.width, each.width);
    label.height += each.height ||= emptyHeight;
  }
  return label;
}

/** A label of one line. Its words are measured when somebody draws it. */
class ShortLabel implements Label {
  readonly height: number;
  readonly #paragraphs: readonly Paragraph[];
  #label: Label | undefined;

  constructor(paragraphs: readonly Paragraph[], size: number) {
    this.#paragraphs = paragraphs;
    this.height = heightOfLine(size);
  }

  get lines(): readonly LabelLine[] {
    return this.#measured.lines;
  }

  get width(): number {
    return this.#measured.width;
  }

  get #measured(): Label {
    return (this.#label ??= wrapLabel(this.#paragraphs, Infinity));
  }
}

/** What `wrapLabel` answers, for a text that surely fits on one line: most do, and a layout of thousands has no need to measure them. */
export function shortLabel(paragraphs: readonly Paragraph[], width: number): Label | undefined {
  const [spans = [], another] = paragraphs;
  const [span, more] = spans;
  if (!span || more || another || !surelyFits(span.text, fontOf(span), span.size, width)) return undefined;
  return isBlank(paragraphs) ? noLabel : new ShortLabel(paragraphs, span.size);
}

let segmenter: Intl.Segmenter | undefined;

const lettersOf = ({ span, text }: Piece): Piece[] =>
  Array.from((segmenter ??= new Intl.Segmenter()).segment(text), ({ segment }) => ({
    span,
    text: segment,
    width: widthWithPictures(segment, fontOf(span), span.size),
  }));

const looksAlike = (a: RichTextSpan, b: RichTextSpan): boolean =>
  a.size === b.size &&
  a.weight === b.weight &&
  a.style === b.style &&
  a.decor === b.decor &&
  a.color === b.color &&
  a.fontFamily === b.fontFamily;

function append(line: LabelLine, { span, text, width }: Piece): void {
  const last = line.spans.at(-1);
  if (last && looksAlike(last, span)) {
    last.text += text;
    last.width += width;
  } else {
    const { size, style, weight, decor, color, fontFamily } = span;
    line.spans.push({ text, size, style, weight, decor, color, fontFamily, width });
  }
  line.width += width;
  line.height = Math.max(line.height, heightOfLine(span.size));
}
