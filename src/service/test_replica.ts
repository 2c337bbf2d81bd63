/*
 * Rebuilds a client's picture of the data from messages and checks it against what the service
 * answers afresh. A replica starts with the answer to `init`, `catchUp` applies the messages since
 * then in their order, and `differences` asks `init` again and names what doesn't agree. Its state
 * is the map of entities by id, together with the client's place in the log, which moves when its
 * news are read. So nothing else should read that client's news before `catchUp`: `send` does, and
 * the replica would miss those messages.
 */
import { isRecord } from '../shared/json';
import { forwardedChanges, isForwarded } from '../shared/derive/forwarded_changes';
import { entityKinds, type EntityKind, type EntityRecord, isEntityKind, payloadKeys } from '../shared/protocol/kinds';
import type { ServerMessageRecord } from '../shared/protocol/message';
import { type Patch, patchedAttributes } from '../shared/protocol/patch';
import { pathWords } from '../shared/protocol/routes';
import { type Json, list, type TestClient } from './test_service';

type Item = EntityRecord<'PAPER_ITEM'>;

/** What a client holds that believes nothing but the service: the answer to `init` and the messages after it. */
export class Replica {
  readonly client: TestClient;
  readonly entities = new Map<string, { kind: EntityKind; attributes: Json }>();
  /**
   * Kept because `differences` has to ask the same question again for the two answers to be
   * comparable.
   */
  readonly #request: Json;

  constructor(client: TestClient, request: Json) {
    this.client = client;
    this.#request = request;
  }

  static async of(client: TestClient, request: Json = {}): Promise<Replica> {
    const replica = new Replica(client, request);
    const answer = await client.init(request);
    replica.load(answer);
    // News are asked for from the number after this one, so messages that the answer already
    // covers aren't fetched.
    client.number = Number(answer['sequenceNumber']);
    return replica;
  }

  load(answer: Json): void {
    for (const kind of entityKinds) {
      const { one, many } = payloadKeys[kind];
      const listed = Array.isArray(answer[many]) ? answer[many] : [];
      for (const attributes of [answer[one], ...(listed as unknown[])].filter(isRecord)) {
        const id = String(attributes['_id']);
        // What is held stays, as messages may have taken it further than this answer; whoever
        // wants it replaced has to delete it first.
        if (!this.entities.has(id)) this.entities.set(id, { kind, attributes });
      }
    }
  }

  async catchUp(): Promise<void> {
    for (let news = await this.client.news(); news.length; news = await this.client.news()) {
      for (const message of news) await this.#apply(message);
    }
    // Comes last, because the messages may have linked further tasks.
    await this.#fetchTasksOnMaps();
  }

  /** As a map does for the tasks in its boxes, which may stand on boards that were never opened. */
  async #fetchTasksOnMaps(): Promise<void> {
    const shown = [...this.entities.values()].flatMap(({ attributes }) => list(attributes['linkedEntities']));
    const missing = shown.map(({ entityId }) => String(entityId)).filter((id) => !this.entities.has(id));
    if (missing.length) this.load((await this.client.post('/api/v2/tasks/by-ids', { taskIds: missing })).body);
  }

  async #apply(message: ServerMessageRecord): Promise<void> {
    if (isForwarded(message)) this.#applyForwarded(message);
    else if (message.type === 'CREATE_ENTITY') {
      const { type: kind, attributes } = message.data;
      const id = String(attributes['_id']);
      if (!this.entities.has(id)) this.entities.set(id, { kind, attributes });
    } else if (message.type === 'UPDATE_ENTITY') {
      const { type: kind, id, patches, version } = message.data;
      // Patches have nothing to work on here, so the whole thing is fetched.
      if (!this.entities.has(id)) await this.#reload(kind, id);
      else this.#update(id, patches, version);
    } else if (message.type === 'RELOAD_ENTITY') {
      // `load` passes over an id that is held, so without this the old attributes would stay.
      this.entities.delete(message.data.id);
      await this.#reload(message.data.type, message.data.id);
    } else if (message.type === 'DELETE_ENTITY') this.#drop(message.data.id);
  }

  /**
   * Versions have to follow one another: with 4 held, 3 and 4 are passed over as already known, 5
   * is applied, and 6 throws, since a message in between must be missing. Patches that come
   * without a version are applied without this check.
   */
  #update(id: string, patches: readonly Patch[], version: number | undefined): void {
    const held = this.entities.get(id);
    if (!held) return;
    const current = Number(held.attributes['version']);
    if (version !== undefined && version <= current) return;
    if (version !== undefined && version !== current + 1) {
      throw new Error(`${held.kind}: version ${version} after ${current}, ${JSON.stringify(patches)}`);
    }
    const changed = patchedAttributes(held.attributes, patches);
    const attributes: Json = { ...held.attributes, ...changed, ...(version !== undefined && { version }) };
    if (attributes['deleted'] || this.#hasLeft(held, attributes)) this.#drop(id);
    else this.entities.set(id, { kind: held.kind, attributes });
  }

  /** Clients delete a board or chat by themselves when their person is no longer on it. */
  #hasLeft({ kind, attributes }: { kind: EntityKind; attributes: Json }, changed: Json): boolean {
    const isPlace = kind === 'PROJECT' || kind === 'PAPER' || kind === 'DISCUSSION';
    // Both sides count: somebody who looks at a public board without being a member was not on it
    // before either, so a change there doesn't take it from them.
    return isPlace && this.#isOn(attributes) && !this.#isOn(changed);
  }

  #isOn({ members }: Json): boolean {
    return list(members).some(({ userId }) => userId === this.client.userId);
  }

  #drop(id: string): void {
    this.entities.delete(id);
    // Goes one step deep: what names the board in neither attribute stays. A Map allows deleting
    // while it is walked through.
    for (const [otherId, { attributes }] of this.entities) {
      if (attributes['projectId'] === id || attributes['paperId'] === id) this.entities.delete(otherId);
    }
  }

  #applyForwarded(
    message: Parameters<typeof forwardedChanges>[0] & { data: { versions: Record<string, number> } },
  ): void {
    const items = (): Item[] =>
      [...this.entities.values()]
        .filter(({ kind }) => kind === 'PAPER_ITEM')
        .map(({ attributes }) => attributes as unknown as Item);
    const changes = forwardedChanges(message, {
      get: (id) => items().find(({ _id }) => _id === id),
      childrenOf: (id) => items().filter(({ parentId }) => parentId === id),
      relationshipsOf: () => [],
      categoriesOf: () => [],
    });
    // One entry for each id, the last patches winning: there is one version for each id, and a
    // second update with the same number would be passed over.
    for (const [id, patches] of new Map(changes.map((change) => [change.id, change.patches]))) {
      this.#update(id, patches, message.data.versions[id]);
    }
  }

  async #reload(kind: EntityKind, id: string): Promise<void> {
    // A kind without a path here can't be asked for and counts as not found, so it is dropped
    // below.
    const word =
      kind === 'VIDEO_MEETING' || !(kind in pathWords) ? undefined : pathWords[kind as keyof typeof pathWords];
    const { status, body } = word ? await this.client.entity(word, id) : { status: 404, body: {} };
    // Nobody takes in a public board that they haven't opened.
    const opened = list(this.entities.get(this.client.userId)?.attributes['publicProjects']);
    const isOpened = opened.some(({ projectId }) => projectId === id);
    // A board may be answered with 200 and still not belong here: without membership, and without
    // having been opened, it counts as left.
    const isLeft = kind === 'PROJECT' && isRecord(body['project']) && !this.#isOn(body['project']) && !isOpened;
    if (status === 200 && !isLeft) this.load(body);
    else this.#drop(id);
  }

  /** What is held, with the ids of what a fresh start would hold otherwise. */
  async differences(): Promise<string[]> {
    // Made by the constructor and not by `of`, which would move the client's number and so skip
    // messages that are still to be read.
    const fresh = new Replica(this.client, this.#request);
    fresh.load(await this.client.init(this.#request));
    const faults: string[] = [];
    for (const [id, { kind, attributes }] of fresh.entities) {
      const held = this.entities.get(id);
      // History comes in pages when somebody looks at it.
      if (!held && kind === 'TASK_FEED_ITEM') continue;
      if (!held) faults.push(`${kind} ${id} is missing`);
      else {
        for (const name of new Set([...Object.keys(attributes), ...Object.keys(held.attributes)])) {
          // Compared as JSON, so nested values count by their content, though the order of their
          // keys matters too. An attribute that is undefined equals one that is missing.
          const [has, should] = [held.attributes[name], attributes[name]].map((value) => JSON.stringify(value));
          // Rights of its own lie idle on a task that has come to a board.
          if (name === 'permissions' && should === undefined) continue;
          // Nor is anybody told of who works on a board that they only know by a task on a map.
          if (kind === 'PROJECT' && name.startsWith('lastUpdated') && !this.#isOn(attributes)) continue;
          if (has !== should) faults.push(`${kind} ${id} ${name}: ${has} instead of ${should}`);
        }
      }
    }
    for (const [id, { kind, attributes }] of this.entities) {
      const isArchived = attributes['status'] === 'ARCHIVED';
      // Of a board whose tasks stand on a map, all categories are told.
      const isBeside = kind === 'GROUP' && fresh.entities.has(String(attributes['projectId']));
      if (!fresh.entities.has(id) && isShared(kind) && !isArchived && !isBeside)
        faults.push(`${kind} ${id} is left over`);
    }
    return faults;
  }
}

/**
 * Kinds outside this list may stay behind in a replica without being named as left over.
 */
const isShared = (kind: string): boolean =>
  isEntityKind(kind) && ['TASK', 'GROUP', 'PROJECT', 'PAPER', 'PAPER_ITEM', 'DISCUSSION'].includes(kind);
