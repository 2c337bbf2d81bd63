import { isEqual } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import { type Attributes, isMerged, type Patch, patchedAttributes } from '../../shared/protocol/patch';
import { mended } from '../../shared/protocol/shapes';
import type { Origin } from '../base/halvoran/collection';
import { keepRecord } from '../base/halvoran/model';
import { settle } from '../base/halvoran/settle';
import { changedOnTop, isHiding, type KeptRecord, type OwnChange, shownRecord } from './confirmed';

/** What the records need of a model, whatever its kind. */
export interface EntityModel {
  readonly id: string;
  readonly attributes: object;
  set(values: Record<string, unknown>, options?: { isSilent?: boolean }): unknown;
  setPersisted(isPersisted: boolean): void;
}

export interface KindAccess {
  collection: {
    readonly models: readonly EntityModel[];
    get(id: string): EntityModel | undefined;
    add(models: EntityModel | readonly EntityModel[], origin?: Origin): unknown;
    remove(models: EntityModel | readonly EntityModel[]): void;
    follow(next: () => readonly EntityModel[] | undefined): void;
    takeFollowing(): void;
  };
  make(attributes: Attributes): EntityModel;
}

/** An entity that this client has changed itself, or that was deleted: an undo may ask for it again. */
interface Kept extends KeptRecord {
  readonly kind: EntityKind;
  readonly id: string;
  confirmed: Attributes | undefined;
  own: readonly OwnChange[];
  model: EntityModel | undefined;
}

interface EntityKey {
  kind: EntityKind;
  id: string;
}

interface ShowOptions {
  isSilent?: boolean | undefined;
  origin?: Origin | undefined;
}

interface TakeOptions extends ShowOptions {
  /** Own messages that the record contains already: they no longer belong on top of it. */
  answered?: ReadonlySet<string> | undefined;
  /** Records with a higher version take the place of those that are held: the client may have missed changes. */
  isNewest?: boolean | undefined;
  /** Nobody else holds the records: the models keep them. */
  isKept?: boolean;
}

/** The attributes that name the board on which something stands. */
const homes = ['projectId', 'paperId', 'projectBoardId'];

/** Of people whom nobody knows yet here the service tells little more than the name. */
const isOfStranger = (user: Attributes | undefined): boolean => user?.['email'] === '';

const isMove = ({ patches }: OwnChange): boolean => patches.some(({ path }) => homes.includes(path.slice(1)));

const attributesOf = (model: EntityModel): Attributes => model.attributes as Attributes;
const isDeleted = (record: Attributes | undefined): boolean => record?.['deleted'] === true;

/**
 * Every entity with its confirmed record and the own changes on top. An entity without own changes needs no second record: its
 * model's attributes are the confirmed ones.
 */
export class EntityRecords {
  /** Hears of each entity that is gone for good: what came in meanwhile and depends on it must go as well. */
  onGone: (entity: EntityModel) => void = () => undefined;
  readonly #kinds = new Map<EntityKind, KindAccess>();
  readonly #kept = new Map<string, Kept>();
  readonly #byMessage = new Map<string, Set<Kept>>();
  /** The last versions of entities that were deleted without being held. */
  readonly #deletions = new Map<string, number>();

  addKind(kind: EntityKind, access: KindAccess): void {
    this.#kinds.set(kind, access);
  }

  /** What the service has confirmed, deleted entities included. */
  confirmedOf(kind: EntityKind, id: string): Attributes | undefined {
    const kept = this.#kept.get(keyOf(kind, id));
    if (kept) return kept.confirmed;
    const model = this.#held(kind, id);
    return model && attributesOf(model);
  }

  /** What stands on disk: confirmed, and not deleted. */
  storedRecord(kind: EntityKind, id: string): Attributes | undefined {
    const record = this.confirmedOf(kind, id);
    return isDeleted(record) ? undefined : record;
  }

  /** Whether the service has it as far as is known here, or an own edit has brought it back that is still on its way. */
  isHere(kind: EntityKind, id: string): boolean {
    return this.storedRecord(kind, id) !== undefined || this.#held(kind, id) !== undefined;
  }

  /** Of all entities of a kind, also of those that an own change has hidden: its answer may show them again. */
  idsOf(kind: EntityKind): string[] {
    const ids = new Set((this.#kinds.get(kind)?.collection.models ?? []).map(({ id }) => id));
    for (const kept of this.#kept.values()) if (kept.kind === kind) ids.add(kept.id);
    return [...ids];
  }

  get hasOwnChanges(): boolean {
    return this.#byMessage.size > 0;
  }

  knowsMessage(messageId: string): boolean {
    return this.#byMessage.has(messageId);
  }

  /** Puts a change of this client on top. `model` is the entity when no collection holds it. */
  addOwn(kind: EntityKind, id: string, change: OwnChange, options: ShowOptions & { model?: EntityModel } = {}): void {
    const kept = this.#keep(kind, id);
    if (!kept.model && options.model) {
      kept.model = options.model;
      if (!change.created) kept.confirmed ??= { ...attributesOf(options.model) };
    }
    kept.own = [...kept.own, change];
    const ofMessage = this.#byMessage.get(change.messageId);
    if (ofMessage) ofMessage.add(kept);
    else this.#byMessage.set(change.messageId, new Set([kept]));
    // The newest change goes on top of what is shown: nothing else needs to be formed anew.
    if (!kept.model || change.created) this.#show(kept, options);
    else this.#set(kept, kept.model, changedOnTop(attributesOf(kept.model), change.patches), options);
  }

  /** Applies patches to the confirmed record, in full. The entity is shown with the own changes on top again. */
  changeConfirmed(
    kind: EntityKind,
    id: string,
    patches: readonly Patch[],
    options: ShowOptions & { version?: number | undefined; isOwnEcho?: boolean } = {},
  ): void {
    const record = this.confirmedOf(kind, id);
    if (!record) return;
    const changed = mended(kind, patchedAttributes(record, patches));
    if (options.version !== undefined) changed['version'] = options.version;
    const kept = this.#kept.get(keyOf(kind, id));
    if (kept) this.#followMove(kept, { ...record, ...changed });
    if (kept && options.isOwnEcho) {
      // What became of a text that others have written in, too, is told by the echo.
      const written = kept.own.find((change) => isWritingOf(change.patches, patches));
      if (written) this.#withdraw(kept, (change) => change === written);
    }
    const model = this.#held(kind, id);
    if (!kept && model && !('deleted' in changed)) {
      model.set(changed, { isSilent: options.isSilent === true });
    } else if (kept?.model && options.isOwnEcho && isOnTop(kept, patches)) {
      // The same change stands on top: only the version is news. Thousands of edits would else be gone through for each echo.
      kept.confirmed = { ...record, ...changed };
      kept.model.set({ version: changed['version'] });
    } else this.#setConfirmed(this.#keep(kind, id), { ...record, ...changed }, options);
  }

  /** Takes the service's whole record in place of what is held. */
  replaceConfirmed(kind: EntityKind, id: string, given: Attributes, options: TakeOptions = {}): void {
    const access = this.#kinds.get(kind);
    if (!access) return;
    const fresh = access.make(given);
    const kept = this.#kept.get(keyOf(kind, id));
    if (kept) this.#followMove(kept, attributesOf(fresh));
    if (kept || this.#held(kind, id)) {
      this.#setConfirmed(this.#keep(kind, id), attributesOf(fresh), options);
    } else if (!isDeleted(given)) {
      fresh.setPersisted(true);
      access.collection.add([fresh], options.origin ?? 'live');
    }
  }

  /** Adds the records that are not held yet, in one operation. Answers the ids of those taken. */
  addConfirmed(kind: EntityKind, records: readonly Attributes[], options: TakeOptions = {}): string[] {
    const access = this.#kinds.get(kind);
    if (!access) return [];
    const taken: string[] = [];
    const models: EntityModel[] = [];
    // At a start nothing is known, and tens of thousands of keys needn't be made.
    const isAnyKnown = this.#kept.size > 0 || this.#deletions.size > 0;
    for (const record of records) {
      const id = String(record['_id']);
      const key = isAnyKnown ? keyOf(kind, id) : '';
      const kept = this.#kept.get(key);
      const held = this.#held(kind, id);
      const confirmed = kept ? kept.confirmed : held && attributesOf(held);
      // People's versions never rise for others, and of those who have parted nobody tells until they meet again.
      const isOld =
        (options.isNewest === true && Number(record['version']) > Number(confirmed?.['version'])) ||
        (kind === 'USER' && !isOfStranger(record) && (isOfStranger(confirmed) || options.origin === 'live'));
      if (confirmed && !isDeleted(confirmed) && !isOld) {
        held?.setPersisted(true);
        continue;
      }
      // The answer was under way while a message took the entity away.
      const goneVersion = isDeleted(confirmed) ? confirmed?.['version'] : this.#deletions.get(key);
      if (goneVersion !== undefined && Number(record['version']) < Number(goneVersion)) continue;
      try {
        if (confirmed || kept) this.replaceConfirmed(kind, id, record, options);
        else if (isDeleted(record)) continue;
        else models.push(options.isKept ? keepRecord(() => access.make(record)) : access.make(record));
        taken.push(id);
      } catch (error) {
        // One bad record must not cost the others.
        console.error('EM: unable to take a record', kind, id, error);
      }
    }
    for (const model of models) model.setPersisted(true);
    access.collection.add(models, options.origin ?? 'load');
    return taken;
  }

  /**
   * Stored records that follow part by part, at the latest when somebody asks for one of their kind. Nothing of this kind was held,
   * changed or deleted before. Answers what takes the next part.
   */
  addFollowing(kind: EntityKind, next: () => readonly Attributes[] | undefined): () => void {
    const access = this.#kinds.get(kind);
    if (!access) return () => undefined;
    access.collection.follow(() => next()?.flatMap((record) => this.#makeStored(kind, access, record)));
    return () => access.collection.takeFollowing();
  }

  #makeStored(kind: EntityKind, access: KindAccess, record: Attributes): EntityModel[] {
    if (isDeleted(record)) return [];
    try {
      const model = keepRecord(() => access.make(record));
      model.setPersisted(true);
      return [model];
    } catch (error) {
      // One bad record must not cost the others.
      console.error('EM: unable to take a record', kind, record['_id'], error);
      return [];
    }
  }

  /** The service has deleted an entity that is not held: an answer from before can still bring it. */
  noteDeletion(kind: EntityKind, id: string, version: number | undefined): void {
    if (version !== undefined) this.#deletions.set(keyOf(kind, id), version);
  }

  /** Makes the confirmed records of a kind exactly these. What only this client has made so far stays. */
  replaceAll(kind: EntityKind, records: readonly Attributes[], options: TakeOptions = {}): void {
    this.dropOthers(kind, new Set(records.map(({ _id }) => String(_id))));
    const taken = new Set(this.addConfirmed(kind, records, options));
    for (const record of records) {
      const id = String(record['_id']);
      if (!taken.has(id) && this.confirmedOf(kind, id)) this.replaceConfirmed(kind, id, record, options);
    }
  }

  /** Forgets what the service has confirmed of all but these, and with it every deleted entity. */
  dropOthers(kind: EntityKind, ids: ReadonlySet<string>): void {
    for (const kept of this.#kept.values()) {
      if (kept.kind === kind && !ids.has(kept.id)) this.#setConfirmed(kept, undefined, {});
    }
    const access = this.#kinds.get(kind);
    const others = access?.collection.models.filter(({ id }) => !ids.has(id) && !this.#kept.has(keyOf(kind, id)));
    if (others?.length) access?.collection.remove(others);
  }

  /** Takes entities away whatever this client has done to them. */
  remove(kind: EntityKind, ids: readonly string[]): void {
    const models = ids.map((id) => this.#held(kind, id)).filter((model) => model !== undefined);
    for (const id of ids) {
      const kept = this.#kept.get(keyOf(kind, id));
      const record = kept?.confirmed ?? kept?.own.find(({ created }) => created)?.created;
      // Own changes that are still on their way must not bring it back.
      if (kept && record) kept.confirmed = { ...record, deleted: true };
    }
    this.#kinds.get(kind)?.collection.remove(models);
  }

  /**
   * The service has answered these messages: what they changed is in the confirmed records by now, or was refused. What the hiding
   * ones among them took out of the person's sight stays away; these entities are answered. But not what was out of sight only
   * where a refused one had moved it.
   */
  finish(
    messageIds: readonly string[],
    hiding: ReadonlySet<string> = new Set(),
    refused: ReadonlySet<string> = new Set(),
  ): EntityKey[] {
    const hidden: EntityKey[] = [];
    const done = new Set(messageIds);
    const touched = new Set(messageIds.flatMap((id) => [...(this.#byMessage.get(id) ?? [])]));
    for (const id of messageIds) this.#byMessage.delete(id);
    if (!touched.size) return hidden;
    settle(() => {
      for (const kept of touched) {
        if (kept.own.some((change) => refused.has(change.messageId) && isMove(change))) this.#withdraw(kept, isHiding);
        if (kept.confirmed && kept.own.some((change) => hiding.has(change.messageId) && isHiding(change))) {
          kept.confirmed = { ...kept.confirmed, deleted: true };
          hidden.push({ kind: kept.kind, id: kept.id });
        }
        kept.own = kept.own.filter(({ messageId }) => !done.has(messageId));
        this.#show(kept, { origin: 'live' });
      }
      // What an own deletion hid is shown again by now: it goes for good with what it belongs to.
      for (const kept of touched) this.#release(kept);
    });
    return hidden;
  }

  /** The person may see all tasks of the board by now: what own edits have taken out of sight there counts no more. */
  showTasksOf(projectId: string): void {
    const isThere = ({ kind, confirmed }: Kept): boolean => kind === 'TASK' && confirmed?.['projectId'] === projectId;
    settle(() => {
      for (const kept of [...this.#kept.values()].filter(isThere)) {
        if (!kept.own.some(isHiding)) continue;
        this.#withdraw(kept, isHiding);
        this.#show(kept, { origin: 'live' });
        this.#release(kept);
      }
    });
  }

  /** Takes what was put on top under this id into the confirmed records. Answers the entities concerned. */
  fold(messageId: string): EntityKey[] {
    const touched = [...(this.#byMessage.get(messageId) ?? [])];
    for (const kept of touched) {
      const own = kept.own.filter((change) => change.messageId === messageId);
      kept.confirmed = shownRecord({ confirmed: kept.confirmed, own });
    }
    this.finish([messageId]);
    return touched.map(({ kind, id }) => ({ kind, id }));
  }

  /** These messages enter the queue only now, behind all others: their changes go on top. */
  moveToTop(messageIds: readonly string[]): void {
    const late = new Set(messageIds);
    const isLate = ({ messageId }: OwnChange): boolean => late.has(messageId);
    for (const kept of new Set(messageIds.flatMap((id) => [...(this.#byMessage.get(id) ?? [])]))) {
      if (kept.own.slice(kept.own.findIndex(isLate)).every(isLate)) continue;
      kept.own = [...kept.own.filter((change) => !isLate(change)), ...kept.own.filter(isLate)];
      this.#show(kept, {});
    }
  }

  #held(kind: EntityKind, id: string): EntityModel | undefined {
    return this.#kinds.get(kind)?.collection.get(id);
  }

  #keep(kind: EntityKind, id: string): Kept {
    const key = keyOf(kind, id);
    let kept = this.#kept.get(key);
    if (!kept) {
      const model = this.#held(kind, id);
      kept = { kind, id, confirmed: model && { ...attributesOf(model) }, own: [], model };
      this.#kept.set(key, kept);
    }
    return kept;
  }

  /** Moved to where the person may see it: what took it away here counts no more. */
  #followMove(kept: Kept, record: Attributes): void {
    const { confirmed } = kept;
    if (confirmed && homes.some((home) => confirmed[home] !== record[home])) this.#withdraw(kept, isHiding);
  }

  #setConfirmed(kept: Kept, record: Attributes | undefined, { answered, ...options }: TakeOptions): void {
    const former = kept.confirmed;
    kept.confirmed = record;
    if (answered) this.#withdraw(kept, ({ messageId }) => answered.has(messageId));
    this.#show(kept, { origin: 'live', ...options });
    // An undo may bring it back: as the service knew it, not with changes that may be refused.
    if (former && kept.model && !shownRecord(kept)) {
      kept.model.set(difference(attributesOf(kept.model), { ...former, deleted: true }));
    }
    if (record) kept.model?.setPersisted(true);
    this.#release(kept);
  }

  /** Without own changes the model's attributes are the confirmed record; only deleted entities are remembered. */
  #release(kept: Kept): void {
    if (kept.own.length) return;
    if (!isDeleted(kept.confirmed)) this.#kept.delete(keyOf(kept.kind, kept.id));
    else if (kept.model) this.onGone(kept.model);
  }

  /** Takes own changes off the top. A message with none left here no longer holds the entity, whose record may be formed anew. */
  #withdraw(kept: Kept, isGone: (change: OwnChange) => boolean): void {
    const gone = kept.own.filter(isGone);
    kept.own = kept.own.filter((change) => !isGone(change));
    for (const { messageId } of gone) {
      if (!kept.own.some((change) => change.messageId === messageId)) this.#byMessage.get(messageId)?.delete(kept);
    }
  }

  #show(kept: Kept, options: ShowOptions): void {
    const record = shownRecord(kept);
    const access = this.#kinds.get(kept.kind);
    if (kept.model) {
      const changed: Record<string, unknown> = record
        ? difference(attributesOf(kept.model), record)
        : { deleted: true };
      this.#set(kept, kept.model, changed, options);
    } else if (record && access && !isDeleted(record)) {
      kept.model = access.make(record);
      access.collection.add([kept.model], options.origin ?? 'own');
    }
  }

  /** Changes the model, and sees to it that its collection holds it exactly while it is not deleted. */
  #set(kept: Kept, model: EntityModel, changed: Record<string, unknown>, options: ShowOptions): void {
    const { kind, id } = kept;
    const collection = this.#kinds.get(kind)?.collection;
    settle(() => {
      model.set(changed, { isSilent: options.isSilent === true });
      const isHeld = collection?.get(id) === model;
      const isGone = isDeleted(attributesOf(model));
      if (isGone && isHeld) collection.remove([model]);
      if (!isGone && !isHeld) collection?.add([model], options.origin ?? 'own');
    });
  }
}

const isOnTop = ({ own }: KeptRecord, patches: readonly Patch[]): boolean =>
  own.some((change) => isEqual(change.patches, patches));

/** Whether the echo tells of these patches, of which one takes in what others have written. */
const isWritingOf = (own: readonly Patch[], echo: readonly Patch[]): boolean =>
  own.some(isMerged) && own.every(({ path }, index) => path === echo[index]?.path);

const keyOf = (kind: EntityKind, id: string): string => `${kind}/${id}`;

/** What must change for a record to become the other; members that only the first has become undefined. */
function difference(from: Attributes, to: Attributes): Record<string, unknown> {
  const changed: Record<string, unknown> = {};
  for (const key of Object.keys(to)) if (!Object.is(from[key], to[key])) changed[key] = to[key];
  for (const key of Object.keys(from)) if (!Object.hasOwn(to, key)) changed[key] = undefined;
  return changed;
}
