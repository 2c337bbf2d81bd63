import type { AnswerOf, InitRequest } from '../../shared/protocol/routes';
import { boardSettings } from '../model/user_boards';
import type { Service } from '../sync/api/service';
import type { EntityManager } from '../sync/entity_manager';
import type { Session } from './session';

/** Names the signed-in user to all who need them. Answers false when the data holds no such user. */
export function prepareUser({ entityManager, outboundMessageManager }: Session, userId: string | undefined): boolean {
  const user = entityManager.getCollection('USER').get(userId);
  if (!user) return false;
  entityManager.user = user;
  outboundMessageManager.setUser(user);
  return true;
}

export const boardLists = ['projectIds', 'paperIds', 'projectBoardIds'] as const;
const held = {
  projectIds: 'PROJECT',
  paperIds: 'PAPER',
  projectBoardIds: 'PROJECT_BOARD',
  discussionIds: 'DISCUSSION',
} as const;

/**
 * What a load of everything has to bring in full, or it would take it away: all that was opened here, what is on screen, and what else
 * is `asked` for. At the start nothing is there to be taken away, and nobody waits for what only maps and whiteboards show.
 */
export function contentsInUse({ entityManager, window }: Session, asked: InitRequest, isStart = false): InitRequest {
  const onScreen = window.contentOnScreen();
  const request = { ...asked };
  const lists = [
    'projectIds',
    'discussionIds',
    ...(isStart ? [] : (['paperIds', 'projectBoardIds'] as const)),
  ] as const;
  for (const list of lists) {
    const ids = [...(asked[list] ?? []), ...(onScreen[list] ?? []), ...entityManager.idsHeldInFull(held[list])];
    if (ids.length) request[list] = [...new Set(ids)];
  }
  return request;
}

/**
 * Fetches the boards that were opened here before and whose contents a load has left out, or lost: one after the other, behind whatever
 * somebody does, and each is on disk before the next. So hardly anything is missing whenever the connection goes or the program ends.
 */
export function bringBackBoards(session: Session): void {
  const { entityManager } = session;
  const { needs } = entityManager;
  let isWaiting = false;
  const goOn = async (): Promise<void> => {
    if (isWaiting) return;
    isWaiting = true;
    await session.during(entityManager.whenWritten());
    isWaiting = false;
    const { user, missingBoards } = entityManager;
    const openedAt = ({ kind, id }: (typeof missingBoards)[number]): string =>
      (user && boardSettings(user.attributes, kind, id)?.lastOpenedAt) ?? '';
    // Those that were opened last come first. The one that is on its way tells when it is here.
    const ordered = missingBoards.toSorted((a, b) => (openedAt(a) < openedAt(b) ? 1 : -1));
    ordered.every(({ kind, id }) => needs.contentsOf(kind, id));
  };
  needs.on('changed', () => void goOn());
  void goOn();
}

/** Marks the boards whose contents were asked for, and lets open chats load their history again. */
export function noteLoadedBoards(entityManager: EntityManager<Service>, request: InitRequest): void {
  const { projectIds = [], paperIds = [], projectBoardIds = [], taskIds = [], paperItemIds = [] } = request;
  const tasks = entityManager.getCollection('TASK');
  const items = entityManager.getCollection('PAPER_ITEM');
  for (const id of new Set([...projectIds, ...taskIds.map((taskId) => tasks.get(taskId)?.get('projectId'))])) {
    const project = entityManager.getCollection('PROJECT').get(id);
    if (project) entityManager.setProjectLoaded(project, true);
  }
  for (const id of new Set([...paperIds, ...paperItemIds.map((itemId) => items.get(itemId)?.get('paperId'))])) {
    const paper = entityManager.getCollection('PAPER').get(id);
    if (paper) entityManager.setPaperLoaded(paper, true);
  }
  for (const id of projectBoardIds) {
    const projectBoard = entityManager.getCollection('PROJECT_BOARD').get(id);
    if (projectBoard) entityManager.setProjectBoardLoaded(projectBoard, true);
  }
  for (const discussion of entityManager.getCollection('DISCUSSION')) {
    if (discussion.lastDiscussionMessageCreatedAt === undefined) continue;
    discussion.lastDiscussionMessageCreatedAt = undefined;
    discussion.trigger('event:reInit');
  }
}

/** The feed of news is fetched once; later messages keep it up to date. */
export async function maybeGetPulse(session: Session): Promise<void> {
  const { entityManager, service } = session;
  if (entityManager.user?.isAnonUser() || entityManager.user?.isRenderer()) return;
  if (!entityManager.getCollection('DISCUSSION').filterByType('PULSE').isEmpty()) return;
  const { status, body } = await session.ask<AnswerOf<'getPulse'>>((done) => service.api.getPulse(done));
  if (status === 200 && body) entityManager.loadEntities({ data: body });
  else if (status) console.error('API Error: Unable to fetch pulse. status=', status);
}
