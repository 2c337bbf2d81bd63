import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { View } from '../../base/halvoran/view';
import { startScreen } from '../../test_screen';
import { followWriting } from './lost_words';

test.each(['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const)(
  'whoever loses a %s while writing there is told whether it was deleted or taken from them',
  async (kind) => {
    const screen = await startScreen();
    const { entityManager } = screen;
    for (const [change, reason] of [
      [{ deleted: true }, /has been deleted.*You wrote:Six cups/],
      [{ members: [] }, /no longer have the right.*You wrote:Six cups/],
    ] satisfies [{ deleted: true } | { members: [] }, RegExp][]) {
      const board = screen.aBoard(kind, { createdBy: 'ben' });
      const item = {
        PROJECT: () => screen.aTask({ projectId: board.id }),
        PAPER: () => screen.put('PAPER_ITEM', { type: 'node', paperId: board.id }),
        PROJECT_BOARD: () => screen.put('PROJECT_BOARD_ITEM', { type: 'note', projectBoardId: board.id }),
      }[kind]();
      const panel = screen.show(new View());
      const field = document.createElement('div');
      field.contentEditable = 'true';
      field.tabIndex = 0;
      panel.el.append(field);
      const handBack = followWriting(panel, entityManager, item);
      panel.listenTo(entityManager.getCollection(item.getEntityType()), 'settled', () => {
        // As fields do that nobody may write in any more.
        field.contentEditable = 'false';
        handBack();
      });
      field.focus();
      await userEvent.keyboard('Six cups');
      // As after a look into another window.
      field.blur();
      field.focus();
      screen.changeElsewhere(board, change);
      const notice = page.getByRole('alertdialog');
      await expect.element(notice).toHaveTextContent(reason);
      await notice.getByRole('button', { name: 'Ok' }).click();
      await vi.waitUntil(() => !notice.query());
      panel.remove();
    }
    // Until then keys are taken for the rest of a word.
    await userEvent.click(document.body);
  },
);
