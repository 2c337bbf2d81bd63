import type { TaskFeedItem } from '../../../model/task_feed_item';

/** What happened to one task with nothing else in between, or one change to the board itself. */
export interface Block {
  /** The id of its newest record. */
  id: string;
  taskId: string | null;
  items: TaskFeedItem[];
  /** All above it is new to the reader. */
  isFirstSeen: boolean;
}

/** The records come newest first. Their ids compare as texts in the order in which they were made. */
export function cutIntoBlocks(items: readonly TaskFeedItem[], lastSeenId: string | undefined): Block[] {
  const firstSeen = lastSeenId ? items.findIndex(({ id }) => id <= lastSeenId) : -1;
  const blocks: Block[] = [];
  for (const [index, item] of items.entries()) {
    const taskId = item.get('taskId');
    const isFirstSeen = index > 0 && index === firstSeen;
    const last = blocks.at(-1);
    if (taskId && last?.taskId === taskId && !isFirstSeen) last.items.push(item);
    else blocks.push({ id: item.id, taskId, items: [item], isFirstSeen });
  }
  return blocks;
}
