import type { EntityKind } from '../../shared/protocol/kinds';
import type { LinkName } from './links';

/** An entity as it lies in the store: its JSON text is handed on as it is wherever nobody has to look inside. */
export interface StoredEntity {
  id: string;
  kind: EntityKind;
  text: string;
}

/** An entity by its place among all. */
export interface ListedEntity {
  place: number;
  id: string;
  kind: EntityKind;
}

/** A way from a value to the entities that hold it, for example from a board to its tasks. */
export interface Link {
  name: LinkName;
  value: string;
  /** Orders the entities of one value; texts compare character by character. */
  sort: string;
}

/** What an entity is found by, in lower case. */
export interface Words {
  title: string;
  rest: string;
  createdAt: string;
}

/** How well the words fit: 1 when all are there, 2 when they are in the title, 3 when it begins with the first. */
export interface Hit {
  score: number;
  createdAt: string;
  entity: StoredEntity;
}

export interface EntityChanges {
  isNew: boolean;
  /** Left out where they are as they were. */
  words?: Words | undefined;
  added: readonly Link[];
  removed: readonly Link[];
}

export interface LinkQuery {
  name: LinkName;
  /** Entities of several values come in one order. */
  value: string | readonly string[];
  /** Only entities whose `sort` is above, not below, below or not above this. */
  above?: string;
  from?: string;
  below?: string;
  to?: string;
  /** Only entities in whose text this stands. */
  holding?: string;
  limit?: number;
  isDescending?: boolean;
}

/** Asks for all entities of one value. */
export type PlainQuery = Pick<LinkQuery, 'name' | 'above' | 'from' | 'below' | 'to'> & { value: string };

export const isWithin = (sort: string, { above, from, below, to }: Partial<LinkQuery>): boolean =>
  (above === undefined || sort > above) &&
  (from === undefined || sort >= from) &&
  (below === undefined || sort < below) &&
  (to === undefined || sort <= to);

/** What the core needs of a store. Everything is synchronous: one request is applied without a break. */
export interface Storage {
  /** All or nothing; an error undoes what was written and is thrown on. Calls may nest. */
  transaction<T>(run: () => T): T;

  readEntity(id: string): StoredEntity | undefined;
  /** Writes the entity and changes its links. The caller knows whether it is there already. */
  writeEntity(entity: StoredEntity, changes: EntityChanges): void;
  findEntities(query: LinkQuery): StoredEntity[];
  /** Only their ids, in no order. */
  findIds(query: LinkQuery): string[];
  /**
   * One number out of each entity that has it, by the names that lead to it: among thousands that is quicker by far than reading
   * them.
   */
  findNumbers(query: PlainQuery, path: readonly string[]): { id: string; number: number }[];
  /** The different texts that they have under a name, in no order: that is quicker, too. */
  findTexts(query: LinkQuery, name: string): string[];
  countEntities(query: LinkQuery): number;
  /** How long they are together. */
  countBytes(query: LinkQuery): number;
  /** The entities that hold all words, which are in lower case: best first, and of equal ones the newest. */
  search(query: LinkQuery, words: readonly string[]): Hit[];
  /** What an entity of an earlier version is found by. */
  noteWords(id: string, words: Words): void;
  /** The next entities in the order of their making, after one whose place is known; 0 begins. */
  listEntities(after: number, limit: number): ListedEntity[];

  /** The number of the user's last server message; 0 before the first. */
  lastNumber(userId: string): number;
  /**
   * Tells a reader one message after another, from this number on. Texts are JSON records without their number, which the store
   * keeps beside them; the same list for the next reader costs next to nothing.
   */
  appendMessages(userId: string, number: number, at: string, texts: readonly string[]): void;
  /** The first of them, hardly more than have so many bytes together, but at least one. */
  readMessages(userId: string, start: number, end?: number, most?: number): { number: number; text: string }[];
  /** Forgets server messages older than this instant, and stops after each portion. */
  dropMessages(before: string): IterableIterator<void>;

  /** Small records that are no entities: accounts, tokens, clients, results. */
  readRecord(area: RecordArea, key: string): string | undefined;
  /** An undefined text removes the record. */
  writeRecord(area: RecordArea, key: string, text: string | undefined): void;
  findRecords(area: RecordArea, keyPrefix: string): { key: string; text: string }[];
}

export type RecordArea =
  /** By lower-case e-mail address. */
  | 'account'
  /** By the hash of the token. */
  | 'token'
  | 'client'
  | 'channel'
  /** Results of applied messages by user and message id, kept for good. */
  | 'result'
  /** By newcomer: who had invited them when they signed up. */
  | 'inviters'
  /** By member of a team: the pulse that waits until they leave it. */
  | 'own-pulse'
  /** By deleted board: what its return has to put together again. */
  | 'deleted-board'
  /** By deleted item of a map or whiteboard: what went along with it. */
  | 'deleted-item'
  /** By the id of an item or category that was not made: what it was to hang on. */
  | 'refused-holder'
  /** By reader and chat: messages that wait to be read, and those that the reader has been reminded of. */
  | 'unread'
  | 'unread-told'
  /** By person, entity and mark: the kind of what somebody writes in. */
  | 'writing'
  | 'board-password'
  | 'board-access'
  /** By board and person: who has left it, and which visitors have left something there. */
  | 'was-on-board'
  | 'upload'
  | 'file'
  /** By file and entity: where a file may be read that is not public. */
  | 'file-place'
  /** By key: the id of the board that was made of it. */
  | 'product-template'
  | 'setting';

/** The store itself failed: the disk is full, say. Nothing of the request counts, and it may be sent again. */
export class StorageFault extends Error {}
