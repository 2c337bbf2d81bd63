import type { RichTextBlock, RichTextDocument } from '../../../../../shared/protocol/fields/paper_item';
import { standardFontFamily } from '../../../../base/text/font_families';
import { isRichText, newBlockKey, styledRuns } from '../../../../../shared/rich_text';
import type { HtmlOptions, InlineCss, InlineStyle } from '../../../../base/text/rich_text_html';
import { sanitizeHtml } from '../../../../base/text/sanitize';
import { onOneLine } from '../../../../base/text/util';
import type { EntityStore } from '../../../../collection/entities';
import type { Paper } from '../../../../model/paper';
import type { PaperItem } from '../../../../model/paper_item';

/** How a piece of text looks, by the names that stored labels have for it. */
const fontSizeStyle = 'fontsize-';
const fontFamilyStyle = 'fontfamily-';

/** The only text colours that have names. */
export const textColours: Readonly<Record<string, string>> = {
  darkblue: '#1F58B2',
  blue: '#1364AD',
  cyan: '#00918F',
  green: '#1A922C',
  orange: '#DA6400',
  brown: '#CE4E00',
  red: '#B52B2F',
  pink: '#A73999',
  purple: '#7745CC',
  white: '#FFFFFF',
  grey: '#767676',
  black: '#3A3A3C',
};

/** Names of sizes in older labels. */
const namedFontSizes: Readonly<Record<string, number>> = { small: 12, medium: 14, large: 18, verylarge: 24 };

const longestLevel = 3;
const leastFontSize = 8;

/** "white" and "black" name the text colour that would vanish on what lies behind the label. */
export type ReadableTextColours = 'white' | 'black' | null | undefined;

/** One run of a label that is drawn as SVG text. */
export interface RichTextSpan {
  text: string;
  /** In pixels. */
  size: number;
  style: string;
  weight: string;
  decor: string;
  color: string;
  fontFamily: string;
}

/** Cuts a plain label where its direction changes. Joined, the pieces are the label again. */
const splitBidiRuns = (label: string): string[] =>
  label.match(/[\u0590-\u06ff\u0780-\u07bf]+|[^\u0590-\u06ff\u0780-\u07bf]+/g) ?? [label];

/** The size of the first text that has one; a block of unknown looks ends the search. */
function getFirstRichTextFontSize(document: unknown): number | undefined {
  for (const { inlineStyleRanges } of isRichText(document) ? document.blocks : []) {
    if (!inlineStyleRanges) return undefined;
    const size = inlineStyleRanges.find(({ style }) => style?.startsWith(fontSizeStyle));
    if (size) return Number.parseInt(size.style.slice(fontSizeStyle.length), 10) || undefined;
  }
  return undefined;
}

/**
 * A copy of the label in which every block has a size and a font. An older label in one HTML paragraph gets the item's looks; any other
 * text comes back as it is, so a text that is answered must go through `sanitizeHtml` before it is shown as markup.
 */
function ensureStyled(
  document: RichTextDocument,
  item: PaperItem,
  paper?: Paper | null,
  entityManager?: EntityStore | null,
): RichTextDocument;
function ensureStyled(
  document: RichTextDocument | string | null | undefined,
  item: PaperItem,
  paper?: Paper | null,
  entityManager?: EntityStore | null,
): RichTextDocument | string;
function ensureStyled(
  document: RichTextDocument | string | null | undefined,
  item: PaperItem,
  paper?: Paper | null,
  entityManager?: EntityStore | null,
): RichTextDocument | string {
  if (!document) return '';
  if (typeof document === 'string') return styledParagraph(document, item);
  const size = getSizeOnBoard(item, paper, entityManager);
  const family = paper?.getBoardFont() || entityManager?.user?.getSetting('defaultFontFamily') || standardFontFamily;
  return { ...document, blocks: document.blocks.map((block) => styledBlock(block, size, family)) };
}

function styledBlock(block: RichTextBlock, size: number | undefined, family: string): RichTextBlock {
  const ranges = (block.inlineStyleRanges ?? []).filter(({ style }) => style).map((range) => ({ ...range }));
  const addMissing = (kind: string, value: string | number | undefined): void => {
    if (value === undefined || ranges.some(({ style }) => style.startsWith(kind))) return;
    ranges.push({ offset: 0, length: block.text.length, style: `${kind}${value}` });
  };
  addMissing(fontSizeStyle, size);
  addMissing(fontFamilyStyle, family);
  return { ...block, inlineStyleRanges: ranges };
}

/**
 * Of text without a size of its own, in a map that has one; in any other it is that of the style. Each level is a tenth of the board's
 * size smaller. An item that was not laid out yet stands one below its parent.
 */
function getSizeOnBoard(
  item: PaperItem,
  paper: Paper | null | undefined,
  entityManager: EntityStore | null | undefined,
): number | undefined {
  const boardSize = paper?.getBoardFontSize();
  // A line between two branches has no level.
  if (!boardSize || item.getType() === 'relationship') return undefined;
  const above = entityManager ? item.getParent(entityManager)?.marks.depth : undefined;
  const depth = item.marks.depth ?? (above === undefined ? 0 : Math.abs(above) + 1);
  const level = Math.min(Math.abs(depth), longestLevel);
  return Math.max(Math.ceil((boardSize * (100 - 10 * level)) / 100), leastFontSize);
}

function styledParagraph(html: string, item: PaperItem): string {
  if (!html.startsWith('<p>') || !html.endsWith('</p>')) return html;
  const inner = sanitizeHtml(html.slice('<p>'.length, -'</p>'.length));
  const colour = item.getTextColour() ?? '';
  // Both are stored values of other people, too.
  const size = `font-size: ${Number(item.getFontSize()) || namedFontSizes['medium']}px`;
  const shown = /^#[\da-f]{6}$/i.test(colour) ? `color: ${colour}` : '';
  return `<p><span style="${size}">\n<span style="${shown}">${inner}</span></span></p>`;
}

/** A new label with the text at its end, in the looks of what it follows. */
function appendAndStyle(
  document: unknown,
  text: string,
  item: PaperItem,
  paper?: Paper | null,
  entityManager?: EntityStore | null,
): RichTextDocument {
  const given = isRichText(document) ? document.blocks : [];
  const blocks = given.map((block, index) => {
    const isLast = index === given.length - 1;
    const ranges = (block.inlineStyleRanges ?? []).map((range) => {
      const isAtEnd = isLast && range.offset + range.length === block.text.length;
      return { ...range, length: range.length + (isAtEnd ? text.length : 0) };
    });
    return { ...newBlock(isLast ? block.text + text : block.text), inlineStyleRanges: ranges };
  });
  const appended = { blocks: blocks.length ? blocks : [newBlock(text)], entityMap: {} };
  return ensureStyled(appended, item, paper, entityManager);
}

const newBlock = (text: string): RichTextBlock => ({
  key: newBlockKey(),
  text,
  type: 'unstyled',
  depth: 0,
  inlineStyleRanges: [],
  entityRanges: [],
  data: {},
});

const getInitialRichText = (text: string): RichTextDocument => ({ blocks: [newBlock(text)], entityMap: {} });

const nameOf = <T>(names: Readonly<Record<string, T>>, value: T): string | undefined =>
  Object.keys(names).find((name) => names[name] === value);

const getFontSizeString = (size: number | undefined): string | undefined =>
  size === undefined ? undefined : nameOf(namedFontSizes, size);
const getTextColourString = (colour: string | undefined): string | undefined =>
  colour === undefined ? undefined : nameOf(textColours, colour);

function colourOf(name: string, forced: ReadableTextColours): string | undefined {
  if (forced === name) return name === 'white' ? textColours['black'] : textColours['white'];
  return Object.hasOwn(textColours, name) ? textColours[name] : undefined;
}

/** How each named style is written as HTML. */
function stateToHTMLOptionsStatic(
  forceReadableTextColours?: ReadableTextColours,
): Record<string, { element?: string; style?: InlineCss }> {
  const colours = Object.keys(textColours).map((name) => [
    name,
    { style: { color: colourOf(name, forceReadableTextColours) } },
  ]);
  return {
    BOLD: { element: 'b' },
    ITALIC: { element: 'i' },
    UNDERLINE: { element: 'u' },
    ...Object.fromEntries(colours),
  };
}

const lastValue = (styles: readonly string[], kind: string): string | undefined =>
  styles.findLast((style) => style.startsWith(kind))?.slice(kind.length);

/** For `stateToHTML`. */
function stateToHTMLOptions(forceReadableTextColours?: ReadableTextColours): Required<HtmlOptions> {
  const table = stateToHTMLOptionsStatic(forceReadableTextColours);
  const inlineStyleFn = (styles: readonly string[]): InlineStyle => {
    const css: Record<string, string> = {};
    let element = 'span';
    for (const name of styles) {
      const known = Object.hasOwn(table, name) ? table[name] : undefined;
      element = known?.element ?? element;
      Object.assign(css, known?.style);
    }
    const fontFamily = lastValue(styles, fontFamilyStyle);
    const fontSize = lastValue(styles, fontSizeStyle);
    return { element, style: { ...css, ...(fontFamily && { fontFamily }), ...(fontSize && { fontSize }) } };
  };
  return { inlineStyleFn };
}

/** The label on a single line; the given looks stand in for what a run does not say. */
function buildRichTextSpans(
  document: RichTextDocument,
  size: number | string,
  style: string,
  weight: string,
  decor: string,
  color: string,
  fontFamily: string,
  forceReadableTextColours?: ReadableTextColours,
): RichTextSpan[] {
  const spans: RichTextSpan[] = [];
  for (const { text, inlineStyleRanges } of document.blocks) {
    const before = spans.at(-1);
    if (before) before.text += ' ';
    for (const run of styledRuns(text, inlineStyleRanges ?? [])) {
      const { styles } = run;
      const colour = styles.findLast((name) => Object.hasOwn(textColours, name));
      const named = styles.findLast((name) => Object.hasOwn(namedFontSizes, name));
      spans.push({
        text: onOneLine(run.text),
        size:
          Number.parseFloat(lastValue(styles, fontSizeStyle) ?? '') ||
          (named && namedFontSizes[named]) ||
          Number.parseFloat(String(size)),
        style: styles.includes('ITALIC') ? 'italic' : style,
        weight: styles.includes('BOLD') ? 'bold' : weight,
        decor: styles.includes('UNDERLINE') ? 'underline' : decor,
        color: (colour && colourOf(colour, forceReadableTextColours)) || color,
        fontFamily: lastValue(styles, fontFamilyStyle) ?? fontFamily,
      });
    }
  }
  return spans;
}

/** How the labels of map items are stored and drawn. */
export const TextUtils = {
  splitBidiRuns,
  getFirstRichTextFontSize,
  getSizeOnBoard,
  ensureStyled,
  appendAndStyle,
  getFontSizeString,
  getTextColourString,
  stateToHTMLOptionsStatic,
  stateToHTMLOptions,
  getInitialRichText,
  buildRichTextSpans,
};
