import { getRandomAvatarPaletteId } from '../../../../shared/avatar_palette';
import { escapeHtml } from '../../../../shared/html_text';
import { discussionIdOfUsers } from '../../../../shared/ids';
import type { BoardMember } from '../../../../shared/protocol/fields/entries';
import type { ClientMessageData, MemberInvite } from '../../../../shared/protocol/message';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { type BoardKind, type Entity, type Held, held } from '../../entity';
import { actorXml, notify, notifyOfBoard } from '../../notify';
import { acquaint, personByEmail } from '../../people';
import { denied, invalid, notFound } from '../../refusal';
import { mayChangeRoles, requireContentChange, requireRight, requireSight } from '../../rights';
import { isId } from '../../shape';
import { findBoard, isMember, knowsAll, memberIds } from '../../sight';
import type { Work } from '../../work';
import { Corrections } from '../corrections';
import { createByClient } from '../create';

/** Clients reload everything when one message names more people than they want to fetch one by one. */
const maxAddedAtOnce = 14;

/** The people whom somebody invites become contacts. */
function invitedPeople(work: Work, invites: readonly Partial<MemberInvite>[]): Entity<'USER'>[] {
  const { userId: inviterId } = work.actor;
  const named = invites.flatMap(({ userId }) => (userId ? work.require('USER', userId)._id : []));
  if (!knowsAll(work, inviterId, named)) throw denied();
  const ids = invites.map(({ userId, email, fullname }) => userId || personByEmail(work, email, fullname)._id);
  acquaint(work, inviterId, ids);
  return ids.map((id) => work.require('USER', id));
}

/** Without the right to change roles nobody hands out more than the ordinary one. */
function groupFor(board: Held<BoardKind>, userId: string, wanted: string | undefined): string {
  const groups = ['ADMIN', 'DEFAULT', 'READ_ONLY', ...(board.kind === 'PROJECT' ? ['ASSIGNED_TASKS'] : [])];
  const group = wanted ?? 'DEFAULT';
  if (!groups.includes(group)) throw invalid('permissionGroup');
  if (group !== 'ADMIN') return group;
  return mayChangeRoles(board, userId) ? group : 'DEFAULT';
}

export function addBoardMembers(
  work: Work,
  kind: BoardKind,
  boardId: string,
  invites: readonly MemberInvite[],
  assignToTaskId?: string,
): void {
  const { userId, now } = work.actor;
  const board = held(kind, work.require(kind, boardId)) as Held<BoardKind>;
  if (board.kind === 'PROJECT' && board.entity.parentBoardId) {
    // The task board of a map has the members of the map: others would be gone with its next change.
    addBoardMembers(work, 'PAPER', board.entity.parentBoardId, invites, assignToTaskId);
    return;
  }
  requireSight(work, board, userId);
  requireRight(board, 'update/members/add', userId);

  const people = invitedPeople(work, invites);
  const added = new Map<string, BoardMember>();
  const members = new Set(memberIds(board.entity));
  for (const [index, person] of people.entries()) {
    const { _id, permissionGroup } = invites[index] ?? {};
    // Whoever is a member already keeps their role: invitations are pasted without looking.
    if (members.has(person._id) || added.has(person._id)) continue;
    added.set(person._id, {
      _id: isId(_id) ? _id : work.environment.newId(),
      userId: person._id,
      permissionGroup: groupFor(board, userId, permissionGroup),
      addedBy: userId,
      addedAt: now,
    });
  }
  const newMembers = [...added.values()];
  for (let start = 0; start < newMembers.length; start += maxAddedAtOnce) {
    const builder = new PatchBuilder();
    for (const member of newMembers.slice(start, start + maxAddedAtOnce)) {
      builder.add('members', member, { userId: member.userId });
    }
    work.update(kind, boardId, builder.getPatches());
  }
  if (assignToTaskId !== undefined) {
    assign(
      work,
      assignToTaskId,
      people.map(({ _id }) => _id),
    );
  }
}

/** Gives a task to people who have just become able to see it. */
function assign(work: Work, taskId: string, userIds: readonly string[]): void {
  const { userId: byUserId, now: addedAt } = work.actor;
  const task = work.require('TASK', taskId);
  const builder = new PatchBuilder();
  for (const userId of userIds) {
    if (!task.assigned.some((entry) => entry.userId === userId)) {
      builder.add('assigned', { userId, byUserId, addedAt }, { userId });
    }
  }
  const patches = builder.getPatches();
  if (patches.length === 0) return;
  requireSight(work, held('TASK', task), byUserId);
  requireContentChange(work, held('TASK', task), patches, byUserId);
  work.update('TASK', taskId, patches);
}

/** No mail is sent: whoever is invited reads the words that come along in their chat with the inviter. */
function writeTo(work: Work, userId: string, words: string): void {
  const { userId: addedBy, now: addedAt } = work.actor;
  const discussionId = discussionIdOfUsers([addedBy, userId]);
  const members = [...new Set([addedBy, userId])].map((id) => ({ userId: id, addedBy, addedAt }));
  const chat = { _id: discussionId, type: 'ONE_TO_ONE', members };
  const message = { _id: work.environment.newId(), discussionId, text: escapeHtml(words) };
  createByClient(work, { type: 'DISCUSSION', attributes: chat }, new Corrections());
  createByClient(work, { type: 'DISCUSSION_MESSAGE', attributes: message }, new Corrections());
}

export function addContacts(
  work: Work,
  { emails, assignToTaskId }: ClientMessageData['ADD_CONTACTS'],
  words?: string,
): void {
  const { userId: inviterUserId } = work.actor;
  const known = new Set(work.require('USER', inviterUserId).contacts.map(({ userId }) => userId));
  const people = [...new Set(emails.map((email) => personByEmail(work, email, undefined)._id))];
  acquaint(work, inviterUserId, people);
  if (assignToTaskId !== undefined) assign(work, assignToTaskId, people);
  if (words) for (const userId of people) writeTo(work, userId, words);
  for (const userId of people.filter((id) => !known.has(id))) {
    const isGiven = ({ assigned }: Entity<'TASK'>): boolean =>
      assigned.some((entry) => entry.userId === userId && entry.byUserId === inviterUserId);
    const numberTasksReceived = work.linked('TASK.assigned', userId, { to: '' }).filter(isGiven).length;
    notify(work, [userId], undefined, {
      type: 'CONTACT_INVITE',
      // Two people who have a chat are contacts already.
      data: { inviterUserId, numberMessagesReceived: words ? 1 : 0, numberTasksReceived },
      text: `${actorXml(work)} added you as a contact.`,
    });
  }
}

export function inviteToPresentation(work: Work, data: ClientMessageData['INVITE_TO_PRESENTATION']): void {
  const { entityType, entityId, userIds } = data;
  const board = findBoard(work, entityId);
  if (!board || board.kind !== entityType) throw notFound();
  requireSight(work, board, work.actor.userId);
  requireRight(board, 'update/presentation', work.actor.userId);
  const members = memberIds(board.entity).filter((id) => userIds.includes(id));
  notifyOfBoard(work, board, members, 'INVITE_TO_PRESENTATION');
}

/** What two people have told each other stays between them: with others they go on in a new chat. */
function startGroup(work: Work, userIds: readonly string[]): void {
  const { userId: addedBy, now: addedAt } = work.actor;
  work.create('DISCUSSION', {
    type: 'MULTI_USER',
    name: '',
    members: userIds.map((userId) => ({ userId, addedBy, addedAt })),
    createdBy: addedBy,
    avatarUrl: null,
    avatarPalette: getRandomAvatarPaletteId(),
    attachments: [],
    lastSeenDiscussionMessageCreatedAts: {},
  });
}

export function addDiscussionMembers(
  work: Work,
  { discussionId, members }: ClientMessageData['ADD_DISCUSSION_MEMBERS'],
): void {
  const { userId: addedBy, now: addedAt } = work.actor;
  const discussion = work.require('DISCUSSION', discussionId);
  requireSight(work, held('DISCUSSION', discussion), addedBy);
  if (discussion.parentId || discussion.type === 'PULSE') throw denied();
  const people = new Set(invitedPeople(work, members).map(({ _id }) => _id));
  if (discussion.type === 'ONE_TO_ONE') {
    startGroup(work, [...new Set([addedBy, ...memberIds(discussion), ...people])]);
    return;
  }
  const added = [...people].filter((userId) => !isMember(discussion, userId));
  for (let start = 0; start < added.length; start += maxAddedAtOnce) {
    const builder = new PatchBuilder();
    for (const userId of added.slice(start, start + maxAddedAtOnce)) {
      builder.add('members', { userId, addedBy, addedAt }, { userId });
    }
    work.update('DISCUSSION', discussionId, builder.getPatches());
  }
}
