/*
 * Receives drags that begin outside the tree and turns them into changes of the map. The function
 * take wires a kind of drag to the map's drop area: moving marks the branch under the pointer with
 * a hint, and dropping looks the branch up again at the last point. Tasks go to moveTaskTo, new
 * branches to the insert command and files to an upload target. Ideas do not use take; they come
 * through the provided commands and end in placeIdea or floatIdea.
 */
import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { Alert } from '../../../base/alert/alert';
import type { DragSession } from '../../../kit/drag/drag';
import { type DropOptions, makeDropTarget } from '../../../kit/drag/drop_target';
import type { PaperItem } from '../../../model/paper_item';
import type { Task } from '../../../model/task';
import { DuplicateTarget } from '../../../sync/upload/duplicate_target';
import { mayChangeFiles } from '../../attachment/rights';
import { taskDrag } from '../../column/drag_kinds';
import { asLastChild, doAddPermissionCheck, floatingValues, takesChildren } from '../edit/adding';
import { inOneStep, unfold } from '../edit/step';
import type { MindMap } from '../mindmap';
import { lastSlot, valuesInSlot } from './placement';

/** The idea or branch at a point of the window. Only on organic maps does its line count. */
function findItemAt(map: MindMap, { x, y }: Point): PaperItem | undefined {
  // From far away the window point is converted to map units and the layout names the nearest
  // item, instead of the elements under the pointer being searched.
  if (map.scene.isFar) {
    const at = map.scroller.toMap({ clientX: x, clientY: y });
    return map.layout.nearest(at.x, at.y)?.model;
  }
  // The whole stack under the point is searched, so something lying on top, such as a dragged
  // element, does not hide the item.
  const under = document.elementsFromPoint(x, y).filter((el) => map.el.contains(el));
  const find = (selector: string): Element | null | undefined =>
    under.map((el) => el.closest(selector)?.closest('[data-item-id]')).find(Boolean);
  // A node anywhere in the stack wins over a line, even if the line lies above it.
  const drawn = find('.node') ?? (map.model.isOrganicTheme() ? find('.edge-svg') : undefined);
  return map.paperItems.get(drawn?.getAttribute('data-item-id'));
}

const isRightOf = (map: MindMap, item: PaperItem, { x }: Point): boolean => {
  const rect = map.getClientRect(item);
  // With a rectangle from 100 to 300, a point at 230 is right and one at exactly 200 is left. An
  // item without a rectangle counts as right.
  return !rect || x > rect.x + rect.width / 2;
};

/** Takes what is dragged onto the map from elsewhere: tasks, files, new branches and the ideas of the bank. */
export function takeOutsideDrops(map: MindMap): void {
  const { entityManager, model, scene } = map;
  let marked: PaperItem | undefined;
  const mark = (item?: PaperItem, hint?: string): void => {
    // One item is marked at a time. While the pointer stays on it nothing is set again, so the
    // hint it got first remains.
    if (item === marked) return;
    if (marked) scene.setState(marked, { isDropTarget: undefined, isHighlighted: undefined, hint: undefined });
    marked = item;
    if (item) scene.setState(item, { isDropTarget: true, isHighlighted: true, hint });
  };
  const findBranchAt = (point: Point): PaperItem | undefined => {
    const item = findItemAt(map, point);
    return item && takesChildren(map, item) ? item : undefined;
  };
  /** Without a hint the branch is not marked; the drop may still say why it is refused. */
  const take = (
    accept: DropOptions['accept'],
    hintFor: (item: PaperItem, drag: DragSession) => string | false,
    drop: (item: PaperItem, drag: DragSession) => void,
  ): void => {
    const show = (drag: DragSession, item?: PaperItem): void => {
      const hint = item && hintFor(item, drag);
      mark(hint ? item : undefined, hint || undefined);
      drag.helper.classList.toggle('is-over-target', Boolean(hint));
    };
    const end = makeDropTarget(map.scroller.el, {
      accept,
      // Asks only for a branch, not for a hint, so a drop is also delivered where nothing was
      // marked.
      canDrop: ({ point }) => findBranchAt(point) !== undefined,
      onMove: (drag) => show(drag, findBranchAt(drag.point)),
      // Called without an item, show takes away both the mark and the class on the dragged
      // element.
      onOut: (drag) => show(drag),
      onDrop: (drag) => {
        const item = findBranchAt(drag.point);
        if (item) drop(item, drag);
      },
    });
    map.own(end);
  };

  const findTaskFor = (item: PaperItem, drag: DragSession): Task | undefined => {
    const task = taskDrag.of(drag);
    // A task that already stands on this very item gives undefined, so it is neither hinted at nor
    // moved.
    return task && model.supportsTaskBarV2() && !item.getTaskIds().includes(task.id) ? task : undefined;
  };
  take(
    taskDrag,
    (item, drag) =>
      findTaskFor(item, drag) !== undefined &&
      map.mayChange(item, 'paperItem/update/linkedEntities/add') &&
      i18n.getSingular('Drop to link task'),
    (item, drag) => {
      const task = findTaskFor(item, drag);
      // The right to add was part of the hint only; moveTaskTo checks it again and tells the
      // person when it is missing.
      if (task) moveTaskTo(map, task, item);
    },
  );
  take(
    '.attachment-draggable',
    (item) => item.canEditInCaptureMode(entityManager) && i18n.getSingular('Drop to attach'),
    (item, drag) => {
      if (!item.canEditInCaptureMode(entityManager) || !mayChangeFiles(entityManager, item, 'attachments/add', true))
        return;
      new DuplicateTarget({ entityManager, model: item }).handleDropEvent(drag.item);
    },
  );
  take(
    '.create-paper-item',
    () => i18n.getSingular('Drop to add child here'),
    (item, { item: maker, point }) => {
      // Only the sign matters to the insert command: 1 puts the branch last on the right side of
      // the parent, -1 last on the left.
      const offset = isRightOf(map, item, point) ? 1 : -1;
      map.commands.insert?.({ parentId: item.id, offset, text: maker.dataset['text'] ?? '' });
    },
  );

  map.provide({
    dragIdea: (_idea, at) => {
      // Without a point, or over an item that takes no children, the mark is removed and the
      // answer is false.
      mark(at && findBranchAt(at), i18n.getSingular('Drop to add child here'));
      return marked !== undefined;
    },
    dropIdea: (idea, at) => {
      // Here the item counts even if it takes no children: placeIdea then refuses, and the idea
      // does not float on top of it. Only a drop on free ground makes a floating idea.
      const target = findItemAt(map, at);
      return target ? placeIdea(map, idea, target, isRightOf(map, target, at)) : floatIdea(map, idea, at);
    },
    placeIdea: (idea, parent) => placeIdea(map, idea, parent, true),
  });
}

/** A task stands on one branch of a map. */
function moveTaskTo(map: MindMap, task: Task, item: PaperItem): void {
  const { entityManager, paperItems, model } = map;
  // Looks for the present holder on this map alone; links from other maps stay as they are.
  const holder = paperItems.filterByLinkedTaskId(task.id).filterByPaperId(model.id).first();
  if (!map.mayChange(item, 'paperItem/update/linkedEntities/add')) {
    return Alert.warn(i18n.getSingular("You don't have permission to add tasks to this Mind Map"));
  }
  if (holder && !map.may('paperItem/update/linkedEntities/remove', holder)) {
    return Alert.warn(i18n.getSingular("You don't have permission to remove tasks from this Mind Map"));
  }
  // Removing and adding form one compound, so that the task is not left without a branch by half a
  // change. With no holder it is only added.
  entityManager.compound(() => {
    holder?.removeTask(entityManager, task.id);
    item.addTask(entityManager, task.id);
  });
}

/**
 * Answers whether the idea was moved. The parent is unfolded in the same step, so that the idea
 * does not vanish into a folded branch, and undoing takes both back.
 */
function placeIdea(map: MindMap, idea: PaperItem, parent: PaperItem, wantsRight: boolean): boolean {
  const node = map.layout.lookupNode(parent.id);
  if (!node || !takesChildren(map, parent) || !map.updatePermissionCheck('paperItem/update/parentId', idea))
    return false;
  const place = valuesInSlot(map, lastSlot(node, wantsRight));
  inOneStep(map, (step) => {
    unfold(map, step, parent);
    step.update(idea, { ...asLastChild(map, parent), ...place });
  });
  // The listener for this event lays the map out and brings the idea and its children into view.
  map.trigger('branchesPlaced', [idea]);
  return true;
}

function floatIdea(map: MindMap, idea: PaperItem, at: Point): boolean {
  if (map.model.isCaptureTheme()) return false;
  // Needs two rights, because the idea is not moved: a new floating item with its label is added,
  // and the old one is marked as deleted in the same step.
  if (!doAddPermissionCheck(map) || !map.updatePermissionCheck('paperItem/update/deleted', idea)) return false;
  inOneStep(map, (step) => {
    step.add(floatingValues(map, { at, width: 300, height: 150, text: idea.getLabel() }));
    step.update(idea, { deleted: true });
  });
  return true;
}
