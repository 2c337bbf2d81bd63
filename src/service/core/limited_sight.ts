import { type Held, held } from './entity';
import { aroundAssigned, isAssigned, limitedMembers, readersOf } from './sight';
import type { Work } from './work';

/** What a change brings into a member's sight, or takes out of it, besides the changed entity itself. */
interface SightChange {
  readonly userId: string;
  readonly gained: readonly Held[];
  readonly lost: readonly Held[];
}

interface Place {
  readonly projectId: string;
  readonly userId: string;
}

/** What decides over the sight of those who see assigned tasks only. */
const deciding = ['deleted', 'projectId', 'groupId', 'parentId', 'assigned'];

/**
 * A category comes into the sight of a member who sees assigned tasks only with the first of them in it, and goes with the last.
 * Asked before a change is written, this answers afterwards who has to be told of what.
 */
export function watchLimitedSight(work: Work, before: Held | undefined, after: Held): () => SightChange[] {
  const isSame = (name: string): boolean =>
    before !== undefined && Reflect.get(before.entity, name) === Reflect.get(after.entity, name);
  if (deciding.every(isSame)) return () => [];
  const places = [...(before ? limitedPlaces(work, before) : []), ...limitedPlaces(work, after)];
  const former = new Map(
    places.map((place) => [`${place.projectId}/${place.userId}`, { place, saw: seen(work, place) }]),
  );
  return () =>
    [...former.values()].map(({ place, saw }) => {
      const sees = seen(work, place);
      const without = (ids: ReadonlySet<string>, others: ReadonlySet<string>): Held[] =>
        [...ids].flatMap((id) => (others.has(id) || id === after.entity._id ? [] : (work.get(id) ?? [])));
      return { userId: place.userId, gained: without(sees, saw), lost: without(saw, sees) };
    });
}

const seen = (work: Work, { projectId, userId }: Place): Set<string> => aroundAssigned(work, projectId, userId);

/** The members of its board whose sight hangs on the task or category. */
function limitedPlaces(work: Work, { kind, entity }: Held): Place[] {
  if (kind !== 'TASK' && kind !== 'GROUP') return [];
  const board = work.find('PROJECT', entity.projectId);
  if (!board) return [];
  const concerned = [...limitedMembers(board)].filter((userId) => kind === 'GROUP' || isAssigned(entity, userId));
  return concerned.map((userId) => ({ projectId: board._id, userId }));
}

/** Who sees assigned tasks only from now on loses all that has nothing to do with them. */
export function lostByLimiting(work: Work, projectId: string, userId: string): Held[] {
  const sees = aroundAssigned(work, projectId, userId);
  const ids = (['GROUP.projectId', 'DEPENDENCY.projectId'] as const).flatMap((name) => work.linkedIds(name, projectId));
  const reminders = [
    ...work.linked('REMINDER.user', userId).map((reminder) => held('REMINDER', reminder)),
    ...work.linked('DATE_REMINDER.user', userId).map((reminder) => held('DATE_REMINDER', reminder)),
  ];
  return [
    ...ids.flatMap((id) => (sees.has(id) ? [] : (work.get(id) ?? []))),
    ...reminders.filter((one) => readersOf(work, one).length === 0),
  ];
}
