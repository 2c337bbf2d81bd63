/*
 * Holds the values chosen in the filter bar as one flat list and tells listeners when it changes.
 * Changes go through `add` and `removeWhere`, which put a new list in place of the old one and
 * trigger `change` only if something differs. The other methods read from that list: `toRecord`
 * turns it into the typed filter state, taking the match-all operators from the user's settings,
 * and `summary` names the kinds in use.
 */
import dayjs, { type Dayjs } from 'dayjs';
import {
  Importances,
  Sizes,
  UnscheduledZone,
  Urgencies,
  type ZoneChoice,
  Zones,
} from '../../../shared/protocol/fields/task';
import { Emitter } from '../../base/halvoran/emitter';
import type { FilterState } from '../../collection/filter_state';
import type { Operator } from '../../collection/task_filters';
import { nobody } from '../../model/task_reader';
import type { User } from '../../model/user';

export type TokenKind = 'tags' | 'keywords' | 'projects' | 'assignees';
export type ChoiceKind = 'status' | 'effort' | 'planner' | 'importances' | 'urgencies';
export type DateKind = 'start' | 'due';
/**
 * `attachments` stands outside the groups because only its presence counts: `toRecord` ignores its
 * value.
 */
export type FilterKind = TokenKind | ChoiceKind | DateKind | 'attachments';

export interface FilterPick {
  kind: FilterKind;
  /** For a date its day "YYYY-MM-DD", or `notSet`. */
  value: string;
}

/** Stands for the tasks without the date. */
export const notSet = 'not-set';
/**
 * Sets the order in the planner popover and also which zones `toRecord` lets through.
 */
export const zoneChoices: readonly ZoneChoice[] = [...Object.values(Zones), UnscheduledZone];

/** The settings that say whether all values of a kind must match. */
export const matchAllKeys = {
  tags: 'tagsMustMatchAll',
  keywords: 'keywordsMustMatchAll',
  assignees: 'assigneesMustMatchAll',
} as const;

/**
 * A new value of these kinds replaces the old one. `#dateOf` relies on this, as it reads only the
 * first value.
 */
const singleKinds: readonly FilterKind[] = ['status', 'attachments', 'start', 'due'];

/** All that is chosen in the filter bar, in the order of choosing. Controls, popovers and chips are drawn from it. */
export class FilterSelection extends Emitter<{ change: [] }> {
  /**
   * Replaced, never changed in place, so a list handed out by `picks` stays as it was.
   */
  #picks: readonly FilterPick[] = [];

  get picks(): readonly FilterPick[] {
    return this.#picks;
  }

  valuesOf(kind: FilterKind): string[] {
    return this.#picks.filter((pick) => pick.kind === kind).map(({ value }) => value);
  }

  /** Without a value: any of the kind. */
  has(kind: FilterKind, value?: string): boolean {
    // Without a value the pick is compared with itself, which is always true. An empty string
    // still counts as a value.
    return this.#picks.some((pick) => pick.kind === kind && (value ?? pick.value) === pick.value);
  }

  /**
   * For a single kind the swap is one `change`: with due "2024-05-01" chosen, adding "2024-05-02"
   * leaves only the latter, at the end of the list.
   */
  add(kind: FilterKind, value: string): void {
    if (this.has(kind, value)) return;
    const kept = singleKinds.includes(kind) ? this.#picks.filter((pick) => pick.kind !== kind) : this.#picks;
    this.#picks = [...kept, { kind, value }];
    this.trigger('change');
  }

  remove(kind: FilterKind, value?: string): void {
    this.removeWhere((pick) => pick.kind === kind && (value ?? pick.value) === pick.value);
  }

  toggle(kind: FilterKind, value: string): void {
    if (this.has(kind, value)) this.remove(kind, value);
    else this.add(kind, value);
  }

  removeWhere(isGone: (pick: FilterPick) => boolean): void {
    const kept = this.#picks.filter((pick) => !isGone(pick));
    // Filtering can only shorten the list, so equal lengths mean that nothing was removed.
    if (kept.length === this.#picks.length) return;
    this.#picks = kept;
    this.trigger('change');
  }

  /** No task is both somebody's and nobody's. */
  canMatchAll(kind: keyof typeof matchAllKeys): boolean {
    return kind !== 'assignees' || !this.has(kind, nobody);
  }

  operatorOf(kind: keyof typeof matchAllKeys, user: User | undefined): Operator {
    // Only a setting of exactly `true` gives AND; without a user, or with a setting never made, it
    // is OR.
    return this.canMatchAll(kind) && user?.getSetting(matchAllKeys[kind]) === true ? 'AND' : 'OR';
  }

  toRecord(user: User | undefined): FilterState {
    // Narrows plain strings to the known values, in the order of choosing, and drops those that
    // are not in `all`.
    const among = <V extends string>(kind: FilterKind, all: readonly V[]): V[] =>
      this.valuesOf(kind).flatMap((value) => all.filter((each) => each === value));
    // Its length decides below whether the user's id goes along; without a zone or a user that key
    // is absent.
    const zones = among('planner', zoneChoices);
    return {
      importances: among('importances', Object.values(Importances)),
      urgencies: among('urgencies', Object.values(Urgencies)),
      attachments: this.has('attachments'),
      statusNotStarted: this.has('status', 'NOT_STARTED'),
      statusInProgress: this.has('status', 'IN_PROGRESS'),
      statusOnHold: this.has('status', 'ON_HOLD'),
      users: this.valuesOf('assignees'),
      usersOperator: this.operatorOf('assignees', user),
      tags: this.valuesOf('tags'),
      tagsOperator: this.operatorOf('tags', user),
      keywords: this.valuesOf('keywords'),
      keywordsOperator: this.operatorOf('keywords', user),
      projects: this.valuesOf('projects'),
      sizes: among('effort', Object.values(Sizes)),
      zones,
      ...(zones.length > 0 && user && { loggedInUserId: user.id }),
      start: this.#dateOf('start'),
      due: this.#dateOf('due'),
    };
  }

  /** The kinds in use, for the usage figures. */
  summary(): string {
    // The order is that of `summaryNames`, and a kind counts once: a keyword followed by two tags
    // gives "Tags, Keywords".
    return summaryNames.flatMap(([kind, name]) => (this.has(kind) ? name : [])).join(', ');
  }

  /**
   * Three outcomes: undefined when nothing is chosen, null for tasks without the date, otherwise
   * the day.
   */
  #dateOf(kind: DateKind): Dayjs | null | undefined {
    const [value] = this.valuesOf(kind);
    if (value === undefined) return undefined;
    return value === notSet ? null : dayjs(value);
  }
}

/**
 * May stand below the class because `summary` reads it only when called, after the module has
 * loaded.
 */
const summaryNames: readonly (readonly [FilterKind, string])[] = [
  ['tags', 'Tags'],
  ['assignees', 'Assigned'],
  ['status', 'Status'],
  ['urgencies', 'Urgency'],
  ['importances', 'Importance'],
  ['planner', 'Planner'],
  ['effort', 'Effort'],
  ['attachments', 'Attachments'],
  ['projects', 'Projects'],
  ['keywords', 'Keywords'],
];
