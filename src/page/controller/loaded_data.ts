import type { AnswerOf, InitRequest } from '../../shared/protocol/routes';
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

/** The boards that are held in full, with those on screen: without their contents a load would take them away. */
export function boardsInUse({ entityManager, window }: Session): InitRequest {
  const onScreen = window.contentOnScreen();
  const held = { projectIds: 'PROJECT', paperIds: 'PAPER', projectBoardIds: 'PROJECT_BOARD' } as const;
  const request: InitRequest = {};
  for (const list of boardLists) {
    const ids = new Set([...(onScreen[list] ?? []), ...entityManager.idsHeldInFull(held[list])]);
    if (ids.size) request[list] = [...ids];
  }
  return request;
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
