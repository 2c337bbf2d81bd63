import type { EntityKind } from '../../shared/protocol/kinds';
import type { InitRequest } from '../../shared/protocol/routes';
import { type BoardKind, boardKinds, type Held, held, projectIdIn } from './entity';
import { addBoard, addBoardChat, addMembers, addNewestMessage, addTasks } from './contents';
import { addUsers } from './named';
import { type LongText, Payload } from './payload';
import { findBoard, isGuest, publicBoardIds, readersOf, sightOf, teamsInSight } from './sight';
import type { Work } from './work';

export const notificationPage = 50;
const messagePage = 50;

/** Everything that a person's client has to hold at the start, and in full the boards that it asks for. */
export function initialData(work: Work, request: InitRequest, sequenceNumber: number): LongText {
  const { storage, actor } = work;
  const { userId } = actor;
  const payload = new Payload(work);
  const user = held('USER', work.require('USER', userId));
  /** People who know each other already, among them this one. */
  const addEachOther = (people: readonly string[]): void => addUsers(work, payload, people, people);

  for (const board of boardsToLoad(work, request)) addBoard(work, payload, board);
  for (const kind of boardKinds) {
    const own = work.linked(`${kind}.member`, userId);
    const templates = isGuest(user.entity) ? [] : work.linked(`${kind}.template`, 'all');
    for (const entity of [...own, ...templates]) {
      const board = held<BoardKind>(kind, entity);
      payload.addHeld(board);
      addMembers(work, payload, board);
    }
    for (const { _id } of own) addBoardChat(work, payload, _id);
  }
  for (const id of publicBoardIds(user.entity)) {
    const board = findBoard(work, id);
    if (!board || sightOf(work, board, userId) !== 'yes') continue;
    payload.addHeld(board);
    addMembers(work, payload, board);
  }

  for (const discussion of work.linked('DISCUSSION.member', userId)) {
    payload.addHeld(held('DISCUSSION', discussion));
    addEachOther(readersOf(work, held('DISCUSSION', discussion)));
    addNewestMessage(work, payload, discussion._id);
  }
  for (const id of request.discussionIds ?? []) {
    const discussion = work.find('DISCUSSION', id);
    if (!discussion || sightOf(work, held('DISCUSSION', discussion), userId) !== 'yes') continue;
    const query = { isDescending: true, limit: messagePage };
    for (const message of work.linked('DISCUSSION_MESSAGE.discussionId', id, query)) {
      payload.addHeld(held('DISCUSSION_MESSAGE', message));
    }
  }
  for (const entity of teamsInSight(work, userId)) {
    const team = held('USER_GROUP', entity);
    payload.addHeld(team);
    addEachOther(readersOf(work, team));
  }
  addEachOther([...user.entity.contacts.map((contact) => contact.userId), userId]);

  addOwnTasks(work, payload);
  for (const name of ['FOLDER.user', 'FROG.user'] as const)
    payload.addAll(storage.findEntities({ name, value: userId }));
  for (const meeting of work.linked('VIDEO_MEETING.running', 'all')) {
    const one = held('VIDEO_MEETING', meeting);
    if (sightOf(work, one, userId) === 'yes') payload.addHeld(one);
  }
  for (const name of ['IMPORT_JOB.running', 'EXPORT_JOB.running'] as const) {
    payload.addAll(storage.findEntities({ name, value: userId }));
  }
  const undismissed = storage.findEntities({ name: 'NOTIFICATION.undismissed', value: userId });
  payload.addAll(undismissed);
  payload.addAll(
    storage.findEntities({ name: 'NOTIFICATION.user', value: userId, isDescending: true, limit: notificationPage }),
  );
  addNotificationFeed(work, payload);
  return payload.toText({ undismissedNotificationCount: undismissed.length, sequenceNumber }, user);
}

/** The planner and the schedule show a person's own tasks of all boards without asking for them. */
function addOwnTasks(work: Work, payload: Payload): void {
  const { storage, actor } = work;
  const value = actor.userId;
  const inbox = work.linked('PROJECT.member', value).find(({ type }) => type === 'INBOX');
  const assigned = storage.findEntities({ name: 'TASK.assigned', value, to: '' });
  const visible = visibleProjects(work);
  const tasks = [
    ...storage.findEntities({ name: 'TASK.person', value, to: '' }),
    ...(inbox ? storage.findEntities({ name: 'TASK.projectId', value: inbox._id, to: '' }) : []),
    ...assigned.filter((task) => visible(task.text)),
  ];
  addTasks(work, payload, tasks);
}

/** Tells from a task's text whether it stands on a board in sight, or on none. */
function visibleProjects(work: Work): (text: string) => boolean {
  const ids = new Set(work.linked('PROJECT.member', work.actor.userId).map(({ _id }) => _id));
  return (text) => {
    const projectId = projectIdIn(text);
    return projectId === undefined || ids.has(projectId);
  };
}

/** The feed shows what happened to a task below its notification. */
export function addNotificationFeed(work: Work, payload: Payload): void {
  for (const id of payload.ids('NOTIFICATION')) {
    for (const { taskFeedItemId } of work.find('NOTIFICATION', id)?.data.taskFeedItems ?? []) {
      const item = work.find('TASK_FEED_ITEM', taskFeedItemId);
      const one = item && held('TASK_FEED_ITEM', item);
      if (one && sightOf(work, one, work.actor.userId) === 'yes') payload.addHeld(one);
    }
  }
}

/** The boards asked for by their own ids and by those of things that stand on them, as far as they are in sight. */
function boardsToLoad(work: Work, request: InitRequest): Held<(typeof boardKinds)[number]>[] {
  const { projectIds = [], paperIds = [], projectBoardIds = [], taskIds = [], paperItemIds = [] } = request;
  const of = <K extends EntityKind>(kind: K, ids: readonly string[]): ReturnType<typeof work.find<K>>[] =>
    ids.map((id) => work.find(kind, id));
  const ids = new Set([
    ...projectIds,
    ...paperIds,
    ...projectBoardIds,
    ...of('TASK', taskIds).map((task) => task?.projectId),
    ...of('PAPER_ITEM', paperItemIds).map((item) => item?.paperId),
  ]);
  return [...ids].flatMap((id) => {
    const board = findBoard(work, id);
    return board && sightOf(work, board, work.actor.userId) === 'yes' ? board : [];
  });
}
