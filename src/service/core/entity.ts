import type { CommonFields, EntityFields, EntityKind, EntityRecord } from '../../shared/protocol/kinds';
import { fillIn, mended } from '../../shared/protocol/shapes';
import type { StoredEntity } from './storage';

/** An entity as the service stores it: notifications also name the one person who sees them. */
export type Entity<K extends EntityKind = EntityKind> = Readonly<EntityRecord<K> & ServiceFields>;

interface ServiceFields {
  userId?: string;
  /** A reminder has done its work, or has none to do. */
  processed?: boolean;
  /** A guest who has made nothing yet: nobody else is told of them. */
  silent?: boolean;
}

/** An entity together with its kind: testing the kind tells the fields. */
export type Held<K extends EntityKind = EntityKind> = { [P in K]: { readonly kind: P; readonly entity: Entity<P> } }[K];

/** The one place where a kind and its entity are brought together: the compiler can't follow a kind that is not fixed. */
export const held = <K extends EntityKind>(kind: K, entity: Entity<K>): Held<K> =>
  ({ kind, entity }) as unknown as Held<K>;

/** The kinds with members, rights and contents. */
export const boardKinds = ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const satisfies readonly EntityKind[];
export type BoardKind = (typeof boardKinds)[number];
export type Board = Entity<BoardKind>;
export const isBoardKind = (kind: EntityKind): kind is BoardKind => boardKinds.some((board) => board === kind);
export const isBoard = (one: Held): one is Held<BoardKind> => isBoardKind(one.kind);

/** Earlier versions have stored what no longer passes, and lack what is new: whoever reads an entity finds it in its kind's form. */
export function parseEntity({ kind, text }: StoredEntity): Held {
  const record = JSON.parse(text) as Record<string, unknown>;
  // First, since fields are added to a mended copy many times more slowly.
  fillIn(kind, record);
  return held(kind, mended(kind, record) as unknown as Entity);
}

/** The same record, for functions that take attributes by name. */
export const attributesOf = (entity: Entity): Readonly<Record<string, unknown>> =>
  entity as unknown as Readonly<Record<string, unknown>>;

/** What every new entity has besides the fields of its kind. */
export const commonFields = (id: string, now: string): CommonFields => ({
  _id: id,
  version: 1,
  createdAt: now,
  deleted: false,
  deletedBy: null,
  deletedAt: null,
});

/**
 * The board of a task, read from its text without building the task: among thousands that costs most of the time.
 * New tasks are written with this member before anything that holds members of its own.
 */
export const projectIdIn = (text: string): string | undefined => /"projectId":(?:"([\w-]+)"|null)/.exec(text)?.[1];

/** A new record with the common fields first, then the board, then all the rest. */
export function newRecord(common: CommonFields, given: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const home = 'projectId' in given ? { projectId: given['projectId'] } : undefined;
  return { ...common, ...home, ...given, ...common };
}

/** What the maker of an entity gives; the common fields are added where they are missing. */
export type NewEntity<K extends EntityKind> = EntityFields[K] & Partial<CommonFields> & ServiceFields;

/** One step of an entity: made, when there is nothing before it, or changed. */
export type Step<K extends EntityKind = EntityKind> = {
  [P in K]: { readonly kind: P; readonly before: Entity<P> | undefined; readonly after: Entity<P> };
}[K];

export const stepOf = (before: Held | undefined, after: Held): Step =>
  ({ kind: after.kind, before: before?.entity, after: after.entity }) as unknown as Step;
