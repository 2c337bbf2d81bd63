import type { BoardKind } from '../../../shared/derive/permissions';
import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import type { UserSettings } from '../../../shared/protocol/fields/user';
import { sortedByKey, sortedByName } from '../../base/halvoran/collection';
import type { EntityStore } from '../../collection/entities';
import { dragKind } from '../../kit/drag/drag_data';
import { Folder } from '../../model/folder';
import { isBoardKind } from '../../model/user_boards';
import { type AnyBoard, kindOf } from '../board/kinds';
import {
  activeBoards,
  archivedBoards,
  getRecentEntities,
  getSharedEntities,
  isActiveBoard,
  refOf,
  templateBoards,
} from './boards';
import { buildFolderTree } from './tree';

/** What a folder can hold. */
export type Filed = AnyBoard | Folder;

/** Rows of the home, on their way to a folder, the archive or the templates. */
export const filedDrag = dragKind<readonly Filed[]>();

export type Sort = NonNullable<UserSettings['folderSortBy']>;
export type SortDirection = NonNullable<UserSettings['folderSortDirection']>;

export const sortOf = ({ user }: EntityStore): Sort => user?.getSetting('folderSortBy') ?? 'RECENTLY_OPENED';
export const directionOf = ({ user }: EntityStore): SortDirection => user?.getSetting('folderSortDirection') ?? 'ASC';

/** What is not held here is left out, and what is named twice stands at its last place. */
export function getModelsFromEntities(entityManager: EntityStore, refs: readonly FolderDocumentRef[]): Filed[] {
  const models = new Set<Filed>();
  for (const { entityType, entityId } of refs) {
    const model = entityManager.getCollection(entityType).get(entityId);
    if (!model) continue;
    models.delete(model);
    models.add(model);
  }
  return [...models];
}

const sortKeys: Readonly<Record<Exclude<Sort, 'ALPHABETICAL'>, (model: Filed, entityManager: EntityStore) => number>> =
  {
    RECENTLY_OPENED: (model, entityManager) => model.getLastOpenedAtTimestamp(entityManager),
    RECENTLY_CREATED: (model) => model.getCreatedAtTimestamp(),
    RECENTLY_UPDATED: (model) => model.getLastUpdatedAtTimestamp(),
  };

/** Favourite folders, other folders, boards. Rising, the latest come first. */
export function sortModels<M extends Filed>(
  entityManager: EntityStore,
  models: readonly M[],
  sortBy: Sort,
  direction: SortDirection,
): M[] {
  const sorted =
    sortBy === 'ALPHABETICAL'
      ? sortedByName(models, (model) => model.getName())
      : Object.hasOwn(sortKeys, sortBy)
        ? sortedByKey(models, (model) => sortKeys[sortBy](model, entityManager))
        : models;
  const rankOf = (model: Filed): number => (model instanceof Folder ? Number(!model.isFavorite(entityManager)) : 2);
  return [...sortedByKey(direction === 'DESC' ? sorted.toReversed() : sorted, rankOf)];
}

const kindsOfViews: Readonly<Record<string, string>> = {
  PROJECT_BOARDS: 'PROJECT_BOARD',
  TASK_BOARDS: 'PROJECT',
  MIND_MAPS: 'PAPER',
};

/** The kind that a filter stands for: the toolbar and the filter bar name them differently. */
export function kindOfFilter(filter = ''): BoardKind | undefined {
  const kind = kindsOfViews[filter] ?? filter;
  return isBoardKind(kind) ? kind : undefined;
}

export interface Filter {
  /** A kind of board in either spelling, "ARCHIVED", "TEMPLATE" or "NEW"; anything else keeps all. */
  filterBy?: string | undefined;
  showArchived?: boolean | undefined;
  showTemplates?: boolean | undefined;
}

/** Folders always pass; the inbox never does. */
export function filterModels<M extends Filed>(entityManager: EntityStore, models: readonly M[], filter: Filter): M[] {
  const { filterBy, showArchived, showTemplates } = filter;
  const kind = kindOfFilter(filterBy);
  return models.filter((model: Filed) => {
    if (model instanceof Folder) return true;
    if (model.attributes.type === 'INBOX') return false;
    if ((model.isTypeTemplate() && !showTemplates) || (model.isArchived() && !showArchived)) return false;
    if (kind) return kindOf(model) === kind;
    if (filterBy === 'ARCHIVED') return model.isArchived();
    if (filterBy === 'TEMPLATE') return model.isTypeTemplate();
    return filterBy !== 'NEW' || model.getLastOpenedAtTimestamp(entityManager) >= 0;
  });
}

/** One of the person's active boards, into a folder that doesn't hold it. */
export const isValidDocumentDrop = (
  entityManager: EntityStore,
  board: AnyBoard,
  targetId: string | undefined,
): boolean => isActiveBoard(entityManager, board) && board.getFolder(entityManager)?.id !== targetId;

export type EntityFunc = () => readonly FolderDocumentRef[];

/** The folders at the top, for the places that show them. */
export const getFolderEntityFunc = (entityManager: EntityStore, contentType: string): EntityFunc | undefined =>
  contentType === 'all' || contentType === 'folders' ? () => buildFolderTree(entityManager, true) : undefined;

const boardsOfPlaces: Readonly<Record<string, (entityManager: EntityStore) => readonly FolderDocumentRef[]>> = {
  folders: (store) => {
    const held = getModelsFromEntities(store, [
      ...activeBoards(store),
      ...archivedBoards(store),
      ...templateBoards(store),
    ]);
    return held.flatMap((model) => (model instanceof Folder || model.getFolder(store) ? [] : refOf(model)));
  },
  'shared-with-me': getSharedEntities,
  recent: getRecentEntities,
  archive: archivedBoards,
  templates: templateBoards,
};

/** The boards of a place of the home: under "folders" those that are in none. */
export const getBoardEntityFunc =
  (entityManager: EntityStore, contentType: string): EntityFunc =>
  () =>
    (boardsOfPlaces[contentType] ?? activeBoards)(entityManager);

/** The boards that a place shows when nothing is filtered. */
export const boardsOfPlace = (entityManager: EntityStore, contentType: string, filterBy?: string): AnyBoard[] =>
  filterModels(entityManager, getModelsFromEntities(entityManager, getBoardEntityFunc(entityManager, contentType)()), {
    filterBy,
    ...shownIn(contentType),
  }).filter((model): model is AnyBoard => !(model instanceof Folder));

/** An archived template is found in the archive. */
export const shownIn = (contentType: string): Filter => ({
  showArchived: contentType === 'archive',
  showTemplates: contentType === 'templates' || contentType === 'archive',
});
