import { render } from 'lit-html';
import { drawMarks, type Mark, marksOf } from '../../paper_item/marks';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';

/** Below a box they stand half on its edge. */
const roomBelow = 8;
/** The buttons of a selected box must not cover them. */
const roomAtCorners = 48;
/** On a line: from its end, which the fold marks have, and from its edge. */
const [firstInset, sideOffset] = [44, 13];

const widthOf = ({ count, emoji }: Mark): number =>
  emoji ? 6 + 17 * emoji.length : 22 + (count === undefined ? 0 : 3 + 7 * String(count).length);

/** One after the other under the line, from its end inwards. */
function placeAlongLine(view: NodeView, marks: readonly Mark[]): void {
  const { branchShape, right, left, top, shiftX, shiftY, endThickness, allChildren } = view.node;
  const buttons = view.part('line-marks').querySelectorAll('button');
  const aside = (sideOffset + endThickness / 2) * (right ? -1 : 1);
  let way = allChildren.length ? firstInset : 0;
  for (const [index, mark] of marks.entries()) {
    const [button, point] = [buttons[index], branchShape?.getPointAtLength(way + widthOf(mark) / 2, aside)];
    way += widthOf(mark);
    if (!button || !point) continue;
    button.style.left = `${Math.round(point.x - left - shiftX)}px`;
    button.style.top = `${Math.round(point.y - top - shiftY)}px`;
  }
}

/** Shows on ideas and branches what they hold. */
export function showItemMarks(map: MindMap): void {
  const { entityManager, scene, layout, paperItems } = map;
  /** Their line bends without a word to them. */
  const onLines = new Map<NodeView, { marks: readonly Mark[]; form?: string }>();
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
        onLines.set(view, { marks });
      } else if (onLines.delete(view)) view.removePart('line-marks');
    },
    drop: (view) => onLines.delete(view),
  });
  map.listenTo(scene, 'drawn', () => {
    for (const [view, shown] of onLines) {
      const { lineForm } = view.node;
      if (shown.form !== lineForm) placeAlongLine(view, shown.marks);
      shown.form = lineForm;
    }
  });
  map.listenTo(entityManager.getCollection('TASK'), 'settled', ({ added, changed, removed }) => {
    const linked = [...added, ...changed, ...removed].flatMap(({ id }) => paperItems.filterByLinkedTaskId(id).models);
    for (const item of linked) layout.invalidate(item);
    if (linked.length) map.requestLayout({}, false);
  });
}
