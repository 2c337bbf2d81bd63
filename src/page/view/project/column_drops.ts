/*
 * Turns drags on the board into new positions and into requests for a form. Moving a column writes
 * one new list position to the dragged category, worked out from the neighbours it was dropped
 * between. Dropping a new category or a new task stores nothing here: an event goes out, with the
 * place of the drop translated into first values for the form. Permissions are asked for at each
 * use and not at set-up, so a change in them takes effect without setting up again.
 */
import type { GroupFields } from '../../../shared/protocol/fields/group';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import type { DragSession } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { Point } from '../../kit/drag/picture';
import { findNeighbour } from '../../kit/drag/row_move';
import { makeSortable } from '../../kit/drag/sortable';
import type { Group } from '../../model/group';
import { calculateGroupListPosition } from '../../model/list_positions/list_positions';
import type { Project } from '../../model/project';
import { markingOver } from '../column/column_drag';
import { createGroupDrag, createTaskDrag, formOptionsOf } from '../column/drag_kinds';
import type { Workflow } from './workflow';

/**
 * Without the permission nothing happens, so callers need no check of their own. The project id is
 * written last and wins over one in the attributes.
 */
export function askForCategory(project: Project, mouseCoords: Point, attributes: Partial<GroupFields> = {}): void {
  if (!project.checkPermission('project/group/create')) return;
  Events.trigger('group/create/view', {
    attributes: { ...attributes, projectId: project.id },
    mouseCoords,
    type: project.get('type'),
  });
}

/** Lets the columns be put in order by their handles. Answers how to end that. */
export function makeColumnsSortable(strip: HTMLElement, workflow: Workflow, onEnd: () => void): () => void {
  const { entityManager, project, options } = workflow;
  // The same test serves the dragged row and its neighbours, so a category that has left the
  // workflow isn't taken as a neighbour either.
  const groupOf = (row: Element | null): Group | undefined => {
    const id = row instanceof HTMLElement ? row.dataset['id'] : undefined;
    // It may have been archived during the drag.
    return id && workflow.keyOf(id) ? entityManager.getCollection('GROUP').get(id) : undefined;
  };
  return makeSortable(strip, {
    handle: '.handle',
    flow: options.vertical ? 'vertical' : 'horizontal',
    isBound: true,
    // Looked up when asked for: Column calls this function before its first frame has put the
    // strip into the scroller.
    findScreen: () => strip.closest<HTMLElement>('.scroller'),
    isThere: (row) => groupOf(row) !== undefined,
    canDrag: () => project.checkPermission('project/group/update'),
    onEnd,
    onUpdate({ item }) {
      const entity = groupOf(item);
      if (!entity) return;
      // At an end of the strip one of the neighbours is undefined. The dragged category is named
      // to be ignored, as its old position should not count.
      const position = calculateGroupListPosition({
        entityManager,
        projectId: project.id,
        previousGroupId: findNeighbour(item, 'previous', groupOf)?.id,
        nextGroupId: findNeighbour(item, 'next', groupOf)?.id,
        ignoreGroupId: entity.id,
      });
      entityManager.updateEntity({ entity, patches: new PatchBuilder().update('listPosition', position).getPatches() });
    },
  });
}

/** Takes a new category anywhere, and a new task where no list does. Answers how to end that. */
export function takeCreateDrops(el: HTMLElement, workflow: Workflow): () => void {
  const { entityManager, project } = workflow;
  // A place outside the categories gives undefined, which the callers take as no category.
  const groupAt = (place: Element | null): Group | undefined =>
    entityManager.getCollection('GROUP').get(place?.closest<HTMLElement>('[data-group-id]')?.dataset['groupId']);

  // Undefined wherever sub-categories have no lists, which is also how placeAt tells its two cases
  // apart.
  const styleAt = (group: Group | undefined): GroupFields['style'] | undefined =>
    workflow.hasSubLists ? group?.getTopLevelParent(entityManager).get('style') : undefined;
  /** Below the category where sub-categories have lists, else behind its column. */
  const placeAt = (group: Group | undefined): Partial<GroupFields> => {
    if (!group) return {};
    const style = styleAt(group);
    if (style) return { parentId: group.id, style };
    return {
      listPosition: calculateGroupListPosition({ entityManager, projectId: project.id, previousGroupId: group.id }),
    };
  };
  const onDrop = ({ point, hit }: DragSession): void => askForCategory(project, point, placeAt(groupAt(hit)));
  // The first target takes a new category at any point of the board. The second adds the marking
  // and the style where a category lies under the pointer.
  const ends = [
    makeDropTarget(el, { accept: createGroupDrag, onDrop }),
    makeDropTarget(el, {
      accept: createGroupDrag,
      targets: '[data-group-id]',
      onOver(drag, target) {
        markingOver.onOver(drag, target);
        // The style goes out while the pointer is over a category, and null once it leaves, so
        // listeners can follow the pointer.
        Events.trigger('group:create:updateStyle', styleAt(groupAt(target)) ?? null);
      },
      onOut(drag, target) {
        markingOver.onOut(drag, target);
        Events.trigger('group:create:updateStyle', null);
      },
      onDrop,
    }),
    makeDropTarget(el, {
      accept: createTaskDrag,
      canDrop: () => project.checkPermission('project/task/create'),
      // Away from the categories groupId is null, which asks for a task without one.
      onDrop: (drag) =>
        Events.trigger('task/create/view', {
          attributes: { projectId: project.id, groupId: groupAt(drag.hit)?.id ?? null },
          ...formOptionsOf(entityManager, createTaskDrag.of(drag)),
          mouseCoords: drag.point,
          type: project.get('type'),
          label: project.getTypeLabel(),
          allowSubCategories: workflow.hasSubLists,
        }),
    }),
  ];
  return () => ends.forEach((end) => end());
}
