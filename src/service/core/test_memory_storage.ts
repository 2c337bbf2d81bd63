/*
 * Keeps entities, links, messages and small records in maps and answers the queries of `Storage`
 * by walking through them. Entities are reached by way of the links: `findEntities` gathers the
 * ids under a link's name and value, filters and sorts them, and the other entity queries count,
 * score or read what it returns. Changes to stored values leave a step in one shared undo list,
 * which `transaction` runs backwards when its callback throws. A new way of writing has to leave
 * such a step too, or a failed transaction would keep its change.
 */
import { isRecord } from '../../shared/json';
import {
  type EntityChanges,
  isWithin,
  type Hit,
  type Link,
  type LinkQuery,
  type ListedEntity,
  type PlainQuery,
  type RecordArea,
  type Storage,
  type StoredEntity,
  type Words,
} from './storage';

/**
 * `at` is compared as text with the limit in `dropMessages`, so instants need a form whose text
 * order is their order in time.
 */
interface Logged {
  number: number;
  at: string;
  text: string;
}

/** A store without a disk, for tests and for simulations that run the core in one process. */
export class MemoryStorage implements Storage {
  readonly #entities = new Map<string, StoredEntity>();
  /** By link name and value: the entities' ids with their sort texts. */
  readonly #links = new Map<string, Map<string, string>>();
  readonly #messages = new Map<string, Logged[]>();
  readonly #numbers = new Map<string, number>();
  readonly #words = new Map<string, Words>();
  /**
   * Keyed by area, a space and the key, so that one map holds all areas.
   */
  readonly #records = new Map<string, string>();
  /** Entities of the same place in a list stand as they were made, as on disk. */
  readonly #places = new Map<string, number>();
  /** How to take back what the open transactions have written, oldest first. */
  readonly #undo: (() => void)[] = [];
  /**
   * How many transactions are open; at 0 a write is final at once.
   */
  #depth = 0;

  transaction<T>(run: () => T): T {
    // An inner transaction takes back only what was noted after this mark, so the outer one can
    // catch the error and go on.
    const start = this.#undo.length;
    this.#depth++;
    try {
      return run();
    } catch (error) {
      // Newest first, because a key written twice must end with its oldest value. The steps change
      // the maps directly and so add no new ones.
      while (this.#undo.length > start) this.#undo.pop()?.();
      throw error;
    } finally {
      // Steps of a finished inner transaction stay until the outermost ends, as that one may still
      // fail.
      if (--this.#depth === 0) this.#undo.length = 0;
    }
  }

  readEntity(id: string): StoredEntity | undefined {
    return this.#entities.get(id);
  }

  writeEntity(entity: StoredEntity, { words, added, removed }: EntityChanges): void {
    if (words) this.#set(this.#words, entity.id, words);
    this.#set(this.#entities, entity.id, entity);
    if (!this.#places.has(entity.id)) this.#places.set(entity.id, this.#places.size);
    // Removal comes first: a link whose `sort` alone changes may stand in both lists under the
    // same name and value, and must end with the new text.
    for (const link of removed) this.#set(this.#linked(link), entity.id, undefined);
    for (const link of added) this.#set(this.#linked(link), entity.id, link.sort);
  }

  findEntities({ limit = Infinity, isDescending = false, ...query }: LinkQuery): StoredEntity[] {
    const found: { sort: string; entity: StoredEntity }[] = [];
    const { name, value } = query;
    for (const one of typeof value === 'string' ? [value] : value) {
      for (const [id, sort] of this.#linked({ name, value: one })) {
        const entity = this.#entities.get(id);
        if (entity?.text.includes(query.holding ?? '') && isWithin(sort, query)) found.push({ sort, entity });
      }
    }
    const place = ({ id }: StoredEntity): number => this.#places.get(id) ?? 0;
    found.sort((a, b) => compare(a.sort, b.sort) || place(a.entity) - place(b.entity));
    // Turned round before the cut, so a limit of 2 with sorts a, b, c gives c and b.
    if (isDescending) found.reverse();
    return found.slice(0, limit).map(({ entity }) => entity);
  }

  findIds(query: LinkQuery): string[] {
    return this.findEntities(query).map(({ id }) => id);
  }

  findNumbers(query: PlainQuery, path: readonly string[]): { id: string; number: number }[] {
    return this.findEntities(query).flatMap(({ id, text }) => {
      const found = path.reduce<unknown>(
        (value, name) => (isRecord(value) ? value[name] : undefined),
        JSON.parse(text),
      );
      return typeof found === 'number' ? { id, number: found } : [];
    });
  }

  findTexts(query: LinkQuery, name: string): string[] {
    const found = this.findEntities(query).map(({ text }) => (JSON.parse(text) as Record<string, unknown>)[name]);
    return [...new Set(found)].filter((text) => typeof text === 'string' && text !== '') as string[];
  }

  /**
   * `limit` is kept from `findEntities`, which would otherwise cut by `sort` before the best hits
   * are known.
   */
  search({ limit, ...query }: LinkQuery, words: readonly string[]): Hit[] {
    const scoreOf = ({ title, rest }: Words): number => {
      // For the words "red" and "car", the title "red car" scores 3 and "my red car" 2; "red" with
      // "car" only in `rest` scores 1.
      if (words.every((word) => title.includes(word))) return title.startsWith(words[0] ?? '') ? 3 : 2;
      return words.every((word) => title.includes(word) || rest.includes(word)) ? 1 : 0;
    };
    const hits = this.findEntities(query).flatMap((entity) => {
      const held = this.#words.get(entity.id);
      const score = held ? scoreOf(held) : 0;
      return held && score > 0 ? { score, createdAt: held.createdAt, entity } : [];
    });
    return hits.toSorted((a, b) => b.score - a.score || compare(b.createdAt, a.createdAt)).slice(0, limit);
  }

  noteWords(id: string, words: Words): void {
    this.#set(this.#words, id, words);
  }

  listEntities(after: number, limit: number): ListedEntity[] {
    const all = [...this.#entities.values()].slice(after, after + limit);
    // Places count from 1, so the last place of one portion is the `after` of the next: after 2,
    // the third entity has place 3.
    return all.map(({ id, kind }, index) => ({ place: after + index + 1, id, kind }));
  }

  countEntities(query: LinkQuery): number {
    return this.findEntities(query).length;
  }

  countBytes(query: LinkQuery): number {
    return this.findEntities(query).reduce((sum, { text }) => sum + Buffer.byteLength(text), 0);
  }

  lastNumber(userId: string): number {
    return this.#numbers.get(userId) ?? 0;
  }

  appendMessages(userId: string, number: number, at: string, texts: readonly string[]): void {
    let log = this.#messages.get(userId);
    if (!log) this.#set(this.#messages, userId, (log = []));
    const { length } = log;
    for (const [index, text] of texts.entries()) log.push({ number: number + index, at, text });
    // The log grows in place, which `#set` can't take back; this cuts it to its former length.
    if (this.#depth > 0) this.#undo.push(() => log.splice(length));
    this.#set(this.#numbers, userId, number + texts.length - 1);
  }

  readMessages(userId: string, start: number, end = Infinity, most = Infinity): { number: number; text: string }[] {
    const found = (this.#messages.get(userId) ?? []).filter(({ number }) => number >= start && number <= end);
    let size = 0;
    // With texts of 40 bytes each and `most` at 100, the sum passes it at index 2, so two are
    // returned. A first text that is too long by itself is still returned, or the reader would
    // never get beyond it.
    const over = found.findIndex(({ text }) => (size += Buffer.byteLength(text)) > most);
    return found.slice(0, over < 0 ? undefined : Math.max(1, over)).map(({ number, text }) => ({ number, text }));
  }

  dropMessages(before: string): IterableIterator<void> {
    for (const [userId, messages] of this.#messages) {
      this.#set(
        this.#messages,
        userId,
        // The last one stays, as on disk.
        messages.filter(({ at }, index) => at >= before || index === messages.length - 1),
      );
    }
    // All is dropped by now, so the iterator has no portions left to wait for.
    return [].values();
  }

  readRecord(area: RecordArea, key: string): string | undefined {
    return this.#records.get(`${area} ${key}`);
  }

  writeRecord(area: RecordArea, key: string, text: string | undefined): void {
    this.#set(this.#records, `${area} ${key}`, text);
  }

  findRecords(area: RecordArea, keyPrefix: string): { key: string; text: string }[] {
    // The space ends the area's name: a search in `unread` doesn't meet the records of
    // `unread-told`.
    const prefix = `${area} ${keyPrefix}`;
    return [...this.#records]
      .filter(([key]) => key.startsWith(prefix))
      .map(([key, text]) => ({ key: key.slice(area.length + 1), text }))
      .toSorted((a, b) => compare(a.key, b.key));
  }

  #linked({ name, value }: Pick<Link, 'name' | 'value'>): Map<string, string> {
    const key = `${name} ${value}`;
    let linked = this.#links.get(key);
    if (!linked) this.#links.set(key, (linked = new Map()));
    return linked;
  }

  #set<V>(map: Map<string, V>, key: string, value: V | undefined): void {
    const held = map.get(key);
    // The former value is held by reference, so stored objects must be replaced, not changed in
    // place.
    this.#undo.push(() => (held === undefined ? map.delete(key) : map.set(key, held)));
    if (value === undefined) map.delete(key);
    else map.set(key, value);
    if (this.#depth === 0) this.#undo.length = 0;
  }
}

/**
 * Compares by code units like the bounds in `isWithin`; an order by locale could disagree with
 * them.
 */
const compare = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
