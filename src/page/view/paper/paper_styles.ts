import { cascadingProperties } from '../../../shared/derive/paper_item';
import { LevelWidths } from '../../../shared/protocol/fields/paper';
import type { BoxShape, NodeHeight, PaperItemCoverImage } from '../../../shared/protocol/fields/paper_item';
import type { EntityStore } from '../../collection/entities';
import { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import {
  type ArrowColour,
  arrowColours,
  type ArrowStyleChoice,
  arrowStyles,
  type NodeColour,
  nodeColours,
} from '../../tvl/styles/swatches';
import type { ItemValues } from './edit/step';
import type { PaperView } from './paper';

// What each choice of a style writes on an item, and which choice an item shows. Nothing here writes.

export type StyleRule = (item: PaperItem) => ItemValues;
export type Size = 'small' | 'medium' | 'large';
export type CoverSize = NonNullable<PaperItemCoverImage['imageSize']>;
type Items = readonly PaperItem[];

const isCentre = (item: PaperItem): boolean => item.getType() === 'mainidea';
export const hasBox = (item: PaperItem): boolean => (item.getBoxShape() ?? 'none') !== 'none';
export const hasLine = (item: PaperItem): boolean => item.isNode() || item.getType() === 'relationship';
export const hasFill = (item: PaperItem): boolean => item.getType() !== 'relationship' && item.getType() !== 'category';

/** Its text and its picture stand on its line. */
export const isOnLine = (item: PaperItem, paper: Paper): boolean =>
  item.isNode() && paper.isOrganicTheme() && !hasBox(item);

/** A list of tasks takes the place of the picture in a box. */
export const showsPicture = (item: PaperItem, paper: Paper | undefined, store: EntityStore): boolean =>
  paper?.isRadialTheme() === true || !item.hasTasksAndBoardSupportsTaskBarV2(store);

// Colours and lines

export const withNodeColour =
  ({ start, end, text, stroke }: NodeColour): StyleRule =>
  (item) =>
    hasFill(item) ? { fillStartColour: start, fillEndColour: end, textColour: text, strokeColour: stroke } : {};

export const withArrowColour =
  ({ start, end }: Pick<ArrowColour, 'start' | 'end'>): StyleRule =>
  (item) => {
    if (!hasLine(item)) return {};
    return { edgeStartColour: start, edgeEndColour: end, ...(item.isNode() && !hasBox(item) && { strokeColour: end }) };
  };

export const withArrowStyle =
  ({ start, shape, middle, end }: ArrowStyleChoice): StyleRule =>
  (item) =>
    hasLine(item) ? { arrowStartStyle: start, edgeShape: shape, edgeStyle: middle, arrowEndStyle: end } : {};

/** The place in a table that all items have in common, else the one that stands for a mixture. */
function commonIndex(items: Items, indexOf: (item: PaperItem) => number, ofMixture: number): number {
  const [first = ofMixture, another] = new Set(items.map(indexOf));
  return another === undefined ? first : ofMixture;
}

export const getNodeColourIndex = (items: Items): number =>
  commonIndex(
    items.filter(hasFill),
    (item) => {
      const [start, end, stroke] = [item.getFillStartColour(), item.getFillEndColour(), item.getStrokeColour()];
      const fits = (own: string | undefined, offered: string): boolean =>
        own === offered || (own === '#FFFFFF' && offered === 'transparent');
      return nodeColours.findIndex((row) => fits(start, row.start) && fits(end, row.end) && stroke === row.stroke);
    },
    0,
  );

export const getArrowColourIndex = (items: Items): number =>
  commonIndex(
    items.filter(hasLine),
    (item) => {
      const [start, end] = [item.getEdgeStartColour(), item.getEdgeEndColour()];
      return arrowColours.findIndex(
        (row) => (row.start === start && row.end === end) || (row.stroke === start && row.stroke === end),
      );
    },
    0,
  );

const usualArrowStyle = 1;

export const getArrowStyleIndex = (items: Items, paper: Paper): number =>
  commonIndex(
    items.filter(hasLine),
    (item) => {
      const end = item.get('arrowEndStyle') ?? (paper.isCaptureTheme() ? 'arrow' : item.getArrowEndStyle());
      const own = [item.getArrowStartStyle(), item.getEdgeStyle(), item.getEdgeShape() ?? 'curve', end].join();
      const index = arrowStyles.findLastIndex((row) => [row.start, row.middle, row.shape, row.end].join() === own);
      return index < 0 ? usualArrowStyle : index;
    },
    usualArrowStyle,
  );

// Boxes

export function mayHaveNoBox(item: PaperItem, paper: Paper): boolean {
  if (item.isNode()) return paper.isOrganicTheme();
  return item.getType() === 'floatingidea' || (isCentre(item) && item.hasCoverImage());
}

function widthOfNewBox(item: PaperItem, paper: Paper): number {
  const own = item.getNodeWidth();
  if (own === 'user-w') return item.getWidth();
  const named = ({ 'small-w': 'SMALL', 'medium-w': 'MEDIUM', 'large-w': 'LARGE', 'auto-w': undefined } as const)[own];
  return LevelWidths[named ?? paper.getLevelWidths()[item.marks.depth ?? 0] ?? Paper.DefaultLevelWidth];
}

/** The open map, if there is one: a long name makes a line longer than the record has it. */
type Seen = Pick<PaperView, 'placeOf' | 'getBoundsForModel'> | undefined;

/**
 * A branch that gains or loses its box moves by that width, so that its line keeps its length. One that ends further out, for a long name,
 * has room for the box there: all that hangs on it stays.
 */
export const withShape =
  (shape: BoxShape, paper: Paper, seen?: Seen): StyleRule =>
  (item) => {
    const isBox = shape !== 'none';
    if (!hasFill(item) || (!isBox && !item.isNode() && !mayHaveNoBox(item, paper))) return {};
    if (shape === (item.getBoxShape() ?? 'none')) return { sticker: null };
    const isLeftToStyle = !isBox && item.isNode() && (item.styleProps.boxShape ?? 'none') === 'none';
    const values = { sticker: null, boxShape: isLeftToStyle ? null : shape };
    if (!item.isNode() || isBox === hasBox(item)) return values;
    const stored = Math.abs(item.getX());
    const end = Math.abs(seen?.placeOf(item).x ?? stored);
    const reach = isBox
      ? Math.max(end, stored + widthOfNewBox(item, paper))
      : Math.max(1, end - (seen?.getBoundsForModel(item)?.width ?? item.getWidth()));
    return { relative: { x: item.getX() > 0 ? reach : -reach, y: item.getY() }, ...values };
  };

export const withSticker =
  (sticker: string): StyleRule =>
  (item) =>
    isCentre(item) ? { coverImage: null, sticker, nodeHeight: 'medium-h', nodeWidth: 'medium-w' } : {};

/** A sticker keeps its proportions. */
export const withWidth =
  (size: Size): StyleRule =>
  (item) =>
    hasFill(item) ? { nodeWidth: `${size}-w`, ...(item.has('sticker') && { nodeHeight: `${size}-h` as const }) } : {};

const heightByCoverSize: Readonly<Record<CoverSize, NodeHeight>> = {
  small: 'auto-h',
  medium: 'small-h',
  large: 'medium-h',
  giant: 'large-h',
};
export const coverSizes: readonly CoverSize[] = ['small', 'medium', 'large', 'giant'];
const coverSizeOfHeight = (height: NodeHeight): CoverSize =>
  coverSizes.find((size) => heightByCoverSize[size] === height) ?? 'small';

/** A picture beside the text grows with the box. */
export const withHeight =
  (nodeHeight: NodeHeight): StyleRule =>
  (item) => {
    if (!hasFill(item) || item.has('sticker') || item.getNodeHeight() === nodeHeight) return {};
    const follows = item.isCoverImageAligned() && item.getBoxShape() !== 'none';
    return {
      nodeHeight,
      ...(nodeHeight === 'auto-h' && item.getNodeWidth() === 'user-w' && { nodeWidth: 'auto-w' as const }),
      ...(follows && withCover({ imageSize: coverSizeOfHeight(nodeHeight) })(item)),
    };
  };

/** The box keeps the size that it has now, whatever its text does. */
export const withOwnSize =
  (drawnSizeOf: (item: PaperItem) => { width: number; height: number } | undefined): StyleRule =>
  (item) => {
    const values = withHeight('user-h')(item);
    if (!values.nodeHeight) return values;
    const { width, height } = drawnSizeOf(item) ?? item.attributes;
    return { ...values, nodeWidth: 'user-w', width: Math.round(width), height: Math.round(height) };
  };

// Pictures

export const withCover =
  (changes: Partial<PaperItemCoverImage>): StyleRule =>
  (item) => {
    const cover = item.get('coverImage');
    return cover ? { coverImage: { ...cover, ...changes } } : {};
  };

/** A picture that fills its box is as large as that. */
export const getCoverSize = (item: PaperItem): CoverSize =>
  item.isCoverImageAligned() ? (item.getCoverImageSize() ?? 'medium') : coverSizeOfHeight(item.getNodeHeight());

/** Beside the text it leaves a height that was drawn by hand alone. */
export const withCoverSize =
  (imageSize: CoverSize): StyleRule =>
  (item) => {
    const keepsHeight = item.getNodeHeight() === 'user-h' && item.isCoverImageAligned();
    return { ...withCover({ imageSize })(item), ...(!keepsHeight && { nodeHeight: heightByCoverSize[imageSize] }) };
  };

/** An item whose picture was all there was to see gets a box again. */
export const withoutCover: StyleRule = (item) => ({
  coverImage: null,
  ...(item.get('boxShape') === 'none' && { boxShape: 'stadium' as const }),
});

// The map's style

/** What the map gives the item becomes its own, to be handed down. */
export const withStyleAsOwn: StyleRule = (item) =>
  Object.fromEntries(
    cascadingProperties
      .filter((name) => !item.has(name) && item.styleProps[name] && item.styleProps[name] !== 'none')
      .map((name) => [name, item.styleProps[name]]),
  );

const bornWith: Partial<Record<string, ItemValues>> = {
  relationship: { edgeStyle: 'dashed', arrowStartStyle: 'dot', arrowEndStyle: 'arrow' },
  floatingidea: { boxShape: 'none', fillStartColour: 'transparent', fillEndColour: 'transparent' },
};

export const withoutOwnStyle =
  (paper: Paper, seen?: Seen): StyleRule =>
  (item) => {
    if (item.getType() === 'category') return {};
    const names = cascadingProperties.filter((name) => name !== 'strokeWidth');
    const { relative } = withShape(item.styleProps.boxShape ?? 'none', paper, seen)(item);
    return {
      ...Object.fromEntries(names.map((name) => [name, null])),
      sticker: null,
      ...(relative && paper.isOrganicTheme() && { relative }),
      ...bornWith[item.getType()],
    };
  };
