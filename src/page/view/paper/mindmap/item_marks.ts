import { render } from 'lit-html';
import { drawMarks, type Mark, marksOf } from '../../paper_item/marks';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';
import { BesideLines } from './beside_lines';

/** Below a box they stand half on its edge. */
const roomBelow = 8;
/** The buttons of a selected box must not cover them. */
const roomAtCorners = 48;
/** On a line: from its end, which the fold marks have, and from its edge. */
const [firstInset, sideOffset] = [44, 13];

const widthOf = ({ count, emoji }: Mark): number =>
  emoji ? 6 + 17 * emoji.length : 22 + (count === undefined ? 0 : 3 + 7 * String(count).length);

/** One after the other, from the end of the line inwards. */
function partsAlongLine(view: NodeView, marks: readonly Mark[]): { el: HTMLElement; way: number }[] {
  let way = view.node.allChildren.length ? firstInset : 0;
  return Array.from(view.part('line-marks').querySelectorAll('button'), (el, index) => {
    const width = marks[index] ? widthOf(marks[index]) : 0;
    way += width;
    return { el, way: way - width / 2 };
  });
}

/** Shows on ideas and branches what they hold. */
export function showItemMarks(map: MindMap): void {
  const { entityManager, scene, layout, paperItems } = map;
  const onLines = new BesideLines(map);
  scene.decorate({
    measure: ({ model, organic }, room) => {
      const marks = marksOf(model, entityManager);
      if (!marks.length) return;
      room.below = Math.max(room.below, roomBelow);
      if (!organic)
        room.minWidth = Math.max(
          room.minWidth,
          marks.reduce((sum, mark) => sum + widthOf(mark), roomAtCorners),
        );
    },
    draw: (view) => {
      const { model, organic } = view.node;
      const marks = view.look.hasMarks ? marksOf(model, entityManager) : [];
      if (marks.length && !organic) render(drawMarks(marks), view.part('item-marks', 'span', view.marks));
      else view.removePart('item-marks');
      if (marks.length && organic) {
        render(drawMarks(marks), view.part('line-marks'));
        onLines.keep(view, partsAlongLine(view, marks), sideOffset);
      } else if (onLines.drop(view)) view.removePart('line-marks');
    },
    drop: (view) => onLines.drop(view),
  });
  map.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed, origin }) => {
    const linked = [...added, ...changed, ...removed].flatMap(({ id }) => paperItems.filterByLinkedTaskId(id).models);
    for (const item of linked) layout.invalidate(item);
    if (linked.length) map.requestLayout({ hold: origin === 'own' ? undefined : 'still' }, false);
  });
}
