import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { asLastChild, parentStyles, takesChildren } from '../edit/adding';
import { inOneStep, unfold } from '../edit/step';
import type { MindMap } from '../mindmap';
import { convertFloatingIdeaToChildBranch, copyFloatingIdeaToBranch } from './floating_ideas';
import { caughtUp, type GestureSteps, type Hand, trackGesture } from './gesture';
import { getInsertListPosition, lastSlot, type Slot, slotAt, slotOf, valuesInSlot } from './placement';
import { SlotMarker } from './slot_marker';

/** Carries a branch with all below it, or a floating idea. Nothing is written before the drop. */
export function startDrag(map: MindMap, press: PointerEvent, item: PaperItem): void {
  if (!item.isNode() && item.getType() !== 'floatingidea') return;
  const start = (from: Point): GestureSteps | undefined => {
    const node = map.layout.lookupNode(item.id);
    const isFree = node && !map.presentingBookmarks && item.canEditInCaptureMode(map.entityManager);
    return isFree && map.movePermissionCheck(item) ? dragSteps(map, node, from) : undefined;
  };
  trackGesture(map, press, { kind: 'drag', item, start });
}

function dragSteps(map: MindMap, node: LayoutTreeNode, from: Point): GestureSteps {
  const { scene, layout, paperItems } = map;
  const { model: item } = node;
  const marker = new SlotMarker(map);
  let lit: LayoutTreeNode | undefined;
  let look = '';
  /** Names stand close to the lines of others: what lies under the press is a target only once the pointer has been elsewhere. */
  let passed = layout.nearest(from.x, from.y, node);

  /** Its parent may have changed elsewhere since the last layout, and must not come to hang below it. */
  const takesIt = ({ id, model }: LayoutTreeNode): boolean =>
    paperItems.get(id) === model &&
    takesChildren(map, model) &&
    scene.isShown(id) &&
    !paperItems.getParentIds(model).includes(item.id);
  const findTarget = ({ at, hasCommand }: Hand): LayoutTreeNode | undefined => {
    const { parent } = node;
    const under = layout.nearest(at.x, at.y, node);
    if (under !== passed) passed = undefined;
    const found = passed || (parent && hasCommand) ? undefined : under;
    // The words of a floating idea take the place of those that stand there, unless it becomes a child.
    const isOpen = found && (parent || hasCommand || map.mayChange(found.model));
    return isOpen && takesIt(found) ? found : undefined;
  };
  /** In the tree styles a branch that is taken to the other side of the centre can only become a main branch there. */
  const findSlot = ({ dx, dy }: Hand): Slot | undefined => {
    const { parent } = node;
    const root = layout.node;
    if (!parent || !root) return undefined;
    const at = { x: node.cx + dx, y: node.y + dy };
    const hasCrossed = !map.model.isOrganicTheme() && !node.isOneSided && at.x > root.x !== node.depth > 0;
    return slotAt(hasCrossed ? root : parent, at, node);
  };
  const light = (target: LayoutTreeNode | undefined, hint?: string, isLoose = false): void => {
    const wanted = `${target?.id} ${hint} ${isLoose}`;
    if (wanted === look) return;
    look = wanted;
    if (lit) scene.setState(lit.model, { isHighlighted: undefined, hint: undefined });
    if (target) scene.setState(target.model, { isHighlighted: true, hint });
    lit = target;
    const opacity = node.organic ? 0 : 0.5;
    scene.setState(item, { opacity: target && opacity, edgeOpacity: isLoose ? 0 : undefined });
  };

  /** Others may have moved its parent since the press, or it to another one: its place counts from there, and is still under the pointer. */
  const catchUp = (last: Hand): Hand => {
    const from = { x: node.cx - last.at.x, y: node.y - last.at.y };
    const hand = caughtUp(map, last);
    const { x, y } = hand.at;
    return { ...hand, dx: last.dx + from.x - (node.cx - x), dy: last.dy + from.y - (node.y - y) };
  };

  return {
    move: (hand) => {
      const target = findTarget(hand);
      const slot = target ? undefined : findSlot(hand);
      const hint = hand.hasCommand ? i18n.getSingular('Add child branch') : i18n.getSingular('Add to branch');
      light(target, hint, slot?.parent !== node.parent);
      marker.show(slot);
      scene.translate(node, hand.dx, hand.dy);
    },
    clear: () => {
      light(undefined);
      marker.show(undefined);
    },
    drop: (last) => {
      const target = findTarget(last);
      const hand = catchUp(last);
      const { parent } = node;
      if (target && !parent) {
        if (hand.hasCommand) convertFloatingIdeaToChildBranch(map, item, target);
        else copyFloatingIdeaToBranch(map, item, target.model);
        return;
      }
      const slot = target ? lastSlot(target, hand.at.x > target.x, node) : findSlot(hand);
      if (!slot)
        inOneStep(map, (step) => step.update(item, { relative: { x: node.x + hand.dx, y: node.y + hand.dy } }));
      else if (slot.parent !== parent) reparent(map, item, slot);
      else moveAmongSiblings(map, node, slot, hand);
      map.runLayout({ hold: 'free' });
      map.selectionHandler.selectModel(item, { animated: true });
    },
  };
}

function reparent(map: MindMap, item: PaperItem, slot: Slot): void {
  const parent = slot.parent.model;
  inOneStep(map, (step) => {
    unfold(map, step, parent);
    const place = { ...asLastChild(map, parent), ...valuesInSlot(map, slot), controlPoints: null };
    step.update(item, { ...place, ...parentStyles(map, parent, item) });
  });
}

function moveAmongSiblings(map: MindMap, node: LayoutTreeNode, slot: Slot, { dx, dy }: Hand): void {
  const { parent, siblings, index } = slot;
  const before = slotOf(node, parent);
  const isSameSlot = before.isRight === slot.isRight && before.index === index;
  if (!map.model.isOrganicTheme()) {
    if (isSameSlot) return;
    const values = valuesInSlot(map, slot);
    inOneStep(map, (step) => step.update(node.model, node.isOneSided ? { listPosition: values.listPosition } : values));
    return;
  }
  // Its place is its outer end, which on the other side of the parent is the other one.
  const centre = node.cx + dx - parent.x;
  const relative = { x: centre + (centre > 0 ? node.width : -node.width) / 2, y: node.dy + dy };
  inOneStep(map, (step) =>
    step.update(node.model, {
      relative,
      ...(!isSameSlot && { listPosition: getInsertListPosition(map, siblings, index) }),
    }),
  );
}
