/*
 * Tells people of comments newly added to items on boards and to tasks. The comment lists before
 * and after a change are compared, and for each new comment those mentioned who can read the
 * entity get a notification through notify, which leaves out the actor.
 */
import { type Entity, type Held, held } from './entity';
import { entityXml } from './markup';
import { actorXml, notify } from './notify';
import { readersOf } from './sight';
import type { Work } from './work';

interface Commented {
  readonly comments: readonly { _id: string; addedBy: string; notifiedUsers?: readonly { userId: string }[] | null }[];
}

/** Nobody writes more at once, and each is told to everybody by itself. */
const mostTold = 20;

/** People who are mentioned in the comments that a change has added. */
function mentions(before: Commented, after: Commented): { commentId: string; userIds: string[] }[] {
  // Comments are compared by id alone, so a mention that is edited into an existing comment tells
  // nobody.
  const old = new Set(before.comments.map(({ _id }) => _id));
  return after.comments
    .filter(({ _id }) => !old.has(_id))
    .slice(0, mostTold)
    .map(({ _id, notifiedUsers }) => ({ commentId: _id, userIds: (notifiedUsers ?? []).map(({ userId }) => userId) }));
}

/** Tells who is mentioned in a new comment; on a branch also its maker and those who have commented before. */
export function notifyOfItemComments(
  work: Work,
  one: Held<'PAPER_ITEM' | 'PROJECT_BOARD_ITEM'>,
  before: Commented,
): void {
  const { kind, entity } = one;
  const added = mentions(before, entity);
  if (added.length === 0) return;
  const readers = readersOf(work, one);
  const place = kind === 'PAPER_ITEM' ? 'paperItemId' : 'projectBoardItemId';
  // Only a missing plain text gives way to the name; an empty one is used as it is.
  const name = (kind === 'PAPER_ITEM' ? entity.text : (entity.plainText ?? entity.name)) ?? '';
  const [user, item] = [actorXml(work), entityXml(kind, entity._id, name)];
  for (const { commentId, userIds } of added) {
    const data = { [place]: entity._id, commentId };
    const mentioned = readers.filter((id) => userIds.includes(id));
    const text = `${user} mentioned you in a comment on ${item}.`;
    notify(work, mentioned, one, { type: `${kind}_MENTION`, data, text });
    if (kind !== 'PAPER_ITEM') continue;
    // Taken from the comments before the change, so writing one of the new comments doesn't by
    // itself make somebody concerned.
    const concerned = new Set([entity.createdBy, ...before.comments.map(({ addedBy }) => addedBy)]);
    // Nobody gets two notices for one comment: if a made the branch, b commented earlier and the
    // new comment mentions b, then b gets the mention and a the other.
    const others = readers.filter((id) => concerned.has(id) && !mentioned.includes(id));
    notify(work, others, one, {
      type: kind,
      data: { ...data, type: 'COMMENT_ADDED' },
      text: `${user} commented on ${item}.`,
    });
  }
}

/**
 * Returns the mentioned readers, including the actor, and repeats an id that several new comments
 * mention.
 */
export function notifyMentionedInTask(
  work: Work,
  before: Commented,
  after: Entity<'TASK'>,
  feedItems: readonly Entity<'TASK_FEED_ITEM'>[],
  readers: readonly string[],
): string[] {
  const mentioned: string[] = [];
  for (const { commentId, userIds } of mentions(before, after)) {
    // The feed item for a comment holds the comment's id as its value; without one the list stays
    // empty, and the mention is still sent.
    const item = feedItems.find(({ data }) => data.value === commentId);
    const seeing = userIds.filter((id) => readers.includes(id));
    mentioned.push(...seeing);
    notify(work, seeing, held('TASK', after), {
      type: 'MENTION',
      data: { taskId: after._id, taskFeedItems: item ? [{ taskFeedItemId: item._id }] : [] },
      text: `${actorXml(work)} mentioned you in a comment on ${entityXml('TASK', after._id, after.name)}.`,
    });
  }
  return mentioned;
}
