import type { Entity } from '../../src/service/core/entity';
import type { Work } from '../../src/service/core/work';
import { isRecord } from '../../src/shared/json';
import type { SimulatedService } from './service';

type Item = Entity<'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'GROUP'>;

/** What lives on the boards of these people, and what no screen would show: everybody would lack it alike. */
export function outOfSight({ core, received }: SimulatedService, userIds: readonly string[]): string[] {
  const faults = new Set<string>();
  // With a full disk and a kill an edit can be lost that others build on: what never came can't hold anything.
  const sent = new Set([...received.values()].map(createdId));
  for (const userId of userIds) {
    const work = core.work({ userId });
    const hasCome = (id: string): boolean => sent.has(id) || work.get(id) !== undefined;
    const judge = (kind: string, items: readonly Item[]): void => {
      for (const item of items) {
        const fault =
          'categoryMembers' in item && isTie(item) ? faultOfTie(work, item) : faultOfPlace(items, item, hasCome);
        if (fault) faults.add(`nobody sees ${kind} ${item._id}: it ${fault}`);
      }
    };
    for (const { _id } of work.linked('PAPER.member', userId))
      judge('PAPER_ITEM', work.linked('PAPER_ITEM.paperId', _id));
    for (const { _id } of work.linked('PROJECT_BOARD.member', userId)) {
      judge('PROJECT_BOARD_ITEM', work.linked('PROJECT_BOARD_ITEM.projectBoardId', _id));
    }
    for (const { _id } of work.linked('PROJECT.member', userId)) {
      judge('GROUP', work.linked('GROUP.projectId', _id));
      for (const task of work.linked('TASK.projectId', _id, { to: '' })) {
        if (isInArchive(work, task))
          faults.add(`nobody sees TASK ${task._id}: its category is in the archive without it`);
      }
    }
  }
  return [...faults];
}

function isInArchive(work: Work, { groupId }: Entity<'TASK'>): boolean {
  const met = new Set<string>();
  for (
    let group = work.find('GROUP', groupId);
    group && !met.has(group._id);
    group = work.find('GROUP', group.parentId)
  ) {
    if (group.archived) return true;
    met.add(group._id);
  }
  return false;
}

const isTie = ({ type }: Entity<'PAPER_ITEM'>): boolean => type === 'relationship' || type === 'category';

const createdId = ({ data }: Readonly<Record<string, unknown>>): unknown =>
  isRecord(data) && isRecord(data['attributes']) ? data['attributes']['_id'] : undefined;

/** The items are all that live on the board. */
function faultOfPlace(items: readonly Item[], item: Item, hasCome: (id: string) => boolean): string | undefined {
  const byId = new Map(items.map((one) => [one._id, one]));
  const met = new Set<string>();
  for (let one = item; one.parentId;) {
    if (met.has(one._id)) return 'hangs on what hangs on it';
    met.add(one._id);
    const holder = byId.get(one.parentId);
    // Only here are categories deleted: screens put them into the archive.
    const isCategory = !('paperId' in one || 'projectBoardId' in one);
    if (!holder) return isCategory || !hasCome(one.parentId) ? undefined : `hangs on ${one.parentId}, which is gone`;
    one = holder;
  }
  return undefined;
}

/** Between two maps nothing is drawn: one of the ends has left. */
function faultOfTie(
  work: Work,
  { type, paperId, sourceId, targetId, categoryMembers }: Entity<'PAPER_ITEM'>,
): string | undefined {
  const isGone = (id: string | null): boolean => {
    const other = work.get(id);
    return other?.kind === 'PAPER_ITEM' && other.entity.deleted && other.entity.paperId === paperId;
  };
  const lost = [sourceId, targetId, ...categoryMembers].find(isGone);
  if (lost) return `ties ${lost}, which is gone`;
  return type === 'category' && !categoryMembers.length ? 'ties nothing' : undefined;
}
