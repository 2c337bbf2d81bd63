import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItemCoverImage } from '../../../../shared/protocol/fields/paper_item';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { absoluteToRelativePoint } from '../../../tvl/renderer/shape/core/chord';
import { inOneStep, type ItemValues } from '../edit/step';
import type { MindMap } from '../mindmap';
import { startDrag } from './dragging';
import { type GestureSteps, type Hand, trackGesture } from './gesture';
import { controlPointsOf, resizedPicture, turnAround, withPoint } from './shape_rules';

const leastBox = { width: 60, height: 42 };
const leastBoxWithTasks = { width: 200, height: 80 };
const turningHandle = 5;
/** In pixels: a press on a bend that strays no further selects the item. */
const clickSlack = 4;

/** What a press on an item begins: its handles shape it, anything else carries it. */
export function followItemPresses(map: MindMap): void {
  const pointsOf = (item: PaperItem): readonly Point[] | undefined =>
    map.layout.lookupNode(item.id)?.branchShape?.guidePoints;
  map.provide({
    addControlPoint: (item, at, points = pointsOf(item)) => points && bend(map, item, withPoint(points, at)),
  });
  map.on('itemPress', (press, item) => {
    const node = map.layout.lookupNode(item.id);
    if (!node || !(press.target instanceof Element)) return;
    const handle = press.target.closest('.control-point, .image-control, .branch-image');
    const index = Number(handle?.getAttribute('data-index'));
    if (handle?.matches('.control-point')) pressControlPoint(map, press, item, pointsOf(item) ?? [], index);
    else if (handle?.matches('.image-control')) startImageControlDrag(map, press, node, index);
    else if (handle && node.organic) startImageDrag(map, press, node);
    else startDrag(map, press, item);
  });
}

function mayShape(map: MindMap, item: PaperItem): boolean {
  if (map.presentingBookmarks || !item.canEditInCaptureMode(map.entityManager)) return false;
  return map.updatePermissionCheck('paperItem/update', item);
}

/** The item shows the values for each place of the pointer on this screen only. The last ones are written, once. */
function reshape(
  map: MindMap,
  press: PointerEvent,
  item: PaperItem,
  cursor: string,
  valuesFor: (hand: Hand) => ItemValues | undefined,
  slack = 2,
): void {
  const { layout } = map;
  const show = (values: ItemValues | undefined): void => {
    item.marks.tried = values;
    layout.invalidate(item);
  };
  let shown: ItemValues | undefined;
  const steps: GestureSteps = {
    move: (hand) => {
      shown = valuesFor(hand) ?? shown;
      if (!shown) return;
      show(shown);
      layout.performLayout({ animate: false });
    },
    clear: () => show(undefined),
    drop: () => {
      // The room that was made meanwhile is no place where anybody has put something.
      map.runLayout({ animate: false });
      inOneStep(map, (step) => step.update(item, shown ?? {}));
      map.runLayout({ animate: false });
    },
  };
  trackGesture(map, press, {
    kind: 'shape',
    item,
    cursor,
    slack,
    start: () => (mayShape(map, item) ? steps : undefined),
  });
}

// Lines

/** The last bend of a line stays. */
function bend(map: MindMap, item: PaperItem, points: readonly Point[]): void {
  const controlPoints = controlPointsOf(points);
  if (controlPoints.length && mayShape(map, item)) inOneStep(map, (step) => step.update(item, { controlPoints }));
}

/** Drags one of the points of a branch or relationship, counted from its start; with Shift takes it away. */
export function pressControlPoint(
  map: MindMap,
  press: PointerEvent,
  item: PaperItem,
  points: readonly Point[],
  index: number,
): void {
  const point = points[index];
  if (!point) return;
  if (press.shiftKey) return bend(map, item, points.toSpliced(index, 1));
  const movedBy = ({ dx, dy }: Hand): ItemValues => ({
    controlPoints: controlPointsOf(points.with(index, { x: point.x + dx, y: point.y + dy })),
  });
  // The handle stands where the line is clicked most: in its middle.
  reshape(map, press, item, 'move', movedBy, clickSlack);
}

// Pictures

/** The picture on an organic branch: where it stands, and the values that put it elsewhere. Its line stays as long as it was for it. */
function pictureOf({ model, branchShape, seenPlace: relative }: LayoutTreeNode) {
  const [cover, rect, start, end] = [
    model.get('coverImage'),
    branchShape?.imageBounds,
    branchShape?.getStart(),
    branchShape?.getEnd(),
  ];
  if (!cover || !rect || !start || !end) return undefined;
  const at = ({ x, y, width, height }: Rect, more?: Partial<PaperItemCoverImage>): ItemValues => ({
    coverImage: { ...cover, position: absoluteToRelativePoint(start, end, x, y), width, height, ...more },
    ...(relative && { relative }),
  });
  return { rect: { x: rect.x, y: rect.y, width: rect.width, height: rect.height }, rotation: cover.rotation ?? 0, at };
}

/** A floating idea is sized and turned as a whole. */
function ideaAsPicture({ model, left, top, width, height }: LayoutTreeNode): ReturnType<typeof pictureOf> {
  const at = (rect: Rect, more?: Partial<PaperItemCoverImage>): ItemValues => ({
    relative: { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 },
    width: rect.width,
    height: rect.height,
    nodeWidth: 'user-w',
    nodeHeight: 'user-h',
    rotation: more?.rotation ?? model.getRotation(),
  });
  return { rect: { x: left, y: top, width, height }, rotation: model.getRotation(), at };
}

function startImageDrag(map: MindMap, press: PointerEvent, node: LayoutTreeNode): void {
  const picture = pictureOf(node);
  if (!picture) return;
  const { rect, at } = picture;
  reshape(map, press, node.model, 'move', ({ dx, dy }) => at({ ...rect, x: rect.x + dx, y: rect.y + dy }));
}

/** The corners size the picture, in its proportions unless Ctrl or Cmd is held; the handle below it turns it. */
function startImageControlDrag(map: MindMap, press: PointerEvent, node: LayoutTreeNode, index: number): void {
  const picture = node.model.getType() === 'floatingidea' ? ideaAsPicture(node) : pictureOf(node);
  if (!picture || !(index >= 1 && index <= turningHandle)) return;
  const { rect, rotation, at } = picture;
  const centre = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
  const from = map.scroller.toMap(press);
  const [sin, cos] = [Math.sin((rotation * Math.PI) / 180), Math.cos((rotation * Math.PI) / 180)];
  reshape(map, press, node.model, 'grabbing', ({ dx, dy, hasCommand, at: to }) => {
    if (index === turningHandle) return at(rect, { rotation: Math.round(rotation + turnAround(centre, from, to)) });
    // Along the picture's own sides.
    const resized = resizedPicture(rect, index, dx * cos + dy * sin, dy * cos - dx * sin, hasCommand);
    return resized && at(resized);
  });
}

// Boxes

/** The lower outer corner follows the pointer. The inner edge of a branch stays, and the centre of an idea. */
export function startBoxResizeControlDrag(map: MindMap, press: PointerEvent, node: LayoutTreeNode): void {
  const { model, parent, width, height, dx: x, dy: y } = node;
  const least = model.hasTasksAndBoardSupportsTaskBarV2(map.entityManager) ? leastBoxWithTasks : leastBox;
  const side = !parent || node.right ? 1 : -1;
  reshape(map, press, model, side > 0 ? 'nwse-resize' : 'nesw-resize', ({ dx, dy }) => {
    const wanted = Math.round(Math.max(least.width, width + (parent ? side : 2) * dx));
    return {
      width: wanted,
      height: Math.round(Math.max(least.height, height + 2 * dy)),
      nodeWidth: 'user-w',
      nodeHeight: 'user-h',
      ...(parent && { relative: { x: x + side * (wanted - width), y } }),
    };
  });
}
