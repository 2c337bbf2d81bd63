import { fontOf, type LabelLine, lineHeight, type Paragraph, widthWithPictures, wrapLabel } from '../layout/label';
import { type Arc, convertX, widthOf } from './arcs';

/** The room for a text: how wide lines may be that are so high together. */
export interface TextRoom {
  widthFor(height: number): number;
  height: number;
  mostLines: number;
}

/** A text shrinks a little before it is cut. */
const scales = [1, 0.85, 0.72, 0.6];
const leastSize = 11;
const textPad = 9;
/** So far into a segment reach the marks on its outer edge. */
const markReach = 15;
/** In narrow segments: to either end of a line, and beside the lines, which bring some room with them. */
const [endPad, sidePad] = [6, 3];
/** There lines stand closer together. */
export const closeness = 0.86;
const ellipsis = '…';

/** No line bends further than most of half a turn. */
export const roomAlongRing = ({ dx, y, dy }: Arc): TextRoom => ({
  widthFor: (height) => convertX(Math.min(dx, 0.42)) * (y + dy / 2 - height / 3) - 2 * textPad,
  height: dy - 2 * markReach,
  mostLines: 3,
});

/** Segments narrow inwards: the more lines, the further out they must begin to stay between the edges. */
const beginOutwards = ({ dx, y }: Arc, height: number): number =>
  Math.max(y + endPad, (height * closeness + sidePad) / convertX(dx));

/** For a text that runs outwards. */
export const roomOutwards = (arc: Arc): TextRoom => ({
  widthFor: (height) => arc.y + arc.dy - endPad - beginOutwards(arc, height),
  height: (widthOf(arc) - sidePad) / closeness,
  mostLines: 6,
});

/** Such a text stands in the middle, or as much further out as it needs. */
export function centreOutwards(arc: Arc, lines: readonly LabelLine[]): number {
  const height = lines.reduce((sum, line) => sum + line.height, 0);
  const width = Math.max(0, ...lines.map((line) => line.width));
  return Math.max(arc.y + arc.dy / 2, beginOutwards(arc, height) + width / 2);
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

/** Words are never torn apart. What does not fit ends in an ellipsis; where not even that fits there are no lines. */
export function fitText(paragraphs: readonly Paragraph[], room: TextRoom): FittedText {
  let best: { lines: readonly LabelLine[]; count: number; width: number; held: number } | undefined;
  for (const scale of scales) {
    const scaled = paragraphs.map((spans) =>
      spans.map((span) => ({ ...span, size: Math.max(Math.min(leastSize, span.size), Math.round(span.size * scale)) })),
    );
    const height = lineHeight * Math.max(1, ...scaled.flat().map(({ size }) => size));
    const mostLines = Math.max(1, Math.min(room.mostLines, Math.floor(room.height / height)));
    for (let count = 1; count <= mostLines; count++) {
      const width = room.widthFor(count * height);
      const label = wrapLabel(scaled, Math.max(1, width), Infinity);
      if (label.lines.length <= count && label.width <= width && label.height <= room.height)
        return { lines: label.lines, isCut: false };
      // Where more lines are much shorter, they hold less.
      const held = (count * width) / height;
      if (!best || held >= best.held) best = { lines: label.lines, count, width, held };
    }
  }
  if (!best) return { lines: [], isCut: true };
  const { lines, count, width } = best;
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
    let text = '';
    for (const { segment } of letters.segment(span.text)) {
      if (widthOf(text + segment + ellipsis) > left) break;
      text += segment;
    }
    // The ellipsis alone may use the margins.
    if (!spans.length && !text && widthOf(ellipsis) > left + textPad) return undefined;
    return { ...line, spans: [...spans, { ...span, text: text.trimEnd() + ellipsis }] };
  }
  return line;
}

const letters = new Intl.Segmenter();
