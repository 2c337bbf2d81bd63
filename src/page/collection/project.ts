/*
 * Answers which task boards a page should list and finds single ones, such as the inbox or the
 * board behind a mind map. Queries that all kinds of boards share are handed to CollectionBoard
 * under names of their own; the index by parent and the choice by view are added here. The choice
 * by view brings together the board's own setting, the views remembered in storage and the user's
 * setting, in that order.
 */
import type { DefaultView, ProjectType } from '../../shared/protocol/fields/project';
import { Project } from '../model/project';
import type { User } from '../model/user';
import { CollectionBoard } from './board_queries';
import type { EntityStore } from './entities';

/** The page's storage of texts, as far as these queries read it. */
interface Storage {
  /**
   * The result is unknown because stored content can have any shape; callers have to check it
   * before use.
   */
  getObj(key: string): unknown;
}

/**
 * Only the filter by view reads the storage; the other queries make do with a plain EntityStore.
 */
interface StoreWithStorage extends EntityStore {
  getStorage(): Storage;
}

/**
 * Whoever writes this entry must store an object from board id to view name; a value that is no
 * object is read as if nothing were remembered.
 */
export const lastOpenedViewsKey = 'lastOpenedProjectView';

/** The views in which boards were last opened on this machine, by board id. */
export function readLastOpenedViews(storage: Storage): ReadonlyMap<string, unknown> {
  const stored = storage.getObj(lastOpenedViewsKey);
  // typeof null is also object, hence the second check. A Map also keeps an id such as constructor
  // from finding something inherited from Object.
  return new Map(typeof stored === 'object' && stored !== null ? Object.entries(stored) : []);
}

const viewNames: Readonly<Record<string, DefaultView>> = { canvas: 'CANVAS', workflow: 'WORKFLOW', gantt: 'GANTT' };

/**
 * reads names the attribute that keysOf uses, so the two have to change together.
 */
const indexRules = {
  parentBoardId: {
    reads: ['parentBoardId'],
    keysOf: ({ parentBoardId }: Project['attributes']) => [parentBoardId],
  },
} as const;

export class CollectionProject extends CollectionBoard<Project> {
  protected get kind() {
    return 'PROJECT' as const;
  }

  protected override get indexRules() {
    return indexRules;
  }

  /** The user's own board for tasks that are on no other. */
  findInbox(): Project | undefined {
    // Gives the first match in the collection's order, or undefined if there is none.
    return this.models.find((project) => project.isTypeInbox());
  }

  /** The board that holds the tasks of a mind map's branches. */
  getByParentBoardId(paperId: string): Project | undefined {
    // If several boards name the same map, the first one in the index is taken; without one the
    // result is undefined.
    return this.indexed('parentBoardId', paperId)[0];
  }

  filterByNoParentBoardId(): this {
    // Tests for any falsy value, so null, undefined and an empty id all count as having no parent.
    return this.filtered(({ attributes }) => !attributes.parentBoardId);
  }

  filterByIsUserMemberOrHasPublicProject(user: User): this {
    return this.filterByIsUserMemberOrHasPublic(user);
  }

  getActiveProjects(user: User, isWithLinked = false): this {
    return this.getActive(user, isWithLinked);
  }

  getRecentProjects(user: User, isWithLinked = false): this {
    return this.getRecent(user, isWithLinked);
  }

  getArchivedProjects(): this {
    return this.getArchived();
  }

  getSharedProjects(entityManager: EntityStore): this {
    return this.getShared(entityManager);
  }

  getTemplateProjects(entityManager: EntityStore, types?: readonly ProjectType[]): this {
    return this.getTemplates(entityManager, types);
  }

  getArchivedTemplateProjects(entityManager: EntityStore, types?: readonly ProjectType[]): this {
    // The last argument switches the shared query from current templates to archived ones.
    return this.getTemplates(entityManager, types, true);
  }

  getPartnerTemplateProjects(entityManager: EntityStore): this {
    return this.getPartnerTemplates(entityManager);
  }

  /** "all", or the boards that open as "canvas", "workflow" or "gantt". */
  filterByView(entityManager: StoreWithStorage, viewName: string): this {
    if (viewName === 'all') return this.filtered(() => true);
    // hasOwn keeps names such as constructor from reaching inherited properties. An unknown name
    // gives undefined, which no board's view equals because of the fallback to CANVAS, so the
    // result is empty.
    const wanted = Object.hasOwn(viewNames, viewName) ? viewNames[viewName] : undefined;
    const lastOpened = readLastOpenedViews(entityManager.getStorage());
    const usual = toView(entityManager.user?.getSetting('defaultProjectView')) ?? 'CANVAS';
    // The first view that is known wins. A board without defaultView that was last opened as GANTT
    // passes for gantt, even if the user's usual view is WORKFLOW.
    return this.filtered(
      (project) => (project.get('defaultView') ?? toView(lastOpened.get(project.id)) ?? usual) === wanted,
    );
  }
}

/**
 * Remembered views and settings come in untyped, so anything but a string counts as not set and
 * lets the next fallback decide.
 */
const toView = (localId: unknown): DefaultView | undefined =>
  typeof localId === 'string' ? Project.convertDefaultViewLocalIdToEnum(localId) : undefined;
