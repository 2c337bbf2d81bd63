/*
 * Changes how two neighbouring segments share their angle, by dragging their common edge or by a
 * command that moves it one step. Both compute new importances from the pair as it stood at the
 * start and pass them to one function, which sends the message and records the undo.
 */
import { updatePatch } from '../../../../shared/derive/change';
import type { PaperItem } from '../../../model/paper_item';
import { nearestTurn, polarOf } from '../../../tvl/radial/arcs';
import { getCursorBasedOnAngle, type Pair, resized } from '../../../tvl/radial/drags';
import { type GestureSteps, trackGesture } from '../mindmap/gesture';
import type { RadialView } from '../radial';
import { ANIMATION_DURATION } from './scene';

/** Drags the edge between two segments: what one gains the other loses. Nothing is written before the release. */
export function startResize(map: RadialView, press: PointerEvent, pair: Pair): void {
  const { scene, layout } = map;
  const [a, b] = pair;
  const from = polarOf(map.scroller.toMap(press)).turn;
  let turn = from;
  const steps: GestureSteps = {
    move: ({ at }) => {
      // Keeps counting past a full turn: from 0.98 to 0.02 becomes 1.02, a movement of 0.04 and
      // not of -0.96.
      turn = nearestTurn(polarOf(at).turn, turn);
      const [first, second] = resized(pair, turn - from).arcs;
      // Without a duration the edge stays under the pointer. The arcs come from the first pair and
      // the whole movement, so moves do not add up errors.
      scene.preview(new Map().set(a.id, first).set(b.id, second), 0);
      document.documentElement.style.cursor = getCursorBasedOnAngle(turn);
    },
    clear: () => scene.preview(new Map(), ANIMATION_DURATION / 2),
    drop: () => writeImportances(map, pair, resized(pair, turn - from).importances),
  };
  const start = (): GestureSteps | undefined => {
    return map.updatePermissionCheck('paperItem/update') ? steps : undefined;
  };
  // The common edge is where the second segment begins.
  const cursor = getCursorBasedOnAngle(layout.turned(b).x);
  trackGesture(map, press, { kind: 'shape', item: a.model, cursor, slack: 5, start });
}

/** Of what two neighbours have together. */
const importanceStep = 0.1;

export function offerImportance(map: RadialView): void {
  const step = (item: PaperItem, direction: 1 | -1): void => {
    map.flushLayout();
    const node = map.layout.getNodeById(item.id);
    const siblings = node?.parent?.children ?? [];
    const at = node ? siblings.indexOf(node) : -1;
    const isLast = at === siblings.length - 1;
    // The last sibling pairs with the one before it, any other with the one after. An only child
    // gets no partner, and nothing happens.
    const [a, b] = siblings.slice(isLast ? at - 1 : at);
    if (!a || !b || !map.updatePermissionCheck('paperItem/update')) return;
    // Widths of 0.2 and 0.3 give a step of 0.05. For the last sibling the edge lies at its start,
    // so growing means moving it backwards.
    const by = (isLast ? -direction : direction) * importanceStep * (a.dx + b.dx);
    writeImportances(map, [a, b], resized([a, b], by).importances);
  };
  map.provide({ increaseImportance: (item) => step(item, 1), decreaseImportance: (item) => step(item, -1) });
}

/** One message for both; everybody spreads it over their subtrees alike. Undone, each item gets back what it had. */
function writeImportances(map: RadialView, [a, b]: Pair, [first, second]: readonly [number, number]): void {
  const { entityManager, paperItems, model } = map;
  // Either item may have been deleted during the drag, and a change too small to matter sends no
  // message.
  if (!paperItems.get(a.id) || !paperItems.get(b.id) || Math.abs(first - a.value) < 1e-9) return;
  const items = [a, b].flatMap((node) => node.model.getDescendantModels(entityManager, [node.model]));
  // A function, because the same items are read twice, before and after the message is queued.
  // Both lists keep the order of the items, which lets the loop below match them by index.
  const patches = () => items.map((item) => [updatePatch('importance', item.getImportance())]);
  entityManager.compound(() => {
    const before = patches();
    entityManager.queueCustomMessage({
      messageType: 'UPDATE_IMPORTANCE',
      data: {
        paperId: model.id,
        paperItemAId: a.id,
        paperItemAImportance: first,
        paperItemBId: b.id,
        paperItemBImportance: second,
      },
    });
    const after = patches();
    for (const [at, { id }] of items.entries()) {
      // The message carries only the two importances, so the undo entries for the whole subtrees
      // are added here by hand.
      entityManager.undoManager.currentEdit?.push({
        id,
        type: 'PAPER_ITEM',
        boardId: model.id,
        before: before[at] ?? [],
        after: after[at] ?? [],
      });
    }
  });
}
