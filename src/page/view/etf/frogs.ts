import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { localDayOf } from '../../base/date/today';
import { settle } from '../../base/halvoran/settle';
import type { EntityStore } from '../../collection/entities';
import { dragKind } from '../../kit/drag/drag_data';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { Frog } from '../../model/frog';
import type { Task } from '../../model/task';
import { signedInUser } from '../common/signed_in';
import { cardSelector } from '../list/task_drops';

export const frogDrag = dragKind<true>();

export const frogPicture = new URL('../../assets/art/frog.svg', import.meta.url).href;

/** When the person has answered the two notices. */
export interface FrogAnswers {
  /** The day on which the reminder was answered with "Still working on it". */
  stillWorkingOn?: string | undefined;
  /** The instant until which nobody asks for a frog. */
  putOffUntil?: string | undefined;
}

export type FrogFace = { kind: 'pick' | 'empty' | 'eaten' } | { kind: 'task' | 'reminder'; task: Task };

const isOpen = (task: Task | undefined): task is Task =>
  task !== undefined && !task.isDeleted() && !task.isCompleted() && !task.isArchived();

const taskOf = (store: EntityStore, frog: Frog): Task | undefined =>
  store.getCollection('TASK').get(frog.get('taskId'));

/** What the panel shows at an instant. A frog whose task has gone, also to others, is none; one whose task is done is eaten, also offline. */
export function chooseFace(store: EntityStore, answers: FrogAnswers, now: string): FrogFace {
  const day = localDayOf(now);
  const frogs = store.getCollection('FROG');
  for (const frog of frogs.filterByNotCompleted().orderByCreatedAt()) {
    const task = taskOf(store, frog);
    if (!isOpen(task) || !task.isUserAssigned(signedInUser(store).id)) continue;
    const isOld = localDayOf(frog.get('createdAt')) < day;
    return { kind: isOld && answers.stillWorkingOn !== day ? 'reminder' : 'task', task };
  }
  const isEatenToday = (frog: Frog): boolean => {
    const eatenAt = frog.get('completedAt') ?? taskOf(store, frog)?.get('completedAt');
    return Boolean(eatenAt && localDayOf(eatenAt) >= day);
  };
  if (frogs.models.some(isEatenToday)) return { kind: 'eaten' };
  return { kind: (answers.putOffUntil ?? '') > now ? 'empty' : 'pick' };
}

/** There is one frog at a time: it leaves the task that it sat on. */
export function putFrogOn(store: EntityStore, task: Task): void {
  const sitting = store
    .getCollection('FROG')
    .filterByNotCompleted()
    .models.filter((frog) => isOpen(taskOf(store, frog)));
  if (!isOpen(task) || sitting.some((frog) => frog.get('taskId') === task.id)) return;
  settle(() => {
    const patches = new PatchBuilder().update('deleted', true).getPatches();
    for (const entity of sitting) store.updateEntity({ entity, patches });
    store.addEntity({ entityType: 'FROG', attributes: { taskId: task.id, createdBy: signedInUser(store).id } });
  });
}

/** Lets the frog be dropped on the cards within an element. Answers how to end that. */
export function takeFrogDrops(host: HTMLElement, store: EntityStore): () => void {
  const taskOn = (card: Element): Task | undefined => store.getCollection('TASK').get(card.getAttribute('data-id'));
  return makeDropTarget(host, {
    accept: frogDrag,
    targets: cardSelector,
    canDrop: (_drag, card) => isOpen(taskOn(card)),
    onOver: (_drag, card) => card.classList.add('indicate-drop'),
    onOut: (_drag, card) => card.classList.remove('indicate-drop'),
    onDrop: (_drag, card) => {
      const task = taskOn(card);
      if (task) putFrogOn(store, task);
    },
  });
}
