import type { BoardKind } from '../../../shared/derive/permissions';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import { Folder } from '../../model/folder';
import { placesOf } from '../../model/user_boards';
import { updateUser } from '../../model/user_state';
import type { ShellEntityManager } from '../app/contracts';
import { chooseNewBoard, createBoard } from '../board/actions';
import { type AnyBoard, kindOf, openBoard } from '../board/kinds';
import { createFolder } from './create';
import { openNewEntityPopover } from './new_entity_popover';
import type { Filed } from './util';

export function openFiled(model: Filed): void {
  if (model instanceof Folder) Events.trigger('controller/load/view', 'folder', { folderId: model.id });
  else openBoard(model);
}

/** Of other people, and opened by its link. */
export const isPublicBoard = ({ user }: EntityStore, board: AnyBoard): boolean =>
  board.isPublic() && !board.isTypeTemplate() && !board.isUserMember(user?.id);

/** The board itself stays as it is. */
export function dropPublicBoard(entityManager: EntityStore, board: AnyBoard): void {
  const { publicList, entryOf } = placesOf(kindOf(board));
  updateUser(entityManager, new PatchBuilder().removeByObject(publicList, entryOf(board.id)).getPatches());
}

/** Lets the person make a board, files it in the folder and opens it. */
export async function showCreate(entityManager: ShellEntityManager, kind: BoardKind, folder?: Folder): Promise<void> {
  const board = await chooseNewBoard(entityManager, kind, { showBlankBoards: true });
  if (!board) return;
  if (folder && !folder.getDeleted()) folder.addDocument(entityManager, kindOf(board), board.id);
  openBoard(board);
}

/** The same without the chooser, for who knows what kind of board or template it is to be. */
export async function createAndOpen(...request: Parameters<typeof createBoard>): Promise<void> {
  const [, kind, options] = request;
  const board = await createBoard(...request);
  // Without the chooser nobody has asked yet how the tasks are to be seen.
  const isUnasked = kind === 'PROJECT' && !options?.defaultView && options?.type !== 'TEMPLATE';
  if (board) openBoard(board, isUnasked ? { showProjectViewPicker: true } : {});
}

/** What a "New" button offers. Templates are never filed. */
export function offerNewEntity(
  entityManager: ShellEntityManager,
  targetEl: HTMLElement,
  { folder, isTemplate }: { folder?: Folder | undefined; isTemplate: boolean },
): void {
  const isBoard = !isTemplate;
  openNewEntityPopover({
    targetEl,
    canCreateFolder: isBoard,
    canCreateProjectBoard: isBoard,
    canCreatePaper: isBoard,
    canCreateProject: isBoard,
    canCreatePBTemplate: isTemplate,
    canCreateMMTemplate: isTemplate,
    canCreateTBTemplate: isTemplate,
    onNewFolder: () => void createFolder(entityManager, folder),
    onNewBoard: (kind) => void showCreate(entityManager, kind, folder),
    onNewTemplate: (kind) => void createAndOpen(entityManager, kind, { type: 'TEMPLATE' }),
  });
}
