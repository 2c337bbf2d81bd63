/*
 * Lets the map take two kinds of dragged elements, told apart by their class. While one moves, the
 * segment under it is looked up, marked and covered with a hint; the drop looks it up again and
 * acts on its item. Both kinds share the mark and the hint, so one segment at a time is marked.
 */
import { i18n } from '../../../../shared/i18n/current';
import type { DragSession } from '../../../kit/drag/drag';
import { makeDropTarget } from '../../../kit/drag/drop_target';
import { DuplicateTarget } from '../../../sync/upload/duplicate_target';
import { centreOf } from '../../../tvl/radial/arcs';
import { nodeAt, type RingNode } from '../../../tvl/radial/rings';
import { mayChangeFiles } from '../../attachment/rights';
import type { RadialView } from '../radial';

/** Takes a file that is dragged from elsewhere as a copy, and the text of a chat message as a new branch beside the segment. */
export function takeOutsideDrops(map: RadialView): void {
  const { layout, scene, entityManager } = map;
  const hint = Object.assign(document.createElement('div'), { className: 'node-add-child-branch-hint radial-hint' });
  let marked: RingNode | undefined;
  const mark = (node: RingNode | undefined, message: string): void => {
    // Most moves stay within one segment; the class and the hint change only when the segment
    // does.
    if (node === marked) return;
    marked = node;
    scene.setState('is-target', node ? [node.id] : []);
    if (!node) return hint.remove();
    const { x, y } = centreOf(layout.turned(node));
    hint.textContent = message;
    hint.style.cssText = `left: ${x}px; top: ${y}px`;
    map.layers.overlay.append(hint);
  };
  const take = (
    accept: string,
    message: string,
    leastDepth: number,
    drop: (node: RingNode, dragged: HTMLElement) => void,
  ): void => {
    const find = ({ point }: DragSession): RingNode | undefined => {
      const node = nodeAt(layout.centre, layout.polarAt({ clientX: point.x, clientY: point.y }));
      // The middle has depth 0, so a least depth of 1 leaves it out: it has no siblings here.
      // Rings that are too deep to show in full take no drops.
      return node && node.depth >= leastDepth && !layout.isHidden(node) ? node : undefined;
    };
    const end = makeDropTarget(map.scroller.el, {
      accept,
      canDrop: (drag) => find(drag) !== undefined,
      onMove: (drag) => mark(find(drag), message),
      onOut: () => mark(undefined, message),
      onDrop: (drag) => {
        const node = find(drag);
        if (node) drop(node, drag.item);
      },
    });
    map.own(end);
  };
  take('.attachment-draggable', i18n.getSingular('Drop to attach'), 0, ({ model }, dragged) => {
    // The right is checked at the drop; until then the segment is marked even where files may not
    // be added.
    if (mayChangeFiles(entityManager, model, 'attachments/add', true)) {
      new DuplicateTarget({ entityManager, model }).handleDropEvent(dragged);
    }
  });
  take('.create-paper-item', i18n.getSingular('Drop to add sibling here'), 1, ({ id, parent }, dragged) => {
    // The request does not ask for a place above, so the branch goes right after this segment. A
    // missing text gives an empty label.
    if (parent) map.commands.insert?.({ parentId: parent.id, currentId: id, text: dragged.dataset['text'] ?? '' });
  });
}
