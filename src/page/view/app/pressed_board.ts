import type { EntityStore } from '../../collection/entities';
import { type AnyBoard, findBoard, kindOf } from '../board/kinds';
import type { App } from './app';

/**
 * Between the press on a board and its release pass a hundred milliseconds. What the board holds is asked for when they begin, and its
 * screen waits for the same answer. A press that opens nothing has cost one request. Of a failure nobody is told: the screen asks again.
 */
export function fetchPressedBoards(app: App): void {
  const { entityManager } = app;
  const ask = async (target: Element): Promise<void> => {
    await entityManager.whenWhole();
    const board = findPressed(entityManager, target);
    if (!board || !isKeptUpToDate(entityManager, board) || !app.isOnline || app.isRemoved) return;
    entityManager.needs.contentsOf(kindOf(board), board.id);
  };
  const onPress = ({ button, pointerType, target }: PointerEvent): void => {
    // A finger may be about to scroll.
    if (button === 0 && pointerType !== 'touch' && target instanceof Element) void ask(target);
  };
  app.listenToDom(window, 'pointerdown', onPress, { capture: true });
}

/** Others are fetched only for the screen that shows them, and a template is copied rather than opened. */
const isKeptUpToDate = ({ user }: EntityStore, board: AnyBoard): boolean =>
  board.isUserMember(user?.id) && !board.isArchived() && !board.isTypeTemplate() && !board.marks.importLoading;

/** What opens a board carries the board's id (`data-id`), or that of something on it. Other controls in a row do something else. */
function findPressed(store: EntityStore, target: Element): AnyBoard | undefined {
  const id = target.closest<HTMLElement>('[data-id], button, label')?.dataset['id'];
  if (!id) return undefined;
  return (
    findBoard(store, 'PROJECT', id) ??
    findBoard(store, 'PAPER', store.getCollection('PAPER_ITEM').get(id)?.get('paperId') ?? id) ??
    findBoard(store, 'PROJECT_BOARD', store.getCollection('PROJECT_BOARD_ITEM').get(id)?.get('projectBoardId') ?? id)
  );
}
