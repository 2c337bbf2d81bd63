import { plainLabel } from '../../shared/derive/label';
import { textOfHtml } from '../../shared/html_text';
import { type BoardKind, type Held, parseEntity } from '../core/entity';
import { Payload } from '../core/payload';
import { findBoard, sightOf } from '../core/sight';
import type { Work } from '../core/work';
import type { Values } from '../http/values';
import { newestFirst } from './paging';
import { taskPayload } from './tasks';
import { visibleTasks } from './visible_tasks';

/** Clients reckon with this size when they ask for the next page. */
export const searchPageSize = 50;

const plain = (text: string | null | undefined): string => (text ? textOfHtml(text) : '');

/** How well the words fit: all have to be there, best in the title and at its beginning. Nothing fits without words. */
function scoreOf(words: readonly string[], title: string, rest: () => string): number {
  const lowTitle = title.toLowerCase();
  if (words.every((word) => lowTitle.includes(word))) return lowTitle.startsWith(words[0] ?? '') ? 3 : 2;
  const whole = `${lowTitle}\n${rest().toLowerCase()}`;
  return words.every((word) => whole.includes(word)) ? 1 : 0;
}

interface Hit<T> {
  entry: T;
  score: number;
  createdAt: string;
}

const byNewest = newestFirst(({ createdAt }: Hit<unknown>) => createdAt);

/** One page of the hits, best and newest first; `start` is the position of its first hit, from 1 on. */
function pageOfHits<T>(hits: Hit<T>[], values: Values): { entries: T[]; more: boolean } {
  const start = Math.max(1, Math.trunc(values.optionalNumber('start') ?? 1)) - 1;
  const sorted = hits.filter(({ score }) => score > 0).toSorted((a, b) => b.score - a.score || byNewest(a, b));
  const entries = sorted.slice(start, start + searchPageSize).map(({ entry }) => entry);
  return { entries, more: sorted.length > start + searchPageSize };
}

const wordsOf = (values: Values): string[] => values.text('query').toLowerCase().split(/\s+/).filter(Boolean);

export function searchTasks(work: Work, values: Values): { payload: Payload; more: boolean } {
  const words = wordsOf(values);
  const projectId = values.optionalId('projectId');
  const isPlanner = values.flag('plannerTasks');
  const { userId } = work.actor;
  const tasks = words.length === 0 ? [] : visibleTasks(work, { projectId });
  const hits = tasks
    .filter(({ task }) => !isPlanner || task.zones[userId] || task.assigned.some((entry) => entry.userId === userId))
    .map((entry) => {
      const { name, notes, richNotes, tags, subtasks, createdAt } = entry.task;
      const rest = (): string =>
        [notes, plain(richNotes), ...tags, ...subtasks.map((subtask) => subtask.name)].join('\n');
      return { entry, score: scoreOf(words, name, rest), createdAt };
    });
  const { entries, more } = pageOfHits(hits, values);
  return { payload: taskPayload(work, entries), more };
}

type ItemKind = 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM';
const links = {
  PAPER_ITEM: { member: 'PAPER.member', items: 'PAPER_ITEM.paperId', id: 'paperId' },
  PROJECT_BOARD_ITEM: {
    member: 'PROJECT_BOARD.member',
    items: 'PROJECT_BOARD_ITEM.projectBoardId',
    id: 'projectBoardId',
  },
} as const;

function textsOf(one: Held): [title: string, rest: () => string] {
  if (one.kind === 'PAPER_ITEM') {
    const { description, richNotes } = one.entity;
    return [plainLabel(one.entity), () => [plain(description), plain(richNotes)].join('\n')];
  }
  if (one.kind !== 'PROJECT_BOARD_ITEM') return ['', () => ''];
  const { name, plainText, text, description, richNotes } = one.entity;
  // Texts from before they were checked may have any form.
  const blocks = typeof text === 'object' && Array.isArray(text?.blocks) ? text.blocks : [];
  const written = typeof text === 'string' ? plain(text) : blocks.map((block) => block.text).join(' ');
  const title = [name, plainText ?? written].filter(Boolean).join(' ');
  return [title, () => [plain(description), plain(richNotes)].join('\n')];
}

export function searchItems(work: Work, kind: ItemKind, values: Values): { payload: Payload; more: boolean } {
  const { storage, actor } = work;
  const words = wordsOf(values);
  const { member, items, id } = links[kind];
  const boardId = values.optionalId(id);
  const boards = boardId ? [findBoard(work, boardId)] : membersBoards(work, member);
  const hits: Hit<{ item: Held; board: Held }>[] = [];
  for (const board of words.length === 0 ? [] : boards) {
    if (!board || sightOf(work, board, actor.userId) !== 'yes') continue;
    for (const stored of storage.findEntities({ name: items, value: board.entity._id })) {
      const item = parseEntity(stored);
      const [title, rest] = textsOf(item);
      hits.push({ entry: { item, board }, score: scoreOf(words, title, rest), createdAt: item.entity.createdAt });
    }
  }
  const { entries, more } = pageOfHits(hits, values);
  const payload = new Payload(actor.userId);
  for (const { item, board } of entries) {
    payload.addHeld(item);
    payload.addHeld(board);
  }
  return { payload, more };
}

function membersBoards(work: Work, name: 'PAPER.member' | 'PROJECT_BOARD.member'): (Held<BoardKind> | undefined)[] {
  return work
    .linked(name, work.actor.userId)
    .filter(({ archived }) => !archived)
    .map(({ _id }) => findBoard(work, _id));
}
