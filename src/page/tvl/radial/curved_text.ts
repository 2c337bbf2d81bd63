import {
  fontOf,
  type LabelLine,
  labelOnOneLine,
  lineHeight,
  type Paragraph,
  widthWithPictures,
  wrapLabel,
} from '../layout/label';
import { type Arc, convertX, widthOf } from './arcs';

/** The room for a text: how wide lines may be that are so high together. */
export interface TextRoom {
  widthFor(height: number): number;
  height: number;
  mostLines: number;
}

/** A text shrinks before it is cut, at last to the least size. */
const scales = [1, 0.85, 0.72, 0.6, 0.5, 0.4, 0];
const textPad = 9;
/** So far into a segment reach the marks on its outer edge. */
const markReach = 15;
/** In narrow segments: to either end of a line, and beside the lines, which bring some room with them; at most this share of it. */
const [endPad, sidePad, mostPadded] = [6, 3, 0.16];
/** There lines stand closer together. */
export const closeness = 0.86;
/** Letters stand so much too low to reach as far down as up from the middle of their line, as a part of their size. */
const hang = 0.125;
const ellipsis = '…';

/** No line bends further than most of half a turn. */
export const roomAlongRing = ({ dx, y, dy }: Arc): TextRoom => ({
  widthFor: (height) => convertX(Math.min(dx, 0.42)) * (y + dy / 2 - height / 3) - 2 * textPad,
  height: dy - 2 * markReach,
  mostLines: 3,
});

/** How wide a segment must be for lines that run outwards. */
const widthAround = (height: number): number =>
  Math.min(height * closeness + sidePad, (height * closeness) / (1 - mostPadded));

/** The same for one line of letters of this size. */
export const widthForLetters = (size: number): number => widthAround(size * lineHeight);

/** Segments narrow inwards: the more lines, the further out they must begin to stay between the edges. */
const beginOutwards = ({ dx, y }: Arc, height: number): number =>
  Math.max(y + endPad, widthAround(height) / convertX(dx));

/** For a text that runs outwards. */
export const roomOutwards = (arc: Arc): TextRoom => ({
  widthFor: (height) => arc.y + arc.dy - endPad - beginOutwards(arc, height),
  height: Math.max(widthOf(arc) - sidePad, widthOf(arc) * (1 - mostPadded)) / closeness,
  mostLines: 6,
});

/** For one line that may reach beyond the edges. */
export const roomOverEdges = ({ dy }: Arc, leastSize: number): TextRoom => ({
  widthFor: () => dy - 2 * endPad,
  height: leastSize * lineHeight,
  mostLines: 1,
});

/**
 * Such a text stands in the middle, or as much further out as it needs, and its letters as much higher as they need to stay between the
 * edges. A segment that is only just growing has no width yet.
 */
export function placeOutwards(arc: Arc, lines: readonly LabelLine[]): { radius: number; raise: number } {
  const height = lines.reduce((sum, line) => sum + line.height, 0);
  const width = Math.max(0, ...lines.map((line) => line.width));
  const radius = Math.max(arc.y + arc.dy / 2, Math.min(arc.y + arc.dy, beginOutwards(arc, height) + width / 2));
  const spare = Math.max(0, convertX(arc.dx) * (radius - width / 2) - widthAround(height));
  const size = Math.max(0, ...lines.flatMap(({ spans }) => spans.map((span) => span.size)));
  return { radius, raise: Math.max(0, hang * size - spare / 2) };
}

export const roomInDisc = (radius: number): TextRoom => ({
  widthFor: (height) => 2 * Math.sqrt(Math.max(0, radius ** 2 - (height / 2) ** 2)) - 2 * textPad,
  height: 1.2 * radius,
  mostLines: 6,
});

export interface FittedText {
  readonly lines: readonly LabelLine[];
  readonly isCut: boolean;
}

/** Letters shrink to `leastSize`. What does not fit then ends in an ellipsis; where not even that fits there are no lines. */
export function fitText(paragraphs: readonly Paragraph[], room: TextRoom, leastSize: number): FittedText {
  // Some air above and below; only the smallest letters take it all.
  const mostSize = (0.95 * room.height) / lineHeight;
  let best: { text: Paragraph[]; lines: readonly LabelLine[]; count: number; width: number; held: number } | undefined;
  for (const scale of scales) {
    const scaled = paragraphs.map((spans) =>
      spans.map((span) => {
        const size = Math.min(mostSize, Math.round(span.size * scale));
        return { ...span, size: Math.max(Math.min(leastSize, span.size), size) };
      }),
    );
    const largest = Math.max(1, ...scaled.flat().map(({ size }) => size));
    const height = lineHeight * largest;
    const mostLines = Math.max(1, Math.min(room.mostLines, Math.floor(room.height / height)));
    for (let count = 1; count <= mostLines; count++) {
      const width = room.widthFor(count * height);
      const label = wrapLabel(scaled, Math.max(1, width), Infinity);
      // Heights of lines are rounded.
      if (label.lines.length <= count && label.width <= width && label.height <= Math.ceil(room.height))
        return { lines: label.lines, isCut: false };
      // Where more lines are much shorter, they hold less.
      const held = (count * width) / height;
      if (!best || held >= best.held) best = { text: scaled, lines: label.lines, count, width, held };
    }
    if (largest <= leastSize) break;
  }
  if (!best) return { lines: [], isCut: true };
  const { text, count, width } = best;
  // One line has room for more when it ends within a word. It can also be too high alone.
  const label = count === 1 ? labelOnOneLine(text) : best;
  const { lines } = label;
  if (label !== best && label.width <= width) return { lines, isCut: true };
  const tooWide = lines.findIndex((line) => line.width > width);
  const kept = lines.slice(0, Math.min(count, tooWide < 0 ? count : tooWide + 1));
  const end = kept.pop();
  const cut = end && cutLine(end, width);
  return { lines: cut ? [...kept, cut] : kept, isCut: true };
}

function cutLine(line: LabelLine, width: number): LabelLine | undefined {
  let left = width;
  const spans = [];
  for (const span of line.spans) {
    const widthOf = (text: string): number => widthWithPictures(text, fontOf(span), span.size);
    if (span !== line.spans.at(-1) && span.width + widthOf(ellipsis) <= left) {
      spans.push(span);
      left -= span.width;
      continue;
    }
    let [fits, tooLong] = [0, span.text.length + 1];
    while (tooLong - fits > 1) {
      const middle = (fits + tooLong) >> 1;
      if (widthOf(span.text.slice(0, middle) + ellipsis) > left) tooLong = middle;
      else fits = middle;
    }
    // Never half a letter.
    const text = span.text.slice(0, letters.segment(span.text).containing(fits)?.index);
    // The ellipsis alone may use the margins.
    if (!spans.length && !text && widthOf(ellipsis) > left + textPad) return undefined;
    const end = text.trimEnd() + ellipsis;
    const endWidth = widthOf(end);
    return { ...line, spans: [...spans, { ...span, text: end, width: endWidth }], width: width - left + endWidth };
  }
  return line;
}

const letters = new Intl.Segmenter();
