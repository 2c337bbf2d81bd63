/*
 * Moves a branch to another place in the rings, or brings in an idea of the bank. While something
 * is dragged, a snap names the parent and the siblings on either side of the gap, and the scene
 * previews how the neighbours make room. The drop hands that snap to a shared function, which
 * checks the parent again and writes the new place in one step. An idea can also be put under a
 * given item without a snap.
 */
import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import { type Arc, outlineOf, type Polar, polarOf } from '../../../tvl/radial/arcs';
import { findSnap, listPositionBetween, previewOf, type Snap } from '../../../tvl/radial/drags';
import { isWithin, type RingNode } from '../../../tvl/radial/rings';
import { svgElement } from '../../paper_item/svg';
import { asLastChild, labelValues } from '../edit/adding';
import { inOneStep } from '../edit/step';
import { type GestureSteps, trackGesture } from '../mindmap/gesture';
import { spacedOut } from '../mindmap/placement';
import type { RadialView } from '../radial';
import { ANIMATION_DURATION } from './scene';

const previewMs = ANIMATION_DURATION / 4;
/** A segment in the hand is thinner by this at both edges. */
const inset = 10;

/** Carries a branch around the rings; where it may go, the others make room. Nothing is written before the drop. */
export function startMove(map: RadialView, press: PointerEvent, item: PaperItem): void {
  const start = (from: Point): GestureSteps | undefined => {
    const node = map.layout.getNodeById(item.id);
    return node && mayMove(map, item) ? moveSteps(map, node, from) : undefined;
  };
  trackGesture(map, press, { kind: 'drag', item, slack: 5, start });
}

const mayMove = (map: RadialView, item: PaperItem): boolean =>
  item.canEditInCaptureMode(map.entityManager) && map.movePermissionCheck(item);

function moveSteps(map: RadialView, node: RingNode, from: Point): GestureSteps {
  const { layout, scene } = map;
  // Previewed arcs are turned by the scene, so the layout's turn is taken off here: a pointer seen
  // at 0.5 with a diff of 0.2 lies at 0.3.
  const polarAt = (at: Point): Polar => ({ ...polarOf(at), turn: polarOf(at).turn - layout.diff });
  // Where the segment was gripped, from its starting edge: gripped at 0.3 with x at 0.25, it keeps
  // 0.05, and so does not jump under the pointer.
  const grip = polarAt(from).turn - node.x;
  const snapAt = (at: Point): Snap | undefined => findSnap(layout.centre, polarAt(at), layout.depthLimit, node);
  let snap: Snap | undefined;
  const below = layout.data.filter((other) => other !== node && isWithin(other, node));
  scene.setState(
    'is-left-behind',
    below.map(({ id }) => id),
  );
  scene.setState('is-carried', [node.id]);
  return {
    move: ({ at }) => {
      const before = snap;
      snap = snapAt(at);
      // Over the same gap nothing needs redrawing, but without a snap the segment follows the
      // pointer, so every move draws.
      if (snap && isSame(snap, before)) return;
      // A ring 20 thick loses 5 at both edges and keeps 10. Without the quarter as a limit, a ring
      // thinner than 20 would get a negative thickness.
      const thin = Math.min(inset, node.dy / 4);
      const carried: Arc = { x: polarAt(at).turn - grip, dx: node.dx, y: node.y + thin, dy: node.dy - 2 * thin };
      const { gap, neighbours } = snap ? previewOf(snap) : { gap: carried, neighbours: new Map<string, Arc>() };
      scene.setState('is-target', snap ? [snap.parent.id] : []);
      // The carried segment takes the gap itself, or its place in the hand. Each preview replaces
      // the last, so neighbours of an earlier gap glide back.
      scene.preview(neighbours.set(node.id, gap), previewMs);
      // Comes after the preview, whose drawing gives the segment a view of its own if it had none.
      scene.raise(node.id);
    },
    clear: () => {
      for (const name of ['is-left-behind', 'is-carried', 'is-target']) scene.setState(name, []);
      scene.preview(new Map(), ANIMATION_DURATION / 2);
    },
    drop: () => snap && place(map, node.model, snap),
  };
}

/**
 * The parent and the following sibling settle a gap; with no following sibling it is the end. Two
 * missing snaps also count as the same.
 */
const isSame = (a: Snap | undefined, b: Snap | undefined): boolean => a?.parent === b?.parent && a?.next === b?.next;

/** Answers whether it went there: meanwhile somebody may have deleted the parent, or moved it below the branch. */
function place(map: RadialView, item: PaperItem, { parent, previous, next }: Snap): boolean {
  const { paperItems } = map;
  if (!paperItems.get(parent.id) || paperItems.getParentIds(parent.model).includes(item.id)) return false;
  const siblings = spacedOut(
    map,
    parent.children.filter(({ id }) => paperItems.get(id)),
  );
  // A neighbour that was deleted meanwhile is not found and gives undefined, just like a side
  // without a neighbour.
  const positionOf = (node: RingNode | undefined): number | undefined =>
    siblings.find(({ id }) => id === node?.id)?.listPosition ?? undefined;
  const isFromBank = !item.getParentId();
  inOneStep(map, (step) =>
    step.update(item, {
      ...(item.getParentId() !== parent.id && asLastChild(map, parent.model)),
      ...(isFromBank && !item.getRichText() && labelValues(item.getText())),
      listPosition: listPositionBetween(positionOf(previous), positionOf(next)),
    }),
  );
  return true;
}

/** Ideas of the bank snap to the same places. */
export function takeIdeas(map: RadialView): void {
  const { layout, scene } = map;
  const marker = svgElement('path', { class: 'radial-gap' });
  let shown: Snap | undefined;
  const snapAt = (at: Point | undefined): Snap | undefined =>
    at && findSnap(layout.centre, layout.polarAt({ clientX: at.x, clientY: at.y }), layout.depthLimit);
  const show = (snap: Snap | undefined): void => {
    if (isSame(snap, shown)) return;
    shown = snap;
    const preview = snap && previewOf(snap);
    scene.setState('is-target', snap ? [snap.parent.id] : []);
    scene.preview(preview?.neighbours ?? new Map(), previewMs);
    if (!preview) return marker.remove();
    // An idea has no segment in the rings yet, so a path of its own outlines the gap.
    marker.setAttribute('d', outlineOf(layout.turned(preview.gap)));
    map.layers.over.append(marker);
  };
  map.provide({
    dragIdea: (_idea, at) => {
      show(snapAt(at));
      return shown !== undefined;
    },
    placeIdea: (idea, item) => {
      const parent = layout.getNodeById(item.id);
      if (!parent || !map.movePermissionCheck(idea)) return false;
      // The last child before and nothing after puts the idea at the end; without children both
      // are undefined.
      return place(map, idea, { parent, previous: parent.children.at(-1), next: undefined });
    },
    dropIdea: (idea, at) => {
      // The snap is taken first, then the preview is cleared whether or not the idea can be
      // placed.
      const snap = snapAt(at);
      show(undefined);
      return snap !== undefined && map.movePermissionCheck(idea) && place(map, idea, snap);
    },
  });
}
