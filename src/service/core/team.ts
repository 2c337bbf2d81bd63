import { updatePatch } from '../../shared/derive/change';
import { missingIn } from '../../shared/missing_in';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { TeamInvite } from '../../shared/protocol/routes';
import { type Entity, held } from './entity';
import { denied, Refusal } from './refusal';
import { readersOf } from './sight';
import type { Work } from './work';

const invitersOf = (work: Work, userId: string): string[] =>
  JSON.parse(work.readRecord('inviters', userId) ?? '[]') as string[];

/**
 * The teams that wait for somebody new: those of the people who knew the address before. Later contacts don't count:
 * everybody can make themselves one. Whoever has a team shares its pulse with others, and joins no second one.
 */
export const teamInvites = (work: Work): TeamInvite[] =>
  (work.find('USER', work.actor.userId)?.teamOwner ? [] : invitersOf(work, work.actor.userId))
    .flatMap((id) => work.find('USER', id) ?? [])
    .filter(({ status, teamOwner, _id }) => status === 'ACTIVE' && (teamOwner ?? _id) === _id)
    .map(({ _id, fullname }) => ({ token: _id, owner: { name: fullname } }));

const pulseOf = (work: Work, userId: string): Entity<'DISCUSSION'> | undefined =>
  work.linked('DISCUSSION.member', userId).find(({ type }) => type === 'PULSE');

/** A pulse is deleted only while its maker shares that of a team. */
export function noteOwnPulse(work: Work, id: string): void {
  const one = work.get(id);
  if (one?.kind !== 'DISCUSSION' || one.entity.type !== 'PULSE' || !one.entity.deleted) return;
  if (one.entity.createdBy) work.storage.writeRecord('own-pulse', one.entity.createdBy, id);
}

/** The new member shares the team's pulse in place of their own: everybody sees exactly one. */
export function joinTeam(work: Work, token: string): void {
  const { userId, now } = work.actor;
  // The answer to the first request was lost.
  if (work.find('USER', userId)?.teamOwner === token) return;
  if (!teamInvites(work).some((invite) => invite.token === token)) throw new Refusal(422, 'INVITE_NOT_FOUND');
  for (const id of [token, userId]) work.update('USER', id, [updatePatch('teamOwner', token)]);
  const [own, shared] = [pulseOf(work, userId), pulseOf(work, token)];
  if (own) {
    work.update('DISCUSSION', own._id, [updatePatch('deleted', true)]);
    noteOwnPulse(work, own._id);
  }
  const member = { userId, addedBy: token, addedAt: now };
  if (shared) work.update('DISCUSSION', shared._id, new PatchBuilder().add('members', member, { userId }).getPatches());
}

/** Who has joined somebody's team. */
export const teamMembers = (work: Work, ownerId: string): Entity<'USER'>[] =>
  work.linked('USER.teamOwner', ownerId).filter(({ _id }) => _id !== ownerId);

/** Themselves or the owner takes somebody out of a team, for good: the old invitation leads back to nobody's pulse. */
export function leaveTeam(work: Work, userId: string): void {
  const ownerId = work.find('USER', userId)?.teamOwner;
  // The button may be pressed twice.
  if (!ownerId || ownerId === userId) return;
  if (![userId, ownerId].includes(work.actor.userId)) throw denied();
  const members = teamMembers(work, ownerId);
  const shared = pulseOf(work, ownerId);
  // It comes first: a window that shows the shared one goes on with it.
  const own = work.readRecord('own-pulse', userId);
  if (own) work.update('DISCUSSION', own, [updatePatch('deleted', false)]);
  work.storage.writeRecord('own-pulse', userId, undefined);
  const leaving = new PatchBuilder().removeByObject('members', { userId }).getPatches();
  if (shared) work.update('DISCUSSION', shared._id, leaving);
  const groups = [ownerId, ...members.map(({ _id }) => _id)]
    .flatMap((id) => work.linked('USER_GROUP.createdBy', id))
    .map((group) => held('USER_GROUP', group));
  const saw = groups.map((group) => readersOf(work, group));
  // An owner whom all have left has no team.
  const without = members.length > 1 ? [userId] : [userId, ownerId];
  for (const id of without) work.update('USER', id, [updatePatch('teamOwner', null)]);
  for (const [index, group] of groups.entries()) {
    for (const id of missingIn(readersOf(work, group), saw[index])) work.hide([group], id);
  }
  const inviters = invitersOf(work, userId).filter((id) => id !== ownerId);
  work.storage.writeRecord('inviters', userId, JSON.stringify(inviters));
}
