import { lastSeenChanges } from '../../../shared/derive/discussion';
import { missingIn } from '../../../shared/missing_in';
import type { NotificationData } from '../../../shared/protocol/fields/notification';
import { type Entity, held } from '../entity';
import { entityXml } from '../markup';
import { actorXml, notify } from '../notify';
import { findBoard, memberIds, publicBoardIds, readersOf, sightOf } from '../sight';
import type { Work } from '../work';
import { moveRemindersOf } from './reminder';

export function afterUser(work: Work, before: Entity<'USER'> | undefined, after: Entity<'USER'>): void {
  if (!before) return;
  if (before.timezone !== after.timezone) moveRemindersOf(work, after._id);
  showOpenedBoards(work, before, after);
  if (before.discussions === after.discussions) return;
  const changes = lastSeenChanges(after._id, before.discussions, after.discussions);
  const isReader = (chat: Entity<'DISCUSSION'> | undefined): boolean =>
    !!chat && readersOf(work, held('DISCUSSION', chat)).includes(after._id);
  work.apply(
    changes.filter(({ id }) => isReader(work.find('DISCUSSION', id))),
    { isWhole: true },
  );
}

/** A public board that one has opened on one computer is on the others, too. */
function showOpenedBoards(work: Work, before: Entity<'USER'>, after: Entity<'USER'>): void {
  for (const id of missingIn(publicBoardIds(before), publicBoardIds(after))) {
    const board = findBoard(work, id);
    if (!board || sightOf(work, board, after._id) !== 'yes') continue;
    work.tell([after._id], 'RELOAD_ENTITY', { type: board.kind, id }, true);
  }
}

export function afterTeam(work: Work, before: Entity<'USER_GROUP'> | undefined, after: Entity<'USER_GROUP'>): void {
  if (after.deleted) return;
  const user = actorXml(work);
  const team = entityXml('USER_GROUP', after._id, after.name);
  const [old, now] = [before ? memberIds(before) : [], memberIds(after)];
  const tell = (userIds: string[], text: string, data: NotificationData): void =>
    notify(work, userIds, data.type === 'MEMBER_REMOVED' ? undefined : held('USER_GROUP', after), {
      type: 'USER_GROUP',
      data: {
        userGroupId: after._id,
        userGroupEntityXml: team,
        sourceUserEntityXml: user,
        addedByUserEntityXml: user,
        ...data,
      },
      text: `${user} ${text}.`,
    });
  const [added, removed] = [missingIn(old, now), missingIn(now, old)];
  tell(added, `added you to group ${team}`, { type: 'MEMBER_ADDED' });
  tell(removed, `removed you from group ${team}`, { type: 'MEMBER_REMOVED' });
  if (!before || before.name === after.name) return;
  const oldUserGroupEntityXml = entityXml('USER_GROUP', after._id, before.name, true);
  const userGroupEntityXml = entityXml('USER_GROUP', after._id, after.name, true);
  const stayed = missingIn(added, now);
  tell(stayed, `changed name of group ${oldUserGroupEntityXml} to ${userGroupEntityXml}`, {
    type: 'NAME_UPDATED',
    oldUserGroupEntityXml,
    userGroupEntityXml,
  });
}
