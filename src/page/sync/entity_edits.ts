import { deletion, isDeletion } from '../../shared/derive/deletion';
import { clone } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageRecord } from '../../shared/protocol/message';
import { limits } from '../../shared/protocol/limits';
import { type Attributes, type Patch, patchedAttributes } from '../../shared/protocol/patch';
import { settle } from '../base/halvoran/settle';
import type { Owner } from './edit_context';
import type { EntityCore } from './entity_core';
import type { EntityModel } from './entity_records';
import { Message } from './message';
import type { ProcessedCallback, QueueEntry } from './outbound_message_manager';
import type { FollowUp } from './queued_message';
import { runAfter } from './run_after';
import { runSafely } from './run_safely';

interface Sending {
  sendToServer?: boolean | undefined;
  persistToDb?: boolean | undefined;
  persistToDbCallback?: (() => void) | undefined;
  processedCallback?: ProcessedCallback | undefined;
  batchId?: string | undefined;
}

export interface Creation extends Sending {
  kind: EntityKind;
  model: EntityModel;
  isHeld: boolean;
}

export interface Change extends Sending {
  kind: EntityKind;
  entity: EntityModel;
  patches: readonly Patch[];
  silent?: boolean | undefined;
}

interface Batch {
  entries: QueueEntry[];
  /** Stands for the changes of the batch that are made only here, until it is committed. */
  local: Owner;
  callbacks: (() => void)[];
}

/** Carries out the edits of this client: on top of the confirmed record, into the queue, and to disk. */
export class EntityEdits {
  readonly #batches = new Map<string, Batch>();
  /** Entities that are shown but neither stored nor sent yet. */
  readonly #drafts = new Map<string, Owner>();

  constructor(
    private readonly core: EntityCore,
    private readonly clientId: () => string,
  ) {}

  /** Fails before anything has changed when nobody could send the edit. */
  requireSender(): void {
    if (!this.core.outbound.user) throw new Error('OMM: unable to queue message, user not set');
  }

  isDraft(entity: EntityModel): boolean {
    return this.#drafts.has(entity.id);
  }

  create({ kind, model, isHeld, sendToServer = true, ...sending }: Creation): void {
    const { records, context } = this.core;
    const { id } = model;
    if (!sendToServer) {
      const owner = this.#batchOf(sending)?.local ?? context.owner;
      if (owner && !isHeld) this.#follow(owner, { type: kind, id, created: copyOf(model), patches: [] }, { model });
      else if (!owner) records.addConfirmed(kind, [copyOf(model)], { origin: 'live' });
      this.#persist(kind, owner ? [] : [id], sending);
      return;
    }
    const { attributes, patches } = firstPart(textOf(model));
    const message = Message.BuildCreateEntityMessage(this.clientId(), kind, attributes);
    this.#send(message, sending, () => {
      if (!isHeld) records.addOwn(kind, id, { messageId: message._id, created: copyOf(model), patches: [] }, { model });
    });
    const { batchId } = sending;
    if (patches.length) this.change({ kind, entity: model, patches, batchId });
    this.#persist(kind, [], sending);
  }

  change({ kind, entity, patches, sendToServer = true, silent, ...sending }: Change): void {
    const { records, context } = this.core;
    const { id } = entity;
    if (sendToServer && patches.length > limits.change) {
      const [first, rest] = [patches.slice(0, limits.change), patches.slice(limits.change)];
      this.change({ kind, entity, patches: first, silent, batchId: sending.batchId });
      this.change({ kind, entity, patches: rest, silent, ...sending });
      return;
    }
    const options = { isSilent: silent, model: entity };
    const draft = this.#drafts.get(id);
    if (sendToServer && !draft) {
      const message = Message.BuildUpdateEntityMessage(this.clientId(), kind, id, clone([...patches]));
      // Also when nothing goes along: the service takes nothing that is not named.
      if (isDeletion(patches)) Object.assign(message, { followUps: [] });
      this.#send(message, sending, () => {
        records.addOwn(kind, id, { messageId: message._id, patches: message.data.patches }, options);
      });
      this.#persist(kind, [], sending);
      return;
    }
    // Whoever names the batch means all of it: a mark set before an edit and taken back after it must not end in two places.
    const owner = draft ?? this.#batchOf(sending)?.local ?? context.owner;
    // Nobody else knows of a draft, so nobody would repeat what becomes of it here.
    if (!draft && !context.takes(isDeletion(patches))) {
      sending.persistToDbCallback?.();
      return;
    }
    settle(() => {
      if (owner) this.#follow(owner, { type: kind, id, patches }, options);
      else records.changeConfirmed(kind, id, patches, options);
    });
    this.#persist(kind, owner ? [] : [id], sending);
  }

  /** Queues a message of any type; what `apply` changes here belongs to it. */
  queue(message: ClientMessageRecord, processedCallback: ProcessedCallback | undefined, apply: () => void): void {
    this.#send(message, { processedCallback }, apply);
  }

  /** Removes entities from this client. When that follows from an own edit, they come back if the edit is refused. */
  remove(kind: EntityKind, ids: readonly string[], callback?: () => void): void {
    const { records, context, databases } = this.core;
    const { owner } = context;
    if (!context.takes(true)) {
      callback?.();
      return;
    }
    if (!owner) {
      records.remove(kind, ids);
      databases.write(kind, ids, callback);
      return;
    }
    settle(() => {
      for (const id of ids) this.#follow(owner, { type: kind, id, patches: deletion }, {});
    });
    callback?.();
  }

  addDraft(kind: EntityKind, model: EntityModel): void {
    const owner: Owner = { _id: `draft:${model.id}` };
    this.#drafts.set(model.id, owner);
    const change = { messageId: owner._id, created: copyOf(model), patches: [] };
    this.core.records.addOwn(kind, model.id, change, { model });
  }

  /** Sends and stores a draft as it is now, like any entity that is created. */
  keepDraft(kind: EntityKind, model: EntityModel, sending: Pick<Sending, 'processedCallback' | 'batchId'>): void {
    const owner = this.#drafts.get(model.id);
    if (!owner) return;
    this.requireSender();
    this.#drafts.delete(model.id);
    const message = Message.BuildCreateEntityMessage(this.clientId(), kind, textOf(model));
    this.#send(message, sending, () => {
      const { records } = this.core;
      records.addOwn(kind, model.id, { messageId: message._id, created: copyOf(model), patches: [] });
      for (const followUp of owner.followUps ?? []) {
        if (followUp.id !== model.id) this.#follow(message, followUp, {});
      }
      records.finish([owner._id]);
    });
  }

  dropDraft(model: EntityModel): void {
    const owner = this.#drafts.get(model.id);
    this.#drafts.delete(model.id);
    if (owner) this.core.records.finish([owner._id]);
  }

  beginBatch(): string {
    const batchId = crypto.randomUUID();
    this.#batches.set(batchId, { entries: [], local: { _id: `batch:${batchId}` }, callbacks: [] });
    return batchId;
  }

  commitBatch(batchId: string, callback?: () => void): string[] {
    const batch = this.#batches.get(batchId);
    if (!batch) return [];
    this.#batches.delete(batchId);
    const ids = batch.entries.map(({ message }) => message._id);
    const { records, outbound, databases } = this.core;
    settle(() => {
      records.moveToTop(ids);
      for (const { kind, id } of records.fold(batch.local._id)) databases.write(kind, [id]);
    });
    outbound.queueMessages(batch.entries);
    const callbacks = callback ? [...batch.callbacks, callback] : batch.callbacks;
    if (callbacks.length) this.#whenWritten(() => runAll(callbacks));
    return ids;
  }

  /** Takes back all that the batch has changed. Answers whether it was open. */
  rollbackBatch(batchId: string): boolean {
    const batch = this.#batches.get(batchId);
    if (!batch) return false;
    this.#batches.delete(batchId);
    this.core.records.finish([...batch.entries.map(({ message }) => message._id), batch.local._id]);
    runAll(batch.callbacks);
    return true;
  }

  #batchOf({ batchId }: Sending): Batch | undefined {
    return batchId === undefined ? undefined : this.#batches.get(batchId);
  }

  /** Queues before changing: an edit that a listener makes in answer must reach the service after this one. */
  #send(message: ClientMessageRecord, sending: Sending, apply: () => void): void {
    const { outbound, context } = this.core;
    const batch = this.#batchOf(sending);
    const { processedCallback } = sending;
    if (batch) batch.entries.push({ message, ...(processedCallback && { processedCallback }) });
    else outbound.queueMessage(message, processedCallback, false);
    context.withinEdit(message, () => settle(apply));
    if (!batch) outbound.syncMessages();
  }

  /** A change made only here goes on top together with the edit that it follows from. */
  #follow(owner: Owner, followUp: FollowUp, options: { isSilent?: boolean | undefined; model?: EntityModel }): void {
    const { records, outbound } = this.core;
    const { type, id, ...change } = followUp;
    records.addOwn(type, id, { messageId: owner._id, ...change, isFollowUp: true }, options);
    (owner.followUps ??= []).push(followUp);
    outbound.storeAgain(owner._id);
  }

  #persist(kind: EntityKind, ids: readonly string[], sending: Sending): void {
    const { persistToDb = true, persistToDbCallback } = sending;
    const batch = this.#batchOf(sending);
    const { databases } = this.core;
    const isStored = persistToDb && databases.has(kind);
    if (isStored) databases.write(kind, ids);
    if (!persistToDbCallback) return;
    if (batch) batch.callbacks.push(persistToDbCallback);
    else if (isStored) this.#whenWritten(persistToDbCallback);
    else persistToDbCallback();
  }

  /** An own edit is on disk with its message, anything else with its record. */
  #whenWritten(callback: () => void): void {
    const { databases, outbound } = this.core;
    if (databases.isIdle && outbound.isStored) callback();
    else void runAfter(Promise.all([databases.written(), outbound.written()]), callback);
  }
}

const runAll = (callbacks: readonly (() => void)[]): void => {
  for (const callback of callbacks) runSafely(callback);
};

const copyOf = (model: EntityModel): Attributes => ({ ...model.attributes });

/** What goes to the service: a copy that later changes of the entity do not reach. */
const textOf = (model: EntityModel): Record<string, unknown> & { createdAt: string } =>
  clone({ ...model.attributes, createdAt: String((model.attributes as Attributes)['createdAt']) });

/** A category round thousands of branches is more than one message may bring: patches add its other members. */
function firstPart<A extends Attributes>(attributes: A): { attributes: A; patches: Patch[] } {
  const patches: Patch[] = [];
  const first: Record<string, unknown> = {};
  for (const [name, list] of Object.entries(attributes)) {
    if (!Array.isArray(list) || list.length <= limits.change || typeof list[0] !== 'string') continue;
    first[name] = list.slice(0, limits.change);
    for (const value of list.slice(limits.change))
      patches.push({ op: 'ADD', path: `/${name}/_p0`, value, _p0: { push: true } });
  }
  return { attributes: { ...attributes, ...first }, patches };
}

/** Throws for a malformed list, before anything has changed. */
export function checkPatches(entity: EntityModel, patches: readonly Patch[]): void {
  patchedAttributes(entity.attributes as Attributes, patches);
}
