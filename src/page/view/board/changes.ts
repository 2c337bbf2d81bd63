/*
 * Carries out changes to a board as a whole: its plain fields, archiving, deletion and membership.
 * The functions that ask first check whether the change is possible, wait for the answer, and then
 * look again, because the board can change while the question is open. Most end in changeBoard,
 * which keeps the change out of undo; archiving goes through the board's own method. The boolean
 * results tell the caller whether anything was done, so a refusal, a "no" and a change that was
 * not needed all give false.
 */
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { BoardKind } from '../../../shared/derive/permissions';
import type { ProjectPermissionGroup } from '../../../shared/protocol/fields/project';
import type { Replaceable } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { createEvent } from '../../base/analytics/analytics';
import { settle } from '../../base/halvoran/settle';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { getPermissionReason } from '../../model/permissions/permissions';
import { Project } from '../../model/project';
import { type AnyBoard, boardNames, kindLabel, kindOf, mayOnBoard, pathOn } from './kinds';

/**
 * Turns the callback of the alert into a promise, so that callers can wait for the answer in line.
 */
const confirm = (question: string, isRisky = false): Promise<boolean> =>
  new Promise((answer) => Alert.confirm(question, answer, { isRisky }));

/** One change on the person's behalf. It is no step of the undo of what stands on the board. */
export const changeBoard = (store: EntityStore, board: AnyBoard, patches: readonly Patch[]): void =>
  store.updateEntity({ entity: board, patches, undoable: false });

/** Answers whether that was a change. */
export function setBoardField<N extends keyof Replaceable>(
  store: EntityStore,
  board: AnyBoard,
  name: N,
  value: Replaceable[N],
): boolean {
  // A missing field and null count as the same, so writing null to a field that was never set is
  // no change and sends nothing.
  if ((Reflect.get(board.attributes, name) ?? null) === value) return false;
  changeBoard(store, board, new PatchBuilder().update(name, value).getPatches());
  return true;
}

// Archive and deletion

/** Whether the person may archive the board, or bring it back. A service may refuse everything on an archived board alike. */
export function mayArchive(board: AnyBoard): boolean {
  if (mayOnBoard(board, 'update/archived')) return true;
  // A refusal whose reason is, for example, PAPER_ARCHIVED comes from the archived state itself
  // and not from the person's role. Only that reason is looked past; with any other the answer
  // stays no.
  const reason = getPermissionReason(pathOn(board, 'update/archived'), board.attributes.permissions);
  // Whoever may still delete it is its administrator.
  return reason === `${kindOf(board)}_ARCHIVED` && mayOnBoard(board, 'update/deleted');
}

/**
 * The flag is the state that is wanted, not the present one: true asks about archiving.
 */
function archiveQuestion(kind: BoardKind, isArchived: boolean): string {
  switch (kind) {
    case 'PAPER':
      return isArchived
        ? i18n.getSingular('Are you sure you want to archive this Mind Map?')
        : i18n.getSingular('Are you sure you want to unarchive this Mind Map?');
    case 'PROJECT':
      return isArchived
        ? i18n.getSingular('Are you sure you want to archive this Task Board?')
        : i18n.getSingular('Are you sure you want to unarchive this Task Board?');
    case 'PROJECT_BOARD':
      return isArchived
        ? i18n.getSingular('Are you sure you want to archive this Whiteboard?')
        : i18n.getSingular('Are you sure you want to unarchive this Whiteboard?');
  }
}

/**
 * The flag is again the wanted state. A board that is already in it is not due, so asking twice
 * does nothing the second time.
 */
const isDue = (board: AnyBoard, isArchived: boolean): boolean =>
  !board.isDeleted() && board.isArchived() !== isArchived && mayArchive(board);

function setArchived(store: EntityStore, board: AnyBoard, isArchived: boolean): void {
  if (isArchived) sendWebEvent('Project', 'Archive');
  else sendWebEvent(boardNames[kindOf(board)].category, 'Unarchive');
  board.updateArchived(store, isArchived);
}

export async function archiveBoard(store: EntityStore, board: AnyBoard, isArchived: boolean): Promise<boolean> {
  // Checked before the question, so that nobody is asked about something that cannot be done.
  if (!isDue(board, isArchived) || !(await confirm(archiveQuestion(kindOf(board), isArchived)))) return false;
  // Somebody else may have archived or deleted the board, or changed the person's rights, while
  // the question was open.
  if (!isDue(board, isArchived)) return false;
  setArchived(store, board, isArchived);
  return true;
}

/** Those that the person may archive, after one question. */
export async function archiveBoards(store: EntityStore, boards: readonly AnyBoard[]): Promise<void> {
  // A function and not a list, because it runs twice: once for the count in the question and once
  // more after the answer.
  const findDue = (): AnyBoard[] => boards.filter((board) => isDue(board, true));
  const due = findDue();
  const [first, another] = due;
  if (!first) return;
  // A single board gets the question that names its kind, along with the checks of archiveBoard.
  if (!another) {
    await archiveBoard(store, first, true);
    return;
  }
  const question = i18n.getPlural(
    'Are you sure you want to archive 1 board?',
    'Are you sure you want to archive {{count}} boards?',
    { count: due.length },
  );
  // The boards are sorted out afresh here, so fewer may be archived than the question counted, but
  // none that is no longer due.
  if (await confirm(question)) settle(() => findDue().forEach((board) => setArchived(store, board, true)));
}

export async function deleteBoard(store: EntityStore, board: AnyBoard): Promise<boolean> {
  if (!mayOnBoard(board, 'update/deleted')) return false;
  const kind = kindOf(board);
  // A task board names its own type; the other kinds use the general label.
  const entityType = board instanceof Project ? board.getTypeLabel() : kindLabel(kind);
  // The name is free text, so its markup signs are escaped before it goes into the question.
  const question = { entityType, name: escapeHtml(board.getName()) };
  const isConfirmed = await new Promise<boolean>((answer) => Alert.deleteConfirm(question, answer));
  // A board that was deleted during the wait is not deleted, or counted in the statistics, a
  // second time.
  if (!isConfirmed || board.isDeleted()) return false;
  sendWebEvent(boardNames[kind].category, 'Delete');
  // Deletion is a flag on the board, sent like any other field; the entity is not taken out of the
  // store here.
  return setBoardField(store, board, 'deleted', true);
}

// Members

export function setMemberRole(
  store: EntityStore,
  board: AnyBoard,
  userId: string,
  role: ProjectPermissionGroup,
): boolean {
  // Changes an existing role only: somebody with no role on the board gives undefined and is not
  // added.
  const present = board.getUserPermission(userId);
  if (present === undefined || present === role) return false;
  changeBoard(
    store,
    board,
    new PatchBuilder().updateByObject('members', { userId }, 'permissionGroup', role).getPatches(),
  );
  return true;
}

/** Takes somebody off the board without a question. */
export function dropMember(store: EntityStore, board: AnyBoard, userId: string | undefined): boolean {
  // Looks at membership and deletion, not at the right to remove somebody. A caller acting on
  // another member settles that first, as removeMember does.
  const entry = board.findUserMemberByUserId(userId);
  if (!entry || board.isDeleted()) return false;
  const { event, category } = boardNames[kindOf(board)];
  const isLeaving = userId === store.user?.id;
  createEvent({ type: `EDIT_${event}`, data: { type: isLeaving ? 'LEAVE' : 'REMOVE_MEMBER' } });
  sendWebEvent(category, isLeaving ? 'Leave' : 'Remove Member');
  // Removes the entry by its own id, as found above, and not by the user's.
  changeBoard(store, board, new PatchBuilder().removeByObject('members', { _id: entry._id }).getPatches());
  return true;
}

/** With the person's own id: they leave the board. */
export async function removeMember(store: EntityStore, board: AnyBoard, userId: string): Promise<boolean> {
  const { user } = store;
  // The permission is checked for oneself too, so a member who may not leave is not asked.
  if (!user || !board.findUserMemberByUserId(userId) || !board.getMemberDeletePermission(userId, user)) return false;
  const entityLabel = kindLabel(kindOf(board));
  const question =
    userId === user.id
      ? i18n.getSingular('Are you sure you want to leave this {{entityLabel}}?', { entityLabel })
      : i18n.getSingular('Are you sure you want to remove member from this {{entityLabel}}?', { entityLabel });
  // A "no" stops here. After a "yes", dropMember looks the entry up again, so a member who has
  // gone meanwhile gives false.
  return (await confirm(question, true)) && dropMember(store, board, userId);
}

export async function leaveTemplate(store: EntityStore, template: AnyBoard): Promise<boolean> {
  const question = i18n.getSingular(
    'You will lose access to this template until it is shared with you again. Are you sure?',
  );
  // Without a signed-in user the id is undefined, which dropMember accepts.
  return (await confirm(question, true)) && dropMember(store, template, store.user?.id);
}
