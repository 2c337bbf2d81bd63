import { isRecord } from '../../shared/json';
import { type EntityKind, entityKinds, payloadKeys } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { settle } from '../base/halvoran/settle';
import type { EntityCore } from './entity_core';
import type { Following } from './record_databases';
import { runAfter } from './run_after';
import { idleTurn, inSlices, nextTurn } from './slices';

/** Entities under their payload keys, as the service and the local stores give them. */
export type Payload = Readonly<Record<string, unknown>>;

export interface LoadOptions {
  data: Payload;
  persistToDbCallback?: (() => void) | undefined;
  /** Own messages that the answer contains already: they no longer belong on top of what is taken from it. */
  answered?: ReadonlySet<string> | undefined;
  /** What is held in an older version is replaced. */
  isNewest?: boolean | undefined;
}

/** Comes by the ten thousand, and the home shows none: it is there before them. */
const followingKind = 'TASK';
/** For each part, and there are dozens. For a while after a click the browser counts no page as idle. */
const longestIdleWaitMs = 50;
/** As many as can become models in a few milliseconds. */
const modelsInOneTurn = 500;

/** Brings entities in bulk into the collections, with one operation for each kind. */
export class EntityLoading {
  /** How often everything was replaced. What was asked for before is older, and the messages since then are not told again. */
  replacements = 0;
  /** Once all that the local stores hold is in the collections. */
  whole: Promise<void> = Promise.resolve();
  #isAwaited = false;
  #endPause: () => void = () => undefined;

  constructor(
    private readonly core: EntityCore,
    private readonly kinds: () => readonly EntityKind[],
    private readonly onLoss: () => void,
  ) {}

  /** Adds what is not held yet. What is held changes only by messages of the service. */
  load({ data, persistToDbCallback, answered, isNewest }: LoadOptions): void {
    const { records, context, databases, noteAnswer } = this.core;
    if (typeof data['sequenceNumber'] === 'number') noteAnswer(data['sequenceNumber']);
    context.withinLoad(() =>
      settle(() => {
        for (const [kind, list] of this.#listsOf(data)) {
          const left = context.passedOver.leftOf(kind, list, Number(data['sequenceNumber']));
          databases.write(kind, records.addConfirmed(kind, left, { answered, isNewest, origin: 'load' }));
        }
      }),
    );
    this.#after(persistToDbCallback);
  }

  /**
   * Makes the collections hold exactly the payload, and on top of it what this client has changed itself. The databases must have
   * been emptied before.
   */
  replace({ data, persistToDbCallback, answered }: LoadOptions): void {
    console.log('EM: updateEntities');
    this.replacements++;
    const { records, context, databases, noteAnswer } = this.core;
    noteAnswer(0);
    context.passedOver.clear();
    const lists = new Map(this.#listsOf(data));
    context.withinLoad(() =>
      settle(() => {
        // What has gone goes first, and what follows from that: it must not take away anything that the payload holds.
        for (const kind of this.kinds()) {
          records.dropOthers(kind, new Set(idsOf(lists.get(kind) ?? [])));
        }
        for (const [kind, list] of lists) records.replaceAll(kind, list, { answered, origin: 'load' });
      }),
    );
    for (const [kind, list] of lists) databases.write(kind, idsOf(list));
    this.#after(persistToDbCallback);
  }

  /** Fills the collections from the local stores, in slices. Nothing is written: it is all there. */
  async loadFromDatabases(): Promise<void> {
    const { databases } = this.core;
    const following = databases.readFollowing(followingKind, () => this.onLoss());
    // All are asked for at once, so that the next kind is on its way while this one is taken in.
    const reads = entityKinds
      .filter((kind) => kind !== followingKind && databases.has(kind))
      .map((kind) => ({ kind, read: databases.readWhatIsThere(kind) }));
    for (const { kind, read } of reads) {
      const documents = await read;
      console.log('EM: loading entities from database:', kind, documents.length);
      await this.#addInSlices(kind, kind === 'GROUP' ? orderGroupEntities(documents) : documents);
    }
    this.whole = this.#takeFollowing(await following);
  }

  async #takeFollowing(following: Following): Promise<void> {
    const takeNext = this.core.records.addFollowing(followingKind, () => following.next());
    for (let isFirst = true; following.hasMore(); isFirst = false) {
      await following.arrived();
      if (!isFirst) await this.#pause();
      takeNext();
    }
  }

  /** Somebody has nothing else to do until all is here. */
  hurry(): void {
    this.#isAwaited = true;
    this.#endPause();
  }

  #pause(): Promise<void> {
    if (this.#isAwaited) return nextTurn();
    return new Promise((resolve) => {
      this.#endPause = resolve;
      void idleTurn(longestIdleWaitMs).then(resolve);
    });
  }

  #addInSlices(kind: EntityKind, documents: readonly Attributes[]): Promise<void> {
    const { records, context } = this.core;
    return inSlices(documents, modelsInOneTurn, (slice) => {
      context.withinLoad(() => records.addConfirmed(kind, slice, { origin: 'load', isKept: true }));
    });
  }

  /** The lists of a payload in the order in which kinds refer to each other. */
  #listsOf(data: Payload): [EntityKind, Attributes[]][] {
    const known = new Set(this.kinds());
    return entityKinds.flatMap((kind): [EntityKind, Attributes[]][] => {
      const { one, many } = payloadKeys[kind];
      const given = [data[one], ...(Array.isArray(data[many]) ? data[many] : [])].filter(isRecord);
      if (!known.has(kind) || !given.length) return [];
      return [[kind, kind === 'GROUP' ? orderGroupEntities(given) : given]];
    });
  }

  #after(callback: (() => void) | undefined): void {
    if (!callback) return;
    const { databases } = this.core;
    if (databases.isIdle) callback();
    else void runAfter(databases.written(), callback);
  }
}

const idsOf = (records: readonly Attributes[]): string[] => records.map(({ _id }) => String(_id));

/** Parents before children, siblings as they stood. A category whose parent is not in the list counts as top level. */
export function orderGroupEntities(groups: readonly Attributes[]): Attributes[] {
  const ids = new Set(groups.map(({ _id }) => _id));
  const children = new Map<unknown, Attributes[]>();
  for (const group of groups) {
    const parentId = ids.has(group['parentId']) ? group['parentId'] : null;
    const siblings = children.get(parentId);
    if (siblings) siblings.push(group);
    else children.set(parentId, [group]);
  }
  const ordered = new Set<Attributes>();
  const open = [...(children.get(null) ?? [])].toReversed();
  for (let group = open.pop(); group; group = open.pop()) {
    ordered.add(group);
    open.push(...(children.get(group['_id']) ?? []).toReversed());
  }
  // Two people can put two categories under each other: such a ring has no top, and must not be lost.
  for (const group of groups) ordered.add(group);
  return [...ordered];
}
