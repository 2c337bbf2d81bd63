import type { App } from './app';

const kinds = ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const;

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
}
