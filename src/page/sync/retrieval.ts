import { deletion } from '../../shared/derive/deletion';
import { isRecord } from '../../shared/json';
import { type EntityKind, payloadKeys } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import type { AnswerOf } from '../../shared/protocol/routes';
import { settle } from '../base/halvoran/settle';
import { isFollowed } from './board_followers';
import type { EntityCore } from './entity_core';
import type { EntityLoading } from './entity_loading';
import { runAfter } from './run_after';
import { runSafely } from './run_safely';
import type { ApiResult, RequestHandle, SyncApi } from './service_types';

export type EntityAnswerResult = ApiResult<AnswerOf<'getEntity'>>;
type EntityAnswer = Partial<AnswerOf<'getEntity'>>;
type Asked = Parameters<SyncApi['getEntity']>[0] & { entityType: EntityKind };

interface Waiting {
  /** Whoever asks tells of a failure, or nobody does. */
  skipDefaultErrorHandling?: boolean | undefined;
  success: () => void;
  error?: ((result: EntityAnswerResult) => void) | undefined;
  persistToDbCallback?: (() => void) | undefined;
}

interface Flight {
  handle: RequestHandle;
  /** The entity has been found gone meanwhile: an answer from before must not bring it back. */
  isOutdated: boolean;
  waiting: Set<Waiting>;
}

export interface Retrieval extends Waiting {
  type: EntityKind;
  id: string;
}

/** The own messages that the service had taken in when it gave an answer with this number. */
export type AnsweredUpTo = (sequenceNumber: number) => Promise<ReadonlySet<string>>;

/** What a board holds, by kind and the field that names the board. */
const contentsOf: Partial<Record<EntityKind, { kind: EntityKind; field: string }[]>> = {
  PROJECT: [
    { kind: 'GROUP', field: 'projectId' },
    { kind: 'TASK', field: 'projectId' },
  ],
  PAPER: [{ kind: 'PAPER_ITEM', field: 'paperId' }],
  PROJECT_BOARD: [{ kind: 'PROJECT_BOARD_ITEM', field: 'projectBoardId' }],
};

/** What else goes with a board. */
const belongings: readonly { kind: EntityKind; field: string }[] = [
  { kind: 'VIDEO_MEETING', field: 'entityId' },
  { kind: 'DISCUSSION', field: 'parentId' },
  { kind: 'DEPENDENCY', field: 'projectId' },
];

/** What a person has of their own beside a task that they see. */
const besideTask: readonly { kind: EntityKind; field: string }[] = [
  { kind: 'REMINDER', field: 'taskId' },
  { kind: 'DATE_REMINDER', field: 'entityId' },
  { kind: 'USER_TASK_DATA', field: 'taskId' },
];

export const hasContents = (kind: EntityKind): boolean => contentsOf[kind] !== undefined;

/** Fetches single entities. Whoever asks for the same one while it is on its way waits for the same answer. */
export class EntityRetrieval {
  /** Given by the controller, which knows what of the service's messages has been taken in. */
  answeredUpTo: AnsweredUpTo = () => Promise.resolve(new Set());
  readonly #flights = new Map<string, Flight>();
  #hasEnded = false;

  constructor(
    private readonly core: EntityCore,
    private readonly loading: EntityLoading,
    private readonly api: () => SyncApi,
  ) {}

  fetch({ type, id, ...waiting }: Retrieval): RequestHandle {
    const key = `${type}/${id}`;
    const flight = this.#flights.get(key) ?? this.#start(key, type, id, waiting);
    flight.waiting.add(waiting);
    return {
      abort: () => {
        if (!flight.waiting.delete(waiting)) return;
        if (flight.waiting.size === 0) flight.handle.abort();
        fail(waiting, aborted);
      },
    };
  }

  /** What still comes belongs to somebody who may have signed out: it must not reach the local stores. */
  end(): void {
    this.#hasEnded = true;
    for (const { handle } of this.#flights.values()) handle.abort();
  }

  /**
   * Takes the service's present state of an entity in place of what is held; for a board with all its contents. An entity that is out
   * of sight counts as deleted. Answers false when the service could not be asked.
   */
  async reload(type: EntityKind, id: string): Promise<boolean> {
    const result = await new Promise<EntityAnswerResult>((resolve) => {
      this.#getEntity({ entityType: type, entityId: id, skipDefaultErrorHandling: true }, resolve);
    });
    const { records, databases, context, outbound } = this.core;
    const record = result.status === 200 && result.body ? recordIn(result.body, type, id) : undefined;
    const isLeft = record && outbound.user && !isFollowed(records, outbound.user.id, type, record, result.body ?? {});
    if (result.status === 403 || result.status === 404 || isLeft) {
      context.withinLoad(() => records.changeConfirmed(type, id, deletion));
      databases.write(type, [id]);
      if (type === 'TASK') this.removeBesideTask(id);
      else this.removeContents(type, id);
      const flight = this.#flights.get(`${type}/${id}`);
      if (flight) flight.isOutdated = true;
      return true;
    }
    if (result.status !== 200 || !result.body) return false;
    this.#take(type, id, result.body, await this.#readAnswered(result.body), true);
    // Nothing has been taken after the end: a board must not count as loaded in the stores of whoever has signed in since.
    return !this.#hasEnded;
  }

  #start(key: string, entityType: EntityKind, entityId: string, first: Waiting): Flight {
    console.log('EM: loading entity from server', entityType, entityId);
    const flight: Flight = { handle: { abort: () => undefined }, isOutdated: false, waiting: new Set([first]) };
    this.#flights.set(key, flight);
    try {
      const { skipDefaultErrorHandling = false } = first;
      this.#ask(key, flight, { entityType, entityId, skipDefaultErrorHandling });
    } catch (error) {
      // A request that could not be made is none to wait for.
      this.#flights.delete(key);
      throw error;
    }
    return flight;
  }

  #ask(key: string, flight: Flight, asked: Asked): void {
    const { replacements } = this.loading;
    flight.isOutdated = false;
    flight.handle = this.#getEntity(asked, (result) => {
      void this.#finish(key, flight, asked, result, replacements);
    });
  }

  /** The service still knows single meetings under the name of their first kind. */
  #getEntity({ entityType, ...asked }: Asked, done: (result: EntityAnswerResult) => void): RequestHandle {
    return this.api().getEntity(
      { ...asked, entityType: entityType === 'VIDEO_MEETING' ? 'ZOOM_MEETING' : entityType },
      done,
    );
  }

  async #finish(
    key: string,
    flight: Flight,
    asked: Asked,
    result: EntityAnswerResult,
    replacements: number,
  ): Promise<void> {
    const { entityType: type, entityId: id } = asked;
    const { waiting } = flight;
    // An answer without the entity is none, whatever its status.
    const hasEntity = result.status === 200 && isRecord(result.body?.[payloadKeys[type].one]);
    const answered = hasEntity && result.body ? await this.#readAnswered(result.body) : undefined;
    // Messages that the answer does not know have been taken meanwhile, one by one or with a load of everything.
    const isBehind =
      replacements !== this.loading.replacements ||
      this.core.context.passedOver.outdates(id, Number(result.body?.sequenceNumber));
    if (hasEntity && (flight.isOutdated || isBehind) && !this.#hasEnded) {
      this.#ask(key, flight, asked);
      return;
    }
    // Nobody was to hear of a failure, until somebody joined in who counts on that.
    const isUntold = asked.skipDefaultErrorHandling && [...waiting].some((each) => !each.skipDefaultErrorHandling);
    if (!hasEntity && isUntold && result.status !== 0 && !this.#hasEnded) {
      this.#ask(key, flight, { ...asked, skipDefaultErrorHandling: false });
      return;
    }
    const { body } = result;
    const hasTaken = hasEntity && body && runSafely(() => this.#take(type, id, body, answered, false));
    this.#flights.delete(key);
    // Nothing has been taken after the end: whoever waits must not mark the entity as loaded.
    const hasLoaded = hasTaken && !this.#hasEnded && this.core.records.storedRecord(type, id) !== undefined;
    // Texts go on naming what has been deleted or taken away: that is no fault.
    const level = result.status === 403 || result.status === 404 ? 'warn' : 'error';
    if (!hasLoaded) console[level]('API Error: Unable to getEntity', type, id, result.status);
    for (const entry of waiting) {
      // Answered: ending the request from within its callback must not answer it again.
      waiting.delete(entry);
      if (hasLoaded && entry.persistToDbCallback)
        void runAfter(this.core.databases.written(), entry.persistToDbCallback);
      runSafely(() => (hasLoaded ? entry.success() : fail(entry, this.#hasEnded ? aborted : result)));
    }
  }

  /** The own messages that the answer contains. */
  async #readAnswered({ sequenceNumber }: EntityAnswer): Promise<ReadonlySet<string> | undefined> {
    const isOpen = sequenceNumber !== undefined && this.core.outbound.messageQueue.length > 0;
    return isOpen ? this.answeredUpTo(sequenceNumber) : undefined;
  }

  #take(
    type: EntityKind,
    id: string,
    body: EntityAnswer,
    answered: ReadonlySet<string> | undefined,
    isReload: boolean,
  ): void {
    const { records, context, databases } = this.core;
    if (this.#hasEnded) return;
    const record = recordIn(body, type, id);
    const held = records.confirmedOf(type, id);
    // Given before the entity went: what stands on it must not come back either.
    if (held?.['deleted'] === true && Number(record?.['version']) < Number(held['version'])) return;
    context.withinLoad(() =>
      settle(() => {
        // Replaced in place: a removal would take along what was just loaded. Messages may have brought a newer state meanwhile.
        const isNewer = record && held && Number(record['version']) >= Number(held['version']);
        if (isNewer && (isReload || held['dirty'] === true)) {
          records.replaceConfirmed(type, id, record, { answered });
          databases.write(type, [id]);
          // A rule has found that the person no longer belongs there: the contents must not come back with it.
          if (!records.storedRecord(type, id)) return;
        }
        if (isReload) this.#dropMissingContents(type, id, body);
        // What is held of a board may come from before anybody told of its changes.
        this.loading.load({ data: body, answered, isNewest: isReload || hasContents(type) });
      }),
    );
  }

  /** The answer holds a board's contents whole, except for what is archived. */
  #dropMissingContents(type: EntityKind, id: string, data: object): void {
    for (const { kind, field } of contentsOf[type] ?? []) {
      const list: unknown = Object.entries(data).find(([key]) => key === payloadKeys[kind].many)?.[1];
      if (!Array.isArray(list)) continue;
      const present = new Set(list.filter(isRecord).map(({ _id }) => _id));
      this.#removeWhere(kind, (record) => record[field] === id && !isArchived(record) && !present.has(record['_id']));
    }
  }

  /** The contents of a board that is gone may be here without it. */
  removeContents(type: EntityKind, id: string): void {
    const contents = contentsOf[type];
    if (contents) this.#removeNaming(id, [...contents, ...belongings]);
  }

  /** For a task that is out of sight: of what the person has beside it nobody tells any more. */
  removeBesideTask(id: string): void {
    this.#removeNaming(id, besideTask);
  }

  #removeNaming(id: string, fields: readonly { kind: EntityKind; field: string }[]): void {
    this.core.context.withinLoad(() => {
      for (const { kind, field } of fields) this.#removeWhere(kind, (record) => record[field] === id);
    });
  }

  /** While an own edit hid it, or showed it elsewhere, what it stands on has gone from here: nobody tells of it any more. */
  removeHomeless(kind: EntityKind, id: string): void {
    const { records } = this.core;
    const record = records.storedRecord(kind, id);
    const goneFrom = (home: EntityKind, fields: readonly { kind: EntityKind; field: string }[] = []): string[] =>
      fields.flatMap((content) => {
        const homeId = content.kind === kind ? record?.[content.field] : undefined;
        return typeof homeId === 'string' && !records.isHere(home, homeId) ? homeId : [];
      });
    for (const board of ['PAPER', 'PROJECT_BOARD'] as const) {
      for (const homeId of goneFrom(board, contentsOf[board])) this.removeContents(board, homeId);
    }
    for (const taskId of goneFrom('TASK', besideTask)) this.removeBesideTask(taskId);
  }

  /** What only this client has made so far stays: the service has yet to judge it. */
  #removeWhere(kind: EntityKind, isGone: (record: Attributes) => boolean): void {
    const { records, databases } = this.core;
    const isGoneThere = (id: string): boolean => {
      // An own change may have brought it here that the service does not know yet.
      const confirmed = records.confirmedOf(kind, id);
      return confirmed !== undefined && isGone(confirmed);
    };
    const ids = records.idsOf(kind).filter(isGoneThere);
    records.remove(kind, ids);
    databases.write(kind, ids);
  }
}

const aborted: EntityAnswerResult = { status: 0, textStatus: 'abort', aborted: true };

const isArchived = (record: Attributes): boolean => record['archived'] === true || record['status'] === 'ARCHIVED';

function fail({ persistToDbCallback, error }: Waiting, result: EntityAnswerResult): void {
  persistToDbCallback?.();
  error?.(result);
}

function recordIn(data: object, type: EntityKind, id: string): Attributes | undefined {
  const record: unknown = Object.entries(data).find(([key]) => key === payloadKeys[type].one)?.[1];
  return isRecord(record) && record['_id'] === id ? record : undefined;
}
