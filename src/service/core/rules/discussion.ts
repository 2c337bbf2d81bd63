import { memberPatchesAfterMessage, newestMessagePatches } from '../../../shared/derive/discussion';
import type { Entity } from '../entity';
import { acquaint } from '../people';
import { readersOf, memberIds } from '../sight';
import type { Work } from '../work';

type Discussion = Entity<'DISCUSSION'>;

export function afterDiscussion(work: Work, before: Discussion | undefined, after: Discussion): void {
  if (before || after.type !== 'ONE_TO_ONE') return;
  for (const id of memberIds(after)) {
    for (const otherId of memberIds(after)) acquaint(work, id, otherId);
  }
}

/** A message brings the chat up for every member; without it the receiver of a first message never sees the chat. */
export function afterDiscussionMessage(
  work: Work,
  before: Entity<'DISCUSSION_MESSAGE'> | undefined,
  message: Entity<'DISCUSSION_MESSAGE'>,
): void {
  const discussion = work.find('DISCUSSION', message.discussionId);
  if (before || !discussion) return;
  const { _id: id } = discussion;
  work.apply([{ type: 'DISCUSSION', id, patches: newestMessagePatches(discussion, message.createdAt) }], {
    isWhole: true,
  });
  for (const userId of readersOf(work, { kind: 'DISCUSSION', entity: discussion })) {
    const user = work.find('USER', userId);
    if (!user) continue;
    const patches = memberPatchesAfterMessage(user, discussion, work.actor.now);
    work.apply([{ type: 'USER', id: userId, patches }], { isWhole: true });
  }
}
