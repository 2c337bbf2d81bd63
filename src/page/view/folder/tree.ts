import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import type { EntityStore } from '../../collection/entities';
import { activeBoards } from './boards';

export interface FolderTreeEntry extends FolderDocumentRef {
  /** Of a folder: what it lists, in its order. */
  children?: FolderTreeEntry[];
  parentId: string | null;
  parent: FolderTreeEntry | null;
}
type Entries = ReadonlyMap<string, FolderTreeEntry>;

const entryOf = (entityType: FolderDocumentRef['entityType'], entityId: string, parent?: FolderTreeEntry) => ({
  entityType,
  entityId,
  parentId: parent?.entityId ?? null,
  parent: parent ?? null,
});

/** Every folder by its id, linked. What several folders list stands under each; the last of them is its parent. */
export function linkFolders(entityManager: EntityStore): Entries {
  const { models } = entityManager.getCollection('FOLDER');
  const entries = new Map<string, FolderTreeEntry>(models.map(({ id }) => [id, entryOf('FOLDER', id)]));
  for (const folder of models) {
    const children = [...new Set(folder.getDocumentIds('FOLDER'))].flatMap((id) => entries.get(id) ?? []);
    Object.assign(entries.get(folder.id) ?? {}, { children });
  }
  setParents(entries);
  cutRings(entries);
  setParents(entries);
  return entries;
}

function setParents(entries: Entries): void {
  for (const entry of entries.values()) Object.assign(entry, { parent: null, parentId: null });
  for (const parent of entries.values()) {
    for (const child of parent.children ?? []) Object.assign(child, { parent, parentId: parent.entityId });
  }
}

/** Two devices may move two folders into each other. The first of such a ring stands at the top, or all of it would vanish. */
function cutRings(entries: Entries): void {
  const all = [...entries.values()];
  const reached = new Set<FolderTreeEntry>();
  const above = new Set<FolderTreeEntry>();
  const descend = (entry: FolderTreeEntry): void => {
    if (reached.has(entry)) return;
    reached.add(entry);
    above.add(entry);
    entry.children = (entry.children ?? []).filter((child) => !above.has(child));
    entry.children.forEach(descend);
    above.delete(entry);
  };
  all.filter(({ parent }) => !parent).forEach(descend);
  for (const entry of all) {
    if (reached.has(entry)) continue;
    const way: FolderTreeEntry[] = [];
    let at = entry;
    for (; !way.includes(at); at = at.parent ?? at) way.push(at);
    const ring = way.slice(way.indexOf(at));
    descend(all.find((each) => ring.includes(each)) ?? at);
  }
}

/** From the folder's parent up to the top. */
export function ancestorsOf(entry: FolderTreeEntry | undefined): string[] {
  const ids: string[] = [];
  for (let at = entry?.parent; at; at = at.parent) ids.push(at.entityId);
  return ids;
}

/** Every folder, then the person's active boards, each with the folder that holds it. */
export function buildFolderTreeFlat(entityManager: EntityStore, isFoldersOnly = false): FolderTreeEntry[] {
  const folders = linkFolders(entityManager);
  if (isFoldersOnly) return [...folders.values()];
  const holders = new Map<string, FolderTreeEntry | undefined>();
  for (const folder of entityManager.getCollection('FOLDER')) {
    for (const { entityId } of folder.getDocuments()) holders.set(entityId, folders.get(folder.id));
  }
  const boards = activeBoards(entityManager).map(({ entityType, entityId }) =>
    entryOf(entityType, entityId, holders.get(entityId)),
  );
  return [...folders.values(), ...boards];
}

/** What stands at the top; folders hold all that they list, whether it is held here or not. */
export function buildFolderTree(entityManager: EntityStore, isFoldersOnly = false): FolderTreeEntry[] {
  const top = buildFolderTreeFlat(entityManager, isFoldersOnly).filter(({ parent }) => !parent);
  if (isFoldersOnly) return top;
  const filled = new Set<FolderTreeEntry>();
  const fill = (entry: FolderTreeEntry): void => {
    if (!entry.children || filled.has(entry)) return;
    filled.add(entry);
    entry.children.forEach(fill);
    const folders = new Map(entry.children.map((child) => [child.entityId, child]));
    const listed = entityManager.getCollection('FOLDER').get(entry.entityId)?.getDocuments() ?? [];
    entry.children = listed.flatMap(({ entityType, entityId }) =>
      entityType === 'FOLDER' ? (folders.get(entityId) ?? []) : entryOf(entityType, entityId, entry),
    );
  };
  top.forEach(fill);
  return top;
}

/** Not where it lies already, and not into itself or anything inside it. Without a target it goes to the top. */
export function isValidFolderDrop(folders: Entries, folderId: string, targetId: string | undefined): boolean {
  const dragged = folders.get(folderId);
  if (!dragged || dragged.parentId === (targetId ?? null)) return false;
  const holds = ({ entityId, children = [] }: FolderTreeEntry): boolean =>
    entityId === targetId || children.some(holds);
  return !holds(dragged);
}
