import { Events } from '../../base/halvoran/events';
import { hasPermission } from '../../model/permissions/permissions';
import type { App } from './app';

const kinds = ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const;
/** The boards that have an undo, which needs the right to make something there. */
const undoRights = [
  ['PAPER', 'paper/paperItem/create'],
  ['PROJECT_BOARD', 'projectBoard/projectBoardItem/create'],
] as const;

/** Keeps the screen true to boards that change or go. */
export function followBoards(app: App): void {
  for (const kind of kinds) {
    const boards = app.entityManager.getCollection(kind);
    // What stands on an archived board is not kept up to date. Only this change asks: an answer of the service brings none.
    app.listenTo(boards, 'change:archived', (...[board]) => {
      if (!board.isArchived()) app.lookups.reload(kind, board.id);
    });
    app.listenTo(boards, 'remove', ({ id }) => {
      // A reload of all data may bring it back at once.
      app.after(0, () => {
        if (app.content?.model?.id === id && !boards.get(id)) app.showDefaultContent();
      });
    });
  }
  for (const [kind, right] of undoRights) {
    // On a board that somebody archives there is nothing to take back any more.
    app.listenTo(app.entityManager.getCollection(kind), 'change:permissions', (...[{ id, attributes }]) => {
      if (app.content?.model?.id !== id) return;
      if (hasPermission(right, attributes.permissions)) Events.trigger('undo_manager/enable', id);
      else Events.trigger('undo_manager/disable');
    });
  }
}
