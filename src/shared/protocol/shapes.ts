/**
 * The form of every field of every kind. The service refuses what doesn't fit it, and the page mends what came in all the
 * same. A new field of a record type doesn't compile before it has its check here.
 */
import { clone } from '../json';
import { type AnyCheck, type Checks, readField, wrong } from './check';
import { type EntityFields, entityKinds, type EntityKind } from './kinds';
import { common } from './shapes/entries';
export { textsIn } from './shapes/entries';
import { folder, paper, project, projectBoard } from './shapes/boards';
import { dependency, group, paperItem, projectBoardItem, task } from './shapes/contents';
import { user, userGroup } from './shapes/people';
import { discussion, discussionMessage, notification, videoMeeting } from './shapes/talks';
import { dateReminder, exportJob, frog, importJob, reminder, taskFeedItem, userTaskData } from './shapes/others';

const shapes: { readonly [K in EntityKind]: Checks<EntityFields[K]> } = {
  PROJECT: project,
  PAPER: paper,
  PROJECT_BOARD: projectBoard,
  FOLDER: folder,
  TASK: task,
  GROUP: group,
  DEPENDENCY: dependency,
  PAPER_ITEM: paperItem,
  PROJECT_BOARD_ITEM: projectBoardItem,
  USER: user,
  USER_GROUP: userGroup,
  DISCUSSION: discussion,
  DISCUSSION_MESSAGE: discussionMessage,
  VIDEO_MEETING: videoMeeting,
  NOTIFICATION: notification,
  TASK_FEED_ITEM: taskFeedItem,
  FROG: frog,
  REMINDER: reminder,
  DATE_REMINDER: dateReminder,
  USER_TASK_DATA: userTaskData,
  IMPORT_JOB: importJob,
  EXPORT_JOB: exportJob,
};

const formOf = new Map(
  entityKinds.map((kind) => [kind, new Map<string, AnyCheck>(Object.entries({ ...common, ...shapes[kind] }))]),
);

/** The checks of a kind by field. */
export const checksOf = (kind: EntityKind): ReadonlyMap<string, AnyCheck> => formOf.get(kind) ?? new Map();

const reliedOf = new Map(entityKinds.map((kind) => [kind, [...checksOf(kind)].filter(([, check]) => check.isRelied)]));

/** Fills in what others rely on and was left out, because it was empty or not known yet. Answers a field that nothing can stand for. */
export function fillIn(kind: EntityKind, record: Record<string, unknown>): string | undefined {
  let missing: string | undefined;
  for (const [name, check] of reliedOf.get(kind) ?? []) {
    if (record[name] !== undefined) continue;
    if ('empty' in check) record[name] = clone(check.empty);
    else missing = name;
  }
  return missing;
}

/** The record without what is wrong in it, which is left out or empty: the record itself where nothing is. */
export function mended<R extends Readonly<Record<string, unknown>>>(kind: EntityKind, record: R): R {
  const checks = checksOf(kind);
  let changed: Record<string, unknown> | undefined;
  for (const name in record) {
    const value: unknown = record[name];
    const check = value === undefined ? undefined : checks.get(name);
    const read = check ? readField(check, value, true) : value;
    // Without what tells where it belongs, or what it is, it stays as it came.
    if (read === value || read === wrong) continue;
    changed ??= { ...record };
    changed[name] = read;
  }
  return (changed as R | undefined) ?? record;
}
