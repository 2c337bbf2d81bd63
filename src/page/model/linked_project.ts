import type { EntityAnswer } from '../../shared/protocol/routes';
import { conf } from '../base/conf';
import type { EntityStore } from '../collection/entities';
import type { Project } from './project';

/** How the service answered: 0 when it was not reached. */
export interface LinkedProjectAnswer {
  status: number;
  body?: Partial<EntityAnswer>;
}

export type LinkedProjectDone = (project: Project | undefined, answer?: LinkedProjectAnswer) => void;

/** What the entity manager offers for fetching a board. */
export interface LinkedProjectStore extends EntityStore {
  getAPI(): {
    getOrCreateLinkedProject(
      options: { entityType: 'PAPER'; entityId: string },
      done: (answer: LinkedProjectAnswer) => void,
    ): unknown;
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
    const id = answer.status === 200 ? answer.body?.project?._id : undefined;
    if (!answer.body || id === undefined) {
      done(undefined, answer);
      return;
    }
    entityManager.loadEntities({ data: answer.body });
    const project = projects.get(id);
    if (project) entityManager.setProjectLoaded(project, conf.supportOffline);
    done(project, answer);
  });
}
