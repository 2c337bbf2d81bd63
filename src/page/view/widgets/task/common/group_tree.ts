import { html, type TemplateResult } from 'lit-html';
import type { GroupStyle } from '../../../../../shared/protocol/fields/group';
import type { EntityStore } from '../../../../collection/entities';
import type { Group } from '../../../../model/group';

export interface GroupInTree {
  group: Group;
  /** How many categories stand above it. */
  depth: number;
  hue: string;
}

export const hueOfStyle = (style: GroupStyle): string => style.replace('STYLE_', 'hue-');

/** The class that colours like the category's top-most one; none without a category. */
export function hueOf(entityManager: EntityStore, groupId: string | null | undefined): string {
  const group = entityManager.getCollection('GROUP').get(groupId);
  return group ? hueOfStyle(group.getTopLevelParent(entityManager).get('style')) : '';
}

/** A board's categories that are not archived: the top-level ones in their order, each followed by those below it, by name. */
export function groupTree(entityManager: EntityStore, projectId: string | null | undefined): GroupInTree[] {
  if (!projectId) return [];
  const all = entityManager.getCollection('GROUP');
  const branch = (group: Group, depth: number, hue: string): GroupInTree[] => {
    if (group.get('archived') || group.get('projectId') !== projectId) return [];
    const children = all.filterByParentId(group.id).orderByName().models;
    return [{ group, depth, hue }, ...children.flatMap((child) => branch(child, depth + 1, hue))];
  };
  const top = all.filterByProjectId(projectId).filterByParentId(null).orderByListPosition();
  return top.models.flatMap((group) => branch(group, 0, hueOfStyle(group.get('style'))));
}

/** The category, while it can take tasks of the board. */
export function findLivingGroup(
  entityManager: EntityStore,
  projectId: string | null | undefined,
  groupId: string | null | undefined,
): Group | undefined {
  const group = entityManager.getCollection('GROUP').get(groupId);
  return group && group.get('projectId') === projectId && !group.isArchived(entityManager) ? group : undefined;
}

/** One stem for each level. */
export const drawStems = (count: number, hue = ''): TemplateResult =>
  html`<span class="nested-level ${hue}">${Array.from({ length: count }, () => html`<i></i>`)}</span>`;

export function setHue(el: HTMLElement, hue: string): void {
  for (const name of el.classList) if (name.startsWith('hue-') && name !== hue) el.classList.remove(name);
  if (hue) el.classList.add(hue);
}
