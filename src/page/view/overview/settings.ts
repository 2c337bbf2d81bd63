import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import { anybody, type DateAttribute, nobody } from '../../model/task_reader';
import type { User } from '../../model/user';
import { signedInUser } from '../common/signed_in';

export const hasPersonPicker = (store: EntityStore): boolean =>
  signedInUser(store).hasLegacyFeature('ALL_TASKS_USER_PICKER');

export const isOnePerson = (userId: string): boolean => userId !== anybody && userId !== nobody;

/** Oneself, then the contacts by name. */
export function peopleOnOffer(store: EntityStore): User[] {
  const user = signedInUser(store);
  const ids = user.getCurrentContacts().flatMap(({ userId }) => (userId === user.id ? [] : [userId]));
  return [user, ...store.getCollection('USER').getByIds(ids).orderByFullname()];
}

/** Whose tasks are shown. Somebody whom the picker doesn't offer gives way to oneself. */
export function viewedPerson(
  store: EntityStore,
  wanted = signedInUser(store).getSetting('allTasksUserFilter'),
): string {
  const { id } = signedInUser(store);
  if (!wanted || !hasPersonPicker(store)) return id;
  return !isOnePerson(wanted) || peopleOnOffer(store).some((person) => person.id === wanted) ? wanted : id;
}

/** What was just chosen holds over the address, and that over the habit. */
export function viewByOf(store: EntityStore, options: Readonly<Record<string, unknown>>): DateAttribute {
  const asked = options['viewBy'] ?? options['initialViewBy'] ?? signedInUser(store).getSetting('calendarViewBy');
  return asked === 'dueAt' ? 'dueAt' : 'startAt';
}

/** Where a task that is made in the calendar goes. */
export function boardForNewTasks(store: EntityStore): Project | undefined {
  const user = signedInUser(store);
  const boards = store.getCollection('PROJECT');
  const chosen = boards.get(user.getSetting('preSelectedProject'));
  return chosen && !chosen.isArchived() ? chosen : boards.getActiveProjects(user).first();
}
