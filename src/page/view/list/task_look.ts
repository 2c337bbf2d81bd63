import type { Theme } from '../../../shared/protocol/fields/user';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import { getThemeConstantFromProjectId } from '../../style/theme/themes';
import { hueOf } from '../widgets/task/common/group_tree';

export const allThemes: readonly Theme[] = ['DEFAULT', 'CLASSIC', 'OUTLINE', 'NEON', 'VEY'];

/** What a list wants of its cards. */
export interface CardOptions {
  /** With "list" no urgency is marked: the columns stand for it. */
  viewBy?: string | undefined;
  /** True when not given. */
  showProjectBreadcrumb?: boolean | undefined;
  showPaperBreadcrumb?: boolean | undefined;
  /** A board with another theme shows in the default one. */
  supportedThemes?: readonly Theme[] | undefined;
  /** True when not given. */
  showZone?: boolean | undefined;
  showAssignedByAvatar?: boolean | undefined;
  /** No faces when this person is the only assignee. */
  hideAssignmentUserId?: string | undefined;
  searchResult?: boolean | undefined;
  searchText?: string | undefined;
  /** For lists so near to an edge that each drag out of them would scroll. */
  autoscrollDelay?: number | undefined;
  /** One more line on a card: a text or a template. */
  additionalDetails?: ((task: Task) => unknown) | undefined;
  /** The host answers clicks itself; the checkbox still works. */
  noClick?: boolean | undefined;
}

/** What stands in no category has the colour of the workspace. */
export const hueClassOf = (entityManager: EntityStore, groupId: string | null | undefined): string =>
  hueOf(entityManager, groupId) || 'hue-10';

export function themeClassOf(
  entityManager: EntityStore,
  projectId: string | null,
  supported: readonly Theme[] = [],
): string {
  const theme = getThemeConstantFromProjectId({ entityManager, projectId });
  return `theme-${supported.includes(theme) ? theme.toLowerCase() : 'default'}`;
}

/** Gives an element these classes in place of those that it got here before; all others stay. */
export function setLook(el: HTMLElement, classes: string): void {
  const former = el.dataset['look'];
  if (former === classes) return;
  if (former) el.classList.remove(...former.split(' '));
  el.classList.add(...classes.split(' '));
  el.dataset['look'] = classes;
}
