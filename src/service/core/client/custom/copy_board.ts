import { filesOfContent } from '../../../../shared/derive/project_board_item';
import { groupBy } from '../../../../shared/group_by';
import type { EntityKind } from '../../../../shared/protocol/kinds';
import type { TaskImport } from '../../../../shared/protocol/message';
import { limits } from '../../../../shared/protocol/limits';
import { patchedAttributes } from '../../../../shared/protocol/patch';
import { attributesOf, type BoardKind, commonFields, type Entity, type Held, held, stepOf } from '../../entity';
import { invalid, Refusal } from '../../refusal';
import { requireRight, requireSight } from '../../rights';
import { stampBoard } from '../../rules/board';
import { taskPlacePatches } from '../../rules/task';
import { isHiddenIdea, isTemplate, readersOf, seesAssignedOnly, sightOf } from '../../sight';
import type { Work } from '../../work';
import { loadOf } from '../board_room';
import { copiedTaskFields } from './task';

type TaskChoices = Pick<TaskImport, 'includeCompletedTasks' | 'assignToNobody'>;

/** Twice the largest board that all screens are quick with. */
const maxCopied = 10_000;
/** What has come together on a board is loaded in one piece by everybody who opens it. */
const maxAfterwards = 20_000;

/** Boards that are copied into each other in turn would double each time. */
function requireRoom(work: Work, source: Held<BoardKind>, destination: Held<BoardKind>): void {
  if (source.entity._id === destination.entity._id) throw invalid('a board into itself');
  const copied = loadOf(work, source.kind, source.entity._id);
  const there = loadOf(work, destination.kind, destination.entity._id);
  const isTooMuch = copied.count > maxCopied || copied.count + there.count > maxAfterwards;
  if (isTooMuch || copied.bytes + there.bytes > limits.board) throw new Refusal(422, 'BOARD_TOO_LARGE');
}

/**
 * Copies what stands on one board onto another, with new ids that point at each other as the old ones did. Readers of
 * the board load it again as a whole instead of being told of every single piece.
 */
export function copyBoard(
  work: Work,
  kind: BoardKind,
  sourceId: string,
  destinationId: string,
  choices: TaskChoices = {},
): void {
  const { userId } = work.actor;
  const source = held(kind, work.require(kind, sourceId)) as Held<BoardKind>;
  const destination = held(kind, work.require(kind, destinationId)) as Held<BoardKind>;
  requireSight(work, source, userId);
  requireSight(work, destination, userId);
  const created = { PROJECT: 'task', PAPER: 'paperItem', PROJECT_BOARD: 'projectBoardItem' } as const;
  requireRight(destination, `${created[kind]}/create`, userId);
  requireRoom(work, source, destination);

  const copier = new Copier(work);
  if (kind === 'PROJECT') copyProject(work, copier, sourceId, destinationId, choices);
  if (kind === 'PAPER') copyPaper(work, copier, sourceId, destinationId);
  if (kind === 'PROJECT_BOARD') copyElements(work, copier, sourceId, destinationId);
  stampBoard(work, stepOf(destination, destination));
  work.tell(readersOf(work, destination), 'RELOAD_ENTITY', { type: kind, id: destinationId });
}

class Copier {
  readonly #work: Work;
  readonly #ids = new Map<string, string>();

  constructor(work: Work) {
    this.#work = work;
  }

  /** New ids come first where an item may point at one that is copied after it. */
  draw(entities: readonly { _id: string }[]): void {
    for (const { _id } of entities) this.#ids.set(_id, this.#work.environment.newId());
  }

  idOf(id: string | null | undefined): string | null {
    return (id && this.#ids.get(id)) || null;
  }

  write<K extends EntityKind>(kind: K, original: Entity<K>, changed: Partial<Entity<K>>): void {
    const { userId, now } = this.#work.actor;
    const common = commonFields(this.idOf(original._id) ?? this.#work.environment.newId(), now);
    const copy = { ...original, ...common, createdBy: userId, ...changed } as Entity;
    this.#work.createSilently(held<EntityKind>(kind, copy));
  }
}

function copyProject(
  work: Work,
  copier: Copier,
  sourceId: string,
  projectId: string,
  { includeCompletedTasks, assignToNobody }: TaskChoices,
): void {
  const { userId, now } = work.actor;
  const source = work.require('PROJECT', sourceId);
  const isLimited = seesAssignedOnly(source, userId);
  const isSeen = (one: Held): boolean => !isLimited || sightOf(work, one, userId) === 'yes';
  const groups = work
    .linked('GROUP.projectId', sourceId)
    .filter((group) => !group.archived && isSeen(held('GROUP', group)));
  // The tasks of a template are work to be done, also where some were ticked while that was possible.
  const isForTemplate = isTemplate(work.require('PROJECT', projectId));
  const hasAll = includeCompletedTasks === true || isTemplate(source);
  const isOpen = isForTemplate || isTemplate(source);
  copier.draw(groups);
  for (const group of groups) copier.write('GROUP', group, { projectId, parentId: copier.idOf(group.parentId) });
  const wantsTasks = work.find('USER', userId)?.settings.importTemplateIntoProjectAssignUserToTasks;
  const isAssigned = wantsTasks && !isForTemplate && assignToNobody !== true;
  const assigned = isAssigned ? [{ userId, byUserId: userId, addedAt: now }] : [];
  const copies: string[] = [];
  for (const task of work.eachLinked('TASK.projectId', sourceId, { to: '' })) {
    const isDone = task.status === 'COMPLETED';
    if ((isDone && !hasAll) || !isSeen(held('TASK', task))) continue;
    copier.draw([task, ...task.importantDates]);
    copier.write('TASK', task, {
      ...copiedTaskFields(work, task, isDone && !isOpen),
      projectId,
      groupId: copier.idOf(task.groupId),
      importantDates: task.importantDates.map((entry) => ({ ...entry, _id: copier.idOf(entry._id) ?? '' })),
      assigned,
      followers: assigned.map((entry) => ({ userId: entry.userId })),
    });
    if (assigned.length) copies.push(copier.idOf(task._id) ?? '');
  }
  // Whom the copies are given to finds them in the schedule.
  for (const id of copies) {
    const copy = work.require('TASK', id);
    work.writeSilently(held('TASK', copy), patchedAttributes(attributesOf(copy), taskPlacePatches(work, copy)));
  }
  // The dates are the same, and so is which of the copier's reminders are over. Templates have none.
  for (const reminder of isOpen ? [] : work.eachLinked('DATE_REMINDER.user', userId)) {
    const entityId = copier.idOf(reminder.entityId);
    if (!entityId) continue;
    const importantDateId = copier.idOf(reminder.data.importantDateId);
    copier.write('DATE_REMINDER', reminder, { entityId, data: importantDateId ? { importantDateId } : {} });
  }
  for (const dependency of work.linked('DEPENDENCY.projectId', sourceId)) {
    const predecessorTaskId = copier.idOf(dependency.predecessorTaskId);
    const successorTaskId = copier.idOf(dependency.successorTaskId);
    if (!predecessorTaskId || !successorTaskId) continue;
    copier.write('DEPENDENCY', dependency, { projectId, predecessorTaskId, successorTaskId });
  }
}

/** The items of the map without the ideas that are hidden from somebody. What hangs on a hidden branch stays with it. */
function itemsFor(work: Work, paperId: string, userId: string): Entity<'PAPER_ITEM'>[] {
  const paper = work.require('PAPER', paperId);
  const items = work.linked('PAPER_ITEM.paperId', paperId);
  const hidden = new Set<string | null>();
  // A map is of no use without its central idea.
  for (const item of items) if (item.type !== 'mainidea' && isHiddenIdea(paper, item, userId)) hidden.add(item._id);
  if (!hidden.size) return items;
  const below = groupBy(items, ({ parentId }) => parentId);
  // It comes to those that are added meanwhile, too.
  for (const id of hidden) for (const { _id } of below.get(id) ?? []) hidden.add(_id);
  return items.filter(({ _id }) => !hidden.has(_id));
}

function copyPaper(work: Work, copier: Copier, sourceId: string, paperId: string): void {
  const all = itemsFor(work, sourceId, work.actor.userId);
  const ids = new Set<string | null>(all.map(({ _id }) => _id));
  // What once was tied to things that have gone to another map ties nothing here.
  const items = all.filter(({ type, sourceId: from, targetId: to, categoryMembers }) => {
    if (type === 'relationship') return ids.has(from) && ids.has(to);
    return type !== 'category' || categoryMembers.some((id) => ids.has(id));
  });
  copier.draw(items);
  for (const item of items) {
    copier.write('PAPER_ITEM', item, {
      paperId,
      parentId: copier.idOf(item.parentId),
      sourceId: copier.idOf(item.sourceId),
      targetId: copier.idOf(item.targetId),
      categoryMembers: item.categoryMembers.flatMap((id) => copier.idOf(id) ?? []),
      // Tasks stay with the map that they were made for; links to other maps lead on to where the copier may go.
      linkedEntities: item.linkedEntities.flatMap((entry) => {
        const entityId = copier.idOf(entry.entityId);
        if (entityId) return { ...entry, entityId };
        const linked = entry.entityType === 'TASK' ? undefined : work.get(entry.entityId);
        return linked && sightOf(work, linked, work.actor.userId) === 'yes' ? entry : [];
      }),
      comments: [],
      reactions: [],
      userIdEditingRichNotes: null,
    });
  }
}

function copyElements(work: Work, copier: Copier, sourceId: string, projectBoardId: string): void {
  const items = work.linked('PROJECT_BOARD_ITEM.projectBoardId', sourceId);
  copier.draw(items);
  for (const item of items) {
    copier.write('PROJECT_BOARD_ITEM', item, {
      projectBoardId,
      parentId: copier.idOf(item.parentId),
      attachments: filesOfContent(item),
      comments: [],
      reactions: [],
      userIdEditing: null,
      userIdEditingRichNotes: null,
    });
  }
}
