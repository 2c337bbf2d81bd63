import { i18n } from '../../../shared/i18n/current';
import { startOfDay, addDays, toInstant } from '../../../shared/days';
import type { DiscussionMessagesRequest } from '../../../shared/protocol/routes';
import { localTimeZone } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import { UserGroup } from '../../model/user_group';
import type { ShellEntityManager } from '../app/contracts';

/** Which feed is meant: the first of these that is given, else everyone's. */
export interface PulseRoute {
  userId?: string | undefined;
  discussionMessageId?: string | undefined;
  teamId?: string | undefined;
}

export interface PulseOptions {
  entityManager: ShellEntityManager;
  discussion: Discussion;
}

export const otherTeamId = 'other';

export const openPulse = (route: PulseRoute = {}): void =>
  void Events.trigger('controller/load/view', 'pulse', { ...route });

/** Not a comment, and not what the service tells. */
export const isPulse = (message: DiscussionMessage): boolean => message.isTypeUser() && !message.isReply();

/** The teams of the whole plan that have somebody in the pulse, by name; then, as "Other", whoever is in none of them. */
export function pulseTeams(store: EntityStore, discussion: Discussion): UserGroup[] {
  const members = discussion.getMembers(store);
  const sharing = new Set(members.map(({ userId }) => userId));
  const teams = store
    .getCollection('USER_GROUP')
    .filterByVisibilities(['PLAN_MEMBERS'])
    .orderByName()
    .models.filter((team) => team.getMemberUserIds().some((id) => sharing.has(id)));
  const inTeams = new Set(teams.flatMap((team) => team.getMemberUserIds()));
  const others = members.filter(({ userId }) => !inTeams.has(userId));
  if (!others.length) return teams;
  return [
    ...teams,
    new UserGroup({ _id: otherTeamId, name: i18n.getSingular('Other'), avatarPalette: null, members: others }),
  ];
}

export const findTeam = (store: EntityStore, discussion: Discussion, teamId: string): UserGroup | undefined =>
  teamId === otherTeamId
    ? pulseTeams(store, discussion).find(({ id }) => id === otherTeamId)
    : store.getCollection('USER_GROUP').get(teamId);

/** Those who have written their pulse today. */
export function todaysWriters(store: EntityStore, discussion: Discussion): Set<string | undefined> {
  const messages = store.getCollection('DISCUSSION_MESSAGE').inTimeOrder(discussion.id);
  const todays = messages.slice(messages.findLastIndex((message) => !message.isCreatedAtToday()) + 1);
  return new Set(todays.filter(isPulse).map((message) => message.get('createdBy')));
}

/** The instants just outside a local calendar day: the service leaves out what lies on a bound. */
export const dayBounds = (day: string): { gt: string; lt: string } => ({
  gt: toInstant(Date.parse(startOfDay(day, localTimeZone())) - 1),
  lt: startOfDay(addDays(day, 1), localTimeZone()),
});

export interface MessagePage {
  /** When the oldest of it was written. */
  oldest: string | undefined;
  more: boolean;
}

/** Loads messages of the pulse into the collection; a failure gives no page. Answers how to cancel it, after which nothing is told. */
export function fetchMessages(
  owner: Pick<View, 'own'>,
  { entityManager, discussion }: PulseOptions,
  request: DiscussionMessagesRequest,
  done?: (page: MessagePage | undefined) => void,
): () => void {
  let isOver = false;
  const handle = entityManager
    .getAPI()
    .getDiscussionMessages({ ...request, discussionId: discussion.id }, ({ status, body }) => {
      if (isOver) return;
      isOver = true;
      if (status !== 200 || !body) return done?.(undefined);
      entityManager.loadEntities({ data: body });
      const [oldest] = (body.discussionMessages ?? []).flatMap(({ createdAt }) => createdAt ?? []).toSorted();
      done?.({ oldest, more: body.more === true });
    });
  return owner.own(() => {
    if (isOver) return;
    isOver = true;
    handle.abort();
  });
}
