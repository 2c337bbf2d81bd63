import { dragKind } from '../../../kit/drag/drag_data';
import { makeDropTarget } from '../../../kit/drag/drop_target';
import type { PaperItem } from '../../../model/paper_item';
import type { PaperView } from '../paper';

/** A row of the idea bank. */
export const ideaDrag = dragKind<PaperItem>();

/** A branch that is on no branch yet. */
export const isBanked = (item: PaperItem): boolean => item.isNode() && !item.getParentId() && !item.isDeleted();

/** Hands the ideas that are dragged over the map to its kind, which knows where they would land. */
export function takeIdeas(map: PaperView): void {
  const { commands } = map;
  const end = makeDropTarget(map.scroller.el, {
    accept: ideaDrag,
    onMove: (drag) => {
      const idea = ideaDrag.of(drag);
      drag.helper.classList.toggle('is-over-target', idea && commands.dragIdea?.(idea, drag.point) === true);
    },
    onOut: (drag) => {
      const idea = ideaDrag.of(drag);
      drag.helper.classList.remove('is-over-target');
      if (idea) commands.dragIdea?.(idea, undefined);
    },
    onDrop: (drag) => {
      const idea = ideaDrag.of(drag);
      if (!idea || !isBanked(idea) || !commands.dropIdea?.(idea, drag.point)) drag.cancel();
    },
  });
  map.own(end);
}
