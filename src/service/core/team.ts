import { updatePatch } from '../../shared/derive/change';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { TeamInvite } from '../../shared/protocol/routes';
import type { Entity } from './entity';
import { Refusal } from './refusal';
import type { Work } from './work';

/**
 * The teams that wait for somebody new: those of the people who knew the address before. Later contacts don't count:
 * everybody can make themselves one.
 */
export const teamInvites = (work: Work): TeamInvite[] =>
  (JSON.parse(work.readRecord('inviters', work.actor.userId) ?? '[]') as string[])
    .flatMap((id) => work.find('USER', id) ?? [])
    .filter(({ status, teamOwner, _id }) => status === 'ACTIVE' && (teamOwner ?? _id) === _id)
    .map(({ _id, fullname }) => ({ token: _id, owner: { name: fullname } }));

const pulseOf = (work: Work, userId: string): Entity<'DISCUSSION'> | undefined =>
  work.linked('DISCUSSION.member', userId).find(({ type }) => type === 'PULSE');

/** The new member shares the team's pulse in place of their own: everybody sees exactly one. */
export function joinTeam(work: Work, token: string): void {
  const { userId, now } = work.actor;
  if (!teamInvites(work).some((invite) => invite.token === token)) throw new Refusal(422, 'INVITE_NOT_FOUND');
  for (const id of [token, userId]) work.update('USER', id, [updatePatch('teamOwner', token)]);
  const [own, shared] = [pulseOf(work, userId), pulseOf(work, token)];
  if (own) work.update('DISCUSSION', own._id, [updatePatch('deleted', true)]);
  const member = { userId, addedBy: token, addedAt: now };
  if (shared) work.update('DISCUSSION', shared._id, new PatchBuilder().add('members', member, { userId }).getPatches());
}
