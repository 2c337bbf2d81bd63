/*
 * Says what the filter bar offers and how a chosen value looks as a chip. The controls are listed
 * in bar order, and kinds with a fixed set of values get theirs from `choices`. To make a chip,
 * `chipOf` looks up the control of the pick for its prefix and icon, while `captionOf` words the
 * value from `choices`, the entity store or the date. No state is kept here, so a chip shows names
 * and labels as they were when it was made.
 */
import dayjs from 'dayjs';
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Importances, Sizes } from '../../../shared/protocol/fields/task';
import type { EntityStore } from '../../collection/entities';
import * as labels from '../../model/task_labels';
import { nobody } from '../../model/task_reader';
import { drawFace } from '../avatar/face_template';
import { drawUnassignedFace } from '../avatar/unassigned_template';
import { statusIcons } from '../widgets/task/status_picker_button_template';
import { type ChoiceKind, type FilterKind, type FilterPick, notSet, zoneChoices } from './selection';

export interface Control {
  kind: FilterKind;
  id: string;
  icon: string;
  /**
   * A function, so the text is looked up at each drawing and not once when the module loads.
   */
  label: () => string;
  /** Stands before a chip's caption in its tooltip. */
  prefix?: () => string;
  /** Waits behind "More". */
  isFolded?: true;
}

/** The controls of the bar, in their order. */
export const controls: readonly Control[] = [
  {
    kind: 'keywords',
    id: 'filter-keywords',
    icon: 'search',
    label: () => i18n.getSingular('Keyword'),
    prefix: () => i18n.getSingular('Keyword'),
  },
  {
    kind: 'assignees',
    id: 'filter-assignees',
    icon: 'user',
    label: () => i18n.getSingular('Assignee'),
    prefix: () => i18n.getSingular('Assigned'),
  },
  {
    kind: 'projects',
    id: 'filter-projects',
    icon: 'task-board',
    label: () => i18n.getSingular('Task Board'),
    prefix: () => i18n.getSingular('Project'),
  },
  {
    kind: 'due',
    id: 'filter-due',
    icon: 'due',
    label: () => i18n.getSingular('Due'),
    prefix: () => i18n.getSingular('Due'),
  },
  {
    kind: 'tags',
    id: 'filter-tags',
    icon: 'tag',
    label: () => i18n.getSingular('Tags'),
    prefix: () => i18n.getSingular('Tag'),
  },
  { kind: 'status', id: 'filter-status', icon: 'status', label: () => i18n.getSingular('Status') },
  {
    kind: 'start',
    id: 'filter-start',
    icon: 'calendar',
    label: () => i18n.getSingular('Start'),
    prefix: () => i18n.getSingular('Start'),
    isFolded: true,
  },
  {
    kind: 'urgencies',
    id: 'filter-urgency',
    icon: 'urgency',
    label: () => i18n.getSingular('Urgency'),
    prefix: () => i18n.getSingular('Urgency'),
    isFolded: true,
  },
  {
    kind: 'importances',
    id: 'filter-importance',
    icon: 'flag',
    label: () => i18n.getSingular('Importance'),
    prefix: () => i18n.getSingular('Importance'),
    isFolded: true,
  },
  { kind: 'effort', id: 'filter-effort', icon: 'effort', label: () => i18n.getSingular('Effort'), isFolded: true },
  { kind: 'planner', id: 'filter-planner', icon: 'planner', label: () => i18n.getSingular('Planner'), isFolded: true },
  {
    kind: 'attachments',
    id: 'filter-attachments',
    icon: 'attach',
    label: () => i18n.getSingular('Attachments'),
    isFolded: true,
  },
];

export interface Choice {
  value: string;
  label: string;
  mark: TemplateResult;
}

const icon = (name: string): TemplateResult => html`<i class="icon-${name}"></i>`;

/** Filled by the style sheet while it is chosen. */
const circle = (radius: number, colour?: labels.LevelColour): TemplateResult =>
  html`<span
    class="level"
    style=${styleMap({ '--radius': radius, '--fill': colour && `#${colour.fill}`, '--stroke': colour && `#${colour.stroke}` })}
  ></span>`;

/**
 * Urgency and importance share the values and labels of `Importances`; only the colours differ. An
 * urgency picked here must also be one of `Urgencies`, or `toRecord` leaves it out.
 */
const levels = (colours: typeof labels.UrgencyColors): Choice[] =>
  Object.values(Importances).map((value) => ({
    value,
    label: labels.ImportanceLabels[value],
    mark: circle(12, colours[value]),
  }));

export const choices: Readonly<Record<ChoiceKind, () => Choice[]>> = {
  // `FilterSelection.toRecord` asks for these three values by name, so a new status needs a field
  // there too.
  status: () =>
    (['NOT_STARTED', 'IN_PROGRESS', 'ON_HOLD'] as const).map((value) => ({
      value,
      label: labels.StatusLabels[value],
      mark: html`<i class=${statusIcons[value]}></i>`,
    })),
  // The circle grows with the place in `Sizes`: the first three get 10, 12 and 14. Reordering
  // `Sizes` therefore changes the marks.
  effort: () =>
    Object.values(Sizes).map((value, index) => ({
      value,
      label: labels.SizeLabels[value],
      mark: circle(10 + 2 * index),
    })),
  // `||` rather than `??`, so an empty zone name also falls back to the unscheduled label.
  planner: () =>
    zoneChoices.map((value) => ({
      value,
      label: labels.GetFriendlyZoneName(value) || labels.GetUnscheduledZoneLabel(),
      mark: icon(value.toLowerCase()),
    })),
  importances: () => levels(labels.ImportanceColors),
  urgencies: () => levels(labels.UrgencyColors),
};

/**
 * Any id without a user in the collection gets the unassigned face, so callers need not check
 * first.
 */
export function drawAssignee(entityManager: EntityStore, userId: string): TemplateResult {
  const user = entityManager.getCollection('USER').get(userId);
  return user ? drawFace(user, { size: 22, isDecorative: true }) : drawUnassignedFace({ size: 22 });
}

export interface Chip extends FilterPick {
  caption: string;
  title: string;
  mark: TemplateResult;
}

/**
 * With a prefix, the tag "Home" has the caption "Home" and the title "Tag: Home" (in English).
 * Kinds without one, such as status, use the caption for both.
 */
export function chipOf(entityManager: EntityStore, pick: FilterPick): Chip {
  const control = controls.find(({ kind }) => kind === pick.kind);
  const caption = captionOf(entityManager, pick);
  const title = control?.prefix ? `${control.prefix()}: ${caption}` : caption;
  // Only a status brings its own mark. For other kinds, or an unknown status, this is undefined
  // and the icon of the control is used below.
  const own = pick.kind === 'status' ? choices.status().find(({ value }) => value === pick.value)?.mark : undefined;
  const mark =
    pick.kind === 'assignees' ? drawAssignee(entityManager, pick.value) : (own ?? icon(control?.icon ?? 'filter'));
  return { ...pick, caption, title, mark };
}

/**
 * A value missing from the fixed choices is shown raw, but a project or user missing from the
 * store gives an empty caption. The switch has no default, so a kind added to `FilterKind` needs a
 * case here to return a string.
 */
function captionOf(entityManager: EntityStore, { kind, value }: FilterPick): string {
  const labelOf = (of: ChoiceKind): string => choices[of]().find((choice) => choice.value === value)?.label ?? value;
  switch (kind) {
    case 'tags':
    case 'keywords':
      return value;
    case 'projects':
      return entityManager.getCollection('PROJECT').get(value)?.getName() ?? '';
    case 'assignees':
      return value === nobody
        ? i18n.getSingular('Nobody')
        : (entityManager.getCollection('USER').get(value)?.get('fullname') ?? '');
    case 'attachments':
      return i18n.getSingular('Have Attachments');
    case 'start':
    case 'due':
      // `notSet` is no date and must be sorted out before dayjs parses the value. "2024-03-05" is
      // formatted as 5 Mar 2024.
      return value === notSet ? i18n.getSingular('Not set') : i18n.formatDate(dayjs(value), 'D MMM YYYY');
    case 'effort':
      return i18n.getSingular('{{size}} Effort', { size: labelOf(kind) });
    case 'status':
    case 'planner':
    case 'importances':
    case 'urgencies':
      return labelOf(kind);
  }
}
