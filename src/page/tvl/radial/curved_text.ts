import { fontOf, type LabelLine, lineHeight, type Paragraph, widthWithPictures, wrapLabel } from '../layout/label';
import { type Arc, convertX } from './arcs';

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
const ellipsis = '…';

/** No line bends further than most of half a turn. */
export const roomInSegment = ({ dx, y, dy }: Arc): TextRoom => ({
  widthFor: (height) => convertX(Math.min(dx, 0.42)) * (y + dy / 2 - height / 3) - 2 * textPad,
  height: dy - 2 * textPad,
  mostLines: 3,
});

export const roomInDisc = (radius: number): TextRoom => ({
  widthFor: (height) => 2 * Math.sqrt(Math.max(0, radius ** 2 - (height / 2) ** 2)) - 2 * textPad,
  height: 1.2 * radius,
  mostLines: 6,
});

/** Words are never torn apart. What does not fit ends in an ellipsis; where not even that fits there are no lines. */
export function fitText(paragraphs: readonly Paragraph[], room: TextRoom): readonly LabelLine[] {
  let last: { lines: readonly LabelLine[]; count: number; width: number } | undefined;
  for (const scale of scales) {
    const scaled = paragraphs.map((spans) =>
      spans.map((span) => ({ ...span, size: Math.max(Math.min(leastSize, span.size), Math.round(span.size * scale)) })),
    );
    const height = lineHeight * Math.max(1, ...scaled.flat().map(({ size }) => size));
    const mostLines = Math.max(1, Math.min(room.mostLines, Math.floor(room.height / height)));
    for (let count = 1; count <= mostLines; count++) {
      const width = room.widthFor(count * height);
      const label = wrapLabel(scaled, Math.max(1, width), Infinity);
      if (label.lines.length <= count && label.width <= width && label.height <= room.height) return label.lines;
      last = { lines: label.lines, count, width };
    }
  }
  if (!last) return [];
  const { lines, count, width } = last;
  const tooWide = lines.findIndex((line) => line.width > width);
  const kept = lines.slice(0, Math.min(count, tooWide < 0 ? count : tooWide + 1));
  const end = kept.pop();
  const cut = end && cutLine(end, width);
  return cut ? [...kept, cut] : kept;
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
