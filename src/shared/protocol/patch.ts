import { contentOf, isEqual, isRecord } from '../json';
import { mergedText } from '../merged_text';
import { type AnyFields, isPlace } from './kinds';

/** One change to one entity, the same in memory, in the stores and on the wire. */
export interface Patch {
  op: Operation;
  /** "/" and the segments of the way into the attributes; the segment "_p0" stands for what the selector picks. */
  path: string;
  value?: unknown;
  /**
   * What the writer of a text began from: `value` takes in what others have written since. Without it they lose that. So does a place or
   * a length: whatever others have made of it, it is changed by as much.
   */
  base?: unknown;
  /**
   * What a list inside an entry was: of `value` only what its writer has put in or taken out counts. Earlier services take the list as it
   * is. What they tell of a patch inside an entry that has `base` can't be applied.
   */
  listBase?: unknown;
  /** What the place was when its writer moved the thing: the patch gives way to whoever has moved it since. */
  from?: unknown;
  /** Of the place of an element on a whiteboard: it stays where it is there, and only what it is measured from changes. */
  isStill?: boolean;
  /** The sections that such a place is measured from, by their ids, and how far each had been pulled at its corner by then. */
  pulled?: Readonly<Record<string, unknown>>;
  _p0?: Selector;
}

export interface Selector {
  /** The member of a record with this key. */
  matchKey?: string;
  /** Every element of a list whose fields include all of these. */
  matchObject?: Readonly<Record<string, unknown>>;
  /** Every element of a list equal to this. */
  matchValue?: string | number;
  push?: boolean;
}

export type Operation = 'ADD' | 'UPDATE' | 'REMOVE';
export const Operations = { ADD: 'ADD', UPDATE: 'UPDATE', REMOVE: 'REMOVE' } as const;

export type Attributes = Readonly<Record<string, unknown>>;
type Container = Record<string, unknown> | unknown[];

/** Segments that would reach the prototype of the records instead of their members. */
const forbidden = new Set(['__proto__', 'prototype', 'constructor']);
/** Whether a patch can reach the member of a record that has this key. */
export const isReachable = (key: string): boolean => !forbidden.has(key);

/**
 * The attributes that change when the list is applied, with their new values; throws when the list is malformed.
 * Every container on a path is copied before it is changed: what the entity held before stays as it was.
 */
export function patchedAttributes(attributes: Attributes, patches: readonly Patch[]): Record<string, unknown> {
  const changed: Record<string, unknown> = {};
  const copies = new Set<unknown>();
  for (const patch of inRuns(patches)) applyPatch(attributes, patch, changed, copies);
  return changed;
}

/** Changes of many entries of one list are made in one walk through it. */
interface Run extends Patch {
  others?: readonly Patch[];
}

export function inRuns(patches: readonly Patch[]): readonly Run[] {
  if (patches.length < 3) return patches;
  const runs: { first: Patch; kind: string | undefined; patches: Patch[] }[] = [];
  for (const patch of patches) {
    const [kind, run] = [kindOfRun(patch), runs.at(-1)];
    if (run && kind !== undefined && run.kind === kind) run.patches.push(patch);
    else runs.push({ first: patch, kind, patches: [patch] });
  }
  return runs.map((run) => (run.patches.length > 1 ? { ...run.first, others: run.patches } : run.first));
}

/** The same for patches that change entries of the same list in the same way, each found by a value that it leaves as it is. */
function kindOfRun(patch: Patch): string | undefined {
  const { op, path, value, _p0 = {} } = patch;
  const { matchKey, matchObject, matchValue } = _p0;
  if (matchKey !== undefined || isMerged(patch)) return undefined;
  if (!matchObject) {
    const isPlain = op === 'ADD' ? isPlainEntry(value) : op === 'REMOVE' && isPlainEntry(matchValue);
    return isPlain ? `${op} ${path}` : undefined;
  }
  const names = Object.keys(matchObject);
  const [, field] = /^[^_]+\/_p0\/([^/_]+)$/.exec(path) ?? [];
  const staysFound =
    op === 'ADD' ? matches(value, matchObject) : op === 'REMOVE' || (field !== undefined && !names.includes(field));
  return staysFound ? `${op} ${path} ${JSON.stringify(names)}` : undefined;
}

const isPlainEntry = (value: unknown): boolean => typeof value === 'string' || typeof value === 'number';

/**
 * Applies one patch into `changed`, the attributes that earlier patches of the list changed. `copies` are the containers in it that
 * were made for this list of patches.
 */
export function applyPatch(
  attributes: Attributes,
  patch: Run,
  changed: Record<string, unknown>,
  copies = new Set<unknown>(),
): void {
  if (!Object.hasOwn(Operations, patch.op)) throw new Error(`Invalid patch operation=${String(patch.op)}`);
  const segments = patch.path.split('/').slice(1);
  const selected = segments.findIndex(isSelector);
  const plain = selected < 0 ? segments : segments.slice(0, selected);
  const [attribute] = plain;
  if (attribute === undefined || segments.some((segment) => forbidden.has(segment))) {
    throw new Error(`Invalid patch path "${patch.path}"`);
  }
  if (patch.op !== 'UPDATE' && selected !== segments.length - 1) {
    // A removal without a selector removes nothing; an addition without one has no list to go to.
    if (patch.op === 'REMOVE') return;
    throw new Error(`Invalid patch path "${patch.path}"`);
  }
  if (selected < 0) {
    if (plain.length === 1)
      changed[attribute] = valueOf(patch, read(Object.hasOwn(changed, attribute) ? changed : attributes, attribute));
    else
      write(descend(attributes, changed, plain.slice(0, -1), 'record', copies), plain.at(-1) ?? attribute, patch.value);
    return;
  }
  const selector = patch._p0 ?? {};
  const container = descend(attributes, changed, plain, kindOfContainer(patch, selector), copies);
  if (patch.others) changeEntries(asList(container, patch), patch.others, segments.slice(selected + 1));
  else if (patch.op === 'ADD') add(asList(container, patch), patch.value, selector);
  else if (patch.op === 'REMOVE') remove(container, selector);
  else update(container, segments.slice(selected + 1), patch, selector);
}

function valueOf({ value, base, listBase }: Patch, present: unknown): unknown {
  if (listBase !== undefined) return mergedList(listOf(listBase), listOf(value), listOf(present));
  if (base === undefined) return value;
  const [from, to, at] = [base, value, present].map(numbersOf);
  // Untouched, it is what was written, to the last digit.
  if (!from || !to || !at || isEqual(value, present) || isEqual(base, present)) return mergedText(base, value, present);
  const [x = 0, y] = at.map((number, index) => number + (to[index] ?? 0) - (from[index] ?? 0));
  // Two people have made it smaller, and together nothing would be left.
  if (y === undefined) return x > 0 ? x : value;
  return { x, y };
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

function mergedList(base: readonly unknown[], value: readonly unknown[], present: readonly unknown[]): unknown[] {
  // Who adds what somebody else has added a moment ago adds nothing.
  const keyOf = (entry: unknown): string => contentOf(isRecord(entry) ? { ...entry, addedAt: undefined } : entry);
  const keysOf = (list: readonly unknown[]): Set<string> => new Set(list.map(keyOf));
  const [old, now, held] = [keysOf(base), keysOf(value), keysOf(present)];
  const kept = present.filter((entry) => !old.has(keyOf(entry)) || now.has(keyOf(entry)));
  return [...kept, ...value.filter((entry) => !old.has(keyOf(entry)) && !held.has(keyOf(entry)))];
}

/** Of a length or a point. */
function numbersOf(value: unknown): number[] | undefined {
  const numbers = isRecord(value) ? [value['x'], value['y']] : [value];
  return numbers.every((number) => typeof number === 'number') ? numbers : undefined;
}

/** The same patches for those who hold what the list was applied to: texts and lists as they have become by it. */
export const resolvedPatches = (patches: readonly Patch[], changed: Attributes): Patch[] =>
  patches.map((patch) => {
    const { op, path, _p0 } = patch;
    if (isMerged(patch) && op === 'UPDATE')
      return { op, path, value: writtenValue(patch, changed), ...(_p0 && { _p0 }) };
    const { base, listBase, from, pulled, ...told } = patch;
    return [base, listBase, from, pulled].every((each) => each === undefined) ? patch : told;
  });

/** Whether its value takes in what others have written since. */
export const isMerged = ({ base, listBase }: Patch): boolean => base !== undefined || listBase !== undefined;

function writtenValue({ path, _p0 = {} }: Patch, changed: Attributes): unknown {
  let value: unknown = changed;
  for (const segment of path.split('/').slice(1)) {
    const { matchObject, matchKey = segment } = isSelector(segment) ? _p0 : {};
    if (matchObject) value = listOf(value).find((entry) => matches(entry, matchObject));
    else value = isRecord(value) ? read(value, matchKey) : undefined;
  }
  return value;
}

/**
 * What of a list counts: without its places if somebody else has moved the thing since. One of them alone may not count, for a place
 * says nothing without what it is measured from.
 */
export function standingPatches(patches: readonly Patch[], presentValue: (name: string) => unknown): readonly Patch[] {
  if (patches.every(({ from }) => from === undefined)) return patches;
  const moved = new Map<string, unknown>();
  const isStanding = patches.every(({ path, value, from }) => {
    const name = path.slice(1);
    const isSame =
      from === undefined || isEqual((moved.has(name) ? moved.get(name) : presentValue(name)) ?? null, from);
    moved.set(name, value);
    return isSame;
  });
  return isStanding ? patches : patches.filter(({ path, from }) => from === undefined && !isPlace(path.slice(1)));
}

/** The first update of the attribute, or of something inside it. */
export function findAttributePatch(patches: readonly Patch[], attribute: keyof AnyFields): Patch | undefined {
  return patches.find(({ op, path }) => op === 'UPDATE' && path.split('/')[1] === attribute);
}

/** Whether an element of a list is one that the record of fields describes. */
export function matches(element: unknown, fields: Readonly<Record<string, unknown>>): boolean {
  if (typeof element !== 'object' || element === null) return false;
  for (const key in fields) {
    const [held, wanted] = [(element as Attributes)[key], fields[key]];
    if (held !== wanted && (typeof held !== 'object' || !isEqual(held, wanted))) return false;
  }
  return isRecord(element);
}

const isSelector = (segment: string): boolean => segment.startsWith('_p');

function kindOfContainer(patch: Patch, selector: Selector): 'list' | 'record' {
  if (patch.op === 'ADD') return 'list';
  return selector.matchKey === undefined && (selector.matchObject ?? selector.matchValue) !== undefined
    ? 'list'
    : 'record';
}

/** Walks down `changed` along plain segments, copying or making every container on the way. */
function descend(
  attributes: Attributes,
  changed: Record<string, unknown>,
  segments: readonly string[],
  last: 'list' | 'record',
  copies: Set<unknown>,
): Container {
  let container: Container = changed;
  for (const [depth, segment] of segments.entries()) {
    const held = depth > 0 || Object.hasOwn(changed, segment) ? read(container, segment) : read(attributes, segment);
    if (copies.has(held)) {
      container = held as Container;
      continue;
    }
    const copy = copied(held, depth === segments.length - 1 ? last : 'record', segment);
    copies.add(copy);
    write(container, segment, copy);
    container = copy;
  }
  return container;
}

/** A container for what was held; empty values give a new one, anything else can't be stepped into. */
function copied(held: unknown, kind: 'list' | 'record', segment: string): Container {
  if (Array.isArray(held)) return [...held];
  if (isRecord(held)) return { ...held };
  if (held === undefined || held === null || held === false || held === 0 || held === '')
    return kind === 'list' ? [] : {};
  throw new Error(`Invalid patch path: "${segment}" holds no members`);
}

function update(container: Container, rest: readonly string[], patch: Patch, selector: Selector): void {
  if (rest.some(isSelector)) throw new Error(`Invalid patch path "${patch.path}"`);
  const { matchKey, matchObject } = selector;
  if (rest.length === 0) {
    if (matchKey === undefined) {
      throw new Error('Handling last path part placeholders which are not match key placeholders is not implemented.');
    }
    write(container, checked(matchKey), patch.value);
  } else if (matchObject) {
    const list = asList(container, patch);
    const isMeant = (element: unknown): boolean => matches(element, matchObject);
    // Worked out once, for the first one, as everybody is told of it.
    const value = isMerged(patch) ? valueOf(patch, valueAt(list.find(isMeant), rest)) : patch.value;
    for (const [index, element] of list.entries()) {
      if (isMeant(element)) write(container, String(index), updatedCopy(element, rest, value));
    }
  } else if (matchKey !== undefined) {
    write(container, checked(matchKey), updatedCopy(read(container, matchKey), rest, patch.value));
  } else {
    throw new Error('Expected placeholder to be a match object or a match key placeholder.');
  }
}

function updatedCopy(held: unknown, [segment = '', ...rest]: readonly string[], value: unknown): Container {
  const copy = copied(held, 'record', segment);
  write(copy, segment, rest.length ? updatedCopy(read(copy, segment), rest, value) : value);
  return copy;
}

const valueAt = (held: unknown, way: readonly string[]): unknown =>
  way.reduce((value, name) => (isRecord(value) ? read(value, name) : undefined), held);

/** All patches are of one kind. */
function changeEntries(list: unknown[], patches: readonly Patch[], rest: readonly string[]): void {
  const [{ op, _p0 } = { op: 'UPDATE' }] = patches;
  const names = _p0?.matchObject && Object.keys(_p0.matchObject);
  const keyOf = (element: unknown): unknown => {
    if (!names) return element;
    if (!isRecord(element)) return undefined;
    const key = names.length === 1 ? element[names[0] ?? ''] : undefined;
    return isPlainEntry(key) ? key : `\0${contentOf(names.map((name) => element[name]))}`;
  };
  const wanted = new Map<unknown, Patch[]>();
  for (const patch of patches) {
    const key = keyOf(patch._p0?.matchObject ?? (op === 'ADD' ? patch.value : patch._p0?.matchValue));
    const others = wanted.get(key);
    if (others) others.push(patch);
    else wanted.set(key, [patch]);
  }
  const added = new Set(op === 'ADD' ? wanted.values() : []);
  const kept = list.flatMap((element) => {
    const found = wanted.get(keyOf(element));
    if (!found) return [element];
    if (op === 'UPDATE') return [found.reduce((held, { value }) => updatedCopy(held, rest, value), element)];
    return added.delete(found) ? [found.at(-1)?.value] : [];
  });
  list.length = 0;
  for (const element of kept) list.push(element);
  for (const patch of added) list.push(patch.at(-1)?.value);
}

function add(list: unknown[], value: unknown, { matchObject }: Selector): void {
  const isSame = (element: unknown): boolean => (matchObject ? matches(element, matchObject) : element === value);
  const first = matchObject || isPlainEntry(value) ? list.findIndex(isSame) : -1;
  if (first < 0) {
    list.push(value);
    return;
  }
  const kept = list.filter((element, index) => index <= first || !isSame(element));
  kept[first] = value;
  list.splice(0, list.length, ...kept);
}

function remove(container: Container, { matchKey, matchObject, matchValue }: Selector): void {
  if (matchKey !== undefined) {
    if (!Array.isArray(container)) delete container[matchKey];
    return;
  }
  if (!Array.isArray(container)) return;
  const kept = container.filter((element) => (matchObject ? !matches(element, matchObject) : element !== matchValue));
  container.splice(0, container.length, ...kept);
}

function asList(container: Container, patch: Patch): unknown[] {
  if (Array.isArray(container)) return container;
  throw new Error(`Invalid patch path "${patch.path}": no list`);
}

function checked(key: string): string {
  if (forbidden.has(key)) throw new Error(`Invalid patch selector "${key}"`);
  return key;
}

function read(container: Attributes | Container, key: string): unknown {
  return Object.hasOwn(container, key) ? (container as Attributes)[key] : undefined;
}

/** An undefined value removes the member, as it would on the way through JSON. */
function write(container: Container, key: string, value: unknown): void {
  if (Array.isArray(container)) {
    const index = Number(key);
    if (!Number.isInteger(index) || index < 0 || index > container.length)
      throw new Error(`Invalid list index "${key}"`);
    container[index] = value;
  } else if (value === undefined) {
    delete container[key];
  } else {
    container[key] = value;
  }
}
