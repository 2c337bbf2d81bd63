import { heightAround, type Outline } from '../../../canvas/layout/text_in_outline';
import { textWidth } from '../../../base/measure/text_width';
import { fontFamilyOf, fontOf, lineHeight, type Paragraph, runsIn, wrapLabel } from '../../../tvl/layout/label';
import { isCollection, type Item, kindOf, richTextOf, sizeOf } from '../elements';
import type { Canvas } from './canvas';
import type { Size } from './geometry';

const outlines: ReadonlyMap<string | null, Outline> = new Map([
  ['diamond', 'diamond'],
  ['ellipse', 'ellipse'],
  ['circle', 'ellipse'],
  ['rounded', 'pill'],
]);
/** As the style sheet has them. */
const [fontSize, lineHeightOnBoard, paddingOfCollections] = [17, 1.4, 12];
/** Above and below the text. */
const leastGap = 9;
/** The row of marks below the text. */
const marksSize: Size = { width: 80, height: 28 };
/** The parts of a shape's width that its text may take. */
const shares = [0.5, 0.55, 0.6, 0.65, 0.7, 0.75, 0.8, 0.85, 0.9];
/** Rather than tear a word apart, a shape gets higher by this much. */
const worthOfWholeWords = 1.5;

/** A list gives all that it holds its own width, and a group no more than that. */
function widthOf({ scene }: Canvas, item: Item, widthOfHolder?: number): number {
  const { width } = sizeOf(item.attributes);
  const holder = scene.collectionOf(item);
  if (!holder) return width;
  const room = (widthOfHolder ?? sizeOf(holder.attributes).width) - 2 * paddingOfCollections;
  return kindOf(holder.attributes) === 'list' ? room : Math.min(width, room);
}

/** On a whiteboard the blank at the end of a line takes room, too. */
const widestBlankIn = (text: readonly Paragraph[]): number =>
  Math.max(0, ...text.flat().map((run) => textWidth(' ', fontOf(run), run.size)));

/**
 * The rows and columns of a shape: in the middle ones its text lies clear of the outline. They are parts of the whole, so that the shape
 * grows with its text; how wide the text is best set is reckoned without asking the page.
 */
export function gridInShape(canvas: Canvas, item: Item, hasMarks: boolean, width = widthOf(canvas, item)): string {
  const { board, entityManager, editing } = canvas;
  const outline = outlines.get(item.get('boxShape'));
  if (!outline) return '14px minmax(auto, 1fr) 14px / 22px minmax(0, 1fr) 22px';
  const written = editing.item === item ? editing.editor?.getDocument() : undefined;
  const text = runsIn(written ?? richTextOf(item), fontSize, fontFamilyOf(board, entityManager));
  const longestWord = wrapLabel(text, 1, Infinity).width;
  const blank = widestBlankIn(text);
  const isCentred = item.get('textProperties').align === 'center';
  let best = { share: 0.5, part: 0.5, cost: Infinity };
  for (const share of shares) {
    const room = share * width - blank;
    const wrapped = wrapLabel(text, room).lines;
    const lines: Size[] = wrapped.map((line) => ({
      width: isCentred ? line.width + blank : room,
      height: (line.height * lineHeightOnBoard) / lineHeight,
    }));
    if (!lines.length) lines.push({ width: 0, height: fontSize * lineHeightOnBoard });
    if (hasMarks) lines.push(marksSize);
    const textHeight = lines.reduce((sum, line) => sum + line.height, 0);
    const height = Math.max(heightAround(lines, outline, width), textHeight + 2 * leastGap);
    // No blank follows the last word: where that decides about a line, the shape would come out too low.
    const isClose = wrapLabel(text, room + blank).lines.length < wrapped.length;
    const cost = height * (longestWord > room || isClose ? worthOfWholeWords : 1);
    if (cost < best.cost) best = { share, part: textHeight / height, cost };
  }
  // Parts below 1 would not count in full.
  const tracks = (part: number): string => `${100 * (1 - part)}fr ${200 * part}fr ${100 * (1 - part)}fr`;
  const columns = `minmax(0, 1fr) ${100 * best.share}% minmax(0, 1fr)`;
  return `${tracks(best.part)} / ${columns}`;
}

/** While a shape, or what holds it, is being sized by hand, no record tells how wide it is. */
export function refitText(canvas: Canvas, item: Item, width: number): void {
  if (isCollection(item)) {
    for (const row of canvas.edits.rowsOf(item)) refitText(canvas, row, widthOf(canvas, row, width));
    return;
  }
  const inside = canvas.scene.elOf(item)?.querySelector<HTMLElement>(':scope > .inside');
  if (!inside) return;
  const hasMarks = inside.querySelector('.marks') !== null;
  inside.style.gridTemplate = gridInShape(canvas, item, hasMarks, width);
}
