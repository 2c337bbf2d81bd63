/*
 * Turns the choices of the filter bar into one yes-or-no question about a task. Each choice in
 * force becomes a test of its own, and a task has to pass them all, so different fields narrow
 * each other; an operator matters only among the values of one field. Whether anything is filtered
 * at all is read from the same list of tests, so the two answers can't disagree.
 */
import dayjs, { type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat.js';
import { shownDates } from '../../shared/derive/task_dates';
import {
  type Importance,
  type Size,
  UnscheduledZone,
  type Urgency,
  type ZoneChoice,
} from '../../shared/protocol/fields/task';
import type { Task } from '../model/task';
import type { DateAttribute } from '../model/task_reader';
import type { Operator } from './task_filters';

// Without this plugin, dayjs ignores the format with which onDay reads text.
dayjs.extend(customParseFormat);

/** Null keeps the tasks without the date; text reads as "D MMM YYYY". */
type DayFilter = Dayjs | Date | string | null;

/** What a person chose in the filter bar. A field that is absent, empty or false filters nothing. */
export interface FilterState {
  statusNotStarted?: boolean;
  statusInProgress?: boolean;
  statusOnHold?: boolean;
  attachments?: boolean;
  users?: readonly string[];
  usersOperator?: Operator;
  tags?: readonly string[];
  tagsOperator?: Operator;
  keywords?: readonly string[];
  keywordsOperator?: Operator;
  projects?: readonly string[];
  sizes?: readonly Size[];
  importances?: readonly Importance[];
  urgencies?: readonly Urgency[];
  zones?: readonly ZoneChoice[];
  /**
   * Zones are kept for each person, so chosen zones filter nothing without this id.
   */
  loggedInUserId?: string;
  start?: DayFilter | undefined;
  due?: DayFilter | undefined;
}

/** A change of anything else never moves a task into or out of a filter. */
export const filteredAttributes = [
  'status',
  'attachments',
  'assigned',
  'tags',
  'name',
  'notes',
  'richNotes',
  'projectId',
  'size',
  'importance',
  'urgency',
  'zones',
  'startAt',
  'dueAt',
  'milestone',
] as const;

type Test = (task: Task) => boolean;

export const isFiltering = (state: FilterState): boolean => testsOf(state).length > 0;

/** The question to ask of each task, made once for a record. */
export function taskFilter(state: FilterState): Test {
  // Built outside the returned function, so that sets and day limits aren't made again for each
  // task. With no tests, every task passes.
  const tests = testsOf(state);
  return (task) => tests.every((test) => test(task));
}

function testsOf(state: FilterState): Test[] {
  const { users = [], tags = [], keywords = [], zones = [], loggedInUserId, start, due } = state;
  // The dates are compared with undefined, not tested for truth, because null is a choice too. A
  // task without a zone for this person counts as UnscheduledZone. The order matters for speed,
  // since the first test that fails ends the check.
  const tests: (Test | false | undefined)[] = [
    state.statusNotStarted && ((task) => task.isNotStarted()),
    state.statusInProgress && ((task) => task.isInProgress()),
    state.statusOnHold && ((task) => task.isOnHold()),
    state.attachments && ((task) => task.hasAttachments()),
    among(state.projects, ({ attributes }) => attributes.projectId),
    among(state.sizes, ({ attributes }) => attributes.size),
    among(state.importances, ({ attributes }) => attributes.importance),
    among(state.urgencies, ({ attributes }) => attributes.urgency),
    loggedInUserId !== undefined && among(zones, (task) => task.getZones(loggedInUserId)?.zone ?? UnscheduledZone),
    combined(users, state.usersOperator, (task, userId) => task.isUserAssigned(userId)),
    combined(tags, state.tagsOperator, ({ attributes }, tag) => attributes.tags.includes(tag)),
    start !== undefined && onDay('startAt', start),
    due !== undefined && onDay('dueAt', due),
    // Last: it reads whole notes.
    keywords.length > 0 && withKeywords(keywords, state.keywordsOperator),
  ];
  return tests.filter((test) => typeof test === 'function');
}

function among<V>(values: readonly V[] | undefined, read: (task: Task) => V | null): Test | undefined {
  // Several values widen the choice: any one of them is enough. A task whose value is null matches
  // none of them.
  const wanted = new Set<V | null>(values);
  return wanted.size ? (task) => wanted.has(read(task)) : undefined;
}

function combined(
  values: readonly string[],
  operator: Operator | undefined = 'OR',
  test: (task: Task, value: string) => boolean,
): Test | undefined {
  // Needed because "some" over no values is false and would hide every task.
  if (!values.length) return undefined;
  if (operator === 'OR') return (task) => values.some((value) => test(task, value));
  // An operator that is neither OR nor AND lets no task pass.
  return (task) => operator === 'AND' && values.every((value) => test(task, value));
}

function withKeywords(keywords: readonly string[], operator: Operator = 'OR'): Test {
  if (operator === 'OR') return (task) => task.hasAnyKeyword(keywords);
  return (task) => operator === 'AND' && task.hasAllKeywords(keywords);
}

function onDay(attribute: DateAttribute, filter: DayFilter): Test {
  if (filter === null) return ({ attributes }) => !shownDates(attributes)[attribute];
  const chosen = typeof filter === 'string' ? dayjs(filter, 'D MMM YYYY') : dayjs(filter);
  // A date without a time is a calendar day and is matched by its text; one with a time is a
  // moment and has to lie within the local day. For "5 Feb 2026" at UTC+1, moments count from
  // 2026-02-04T23:00:00.000Z to 2026-02-05T22:59:59.999Z, while a day has to start with
  // 2026-02-05.
  const day = chosen.format('YYYY-MM-DD');
  const from = chosen.startOf('day').toISOString();
  const to = chosen.endOf('day').toISOString();
  return ({ attributes }) => {
    const value = shownDates(attributes)[attribute];
    if (!value) return false;
    // Comparing as text follows time only because both sides are written in the same UTC form.
    return value.hasTime ? value.date >= from && value.date <= to : value.date.startsWith(day);
  };
}
