/*
 * Draws the board chip and the category chip of the task forms, and holds the permission check
 * that goes with them. Both pickers keep no state: the caller passes the present ids, and a pick
 * is reported through `onSelect` for the caller to store and draw again. Categories may still be
 * loading when the menu opens, so the category menu shows a spinner entry and opens anew when more
 * arrive.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import type { EntityStore } from '../../../../collection/entities';
import type { Project } from '../../../../model/project';
import { drawSpinner } from '../../../common/states';
import { areGroupsComing } from '../../../component_kit/entity_entries';
import { drawChoiceChip, markedLabel } from './choice_chip';
import { drawStems, groupTree, hueOf } from './group_tree';

export interface ProjectPicker {
  label: string;
  project: Project | undefined;
  /** What the chip says without a board, and for the inbox. */
  placeholder: string;
  /** The first entry, which stands for no board or for the inbox. */
  none: { label: string; id: string | null } | undefined;
  /** Asked at each opening. */
  getProjects: () => readonly Project[];
  nameOf: (project: Project) => string;
  /** These look disabled but are reported, so that the form can say why. */
  isRefused?: (project: Project) => boolean;
  onSelect: (projectId: string | null) => void;
}

export function drawProjectPicker(picker: ProjectPicker): TemplateResult {
  const { label, placeholder, none, nameOf, isRefused, onSelect } = picker;
  // The inbox counts as no board here: the chip then says `placeholder`, and the `none` entry is
  // the active one.
  const project = picker.project?.isTypeInbox() ? undefined : picker.project;
  return drawChoiceChip({
    className: 'project-picker',
    label,
    text: project ? nameOf(project) : placeholder,
    mark: html`<i class="icon-task-board"></i>`,
    entries: () => [
      ...(none ? [{ label: none.label, isActive: !project, run: () => onSelect(none.id) }] : []),
      ...picker.getProjects().map((each) => ({
        label: markedLabel(nothing, nameOf(each)),
        className: isRefused?.(each) ? 'refused' : '',
        isActive: each === project,
        run: () => onSelect(each.id),
      })),
    ],
  });
}

export interface GroupPicker {
  entityManager: EntityStore;
  projectId: string | null;
  groupId: string | null;
  allowSubCategories?: boolean | undefined;
  label?: string;
  noneLabel?: string;
  onSelect: (groupId: string | null) => void;
}

/**
 * A `groupId` that is not in the collection is drawn like none: `noneLabel` as text and the first
 * entry active.
 */
export function drawGroupPicker(picker: GroupPicker): TemplateResult {
  const { entityManager, projectId, groupId, allowSubCategories = true, onSelect } = picker;
  const { label = i18n.getSingular('Category'), noneLabel = i18n.getSingular('No category') } = picker;
  const chosen = entityManager.getCollection('GROUP').get(groupId);
  return drawChoiceChip({
    className: 'group-picker',
    label,
    text: chosen?.getName() ?? noneLabel,
    mark: chosen
      ? html`<span class="badge dot ${hueOf(entityManager, groupId)}"></span>`
      : html`<i class="icon-category"></i>`,
    // Stems show the level: the entry for none has 0, a top-level category (depth 0) has 1, its
    // child 2. Without `allowSubCategories` just the depth 0 rows remain.
    entries: () => [
      { label: markedLabel(drawStems(0), noneLabel), isActive: !chosen, run: () => onSelect(null) },
      ...groupTree(entityManager, projectId)
        .filter(({ depth }) => allowSubCategories || depth === 0)
        .map(({ group, depth, hue }) => ({
          label: markedLabel(drawStems(depth + 1, hue), group.getName()),
          isActive: group === chosen,
          run: () => onSelect(group.id),
        })),
      ...(areGroupsComing(entityManager, projectId)
        ? [{ label: drawSpinner('small'), isDisabled: true, run: () => undefined }]
        : []),
    ],
    // Listens for one change. Opening again asks `entries` anew and comes back here, so the
    // listening goes on while categories are still coming and ends once they are here or the menu
    // was closed.
    whenMore: (show) => areGroupsComing(entityManager, projectId) && entityManager.needs.once('changed', show),
  });
}

/** What lies on a board that was not opened yet comes with its chooser. */
export const mayHaveGroups = (entityManager: EntityStore, project: Project | undefined): boolean =>
  project !== undefined &&
  ((!project.loaded && !project.isTypeInbox()) || groupTree(entityManager, project.id).length > 0);

/**
 * False without a board, so callers must deal with a task that goes on no board before asking
 * this.
 */
export const canCreateTaskOn = (project: Project | undefined): boolean =>
  project?.checkPermission('project/task/create') ?? false;

/** Says so when the board takes no tasks from the signed-in user. */
export function drawPermissionNotice(project: Project | undefined): TemplateResult | typeof nothing {
  if (!project || canCreateTaskOn(project)) return nothing;
  return html`<p class="form-notice" role="alert">
    ${i18n.getSingular("You don't have permission to create tasks on {{name}}", { name: project.getName() })}
  </p>`;
}
