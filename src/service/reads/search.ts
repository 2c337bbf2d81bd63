/*
 * Answers word searches over tasks, paper items and project board items. Each search first settles
 * which boards the reader may look in, then has one shared function query storage there, rank the
 * hits and cut out a page, which is turned into a payload. Sight thus rests mainly on the places
 * that are searched. Only tasks need a further test for each hit, for the planner and for boards
 * where the reader sees just what is assigned to them.
 */
import { searchPageSize } from '../../shared/protocol/limits';
import { searchable } from '../../shared/search_text';
import { type BoardKind, type Held, parseEntity } from '../core/entity';
import type { LinkName } from '../core/links';
import { Payload } from '../core/payload';
import { findBoard, isAssigned, seesAssignedOnly, sightOf } from '../core/sight';
import type { Hit, LinkQuery } from '../core/storage';
import type { Work } from '../core/work';
import type { Values } from '../http/values';
import { newestFirst } from './paging';
import { taskPayload } from './tasks';
import { asTasks, visibleBoards } from './visible_tasks';

/** A pasted text is no question. */
const mostWords = 20;
/** What a word or a phrase is found by is at its beginning. */
export const mostLetters = 100;

/**
 * Cuts without an error: of 25 words the first 20 count, the rest are ignored.
 */
const searchWords = (question: string): string[] => {
  const words = searchable(question).split(/\s+/).filter(Boolean);
  return words.slice(0, mostWords).map((word) => word.slice(0, mostLetters));
};

const byNewest = newestFirst(({ createdAt }: Hit) => createdAt);

/**
 * One page of the hits below the links, best and newest first; `start` is the position of its first hit, from 1 on. Only
 * as many are read as it takes, which may be all where few are wanted. Nothing fits without words.
 */
function pageOfHits(
  { storage }: Work,
  values: Values,
  places: readonly LinkQuery[],
  isWanted: (hit: Hit) => boolean = () => true,
): { entries: Hit[]; more: boolean } {
  const words = searchWords(values.text('query'));
  if (words.length === 0) return { entries: [], more: false };
  const start = Math.max(1, Math.trunc(values.optionalNumber('start') ?? 1)) - 1;
  const end = start + searchPageSize;
  // With fifty to the page, `start=51` gives positions 50 to 100 and a first limit of 101: the one
  // hit beyond the page proves `more`. If the filter leaves too few, the next round reads 404 from
  // each place.
  for (let limit = end + 1; ; limit *= 4) {
    const found = places.map((place) => storage.search({ ...place, limit }, words));
    const isWhole = found.every((hits) => hits.length < limit);
    const hits = found
      .flat()
      .toSorted((a, b) => b.score - a.score || byNewest(a, b))
      // Behind the last that was read others may follow in another place.
      .slice(0, isWhole ? undefined : limit)
      .filter(isWanted);
    if (isWhole || hits.length > end) return { entries: hits.slice(start, end), more: hits.length > end };
  }
}

export function searchTasks(work: Work, values: Values): { payload: Payload; more: boolean } {
  const projectId = values.optionalId('projectId');
  const isPlanner = values.flag('plannerTasks');
  const { userId } = work.actor;
  const boards = visibleBoards(work, projectId);
  // Boards on which this reader sees only the tasks assigned to them; hits there need the test
  // below.
  const limited = new Set(boards.filter((board) => seesAssignedOnly(board, userId)).map(({ _id }) => _id));
  const places: LinkQuery[] = [{ name: 'TASK.projectId', value: boards.map(({ _id }) => _id), to: '' }];
  // Tasks tied to the reader directly, which may stand on no board. They are left out when one
  // board is asked for.
  if (!projectId) places.push({ name: 'TASK.person', value: userId, to: '' });
  const { entries, more } = pageOfHits(work, values, places, ({ entity }) => {
    if (!isPlanner && !limited.size) return true;
    return asTasks([entity]).some(({ task }) => {
      // A task assigned to the reader passes. Any other passes only outside the planner and off
      // the limited boards.
      return isAssigned(task, userId) || !(isPlanner || limited.has(task.projectId ?? ''));
    });
  });
  return { payload: taskPayload(work, asTasks(entries.map(({ entity }) => entity))), more };
}

type ItemKind = 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM';
const links = {
  PAPER_ITEM: { member: 'PAPER.member', items: 'PAPER_ITEM.paperId', id: 'paperId' },
  PROJECT_BOARD_ITEM: {
    member: 'PROJECT_BOARD.member',
    items: 'PROJECT_BOARD_ITEM.projectBoardId',
    id: 'projectBoardId',
  },
} as const satisfies Record<ItemKind, { member: LinkName; items: LinkName; id: string }>;

export function searchItems(work: Work, kind: ItemKind, values: Values): { payload: Payload; more: boolean } {
  const { userId } = work.actor;
  const { member, items, id } = links[kind];
  const boardId = values.optionalId(id);
  const boards = (boardId ? [findBoard(work, boardId)] : membersBoards(work, member)).filter(
    (board) => board !== undefined && sightOf(work, board, userId) === 'yes',
  );
  // A board that is unknown or out of sight leaves no id, so the search runs over nothing instead
  // of failing.
  const value = boards.flatMap((board) => board?.entity._id ?? []);
  const { entries, more } = pageOfHits(work, values, [{ name: items, value }]);
  const payload = new Payload(work);
  for (const { entity } of entries) {
    const item = parseEntity(entity);
    payload.addHeld(item);
    // The client needs the board to show where an item belongs.
    const board = findBoard(work, String(Reflect.get(item.entity, id)));
    if (board) payload.addHeld(board);
  }
  return { payload, more };
}

/**
 * Leaves out archived boards. One that is asked for by its id doesn't pass through this filter.
 */
function membersBoards(work: Work, name: 'PAPER.member' | 'PROJECT_BOARD.member'): (Held<BoardKind> | undefined)[] {
  return work
    .linked(name, work.actor.userId)
    .filter(({ archived }) => !archived)
    .map(({ _id }) => findBoard(work, _id));
}
