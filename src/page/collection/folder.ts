/*
 * Answers questions about the loaded folders: which ones match, in what order, and which one holds
 * a document. Filters and orders answer the same type of collection, so they can be chained. When
 * a folder was last opened is read from the settings of the user who is passed in, not from the
 * folder.
 */
import { containsSubString } from '../base/text/util';
import { isFiled } from '../../shared/derive/folder';
import type { EntityKind } from '../../shared/protocol/kinds';
import { Collection } from '../base/halvoran/collection';
import type { Folder } from '../model/folder';
import type { User } from '../model/user';
import type { EntityStore } from './entities';

const indexRules = {
  document: {
    reads: ['documents'],
    // A folder has one key for each document in it, so it is found by any of their ids.
    keysOf: ({ documents }: Folder['attributes']) => documents.map(({ entityId }) => entityId),
  },
} as const;

export class CollectionFolder extends Collection<Folder, Collection<Folder, unknown>> {
  protected override get indexRules() {
    return indexRules;
  }

  /** In the order of the collection. */
  override filterByIds(ids: readonly string[]): this {
    const wanted = new Set(ids);
    return this.filtered(({ id }) => wanted.has(id));
  }

  filterByName(text: string): this {
    return this.filtered((folder) => containsSubString(folder.getName(), text));
  }

  filterByLastOpened(user: User): this {
    return this.filtered(({ id }) => Boolean(user.getFolderSettings2(id)?.lastOpenedAt));
  }

  orderByFavorite(entityManager: EntityStore): this {
    // False sorts before true, hence the negation that puts favourites first.
    return this.sorted((folder) => !folder.isFavorite(entityManager));
  }

  orderByName(): this {
    return this.sortedByName((folder) => folder.getName());
  }

  /** The newest first. */
  orderByCreatedAt(): this {
    return this.sorted((folder) => folder.getCreatedAt(), { isDescending: true });
  }

  orderByLastOpened(user: User): this {
    return this.sorted(({ id }) => user.getFolderSettings2(id)?.lastOpenedAt, { isDescending: true });
  }

  orderByLastUpdatedAt(): this {
    return this.sorted((folder) => folder.getLastUpdatedAt(), { isDescending: true });
  }

  getRecentFolders(user: User): this {
    // Filtering first means that the sort never meets a folder without a time of opening.
    return this.filterByLastOpened(user).orderByLastOpened(user);
  }

  /** Every folder is active; the user is named for the sake of the queries of boards with the same name. */
  getActiveFolders(_user?: User): this {
    return this.orderByName();
  }

  /** The folder in which a board or another folder is filed. */
  findByDocument(document: { readonly id: string; getEntityType(): EntityKind }): Folder | undefined {
    const filed = { entityType: document.getEntityType(), entityId: document.id };
    // The index knows ids only, and documents of different kinds can share one, so isFiled
    // compares the kind as well. Undefined when no folder holds the document.
    return this.indexed('document', document.id).find(({ attributes }) => isFiled(attributes, filed));
  }
}
