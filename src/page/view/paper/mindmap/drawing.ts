import { curveCatmullRom, line } from 'd3-shape';
import type { Point } from '../../../../shared/protocol/fields/entries';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { BranchEdgeStyle } from '../../../tvl/renderer/shape/calculator/util/branch_edge_styles';
import { absoluteToRelativePoints } from '../../../tvl/renderer/shape/core/chord';
import { lineColours } from '../../paper_item/colours';
import { setAttributes, svgElement } from '../../paper_item/svg';
import { doAdd, doAddPermissionCheck } from '../edit/adding';
import type { MindMap } from '../mindmap';
import { caughtUp, type GestureSteps, type Hand, trackGesture } from './gesture';
import { branchValues } from './insertion';
import { slotAt } from './placement';
import { SlotMarker } from './slot_marker';

/** In map units: from here on a branch in a tree style is meant; between two bends of a freehand line; around a drop target. */
const [leastReach, bendDistance, dropRadius] = [80, 50, 28];
const previewBox = { width: 225, height: 42 };

const pathThrough = line<Point>(
  ({ x }) => x,
  ({ y }) => y,
).curve(curveCatmullRom);

const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);

/** Pulls a new branch out of an item. It comes to be when it is let go, and then waits for its text. */
export function startDrawing(map: MindMap, press: PointerEvent, parent: LayoutTreeNode): void {
  const start = (from: Point): GestureSteps | undefined => {
    if (!doAddPermissionCheck(map)) return undefined;
    map.selectionHandler.selectModel(parent.model, {});
    const preview = new Preview(map, parent);
    return map.model.isOrganicTheme()
      ? organicSteps(map, parent, from, preview)
      : treeSteps(map, parent, from, preview);
  };
  trackGesture(map, press, { kind: 'draw', item: parent.model, cursor: 'crosshair', slack: 5, start });
}

class Preview {
  readonly #path = svgElement('path');
  readonly #box = svgElement('rect', { ...previewBox, rx: 15 });
  readonly #tip = svgElement('circle', { r: 6 });
  readonly el = svgElement('g', { class: 'draw-preview' }, this.#path, this.#box, this.#tip);

  constructor(
    private readonly map: MindMap,
    private readonly parent: LayoutTreeNode,
  ) {
    if (parent.parent) this.el.style.color = lineColours(parent.model, map.model).end;
    // The lines of the central idea begin under it.
    map.layers.sketch.append(this.el);
  }

  show(
    tip: Point,
    { bends = [], isBox = false, isFaint = false }: { bends?: readonly Point[]; isBox?: boolean; isFaint?: boolean },
  ): void {
    const { parent } = this;
    const end = { ...tip, width: isBox ? previewBox.width : 1, model: parent.model, children: [] };
    const usual = BranchEdgeStyle.getControlPoints(end, parent, this.map.model.isOrganicTheme(), false, false);
    const points = bends.length ? [parent, ...bends, usual.at(-1) ?? tip] : usual;
    setAttributes(this.#path, { d: pathThrough(points) ?? '' });
    setAttributes(this.#tip, { cx: tip.x, cy: tip.y });
    const x = tip.x > parent.x ? tip.x - previewBox.width : tip.x;
    setAttributes(this.#box, { x, y: tip.y - previewBox.height / 2, display: isBox ? undefined : 'none' });
    this.el.style.opacity = isFaint ? '0.2' : '';
  }
}

/** It ends under the pointer; with Shift in a box. On a freehand map it runs the way that the pointer went. */
function organicSteps(map: MindMap, parent: LayoutTreeNode, from: Point, preview: Preview): GestureSteps {
  const trail: Point[] = [];
  /** A bend just before the end would kink the line, and one within its box can't be seen. */
  const bendsTo = ({ at, hasShift }: Hand): Point[] => {
    const clearance = hasShift ? previewBox.width + bendDistance / 2 : bendDistance / 2;
    return trail.slice(0, trail.findLastIndex((point) => distance(point, at) > clearance) + 1);
  };
  return {
    move: (hand) => {
      if (map.model.get('freehand') && distance(trail.at(-1) ?? from, hand.at) > bendDistance) trail.push(hand.at);
      preview.show(hand.at, { bends: bendsTo(hand), isBox: hand.hasShift });
    },
    clear: () => preview.el.remove(),
    drop: (hand) => {
      const controlPoints = trail.length > 1 ? absoluteToRelativePoints(parent, hand.at, bendsTo(hand)) : null;
      // Others may have moved the parent since the press.
      const { at, hasShift: box } = caughtUp(map, hand);
      const relative = { x: at.x - parent.x, y: at.y - parent.y };
      doAdd(map, { ...branchValues(map, slotAt(parent, at), { box }), relative, controlPoints });
    },
  };
}

/** Far enough out it takes a place among its siblings. Before that it can be dropped on the line of one, to become its parent. */
function treeSteps(map: MindMap, parent: LayoutTreeNode, from: Point, preview: Preview): GestureSteps {
  const marker = new SlotMarker(map);
  const isRight = from.x > parent.cx;
  let target: LayoutTreeNode | undefined;
  const offer = (next: LayoutTreeNode | undefined): void => {
    if (next === target) return;
    if (target) map.scene.setState(target.model, { showsParentDrop: undefined });
    if (next) map.scene.setState(next.model, { showsParentDrop: true });
    target = next;
  };
  const read = ({ at, dx }: Hand) => {
    const outwards = isRight ? dx : -dx;
    // Only from the central idea does a way lead back to another side.
    const reach = outwards >= 0 || parent.parent ? outwards : -outwards - parent.width;
    const tip = parent.parent && outwards < 0 ? { x: from.x, y: at.y } : at;
    if (reach > leastReach) return { tip, slot: slotAt(parent, at) };
    const distanceTo = ({ branchShape }: LayoutTreeNode): number => distance(branchShape?.getCenter() ?? parent, at);
    const near = parent.children.filter((child) => !child.model.marks.cut && distanceTo(child) < dropRadius);
    return { tip, sibling: near.toSorted((a, b) => distanceTo(a) - distanceTo(b))[0] };
  };
  return {
    move: (hand) => {
      const { tip, slot, sibling } = read(hand);
      offer(sibling);
      marker.show(slot, true);
      preview.show(tip, { isFaint: sibling !== undefined });
    },
    clear: () => {
      offer(undefined);
      marker.show(undefined);
      preview.el.remove();
    },
    drop: (hand) => {
      const { slot, sibling } = read(hand);
      if (slot) doAdd(map, branchValues(map, slot));
      else if (sibling) map.commands.insert?.({ parentId: parent.id, currentId: sibling.id, parent: true });
    },
  };
}
