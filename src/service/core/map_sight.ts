import { missingIn } from '../../shared/missing_in';
import { type Entity, type Held, held } from './entity';
import { publicBoardIds, readersByMap, readersOf, readersOfBoard } from './sight';
import type { Work } from './work';

/** What decides over who sees tasks on a map. */
const deciding: Partial<Record<Held['kind'], readonly string[]>> = {
  TASK: ['deleted', 'projectId'],
  PAPER_ITEM: ['deleted', 'paperId', 'linkedEntities'],
  PAPER: ['deleted', 'archived', 'visibility', 'members'],
  USER: ['publicPapers'],
};

/**
 * What somebody sees of a public board only on maps goes with the last map that shows it, and the board itself with the last of its
 * tasks: nobody tells of them any more. Asked before a change is written, this takes them away afterwards. Who sees more asks for it.
 */
export function watchMaps(work: Work, before: Held, after: Held): () => void {
  const isSame = (name: string): boolean => Reflect.get(before.entity, name) === Reflect.get(after.entity, name);
  if (!deciding[before.kind] || deciding[before.kind]?.every(isSame)) return () => undefined;
  const tasks = leavingTasks(work, before, after).map((task) => held('TASK', task));
  const former = tasks.map((task) => ({ task, saw: readersByMap(work, task) })).filter(({ saw }) => saw.length);
  return () => {
    const boards = new Map<string, string[]>();
    for (const { task, saw } of former) {
      const { _id: id, projectId } = task.entity;
      // A change of the task itself tells of it.
      const lost = before.kind === 'TASK' ? saw : withoutSight(work, task, saw);
      if (before.kind !== 'TASK') {
        for (const userId of lost) work.hide([task], userId);
        work.hideReminders(id, lost);
      }
      if (projectId) boards.set(projectId, [...(boards.get(projectId) ?? []), ...lost]);
    }
    for (const [id, saw] of boards) {
      const board = work.find('PROJECT', id);
      const one = board && held('PROJECT', board);
      // To look for all maps with its tasks takes long, and most often the same one shows more of them.
      const still = one ? mapsOf(work, before).filter((map) => showsBoard(work, map, id)) : [];
      const left = missingIn(
        still.flatMap((map) => readersOfBoard(work, map)),
        saw,
      );
      if (one) for (const userId of withoutSight(work, one, left)) work.hide([one], userId);
    }
  };
}

const withoutSight = (work: Work, one: Held, saw: readonly string[]): string[] =>
  saw.length ? missingIn([...readersOf(work, one), ...readersByMap(work, one)], [...new Set(saw)]) : [];

/** The maps that the change is about. */
function mapsOf(work: Work, { kind, entity }: Held): Entity<'PAPER'>[] {
  const items = kind === 'TASK' ? work.linked('PAPER_ITEM.linked', entity._id) : kind === 'PAPER_ITEM' ? [entity] : [];
  const ids = kind === 'PAPER' ? [entity._id] : items.map(({ paperId }) => paperId);
  return [...new Set(ids)].flatMap((id) => work.find('PAPER', id) ?? []);
}

const showsBoard = (work: Work, map: Entity<'PAPER'>, projectId: string): boolean =>
  work
    .linked('PAPER_ITEM.paperId', map._id, { holding: '"TASK"' })
    .some((item) => linkedTasks(item).some((id) => work.find('TASK', id)?.projectId === projectId));

const linkedTasks = ({ linkedEntities }: Entity<'PAPER_ITEM'>): string[] =>
  (linkedEntities ?? []).flatMap(({ entityId, entityType }) => (entityType === 'TASK' ? entityId : []));

function leavingTasks(work: Work, before: Held, after: Held): Entity<'TASK'>[] {
  if (before.kind === 'TASK') return [before.entity];
  let ids: string[];
  if (before.kind === 'PAPER_ITEM' && after.kind === 'PAPER_ITEM') {
    const stays = !after.entity.deleted && after.entity.paperId === before.entity.paperId;
    ids = missingIn(stays ? linkedTasks(after.entity) : [], linkedTasks(before.entity));
  } else {
    const isUser = before.kind === 'USER' && after.kind === 'USER';
    const maps = isUser ? missingIn(publicBoardIds(after.entity), publicBoardIds(before.entity)) : before.entity._id;
    ids = work.linked('PAPER_ITEM.paperId', maps, { holding: '"TASK"' }).flatMap(linkedTasks);
  }
  return [...new Set(ids)].flatMap((id) => work.find('TASK', id) ?? []);
}
