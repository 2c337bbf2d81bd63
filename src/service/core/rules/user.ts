import { lastSeenChanges } from '../../../shared/derive/discussion';
import { type Entity, held } from '../entity';
import { entityXml } from '../markup';
import { actorXml, notify } from '../notify';
import { memberIds, readersOf } from '../sight';
import type { Work } from '../work';
import { moveRemindersOf } from './reminder';

export function afterUser(work: Work, before: Entity<'USER'> | undefined, after: Entity<'USER'>): void {
  if (!before) return;
  if (before.timezone !== after.timezone) moveRemindersOf(work, after._id);
  if (before.discussions === after.discussions) return;
  const changes = lastSeenChanges(after._id, before.discussions, after.discussions);
  const isReader = (chat: Entity<'DISCUSSION'> | undefined): boolean =>
    !!chat && readersOf(work, held('DISCUSSION', chat)).includes(after._id);
  work.apply(
    changes.filter(({ id }) => isReader(work.find('DISCUSSION', id))),
    { isWhole: true },
  );
}

export function afterTeam(work: Work, before: Entity<'USER_GROUP'> | undefined, after: Entity<'USER_GROUP'>): void {
  if (after.deleted) return;
  const user = actorXml(work);
  const team = entityXml('USER_GROUP', after._id, after.name);
  const [old, now] = [before ? memberIds(before) : [], memberIds(after)];
  const tell = (userIds: string[], type: string, word: string): void =>
    notify(work, userIds, {
      type: 'USER_GROUP',
      data: {
        type,
        userGroupId: after._id,
        userGroupEntityXml: team,
        sourceUserEntityXml: user,
        addedByUserEntityXml: user,
      },
      text: `${user} ${word} group ${team}.`,
    });
  tell(
    now.filter((id) => !old.includes(id)),
    'MEMBER_ADDED',
    'added you to',
  );
  tell(
    old.filter((id) => !now.includes(id)),
    'MEMBER_REMOVED',
    'removed you from',
  );
}
