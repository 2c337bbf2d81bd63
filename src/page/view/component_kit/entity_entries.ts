import type { EntityStore } from '../../collection/entities';
import type { Group } from '../../model/group';
import type { Project } from '../../model/project';
import { hues } from '../../style/theme/palette';
import { groupTree } from '../widgets/task/common/group_tree';
import type { EntityEntry } from './entity_picker';

export const recentProjectsLimit = 5;

type IsDisabled = (project: Project) => boolean;

/** The signed-in user's boards in their order, those that can't be chosen last. */
export function boardEntries(
  entityManager: EntityStore,
  isDisabled?: IsDisabled,
  isWithLinked = false,
): EntityEntry<Project>[] {
  const { user } = entityManager;
  const boards = user ? entityManager.getCollection('PROJECT').getActiveProjects(user, isWithLinked).models : [];
  return entriesOf(boards, isDisabled).sort((a, b) => Number(a.disabled) - Number(b.disabled));
}

/** Those of the same boards that were opened last, which templates were too. */
export function recentBoardEntries(
  entityManager: EntityStore,
  isDisabled?: IsDisabled,
  isWithLinked = false,
): EntityEntry<Project>[] {
  const { user } = entityManager;
  const boards = user ? entityManager.getCollection('PROJECT').getRecentProjects(user, isWithLinked) : undefined;
  return entriesOf(boards?.filterByType('NORMAL').models.slice(0, recentProjectsLimit) ?? [], isDisabled);
}

const entriesOf = (boards: readonly Project[], isDisabled: IsDisabled | undefined): EntityEntry<Project>[] =>
  boards.map((entity) => ({ entity, disabled: isDisabled?.(entity) ?? false }));

/** Asked as one opens a list of a board's categories: whether the board is still on its way. */
export const areGroupsComing = ({ needs }: EntityStore, projectId: string | null | undefined): boolean =>
  Boolean(projectId) && !needs.contentsOf('PROJECT', projectId ?? '') && !needs.isCutOff;

export const groupEntries = (entityManager: EntityStore, projectId: string | null | undefined): EntityEntry<Group>[] =>
  groupTree(entityManager, projectId).map(({ group, depth }) => ({
    entity: group,
    nestedLevel: Array.from({ length: depth }, (_, level) => level),
    nestedLevelColor: hues[group.getTopLevelParent(entityManager).get('style')],
  }));
