import { boundedHtml } from '../bounded_html';
import { isInstant } from '../days';
import { textOfHtml } from '../html_text';
import { hasSurplusSigns, withoutSurplusSigns, withSignsWritten } from '../joining_signs';
import { clone, isRecord } from '../json';
import { limits } from './limits';
import { isReachable } from './patch';

/** What a value is read as that its type can't have. */
export const wrong = Symbol('wrong');

/**
 * Holds a type to its values. `read` answers the value itself wherever it is right, and in its right form where only something
 * empty or unknown stood in the way. Mending goes further: what is wrong is left out or becomes empty, and of a text only the surplus
 * goes. `held` are the texts that stood there before: one that is too long may stay, and shrink.
 */
export interface AnyCheck {
  readonly read: (value: unknown, isMending: boolean, held?: readonly string[]) => unknown;
  /** What stands for null where the type has none. */
  readonly empty?: unknown;
  /** An undefined value takes the field away, or leaves it out. */
  readonly isOptional?: boolean;
  /** Filled in where it was left out. Any other field that can be empty may be missing as well, as in older records. */
  readonly isRelied?: boolean;
}

interface Typed<T> extends AnyCheck {
  /** Never there. It keeps a check from standing for a wider or a narrower type than its own. */
  readonly type?: (value: T) => T;
}

/** A check of one type. */
export interface Check<T> extends Typed<T> {
  readonly isOptional?: false;
}

/** A check of a field that may be missing. */
export interface OptionalCheck<T> extends Typed<T> {
  readonly isOptional: true;
}

/** One check for each field of a record. A forgotten one, or one that lets through more or less than the field's type, does not compile. */
export type Checks<F> = {
  // oxlint-disable-next-line typescript/no-empty-object-type -- asks whether the field may be missing
  readonly [N in keyof F]-?: {} extends Pick<F, N> ? OptionalCheck<Exclude<F[N], undefined>> : Check<F[N]>;
};

const guard =
  (isRight: (value: unknown) => boolean): AnyCheck['read'] =>
  (value) =>
    isRight(value) ? value : wrong;

// Texts: whatever is written passes one of these.

interface TextForm {
  isRight?: (value: string) => boolean;
  /** What readers see of it: that may not be too long. */
  shown?: (text: string) => string;
  isMarkup?: boolean;
}

const textThat =
  ({ isRight, shown, isMarkup = false }: TextForm): AnyCheck['read'] =>
  (value, isMending, held) => {
    if (typeof value !== 'string') return wrong;
    const written = isMarkup ? withSignsWritten(value) : value;
    const hasSurplus = hasSurplusSigns(written);
    if (!isMending && (hasSurplus || (shown && isTooLong(value, shown, held)))) return wrong;
    const read = hasSurplus ? withoutSurplusSigns(written) : value;
    return isRight?.(read) === false ? wrong : read;
  };

/** One that was there before may stay, and shrink. */
function isTooLong(value: string, shown: (text: string) => string, held: readonly string[] = []): boolean {
  if (value.length <= limits.written) return false;
  const { length } = shown(value);
  return length > limits.written && !held.some((text) => shown(text).length >= length);
}

const itself = (value: string): string => value;

/** A text of a certain form. */
export const textLike = (isRight: (value: string) => boolean, empty?: string): Check<string> => ({
  read: textThat({ isRight, shown: itself }),
  ...(empty !== undefined && { empty }),
});

/** For what people see as it is. */
export const text: Check<string> = { read: textThat({ shown: itself }), empty: '' };
/** A text that nothing can stand for, such as an id of any form. */
export const key: Check<string> = { read: text.read };
/** With mentions, and with references in place of some signs. */
export const markup: Check<string> = { read: textThat({ shown: textOfHtml, isMarkup: true }), empty: '' };
/** As long as a book. */
export const notes: Check<string> = { read: textThat({ isMarkup: true }), empty: '' };
/** The same with tags. Whoever reads them brings them within their bounds, so those from before stay as they are. */
export const formatted: Check<string> = {
  read: (value, isMending, held) => {
    const read = notes.read(value, isMending);
    const isSound = isMending || typeof read !== 'string' || held?.includes(read) || boundedHtml(read) === read;
    return isSound ? read : wrong;
  },
  empty: '',
};

/** What nobody reads by its form. */
export const anything: Check<unknown> = {
  read: (value, isMending) => (isMending ? withoutSurplusSigns(value) : hasSurplusSigns(value) ? wrong : value),
  empty: null,
};

// Other single values

export const flag: Check<boolean> = { read: guard((value) => typeof value === 'boolean'), empty: false };

/** Ids are UUIDs; whatever looks like one does no harm, as long as patches take it for a key: people keep settings by board. */
export const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,64}$/.test(value) && isReachable(value);
export const id = textLike(isId);
export const instant = textLike(isInstant);

/** Finite, and within what the program itself can make. */
export const number = (least: number, most: number, empty: number = Math.max(0, least)): Check<number> => ({
  read: guard((value) => typeof value === 'number' && value >= least && value <= most),
  empty,
});

type Word<L> = L extends readonly (infer W)[] ? W : L[keyof L];

/** The words of a list, or the values of a table. The empty one has to be named: no word means nothing. */
export function oneOf<const L extends readonly unknown[] | Readonly<Record<string, unknown>>>(
  words: L,
  empty?: NoInfer<Word<L>>,
): Check<Word<L>> {
  const known = new Set<unknown>(Object.values(words));
  return { read: guard((value) => known.has(value)), ...(empty !== undefined && { empty }) };
}

// What else a field may be

export const orNull = <T>(check: Check<T>): Check<T | null> => ({
  read: (value, ...how) => (value === null ? null : check.read(value, ...how)),
  empty: null,
});

/** A field that its type lets be missing. */
export const optional = <T>(check: Check<T>): OptionalCheck<T> => ({
  read: check.read,
  empty: undefined,
  isOptional: true,
});

/** A field that is filled in where it was left out, since whoever reads it relies on it. */
export const relied = <T>(check: Check<T>): Check<T> => ({ ...check, isRelied: true });

/** The first of two forms that fits. */
export const either = <A, B>(first: Check<A>, second: Check<B>): Check<A | B> => ({
  read: (value, isMending, held) => {
    for (const isMendingNow of isMending ? [false, true] : [false]) {
      for (const { read } of [first, second]) {
        const found = read(value, isMendingNow, held);
        if (found !== wrong) return found;
      }
    }
    return wrong;
  },
  empty: first.empty,
});

// What holds others

/** One field of a record: in place of null, or of what is wrong when mending, stands what is empty. */
export function readField(check: AnyCheck, value: unknown, isMending: boolean, held?: readonly string[]): unknown {
  const read = value === undefined ? wrong : check.read(value, isMending, held);
  if (read !== wrong || !(value === null || value === undefined || isMending)) return read;
  return 'empty' in check ? clone(check.empty) : wrong;
}

/** A list. Mended, it loses the entries that can't be read. */
export const listOf = <T>(check: Check<T>): Check<T[]> => ({
  read: (value, isMending, held) => {
    if (!Array.isArray(value)) return wrong;
    let changed: unknown[] | undefined;
    for (let index = 0; index < value.length; index++) {
      const entry: unknown = value[index];
      const read = check.read(entry, isMending, held);
      if (read === wrong && !isMending) return wrong;
      if (read !== entry) changed ??= value.slice(0, index);
      if (read !== wrong) changed?.push(read);
    }
    return onceEach(changed ?? value);
  },
  empty: [],
});

/** Who stands twice in a list of people is kept once. */
function onceEach(list: unknown[]): unknown[] {
  const idOf = (entry: unknown): unknown => (isRecord(entry) ? entry['userId'] : undefined);
  if (list.length < 2 || idOf(list[0]) === undefined) return list;
  const people = new Map(list.map((entry, index) => [idOf(entry), index]));
  if (people.size === list.length) return list;
  return list.filter((entry) => people.delete(idOf(entry)));
}

/** A record whose keys are ids or other names that nobody has listed. */
export const recordOf = <T>(check: Check<T>): Check<Record<string, T>> => ({
  read: (value, isMending, held) => {
    if (!isRecord(value)) return wrong;
    let changed: Record<string, unknown> | undefined;
    for (const key in value) {
      const read = key === '__proto__' ? wrong : readField(check, value[key], isMending, held);
      if (read === wrong && !isMending) return wrong;
      if (read === value[key]) continue;
      changed ??= { ...value };
      if (read === wrong || read === undefined) delete changed[key];
      else changed[key] = read;
    }
    return changed ?? value;
  },
  empty: {},
});

/** A record within an entity. What could be empty may be missing, unless others rely on it. */
export function fields<F extends object>(checks: NoInfer<Checks<F>>): Check<F> {
  const known = Object.entries<AnyCheck>(checks).map(([name, check]) => ({ name, check }));
  return {
    read: (value, isMending, held) => {
      if (!isRecord(value)) return wrong;
      let changed: Record<string, unknown> | undefined;
      for (const { name, check } of known) {
        const member = Object.hasOwn(value, name) ? value[name] : undefined;
        if (member === undefined && !check.isRelied && 'empty' in check) continue;
        const read = readField(check, member, isMending, held);
        if (read === wrong) return wrong;
        if (read === member) continue;
        changed ??= { ...value };
        if (read === undefined) delete changed[name];
        else changed[name] = read;
      }
      return changed ?? value;
    },
  };
}
