import { render } from 'lit-html';
import { drawMarks, marksOf } from '../../paper_item/marks';
import type { MindMap } from '../mindmap';

/** Below a box they stand half on its edge. */
const [roomUnderBox, roomUnderLine] = [8, 6];

/** Shows on ideas and branches what they hold. */
export function showItemMarks(map: MindMap): void {
  const { entityManager, scene, layout, paperItems } = map;
  scene.decorate({
    measure: ({ model, organic }, room) => {
      if (marksOf(model, entityManager).length)
        room.below = Math.max(room.below, organic ? roomUnderLine : roomUnderBox);
    },
    draw: (view) => {
      const marks = view.look.hasLabel ? marksOf(view.node.model, entityManager) : [];
      if (marks.length) render(drawMarks(marks), view.part('item-marks', 'span', view.marks));
      else view.removePart('item-marks');
    },
  });
  map.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed }) => {
    const linked = [...added, ...changed, ...removed].flatMap(({ id }) => paperItems.filterByLinkedTaskId(id).models);
    for (const item of linked) layout.invalidate(item);
    if (linked.length) map.requestLayout({}, false);
  });
}
