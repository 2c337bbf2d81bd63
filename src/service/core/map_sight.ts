import { missingIn } from '../../shared/missing_in';
import { type Entity, type Held, held } from './entity';
import { mapsWith, publicBoardIds, readersByMap, readersOf, readersOfBoard } from './sight';
import type { Work } from './work';

/** What decides over who sees tasks on a map. */
const deciding: Partial<Record<Held['kind'], readonly string[]>> = {
  TASK: ['deleted', 'projectId'],
  PAPER_ITEM: ['deleted', 'paperId', 'linkedEntities'],
  PAPER: ['deleted', 'archived', 'visibility', 'members'],
  USER: ['publicPapers'],
};

/**
 * By map and board: a task that the map showed when all its branches were last read. It is asked first, and no more than a hint. One
 * from the middle lasts: people tidy up from either end.
 */
const shown = new Map<string, string>();
const maxShown = 10_000;

/** What of a board has left maps. */
interface Left {
  readonly maps: Set<string>;
  /** By task: who saw it there. */
  readonly tasks: Map<string, readonly string[]>;
  /** Who has lost one of its tasks, and perhaps the last. */
  readonly losing: Set<string>;
}

/**
 * What somebody sees of a public board only on maps goes with the last map that shows it, and the board itself with the last of its
 * tasks: nobody tells of them any more. Who sees more asks for it. Thousands of branches may go in one piece of work: who saw a task is
 * asked before the first of them goes, and who still sees it once, at the end.
 */
export class MapSight {
  /** By board. */
  readonly #left = new Map<string, Left>();
  /** By map: the tasks there at the end. */
  readonly #staying = new Map<string, readonly string[]>();

  constructor(private readonly work: Work) {}

  /** To be called before the change is written. */
  note(before: Held, after: Held): void {
    const isSame = (name: string): boolean => Reflect.get(before.entity, name) === Reflect.get(after.entity, name);
    if (!deciding[before.kind] || deciding[before.kind]?.every(isSame)) return;
    for (const task of leavingTasks(this.work, before, after)) {
      const { _id: id, projectId } = task;
      if (!projectId) continue;
      const left = this.#left.get(projectId) ?? { maps: new Set(), tasks: new Map(), losing: new Set() };
      this.#left.set(projectId, left);
      // A change of the task itself tells of it.
      const isToldOf = before.kind === 'TASK';
      if (!isToldOf && left.tasks.has(id)) continue;
      const one = held('TASK', task);
      for (const map of mapsWith(this.work, one)) left.maps.add(map._id);
      const saw = readersByMap(this.work, one);
      if (!isToldOf) left.tasks.set(id, saw);
      else for (const userId of saw) left.losing.add(userId);
    }
  }

  /** Takes away what is no longer seen. */
  tell(): void {
    const { work } = this;
    for (const [projectId, { maps, tasks, losing }] of this.#left) {
      for (const [id, saw] of tasks) {
        const lost = hide(work, work.get(id), saw);
        work.hideReminders(id, lost);
        for (const userId of lost) losing.add(userId);
      }
      // To look for all maps with its tasks takes long, and most often the same one shows more of them.
      for (const map of [...maps].flatMap((id) => work.find('PAPER', id) ?? [])) {
        const readers = readersOfBoard(work, map).filter((userId) => losing.has(userId));
        if (readers.length && this.#showsBoard(map, projectId)) for (const userId of readers) losing.delete(userId);
      }
      hide(work, work.get(projectId), [...losing]);
    }
    this.#left.clear();
    this.#staying.clear();
  }

  #showsBoard(map: Entity<'PAPER'>, projectId: string): boolean {
    const { work } = this;
    const key = `${map._id}/${projectId}`;
    const known = work.find('TASK', shown.get(key));
    const isOnMap = ({ _id }: Entity<'PAPER'>): boolean => _id === map._id;
    if (known?.projectId === projectId && mapsWith(work, held('TASK', known)).some(isOnMap)) return true;
    let staying = this.#staying.get(map._id);
    if (!staying) this.#staying.set(map._id, (staying = tasksOn(work, map._id)));
    const ofBoard = new Set(work.linkedIds('TASK.projectId', projectId));
    const showing = staying.filter((id) => ofBoard.has(id));
    const middle = showing[Math.floor(showing.length / 2)];
    if (middle === undefined) return false;
    if (shown.size >= maxShown) shown.clear();
    shown.set(key, middle);
    return true;
  }
}

/** Tells those who no longer see it, and answers who they are. */
function hide(work: Work, one: Held | undefined, saw: readonly string[]): string[] {
  if (!one || !saw.length) return [];
  const lost = missingIn([...readersOf(work, one), ...readersByMap(work, one)], saw);
  const { _id: id, version } = one.entity;
  work.tell(lost, 'DELETE_ENTITY', { type: one.kind, id, version });
  return lost;
}

const linkedTasks = ({ linkedEntities }: Entity<'PAPER_ITEM'>): string[] =>
  (linkedEntities ?? []).flatMap(({ entityId, entityType }) => (entityType === 'TASK' ? entityId : []));

const tasksOn = (work: Work, maps: string | readonly string[]): string[] =>
  work.linked('PAPER_ITEM.paperId', maps, { holding: '"TASK"' }).flatMap(linkedTasks);

function leavingTasks(work: Work, before: Held, after: Held): Entity<'TASK'>[] {
  if (before.kind === 'TASK') return [before.entity];
  let ids: string[];
  if (before.kind === 'PAPER_ITEM' && after.kind === 'PAPER_ITEM') {
    const stays = !after.entity.deleted && after.entity.paperId === before.entity.paperId;
    ids = missingIn(stays ? linkedTasks(after.entity) : [], linkedTasks(before.entity));
  } else {
    const isMap = before.kind === 'PAPER' && after.kind === 'PAPER' && !after.entity.deleted;
    // Most often people come to a map, and nobody goes.
    if (isMap && !missingIn(readersOfBoard(work, after.entity), readersOfBoard(work, before.entity)).length) return [];
    const isUser = before.kind === 'USER' && after.kind === 'USER';
    const maps = isUser ? missingIn(publicBoardIds(after.entity), publicBoardIds(before.entity)) : before.entity._id;
    ids = tasksOn(work, maps);
  }
  return [...new Set(ids)].flatMap((id) => work.find('TASK', id) ?? []);
}
