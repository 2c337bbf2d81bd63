import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageRecord, MessageResult, ServerMessageRecord } from '../../shared/protocol/message';
import { type Attributes, type Patch, patchedAttributes } from '../../shared/protocol/patch';

interface Held {
  type: EntityKind;
  record: Attributes;
}

/** The least that a service does for the sync engine, for tests that play many random runs. */
export class RandomService {
  readonly held = new Map<string, Held>();
  readonly log: ServerMessageRecord[] = [];
  readonly #results = new Map<string, MessageResult>();

  constructor(private readonly isRefused: (message: ClientMessageRecord) => boolean) {}

  get lastNumber(): number {
    return this.log.length;
  }

  /** Applies each message once; one that comes again only gets its result again, and the entity's present state. */
  sync(clientId: string, messages: readonly ClientMessageRecord[]): void {
    const results: MessageResult[] = [];
    const corrected: { type: EntityKind; id: string }[] = [];
    for (const message of messages) {
      const id = targetOf(message);
      const known = this.#results.get(message._id);
      const result = known ?? { messageId: message._id, status: this.#apply(clientId, message) };
      this.#results.set(message._id, result);
      results.push(result);
      if ((known || result.status !== 200) && id) corrected.push(id);
    }
    this.#tell('SYNC_RESULTS', { results });
    for (const data of corrected) this.#tell(this.held.has(data.id) ? 'RELOAD_ENTITY' : 'DELETE_ENTITY', data);
  }

  change(clientId: string | undefined, id: string, patches: Patch[]): void {
    const held = this.held.get(id);
    if (!held) return;
    const version = Number(held.record['version']) + 1;
    const record = { ...held.record, ...patchedAttributes(held.record, patches), version };
    this.held.set(id, { ...held, record });
    this.#tell('UPDATE_ENTITY', { type: held.type, id, patches, version }, clientId);
  }

  #apply(clientId: string, message: ClientMessageRecord): number {
    if (this.isRefused(message)) return 403;
    if (message.type === 'CREATE_ENTITY') {
      const { type, attributes } = message.data;
      const id = String(attributes['_id']);
      if (this.held.has(id)) return 200;
      this.held.set(id, { type, record: attributes });
      this.#tell('CREATE_ENTITY', { type, attributes, version: 1 }, clientId);
      return 200;
    }
    if (message.type !== 'UPDATE_ENTITY') return 422;
    const { id, patches } = message.data;
    if (!this.held.has(id)) return 404;
    this.change(clientId, id, patches);
    // What follows from a new name, as the clients' own rule has it.
    const name = patches.findLast(({ path }) => path === '/name');
    const { groupId } = this.held.get(id)?.record ?? {};
    if (name && typeof groupId === 'string') {
      this.change(undefined, groupId, [{ op: 'UPDATE', path: '/name', value: name.value }]);
    }
    return 200;
  }

  #tell(type: ServerMessageRecord['type'], data: object, clientId?: string): void {
    const sequenceNumber = this.log.length + 1;
    const message = { _id: `s${sequenceNumber}`, type, timestamp: '', sequenceNumber, clientId, data };
    // As on the wire: nobody shares an object with the service.
    this.log.push(JSON.parse(JSON.stringify(message)) as ServerMessageRecord);
  }
}

function targetOf(message: ClientMessageRecord): { type: EntityKind; id: string } | undefined {
  if (message.type === 'CREATE_ENTITY') return { type: message.data.type, id: String(message.data.attributes['_id']) };
  return message.type === 'UPDATE_ENTITY' ? { type: message.data.type, id: message.data.id } : undefined;
}
