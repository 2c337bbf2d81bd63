import type { EntityAnswer } from '../../shared/protocol/routes';
import { conf } from '../base/conf';
import type { EntityStore } from '../collection/entities';
import type { ApiResult, Done } from '../sync/service_types';
import type { Project } from './project';

export type LinkedProjectDone = (project: Project | undefined, answer?: ApiResult<EntityAnswer>) => void;

/** What the entity manager offers for fetching a board. */
export interface LinkedProjectStore extends EntityStore {
  getAPI(): {
    getOrCreateLinkedProject(options: { entityType: 'PAPER'; entityId: string }, done: Done<EntityAnswer>): unknown;
  };
  loadEntities(options: { data: Partial<EntityAnswer>; persistToDbCallback?: () => void }): void;
  setProjectLoaded(project: Project, isPersisted: boolean, done?: () => void): void;
}

export function getOrCreateLinkedProject(
  {
    paperId,
    entityManager,
    ensureLoaded = true,
  }: { paperId: string; entityManager: LinkedProjectStore; ensureLoaded?: boolean },
  done: LinkedProjectDone,
): void {
  const projects = entityManager.getCollection('PROJECT');
  const held = projects.getByParentBoardId(paperId);
  if (held && (held.loaded || !ensureLoaded)) {
    done(held);
    return;
  }
  entityManager.getAPI().getOrCreateLinkedProject({ entityType: 'PAPER', entityId: paperId }, (answer) => {
    const id = answer.body?.project?._id;
    if (answer.status !== 200 || !answer.body || id === undefined) {
      done(undefined, answer);
      return;
    }
    entityManager.loadEntities({ data: answer.body });
    const project = projects.get(id);
    if (project) entityManager.setProjectLoaded(project, conf.supportOffline);
    done(project, answer);
  });
}
