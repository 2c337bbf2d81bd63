/*
 * Turns chosen people into invitations, sends them in messages of limited size, and reports them
 * to the analytics. People known only by an address are wrapped in a User with a mark, so that
 * lists and dialogs can treat them like contacts; toMemberInvite tells the two apart again just
 * before sending. sendInvites queues the messages for the kind of board and leaves refusals to a
 * callback. The board's members are not changed here.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { BoardPermissionGroups } from '../../../shared/protocol/fields/paper';
import { type ProjectPermissionGroup, ProjectPermissionGroups } from '../../../shared/protocol/fields/project';
import type { MemberInvite, MessageResult } from '../../../shared/protocol/message';
import { Alert } from '../../base/alert/alert';
import { createEvent } from '../../base/analytics/analytics';
import { conf } from '../../base/conf';
import { prettyJoin } from '../../base/text/util';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { User } from '../../model/user';
import { type AnyBoard, boardNames, kindOf } from '../board/kinds';

/**
 * The project groups serve as the type for all kinds of boards; which of them a kind really offers
 * is up to rolesOf.
 */
export type Role = ProjectPermissionGroup;

export interface Invitee {
  user: User;
  role: Role;
}

/**
 * The order of this list matters: the role select draws its options from it and finds the choice
 * by index.
 */
export const rolesOf = (kind: BoardKind): Role[] =>
  Object.values(kind === 'PROJECT' ? ProjectPermissionGroups : BoardPermissionGroups);

/** Somebody who is known by their address only. The record stands in no collection. */
export function addressUser(address: string): User {
  // Lower case makes the same address compare equal however it was typed.
  const email = address.trim().toLowerCase();
  // The full name starts out as the address itself, by which toMemberInvite sees that no real name
  // is known.
  const user = new User({ _id: crypto.randomUUID(), email, fullname: email });
  Object.assign(user.marks, { isContact: false, isEmailInvite: true });
  return user;
}

export const isAddress = ({ marks }: User): boolean => marks.isEmailInvite === true;

/**
 * A contact is sent by id only. An address has userId null and brings its email and a name along.
 */
export function toMemberInvite({ user, role: permissionGroup }: Invitee): MemberInvite {
  const _id = crypto.randomUUID();
  if (!isAddress(user)) return { _id, userId: user.id, permissionGroup };
  const { email, fullname: name } = user.attributes;
  const fullname = name && name !== email ? name : (email.split('@', 1)[0] ?? email);
  return { _id, userId: null, email, fullname, permissionGroup };
}

/** The service takes so many addresses with one message. */
export const inMessages = <T>(people: readonly T[]): T[][] =>
  Array.from({ length: Math.ceil(people.length / conf.MAX_ALLOWED_INVITES) }, (_, at) =>
    people.slice(at * conf.MAX_ALLOWED_INVITES, (at + 1) * conf.MAX_ALLOWED_INVITES),
  );

export interface InviteOptions {
  /** A task of the task board that is given to everybody who is invited. */
  assignToTaskId?: string;
  /** In place of the message that tells of a refusal. */
  processedCallback?: (result: MessageResult) => void;
  /**
   * Changes only what is reported to the analytics, not what is sent.
   */
  isDuringCreation?: boolean;
}

/** Only the service adds members: their entries arrive with its answer. */
export function sendInvites(
  store: EntityStore,
  board: AnyBoard,
  invitees: readonly Invitee[],
  { assignToTaskId, processedCallback, isDuringCreation = false }: InviteOptions = {},
): void {
  // Nobody to invite means no message, no touched board and no report.
  if (!invitees.length) return;
  const members = invitees.map(toMemberInvite);
  const { id } = board;
  // A callback of the caller replaces the alert entirely, so such a caller has to tell of a
  // refusal itself.
  const answered = { processedCallback: processedCallback ?? ((result: MessageResult) => tellRefusal(board, result)) };
  const kind = kindOf(board);
  // With a limit of 20, 45 people go out as messages of 20, 20 and 5. Each is answered on its own,
  // so the callback may run several times, and one part can be refused while another is accepted.
  for (const some of inMessages(members)) {
    if (kind === 'PROJECT') {
      // The key is left out altogether when no task is given. The other kinds of boards ignore
      // assignToTaskId.
      const data = { projectId: id, members: some, ...(assignToTaskId && { assignToTaskId }) };
      store.queueCustomMessage({ messageType: 'ADD_PROJECT_MEMBERS', data, ...answered });
    } else if (kind === 'PAPER') {
      store.queueCustomMessage({ messageType: 'ADD_PAPER_MEMBERS', data: { paperId: id, members: some }, ...answered });
    } else {
      const data = { projectBoardId: id, members: some };
      store.queueCustomMessage({ messageType: 'ADD_PROJECT_BOARD_MEMBERS', data, ...answered });
    }
  }
  // Once for the whole invitation, after all parts are queued and before any answer is awaited.
  board.updateLocalLastUpdatedValues(store);
  report(kind, members, isDuringCreation);
}

/**
 * A status from 300 on counts as a refusal; anything below passes silently.
 */
export function tellRefusal(board: AnyBoard, { status }: MessageResult): void {
  if (status < 300) return;
  Alert.error(i18n.getSingular('Nobody could be added to "{{name}}". Please try again.', { name: board.getName() }));
}

export function tellChatRefusal({ status }: MessageResult): void {
  if (status >= 300) Alert.error(i18n.getSingular('Nobody could be added to the chat. Please try again.'));
}

export function tellNotAdded(emails: string[]): void {
  Alert.error(
    i18n.getSingular('{{emails}} could not be added. Please check you are online and try again.', {
      emails: prettyJoin(emails),
    }),
  );
}

function report(kind: BoardKind, members: readonly MemberInvite[], isDuringCreation: boolean): void {
  const name = kind.toLowerCase();
  // "paper" becomes "Paper" and "project_board" becomes "Project_board", except that a whiteboard
  // in the making is filed under "Project".
  const category = kind === 'PROJECT_BOARD' && isDuringCreation ? 'Project' : `P${name.slice(1)}`;
  // One event for each person, whereas the two calls after the loop report the number of people at
  // once.
  for (const { userId } of members) {
    const type = userId ? 'EXISTING_CONTACT' : 'NEW_CONTACT';
    createEvent({ type: `ADD_MEMBER_${boardNames[kind].event}`, data: { type } });
    sendWebEvent(category, `${isDuringCreation ? 'Create & ' : ''}Add Member - ${userId ? 'Existing' : 'New'} Contact`);
  }
  const when = isDuringCreation && kind === 'PAPER' ? 'duringPaperCreation' : 'duringProjectCreation';
  track(`${name} invite members`, { count: members.length, [when]: isDuringCreation });
  // The same count goes under two names: "paper invited members" during creation, "#paper invited
  // members" afterwards.
  increment(`${isDuringCreation ? '' : '#'}${name} invited members`, members.length);
}
