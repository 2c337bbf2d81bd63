import { type LevelWidth, LevelWidths } from '../../../shared/protocol/fields/paper';
import type { BoxShape, NodeHeight, NodeWidth } from '../../../shared/protocol/fields/paper_item';
import { standardFontFamily } from '../../base/text/font_families';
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
/** Longer texts fade out. */
const mostHeights: Partial<Record<NodeHeight, readonly [branch: number, idea: number]>> = {
  'small-h': [60, 120],
  'medium-h': [120, 240],
  'large-h': [200, 360],
};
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

/** Gives the node its label and the size that this needs within its `room`. */
export function fitBox(node: LayoutTreeNode, paragraphs: readonly Paragraph[], level: LevelWidth): void {
  const { model, room, parent } = node;
  if (node.organic) {
    node.label = labelOnOneLine(paragraphs);
    node.width = 1;
    node.height = Math.max(leastHeight, node.label.height);
    return;
  }
  const [widthClass, heightClass] = [model.getNodeWidth(), model.getNodeHeight()];
  const padding = room.left + room.right;
  const wrap = (width: number, mostWidth: number): number => {
    // A list below the words is as wide as they are, and gets lower with that.
    const usualWidth = room.list === undefined ? width : mostWidth;
    const [usual = width, most = mostWidth] = [usualWidth, mostWidth].map((each) => Math.max(each, room.minWidth));
    node.label = wrapLabel(paragraphs, Math.max(1, usual - padding), Math.max(1, most - padding));
    return Math.max(room.minWidth, Math.ceil(node.label.width + padding));
  };
  if (widthClass === 'user-w' && isSize(model.getWidth())) {
    wrap(model.getWidth(), model.getWidth());
    node.width = Math.max(model.getWidth(), room.minWidth);
  } else if (parent && node.isOneSided) {
    node.width = Math.max(captureWidths.least, wrap(captureWidths.most, 1.3 * captureWidths.most));
  } else if (parent) {
    const width = branchWidth(widthClass, level);
    const short = shortLabel(paragraphs, width - padding);
    // Large letters would stand one word to a line.
    const widest = width * Math.max(1, 1 + ((paragraphs[0]?.[0]?.size ?? 0) - 18) / 10);
    node.width = Math.max(width, short ? room.minWidth : wrap(widest, 1.6 * widest));
    node.label = short ?? node.label;
  } else {
    const [least, most] = ideaWidths[widthClass] ?? ideaWidths['medium-w'];
    node.width = 2 * Math.ceil(Math.max(least, wrap(most, 1.3 * most)) / 2);
  }
  const { rim } = room;
  if (rim && widthClass !== 'user-w') {
    node.width = Math.max(node.width, 2 * Math.ceil(node.label.width / (1 - 2 * rim.side) / 2));
  }
  if (heightClass === 'user-h' && isSize(model.getHeight()) && room.list === undefined) {
    node.height = Math.max(model.getHeight(), room.minHeight > leastIdeaHeight ? room.minHeight : 0);
    return;
  }
  const most = node.preview ? Infinity : (mostHeights[heightClass]?.[parent ? 0 : 1] ?? Infinity);
  const height = Math.min(most + (room.list ?? 0), node.label.height + room.top + room.bottom);
  const framed = rim ? Math.min(most, node.label.height / (1 - rim.top - rim.bottom)) : 0;
  node.height = 2 * Math.ceil(Math.max(room.minHeight, height, framed) / 2);
  if (rim)
    node.room = { ...room, top: Math.floor(rim.top * node.height), bottom: Math.floor(rim.bottom * node.height) };
}
