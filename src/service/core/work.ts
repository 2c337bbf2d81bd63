import { isEqual } from '../../shared/json';
import type { Acting } from '../../shared/derive/acting';
import { type DerivedChange, updatePatch } from '../../shared/derive/change';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ServerMessageData, ServerMessageType } from '../../shared/protocol/message';
import { missingIn } from '../../shared/missing_in';
import { type Patch, patchedAttributes, resolvedPatches } from '../../shared/protocol/patch';
import {
  attributesOf,
  commonFields,
  type Entity,
  type Held,
  held,
  isBoard,
  type NewEntity,
  newRecord,
  parseEntity,
  stepOf,
} from './entity';
import { noteFiles } from './files';
import { type LinkedKind, type LinkName, changedLinks } from './links';
import { watchLimitedSight } from './limited_sight';
import { MapSight } from './map_sight';
import { publicUserPatches, seenBy } from './presented';
import { notFound } from './refusal';
import { permissionsFor } from './rights';
import { rulesAfter } from './rules';
import { complete, shapedChange } from './shape';
import {
  findBoard,
  isGuest,
  isMember,
  limitedMembers,
  type Lookup,
  mapsWith,
  memberIds,
  publicBoardIds,
  readersByMap,
  readersOf,
  readersOfBoard,
  sightOf,
  teamMates,
} from './sight';
import type { LinkQuery, RecordArea, Storage } from './storage';
import { changedWords } from './words';

/** Who is at work: a person, on one client or through the service itself. */
export interface Actor extends Acting {
  clientId?: string | undefined;
  /** When they made the change, which may have waited for a connection since. */
  madeAt?: string;
}

export interface Environment {
  newId(): string;
}

interface Addressed {
  readers: readonly string[];
  text: string;
}

const maxBundled = 100;
const maxBundledLength = 64 * 1024;

/** What decides whether something of a public board is seen on maps. */
const openingFields = ['deleted', 'projectId', 'archived', 'visibility', 'members'];

/** What the same people are told one after another is written for them in one go. */
function bundled(messages: readonly Addressed[]): { readers: readonly string[]; texts: string[] }[] {
  const bundles: { readers: readonly string[]; texts: string[]; length: number }[] = [];
  for (const { readers, text } of messages) {
    const last = bundles.at(-1);
    const fits = last && last.texts.length < maxBundled && last.length + text.length <= maxBundledLength;
    if (fits && last.readers.length === readers.length && last.readers.every((id, index) => id === readers[index])) {
      last.texts.push(text);
      last.length += text.length;
    } else bundles.push({ readers, texts: [text], length: text.length });
  }
  return bundles;
}

/** Messages in the log of one user, from this number on, to be pushed once they are on disk. */
export interface Delivery {
  userId: string;
  number: number;
  texts: readonly string[];
}

export interface ChangeOptions {
  /** The posting client has made exactly this change itself. */
  isEcho?: boolean;
  /** A change that differs between readers, or that only some get, leaves the version as it is. */
  isVersioned?: boolean;
  /** What follows is part of the same list of changes already. */
  isWhole?: boolean;
}

/** What leads from a task board to the maps that show its tasks. */
const toMaps: ReadonlySet<LinkName> = new Set(['TASK.projectId', 'PAPER_ITEM.linked', 'PAPER_ITEM.paperId']);

/** What was read or written, for one piece of work after another in the same transaction. */
export class WorkCache {
  readonly held = new Map<string, Held>();
  /** By task board: the maps that show its tasks. */
  readonly mapsShowing = new Map<string, readonly string[]>();
}

/**
 * One piece of work on the stored entities, such as the changes of one client message. It reads, writes, draws the
 * consequences and addresses the messages that tell everybody who sees the entity. The caller holds the transaction.
 */
export class Work implements Lookup {
  readonly actor: Actor;
  readonly environment: Environment;
  readonly storage: Storage;
  readonly #held: Map<string, Held>;
  readonly #mapsShowing: Map<string, readonly string[]>;
  readonly #written = new Set<string>();
  readonly #messages: Addressed[] = [];
  readonly #mapSight = new MapSight(this);

  constructor(storage: Storage, environment: Environment, actor: Actor, cache = new WorkCache()) {
    this.storage = storage;
    this.environment = environment;
    this.actor = actor;
    this.#held = cache.held;
    this.#mapsShowing = cache.mapsShowing;
  }

  /** The entity whatever its state. */
  get(id: string | null | undefined): Held | undefined {
    // Ids also come out of messages whose every corner nobody has looked into.
    if (typeof id !== 'string' || id === '') return undefined;
    const cached = this.#held.get(id);
    if (cached) return cached;
    const stored = this.storage.readEntity(id);
    if (!stored) return undefined;
    const one = parseEntity(stored);
    this.#held.set(id, one);
    return one;
  }

  find<K extends EntityKind>(kind: K, id: string | null | undefined): Entity<K> | undefined {
    const one = this.get(id);
    return one?.kind === kind && !one.entity.deleted ? (one.entity as Entity<K>) : undefined;
  }

  require<K extends EntityKind>(kind: K, id: string | null | undefined): Entity<K> {
    const entity = this.find(kind, id);
    if (!entity) throw notFound();
    return entity;
  }

  linked<N extends LinkName>(
    name: N,
    value: LinkQuery['value'],
    query: Omit<LinkQuery, 'name' | 'value'> = {},
  ): Entity<LinkedKind<N>>[] {
    return this.storage.findEntities({ name, value, ...query }).map((stored) => {
      let one = this.#held.get(stored.id);
      if (!one) this.#held.set(stored.id, (one = parseEntity(stored)));
      return one.entity as Entity<LinkedKind<N>>;
    });
  }

  /** The same one by one, without keeping them: fresh memory for thousands takes longer than all that is done with them. */
  *eachLinked<N extends LinkName>(
    name: N,
    value: string,
    query: Omit<LinkQuery, 'name' | 'value'> = {},
  ): Generator<Entity<LinkedKind<N>>, void> {
    for (const stored of this.storage.findEntities({ name, value, ...query })) {
      yield (this.#held.get(stored.id) ?? parseEntity(stored)).entity as Entity<LinkedKind<N>>;
    }
  }

  linkedIds(name: LinkName, value: string): string[] {
    return this.storage.findIds({ name, value });
  }

  mapsShowing(projectId: string): readonly string[] {
    let found = this.#mapsShowing.get(projectId);
    if (!found) {
      const tasks = this.linkedIds('TASK.projectId', projectId);
      found = tasks.length ? this.storage.findTexts({ name: 'PAPER_ITEM.linked', value: tasks }, 'paperId') : [];
      this.#mapsShowing.set(projectId, found);
    }
    return found;
  }

  readRecord(area: RecordArea, key: string): string | undefined {
    return this.storage.readRecord(area, key);
  }

  create<K extends EntityKind>(kind: K, given: NewEntity<K>, options: ChangeOptions = {}): Entity<K> {
    const { _id = this.environment.newId() } = given;
    const record = newRecord(commonFields(_id, this.actor.now), { ...given });
    return this.createWhole(kind, record, options) as Entity<K>;
  }

  /** Stores a record that has the common fields already, and takes it over. */
  createWhole(kind: EntityKind, record: Record<string, unknown>, options: ChangeOptions = {}): Entity {
    complete(kind, record);
    const created = held<EntityKind>(kind, record as unknown as Entity);
    const sightChanges = watchLimitedSight(this, undefined, created);
    const text = this.#write(undefined, created);
    for (const { userId, gained } of sightChanges()) for (const one of gained) this.show(one, [userId]);
    // Readers with the same view of the entity share one message.
    const views = new Map<string, string[]>();
    for (const userId of readersOf(this, created)) {
      const seen = seenBy(this, created, userId);
      const view = seen === created.entity ? text : JSON.stringify(seen);
      const readers = views.get(view);
      if (readers) readers.push(userId);
      else views.set(view, [userId]);
    }
    for (const [view, readers] of views) {
      this.#tellText(readers, 'CREATE_ENTITY', `{"type":"${kind}","version":1,"attributes":${view}}`, options.isEcho);
    }
    this.reloadByMap(created, readersByMap(this, created));
    if (!options.isWhole) rulesAfter(this, stepOf(undefined, created));
    return created.entity;
  }

  /** Applies the patches as one change and tells everybody who saw the entity; who sees it now loads it. */
  update<K extends EntityKind>(
    kind: K,
    id: string,
    wanted: readonly Patch[],
    { isEcho = false, isVersioned = true, isWhole = false }: ChangeOptions = {},
  ): Entity<K> {
    const before = this.get(id);
    if (!before || before.kind !== kind) throw notFound();
    const shaped = shapedChange(kind, attributesOf(before.entity), wanted, false);
    const { changed } = shaped;
    const patches = resolvedPatches(shaped.patches, changed);
    const version = before.entity.version + (isVersioned ? 1 : 0);
    const { userId, now } = this.actor;
    const isDeleted = changed['deleted'] ?? before.entity.deleted;
    if (isDeleted !== before.entity.deleted) {
      Object.assign(changed, { deletedBy: isDeleted ? userId : null, deletedAt: isDeleted ? now : null });
    }
    const entity = { ...before.entity, ...changed, version } as Entity<K>;
    const after: Held = held<EntityKind>(kind, entity as Entity);

    const saw = readersOf(this, before);
    // Who works on a board, and when, is for those who open it.
    const sawByMap = isVersioned ? readersByMap(this, before) : [];
    const watched = watchLimitedSight(this, before, after);
    this.#mapSight.note(before, after);
    this.#write(before, after);
    const sightChanges = watched();
    for (const { userId, gained } of sightChanges) for (const one of gained) this.show(one, [userId]);
    const seeing = readersOf(this, after);
    const seeingByMap = openingFields.some((name) => name in changed) ? readersByMap(this, after) : sawByMap;
    const hasSeen = new Set(saw);
    const sees = saw === seeing ? hasSeen : new Set(seeing);
    const data = { type: kind, id, patches, ...(isVersioned && { version }) };
    const isMoved = ['projectId', 'paperId', 'projectBoardId'].some((home) => home in changed);
    const isRestored = before.entity.deleted && !entity.deleted;

    const limited = after.kind === 'TASK' ? limitedMembers(this.find('PROJECT', after.entity.projectId)) : undefined;
    // Who only visits a board would not be told of its deletion any more. Whoever takes its picture sees it to the end.
    const isVisitor = (userId: string): boolean =>
      isBoard(before) && !isMember(before.entity, userId) && sightOf(this, after, userId) !== 'yes';
    const lost = saw.filter((userId) => !sees.has(userId) && (isMoved || limited?.has(userId) || isVisitor(userId)));
    // Who only visited the board so far gets its chat, or loses what others are assigned to.
    const joined = new Set(
      'members' in changed && isBoard(before) && isBoard(after)
        ? missingIn(memberIds(before.entity), memberIds(after.entity))
        : [],
    );
    const reloading = seeing.filter(
      (userId) =>
        !hasSeen.has(userId) || joined.has(userId) || (isRestored && isBoard(after) && userId !== this.actor.userId),
    );
    const others = new Set([...lost, ...reloading]);
    const followed = others.size ? saw.filter((userId) => !others.has(userId)) : saw;
    // On another board the task comes with that.
    const stayedByMap = isMoved ? [] : sawByMap.filter((userId) => seeingByMap.includes(userId));
    const told = stayedByMap.length ? [...followed, ...stayedByMap] : followed;
    lost.push(...missingIn([...seeing, ...seeingByMap], sawByMap));
    if (after.kind === 'USER') this.#tellAboutUser(after.entity, patches);
    this.tell(told, 'UPDATE_ENTITY', data, isEcho);
    this.tell(lost, 'DELETE_ENTITY', { type: kind, id, version });
    if (kind === 'TASK') this.hideReminders(id, lost);
    this.tell(reloading, 'RELOAD_ENTITY', { type: kind, id });
    this.reloadByMap(after, missingIn(stayedByMap, seeingByMap));
    for (const change of sightChanges) this.hide(change.lost, change.userId);
    for (const userId of told) {
      const permissions = permissionsFor(after, userId);
      const isSeen = sees.has(userId) || seeingByMap.includes(userId);
      if (!permissions || !isSeen || isEqual(permissions, permissionsFor(before, userId))) continue;
      this.tell([userId], 'UPDATE_ENTITY', { type: kind, id, patches: [updatePatch('permissions', permissions)] });
    }
    if (!isWhole) rulesAfter(this, stepOf(before, after), patches);
    return entity;
  }

  /** Makes changes that a shared rule has found; what is gone already is left alone. */
  apply(changes: Iterable<DerivedChange>, options: ChangeOptions = {}): void {
    for (const { type, id, patches } of changes) {
      const entity = this.find(type, id);
      if (!entity) continue;
      const changed = patchedAttributes(attributesOf(entity), patches);
      const isNew = Object.entries(changed).some(([name, value]) => !isEqual(Reflect.get(entity, name), value));
      if (isNew) this.update(type, id, patches, options);
    }
  }

  /** Writes a change that nobody is told of, because it reaches them with something else. */
  writeSilently(one: Held, changed: Readonly<Record<string, unknown>>): void {
    this.#write(one, held(one.kind, { ...one.entity, ...changed } as Entity));
  }

  /** The same for one of thousands of new entities, which are not kept here either. */
  createSilently(one: Held): void {
    this.#write(undefined, one);
    this.#held.delete(one.entity._id);
  }

  /** Hands an entity to readers who may not hold it yet. */
  show(one: Held, userIds: readonly string[]): void {
    for (const userId of userIds) {
      const seen = seenBy(this, one, userId);
      const version = Number(Reflect.get(seen, 'version'));
      this.tell([userId], 'CREATE_ENTITY', { type: one.kind, attributes: { ...seen }, version });
    }
  }

  /** A task comes with its board. For a board that opens, its tasks come with the maps that show them. */
  reloadByMap(one: Held, userIds: readonly string[]): void {
    if (!userIds.length) return;
    if (one.kind !== 'PROJECT') return this.tell(userIds, 'RELOAD_ENTITY', { type: one.kind, id: one.entity._id });
    for (const map of mapsWith(this, one)) {
      const readers = readersOfBoard(this, map).filter((userId) => userIds.includes(userId));
      this.tell(readers, 'RELOAD_ENTITY', { type: 'PAPER', id: map._id });
    }
  }

  /** They go with the task out of the sight of their owners, and come back with it. */
  remindersOf(taskId: string): Held<'REMINDER' | 'DATE_REMINDER'>[] {
    return [
      ...this.linked('REMINDER.taskId', taskId).map((reminder) => held('REMINDER', reminder)),
      ...this.linked('DATE_REMINDER.entityId', taskId).map((reminder) => held('DATE_REMINDER', reminder)),
    ];
  }

  hideReminders(taskId: string, userIds: readonly string[]): void {
    const reminders = userIds.length ? this.remindersOf(taskId) : [];
    for (const one of reminders) if (userIds.includes(one.entity.userId)) this.hide([one], one.entity.userId);
  }

  /** Takes away what somebody no longer sees. */
  hide(entities: readonly Held[], userId: string): void {
    for (const { kind, entity } of entities) {
      this.tell([userId], 'DELETE_ENTITY', { type: kind, id: entity._id, version: entity.version });
    }
  }

  /** Addresses a server message. The posting client is named only where it made this very change itself. */
  tell<T extends ServerMessageType>(
    readers: Iterable<string>,
    type: T,
    data: ServerMessageData[T],
    isEcho = false,
  ): void {
    const to = [...readers];
    if (to.length > 0) this.#tellText(to, type, JSON.stringify(data), isEcho);
  }

  #tellText(readers: readonly string[], type: ServerMessageType, data: string, isEcho = false): void {
    const { userId, clientId, now } = this.actor;
    const _id = this.environment.newId();
    const head = JSON.stringify({ _id, type, timestamp: now, ...(isEcho && { clientId }), userId });
    this.#messages.push({ readers, text: `${head.slice(0, -1)},"data":${data}}` });
  }

  /** Numbers the messages and writes them to the log of each reader. */
  deliver(): Delivery[] {
    this.#mapSight.tell();
    const deliveries: Delivery[] = [];
    for (const { readers, texts } of bundled(this.#messages.splice(0))) {
      for (const userId of readers) {
        // Clients take a stored 0 for "nothing stored", so the first message is the second number.
        const number = Math.max(1, this.storage.lastNumber(userId)) + 1;
        this.storage.appendMessages(userId, number, this.actor.now, texts);
        deliveries.push({ userId, number, texts });
      }
    }
    return deliveries;
  }

  /** Whether taking the work back has to change the store. */
  get hasWritten(): boolean {
    return this.#written.size > 0;
  }

  /** After a failure: the store was taken back, so what was held of it is no longer true. */
  forget(): void {
    for (const id of this.#written) this.#held.delete(id);
    this.#mapsShowing.clear();
  }

  #write(before: Held | undefined, after: Held): string {
    const { kind, entity } = after;
    this.#written.add(entity._id);
    this.#held.set(entity._id, after);
    const text = JSON.stringify(entity);
    const links = changedLinks(kind, before?.entity, entity);
    this.storage.writeEntity(
      { id: entity._id, kind, text },
      { isNew: !before, words: changedWords(before, after), ...links },
    );
    if ([...links.added, ...links.removed].some(({ name }) => toMaps.has(name))) this.#mapsShowing.clear();
    noteFiles(this, before, after);
    return text;
  }

  /** Other people see a part of the record, whose version they don't count. */
  #tellAboutUser(user: Entity<'USER'>, patches: readonly Patch[]): void {
    const shown = publicUserPatches(user, patches);
    if (shown.length === 0) return;
    this.tell(this.acquaintances(user._id), 'UPDATE_ENTITY', { type: 'USER', id: user._id, patches: shown });
  }

  /** Everybody who holds the person's record: contacts and people on the same boards, chats and teams. */
  acquaintances(userId: string): Set<string> {
    const found = new Set(this.linked('USER.contact', userId).map(({ _id }) => _id));
    const user = this.find('USER', userId);
    for (const { userId: id } of user?.contacts ?? []) found.add(id);
    for (const boardId of isGuest(user) && !user.silent ? publicBoardIds(user) : []) {
      for (const id of readersOfBoard(this, findBoard(this, boardId)?.entity)) found.add(id);
    }
    for (const name of ['PROJECT.member', 'PAPER.member', 'PROJECT_BOARD.member', 'DISCUSSION.member'] as const) {
      for (const { members } of this.linked(name, userId)) for (const member of members) found.add(member.userId);
    }
    for (const id of teamMates(this, userId)) found.add(id);
    found.delete(userId);
    return found;
  }
}
