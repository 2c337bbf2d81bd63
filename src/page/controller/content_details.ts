import { createEvent } from '../base/analytics/analytics';
import { Events } from '../base/halvoran/events';
import { type ContentOptions, textOption } from '../base/router/content_options';
import type { AnyEntity } from '../collection/entities';
import type { Controller } from './controller';
import { defer } from './defer';
import { contentIdOf, entityContents } from './entity_content';

/** Planner, maps and whiteboards: a task that is clicked there opens over them. */
const showsTasksOfOtherBoards = /^(overview-|paper|first-paper|project-board)/;

/** Opens the details of a task, branch or whiteboard element, for whatever screen asks. */
export function showEntityDetails(
  controller: Controller,
  entity: AnyEntity | undefined,
  options: ContentOptions = {},
): void {
  const contentId = entity && contentIdOf(entity);
  if (!contentId || !controller.viewApp?.canCloseEntityDetails()) return;
  const previous = controller.activeEntity;
  controller.activeEntity = entity;
  if (contentId === 'task' && previous?.getEntityType() === 'PAPER_ITEM') createEvent({ type: 'CLOSE_BRANCH' });
  const staysInPlace = contentId === 'task' && showsTasksOfOtherBoards.test(controller.viewApp.currentContentTypeId);
  const place = staysInPlace ? { ensureEntityParentLoaded: false } : {};
  void controller.showAppContent(contentId, {
    ...place,
    ...options,
    ...textOption(entityContents[contentId].idName, entity.id),
  });
}

/** The address of what lies under the details comes back, and nothing stays selected. */
export function closeEntityDetails(controller: Controller): void {
  Events.trigger('router/navigate/restore', true);
  const closed = controller.activeEntity;
  const kind = closed?.getEntityType();
  if (kind === 'TASK') createEvent({ type: 'CLOSE_TASK' });
  if (kind === 'PAPER_ITEM') createEvent({ type: 'CLOSE_BRANCH' });
  defer(() => {
    // Others may have been opened in their place.
    if (controller.activeEntity !== closed) return;
    if (kind === 'TASK') Events.trigger('task:select', { taskId: null });
    if (kind === 'PAPER_ITEM') Events.trigger('paperItem:select', { paperItemId: null });
    if (kind === 'PROJECT_BOARD_ITEM') Events.trigger('projectBoardItem:select', { projectBoardItemId: null });
    controller.activeEntity = undefined;
  });
}
