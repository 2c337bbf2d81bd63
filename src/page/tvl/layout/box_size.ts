import { type LevelWidth, LevelWidths } from '../../../shared/protocol/fields/paper';
import type { BoxShape, NodeHeight, NodeWidth } from '../../../shared/protocol/fields/paper_item';
import { standardFontFamily } from '../../base/text/font_families';
import { heightAround } from '../../canvas/layout/text_in_outline';
import type { Paper } from '../../model/paper';
import { labelOnOneLine, type Paragraph, shortLabel, wrapLabel } from './label';
import { type LayoutTreeNode, noRoom, type Room } from './tree_node';

const leastHeight = 42;
const leastIdeaHeight = 66;
/** An idea is as wide as its text, between these. */
const ideaWidths: Readonly<Record<NodeWidth, readonly [least: number, most: number]>> = {
  'auto-w': [130, 320],
  'small-w': [90, 200],
  'medium-w': [130, 320],
  'large-w': [200, 440],
  'user-w': [130, 320],
};
const captureWidths = { least: 140, most: 340 };
/** Longer texts fade out, but for the name of an idea. */
const mostHeights: Partial<Record<NodeHeight, readonly [branch: number, idea: number]>> = {
  'small-h': [60, 120],
  'medium-h': [120, 240],
  'large-h': [200, 360],
};
/** In letters: what an idea has beyond that is a text. */
const longestName = 250;
/** Of an idea whose name needs more room, width by height. */
const proportions = 13 / 8;
/** So high a sticker may be in any width: two usual lines have room in it. */
const usualFrame = 260;
/** Outlines that cut the corners off need more room around the text: to the sides, and above and below. */
const extraPadding: Partial<Record<BoxShape, readonly [x: number, y: number]>> = {
  oval: [8, 5],
  cloud: [12, 10],
  stadium: [6, 0],
  speech: [8, 7],
  bulge: [3, 3],
  disc: [0, 4],
  tilted: [3, 3],
  brackets: [5, 0],
  curlyBrackets: [7, 0],
  mathBrackets: [5, 0],
};

export function basicRoom({ parent, model, organic }: LayoutTreeNode): Room {
  if (organic) return { ...noRoom };
  const [extraX = 0, extraY = 0] = extraPadding[model.getBoxShape() ?? 'none'] ?? [];
  const [x, y] = parent ? [10 + extraX, 8 + extraY] : [24 + extraX, 14 + extraY];
  const minHeight = parent ? leastHeight : leastIdeaHeight;
  return { top: y, right: x, bottom: y, left: x, minWidth: 0, minHeight, above: 0, below: 0 };
}

/** Every branch is made with the medium class: that one says nothing, and the width of its level counts. */
const branchWidth = (own: NodeWidth, level: LevelWidth): number =>
  LevelWidths[own === 'small-w' ? 'SMALL' : own === 'large-w' ? 'LARGE' : level] ?? LevelWidths.MEDIUM;

/** For the words that stand in place of an item. */
export function sizeOfMark(text: string): Pick<LayoutTreeNode, 'label' | 'room' | 'width' | 'height'> {
  const looks = {
    size: 14,
    style: 'normal',
    weight: 'normal',
    decor: 'none',
    color: '',
    fontFamily: standardFontFamily,
  };
  const label = labelOnOneLine([[{ text, ...looks }]]);
  return { label, room: noRoom, width: 2 * Math.ceil(label.width / 2 + 10), height: leastHeight };
}

const isSize = (size: number): boolean => Number.isFinite(size) && size > 0;

/** What a long word may add to the width of a level, in letters of the usual size: with more, a box no longer looks like a branch. */
const mostForWord = 150;

/** Of a box with all that it holds. */
interface Widths {
  least: number;
  /** At which lines break. */
  usual: number;
  /** For the sake of a long word. */
  most: number;
}

const isSized = ({ model }: LayoutTreeNode): boolean => model.getNodeWidth() === 'user-w' && isSize(model.getWidth());

function widthsOf(node: LayoutTreeNode, size: number, level: LevelWidth, isOrganicMap: boolean): Widths {
  const { model, parent, room } = node;
  const widthClass = model.getNodeWidth();
  if (isSized(node)) return { least: model.getWidth(), usual: model.getWidth(), most: model.getWidth() };
  // A list below the words is as wide as they are, and gets lower with that.
  const wide = (width: number, share: number): number => (room.list === undefined ? width : width * share);
  if (!parent) {
    const [least, usual] = ideaWidths[widthClass] ?? ideaWidths['medium-w'];
    return { least, usual: wide(usual, 1.3), most: usual * (isOrganicMap || room.rim ? 1.3 : 1.8) };
  }
  if (node.isOneSided) {
    const { least, most } = captureWidths;
    return { least, usual: wide(most, 1.3), most: 1.3 * most };
  }
  const least = branchWidth(widthClass, level);
  // Large letters would stand one word to a line.
  const scale = Math.max(1, 1 + (size - 18) / 10);
  const most = isOrganicMap ? 1.6 * least : least + mostForWord;
  return { least, usual: wide(least * scale, 1.6), most: most * scale };
}

/** Breaks the text into lines, and makes the box as wide as they need. */
function fitWidth(node: LayoutTreeNode, paragraphs: readonly Paragraph[], widths: Widths, isOrganicMap: boolean): void {
  const { room, parent } = node;
  const padding = room.left + room.right;
  node.width = Math.max(widths.least, room.minWidth);
  const short = shortLabel(paragraphs, node.width - padding);
  if (short) {
    node.label = short;
    return;
  }
  const textWidth = (width: number): number => Math.max(1, Math.max(width, room.minWidth) - padding);
  const [usual, most] = [textWidth(widths.usual), textWidth(widths.most)];
  // On an organic map a box keeps its outer end, and would grow over its line.
  node.label = wrapLabel(paragraphs, usual, most, isOrganicMap ? usual : most);
  if (!isSized(node)) node.width = Math.max(node.width, Math.ceil(node.label.width + padding));
  // A long word must not make all levels equally wide.
  if (parent && !isOrganicMap && node.label.width > usual) pad(node, (widths.least - LevelWidths.SMALL) / 8);
}

function pad(node: LayoutTreeNode, side: number): void {
  const { left, right } = node.room;
  node.room = { ...node.room, left: left + side, right: right + side };
  if (!isSized(node)) node.width += 2 * side;
}

/**
 * Keeps the text clear of the round ends of a pill, which gets as wide as makes it smallest. Answers how high it must be: `least`, or more.
 */
function fitPill(node: LayoutTreeNode, paragraphs: readonly Paragraph[], least: number): number {
  const { room, label, model, width } = node;
  const plain = basicRoom(node);
  const padding = room.left + room.right;
  const [besideX, besideY] = [padding - plain.left - plain.right, room.top + room.bottom - plain.top - plain.bottom];
  const isCentred = (model.getFontAlign() ?? 'center') === 'center';
  let best = { side: 0, label, height: least, cost: Infinity };
  for (let side = 0; side < width / 4; side += 4) {
    const textRoom = width - padding - (isSized(node) ? 2 * side : 0);
    const [boxWidth, text] = isSized(node) ? [width, wrapLabel(paragraphs, textRoom)] : [width + 2 * side, label];
    const block = { width: (isCentred ? text.width : textRoom) + besideX, height: text.height + besideY };
    const lines = isCentred && !besideX && !besideY ? text.lines : [block];
    const height = Math.max(least, text.height + room.top + room.bottom, heightAround(lines, 'pill', boxWidth));
    const cost = boxWidth + height;
    if (cost < best.cost) best = { side, label: text, height, cost };
  }
  node.label = best.label;
  pad(node, best.side);
  return best.height;
}

/** A little of the room around the text may go before it fades out. */
export const isCutOff = ({ label, room, height }: LayoutTreeNode): boolean =>
  label.height > height - room.top - room.bottom + 8;

/** Gives the node its label and the size that this needs within its `room`. With `wholeIn` all of a name is shown in about this width. */
export function fitBox(
  node: LayoutTreeNode,
  paragraphs: readonly Paragraph[],
  level: LevelWidth,
  paper: Paper,
  wholeIn = 0,
): void {
  const { model, parent, room } = node;
  const isOrganicMap = paper.isOrganicTheme();
  if (node.organic) {
    node.label = labelOnOneLine(paragraphs);
    node.width = 1;
    node.height = Math.max(leastHeight, node.label.height);
    return;
  }
  const { size = 0 } = paragraphs[0]?.[0] ?? {};
  const [{ rim, list }, heightClass] = [node.room, model.getNodeHeight()];
  const isHeightSized = heightClass === 'user-h' && isSize(model.getHeight()) && list === undefined;
  const widths = widthsOf(node, size, level, isOrganicMap);
  if (rim || !isSized(node)) widths.usual = Math.max(widths.usual, wholeIn);
  fitWidth(node, paragraphs, widths, isOrganicMap);
  let around = 0;
  // A single line fits into any, and a list of tasks or a sticker has an outline of its own.
  if (model.getBoxShape() === 'stadium' && list === undefined && !rim && node.label.height > 2 * size) {
    around = fitPill(node, paragraphs, isHeightSized ? model.getHeight() : node.room.minHeight);
  }
  if (rim && model.getNodeWidth() !== 'user-w')
    node.width = Math.max(node.width, node.label.width / (1 - 2 * rim.side));
  if (!parent && !isSized(node)) node.width = 2 * Math.ceil(node.width / 2);
  const { top, bottom, minHeight } = node.room;
  if (isHeightSized) {
    node.height = Math.max(model.getHeight(), minHeight > leastIdeaHeight ? minHeight : 0);
    return;
  }
  const isName = (): boolean => paragraphs.flat().reduce((sum, { text }) => sum + text.length, 0) <= longestName;
  // While somebody writes, a text keeps the form that it had as a name.
  const isWhole = !parent && !wholeIn && (node.preview !== undefined || isName());
  const limit = mostHeights[heightClass]?.[parent ? 0 : 1] ?? Infinity;
  const most = wholeIn || (node.preview && parent) ? Infinity : limit;
  const height = Math.min(most + (list ?? 0), Math.max(around, node.label.height + top + bottom));
  const framed = rim ? Math.min(most, node.label.height / (1 - rim.top - rim.bottom)) : 0;
  node.height = 2 * Math.ceil(Math.max(minHeight, height, framed) / 2);
  if (rim) {
    node.room = { ...node.room, top: Math.floor(rim.top * node.height), bottom: Math.floor(rim.bottom * node.height) };
  }
  if (!isWhole || !isCutOff(node)) return;
  const { label } = node;
  // Narrow lines end early: wider ones would need less.
  const filled = label.lines.reduce((sum, line) => sum + (line.height * line.width) / label.width, 0);
  // Where branches make no room for it, it would lie over their names: it only gets higher.
  const isWidthKept = isOrganicMap && !paper.isLayoutOn();
  let { width } = node;
  if (!isWidthKept && rim) {
    const framedIn = (wide: number): number =>
      wrapLabel(paragraphs, wide * (1 - 2 * rim.side)).height / (1 - rim.top - rim.bottom);
    while (framedIn(width) > Math.max(usualFrame, width / proportions)) width *= 1.03;
  } else if (!isWidthKept) width = Math.max(width, Math.sqrt(proportions * width * (filled + top + bottom)));
  node.room = rim ? { ...room, left: rim.side * width, right: rim.side * width } : room;
  fitBox(node, paragraphs, level, paper, width);
}
