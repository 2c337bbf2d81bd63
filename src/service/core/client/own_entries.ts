import { contentOf, isEqual, isRecord } from '../../../shared/json';
import type { Patch } from '../../../shared/protocol/patch';
import { denied, Refusal } from '../refusal';

type Attributes = Readonly<Record<string, unknown>>;

const entriesOf = (value: unknown): Attributes[] => (Array.isArray(value) ? (value as unknown[]).filter(isRecord) : []);

/** Entries that only one of the lists has, in this very form. */
function different(one: readonly Attributes[], other: readonly Attributes[]): Attributes[] {
  const same = new Set(other);
  const changed = one.filter((entry) => !same.has(entry));
  if (!changed.length) return changed;
  const contents = new Set(other.map(contentOf));
  return changed.filter((entry) => !contents.has(contentOf(entry)));
}

/** Reactions, and the files of a chat, come and go by those who have added them. */
export function requireOwnAdditions(before: unknown, after: unknown, userId: string): void {
  const [old, now] = [entriesOf(before), entriesOf(after)];
  const touched = [...different(old, now), ...different(now, old)];
  if (touched.some(({ addedBy }) => addedBy !== userId)) throw denied('NOT_ADDED_BY');
}

/** Others may react to a comment, and take away a file that is gone from the entity. */
function isKept(before: Attributes, after: Attributes): boolean {
  const said = (comment: Attributes): Attributes => ({ ...comment, reactions: null, attachments: null });
  const added = different(entriesOf(after['attachments']), entriesOf(before['attachments']));
  return isEqual(said(before), said(after)) && added.length === 0;
}

function requireOwnComments(before: unknown, after: unknown, userId: string): void {
  const old = new Map(entriesOf(before).map((comment) => [comment['_id'], comment]));
  const kept = new Set(entriesOf(after).map(({ _id }) => _id));
  // A list that is written anew can leave comments out without naming them.
  if ([...old.values()].some(({ _id, addedBy }) => !kept.has(_id) && addedBy !== userId)) throw denied('NOT_ADDED_BY');
  for (const comment of entriesOf(after)) {
    const { _id, addedBy, reactions } = comment;
    const former = old.get(_id);
    // Who wrote a comment, and what, stays theirs.
    const isOwn = addedBy === userId && (!former || former['addedBy'] === userId);
    if (!isOwn && !(former && isKept(former, comment))) throw denied('NOT_ADDED_BY');
    requireOwnAdditions(former?.['reactions'], reactions, userId);
  }
}

/** Refuses changes by which somebody would speak in the name of somebody else. */
export function requireOwnEntries(before: Attributes, changed: Attributes, userId: string): void {
  if ('comments' in changed) requireOwnComments(before['comments'], changed['comments'], userId);
  if ('reactions' in changed) requireOwnAdditions(before['reactions'], changed['reactions'], userId);
  const added = (name: string): Attributes[] => different(entriesOf(changed[name]), entriesOf(before[name]));
  if ('congrats' in changed && added('congrats').some((entry) => entry['userId'] !== userId)) throw denied();
  const isForeign = ({ byUserId }: Attributes): boolean => byUserId !== undefined && byUserId !== userId;
  if ('assigned' in changed && added('assigned').some(isForeign)) throw denied();
}

/** Who has changed only entries that somebody else has deleted hears that, and gets back what was written. */
export function requireEntry(before: Attributes, changed: Attributes, patches: readonly Patch[]): void {
  const isSame = (name: string): boolean => {
    const [old = [], now] = [before[name], changed[name]];
    return Array.isArray(old) && Array.isArray(now) && old.every((entry, index) => entry === now[index]);
  };
  const isOfEntry = ({ op, _p0 }: Patch): boolean => op === 'UPDATE' && _p0?.matchObject !== undefined;
  if (patches.length && patches.every(isOfEntry) && Object.keys(changed).every(isSame)) {
    throw new Refusal(404, 'DELETED');
  }
}

/** A copy may hold what others have said about the original: it begins without. Answers whether anything was left out. */
export function leaveOutForeignEntries(record: Record<string, unknown>, userId: string): boolean {
  let hasForeign = false;
  const keep = (name: string, isOwn: (entry: Attributes) => boolean): void => {
    const entries = entriesOf(record[name]);
    const own = entries.filter(isOwn);
    if (own.length === entries.length) return;
    record[name] = own;
    hasForeign = true;
  };
  keep('reactions', ({ addedBy }) => addedBy === userId);
  keep('congrats', (entry) => entry['userId'] === userId);
  keep('comments', ({ addedBy, reactions }) => addedBy === userId && entriesOf(reactions).length === 0);
  const assigned = entriesOf(record['assigned']);
  if (assigned.some(({ byUserId }) => byUserId !== userId)) {
    record['assigned'] = assigned.map((entry) => ({ ...entry, byUserId: userId }));
    hasForeign = true;
  }
  return hasForeign;
}
