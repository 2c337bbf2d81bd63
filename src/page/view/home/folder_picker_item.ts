import { html, nothing, type TemplateResult } from 'lit-html';
import type { Folder } from '../../model/folder';
import type { FolderTreeEntry } from '../folder/tree';

/** Which folders the person has opened up in the tree, for as long as the page lives. */
export const expandedFolderIds = new Set<string>();

/** A line of the tree. A folder that two others list has two. */
export interface TreeLine {
  key: string;
  folder: Folder;
  depth: number;
  /** Nothing for a folder without folders in it. */
  isExpanded: boolean | undefined;
}

export function listLines(
  entries: readonly FolderTreeEntry[],
  find: (id: string) => Folder | undefined,
  above: readonly string[] = [],
): TreeLine[] {
  return entries.flatMap(({ entityId, children = [] }) => {
    const folder = find(entityId);
    if (!folder) return [];
    const way = [...above, entityId];
    const isExpanded = children.length ? expandedFolderIds.has(entityId) : undefined;
    const line = { key: way.join('/'), folder, depth: above.length, isExpanded };
    return isExpanded ? [line, ...listLines(children, find, way)] : [line];
  });
}

export function drawLine({ folder, isExpanded }: TreeLine): TemplateResult {
  const count = folder.getDocuments().length;
  return html`<span class="expand-arrow"
      >${isExpanded === undefined ? nothing : html`<i class="icon-chevron-right"></i>`}</span
    ><i class="icon-folder"></i
    ><span class="name clip" dir="auto" title=${folder.getName()}>${folder.getName()}</span
    >${count ? html`<span class="end">${count}</span>` : nothing}`;
}

export function dressLine(row: HTMLElement, { folder, depth, isExpanded }: TreeLine, isActive: boolean): void {
  row.classList.add('nav-item', 'folder-picker-item');
  row.classList.toggle('active', isActive);
  row.style.setProperty('--depth', String(depth));
  Object.assign(row.dataset, { drop: 'folder', folderId: folder.id });
  row.role = 'treeitem';
  row.ariaLevel = String(depth + 1);
  row.ariaSelected = String(isActive);
  row.ariaExpanded = isExpanded === undefined ? null : String(isExpanded);
}
