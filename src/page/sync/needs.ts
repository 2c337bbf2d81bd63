import type { BoardKind } from '../../shared/derive/permissions';
import type { LinkedEntity } from '../../shared/protocol/fields/entries';
import type { AnswerOf } from '../../shared/protocol/routes';
import { conf } from '../base/conf';
import { Emitter } from '../base/halvoran/emitter';
import { Events } from '../base/halvoran/events';
import { touches } from '../base/halvoran/collection';
import type { ModelOf } from '../collection/entities';
import type { User } from '../model/user';
import type { RetrieveEntityOptions } from './served_entities';
import type { HeldEntities } from './held_entities';
import type { ApiResult, Done, ServedApi } from './service_types';
import { nextTurn } from './slices';

type Answer = AnswerOf<'getTasksByIds'>;

interface Way {
  readonly ask: (ids: string[], done: Done<Answer>) => unknown;
  /** Those that wait for the next request. */
  readonly named: string[];
  /** Whether the service has answered, for all that were ever named. */
  readonly answered: Map<string, boolean>;
}

interface Store extends Pick<HeldEntities, 'getCollection' | 'loadEntities' | 'hasGoneSince' | 'setBoardLoaded'> {
  retrieveEntity(options: RetrieveEntityOptions<BoardKind | 'PAPER_ITEM'>): unknown;
  reloadEntity(type: 'TASK', id: string): unknown;
}

/** The service looks each of them up. */
const mostAtOnce = 500;
const restMs = 30_000;
const watched = ['PROJECT', 'PAPER'] as const;

/**
 * What lies on boards that were never opened here, as far as screens show it. Whoever shows something names what it needs, as often as
 * it draws. What is named in one turn is fetched with one request, and once: what the service doesn't give isn't there for this
 * person. What comes is told by its collection, like all else. `changed` tells that an answer has come, or that it is worth asking
 * again. The messages of the service keep true what was fetched, so nothing is asked for twice; only what stands on a public board that
 * the person hasn't opened, and on none of their maps, is fetched again after a while.
 */
export class Needs extends Emitter<{ changed: [] }> {
  /** The service did not answer the last time. Nobody waits then: one sees what there is. */
  isCutOff = false;
  readonly #store: Store;
  readonly #user: () => User | undefined;
  readonly #fetchTasks: Way['ask'];
  readonly #tasks: Way;
  readonly #branches: Way;
  readonly #boards = new Map<string, boolean>();
  readonly #targets = new Map<string, boolean>();
  readonly #fetchedAt = new Map<string, number>();
  #isWatching = false;
  /** The service could not be asked just now. */
  #isResting = false;
  #rest: ReturnType<typeof setTimeout> | undefined;
  #hasEnded = false;

  constructor(store: Store, api: () => ServedApi, user: () => User | undefined) {
    super();
    const way = (ask: Way['ask']): Way => ({ ask, named: [], answered: new Map() });
    this.#store = store;
    this.#user = user;
    this.#fetchTasks = (ids, done) => {
      for (const id of ids) this.#fetchedAt.set(id, Date.now());
      api().getTasksByIds(ids, done);
    };
    this.#tasks = way(this.#fetchTasks);
    this.#branches = way((ids, done) => api().getBranchesOfTasks(ids, done));
  }

  /** Answers whether all that there is of these tasks is here. */
  tasks(ids: Iterable<string>): boolean {
    this.#watch();
    const tasks = this.#store.getCollection('TASK');
    const named = [...ids];
    this.#renew(named);
    return this.#need(this.#tasks, named, (id) => tasks.has(id));
  }

  /** The branches on which these tasks stand. */
  branchesOf(taskIds: Iterable<string>): boolean {
    return this.#need(this.#branches, taskIds, () => false);
  }

  /** All that stand on a map. */
  tasksOn(paperId: string): boolean {
    const items = this.#store.getCollection('PAPER_ITEM').filterByPaperId(paperId).models;
    return this.tasks(items.flatMap((item) => item.getTaskIds()));
  }

  /** Everything on a board that is held, as its own screen has it. */
  contentsOf(kind: BoardKind, id: string): boolean {
    const find = (): ModelOf<BoardKind> | undefined => this.#store.getCollection(kind as 'PROJECT').get(id);
    if (find()?.loaded !== false) return true;
    return this.#retrieve(this.#boards, kind, id, () => {
      const board = find();
      if (board) this.#store.setBoardLoaded(kind, board, conf.supportOffline);
      if (kind === 'PAPER') this.tasksOn(id);
    });
  }

  /** The maps and branches to which these links lead. */
  targetsOf(links: readonly LinkedEntity[]): boolean {
    const isHere = ({ entityType: kind, entityId: id }: LinkedEntity): boolean => {
      if (kind !== 'PAPER' && kind !== 'PAPER_ITEM') return true;
      return this.#store.getCollection(kind).has(id) || this.#retrieve(this.#targets, kind, id);
    };
    return links.filter((link) => !isHere(link)).length === 0;
  }

  end(): void {
    this.#hasEnded = true;
    clearTimeout(this.#rest);
    Events.off(undefined, undefined, this);
    // The two kinds have no event table in common.
    for (const kind of watched) this.#store.getCollection(kind as 'PROJECT')?.off(undefined, undefined, this);
  }

  #renew(ids: readonly string[]): void {
    const latest = Date.now() - restMs;
    const isDue = (id: string): boolean => (this.#fetchedAt.get(id) ?? 0) < latest && this.#isUntold(id);
    const due = this.#isResting ? [] : ids.filter(isDue);
    while (due.length) {
      const part = due.splice(0, mostAtOnce);
      this.#fetchTasks(part, ({ status, body }) => {
        if (this.#hasEnded || status !== 200 || !body) return;
        this.#store.loadEntities({ data: body, isNewest: true });
        const given = new Set(body.tasks?.map(({ _id }) => _id));
        for (const id of part) if (!given.has(id)) this.#store.reloadEntity('TASK', id);
      });
    }
  }

  /** Whether the task is held and its changes are told to others only. */
  #isUntold(id: string): boolean {
    const task = this.#store.getCollection('TASK').get(id);
    const board = task && this.#store.getCollection('PROJECT').get(task.get('projectId'));
    const user = this.#user();
    if (!user || !board?.isPublic() || board.isUserMember(user.id)) return false;
    if (user.hasPublicDocument({ entityType: 'PROJECT', entityId: board.id })) return false;
    return this.#store.getCollection('PAPER_ITEM').filterByLinkedTaskId(id).length === 0;
  }

  #retrieve(answered: Map<string, boolean>, type: BoardKind | 'PAPER_ITEM', id: string, take?: () => void): boolean {
    if (answered.get(id)) return true;
    if (this.#isResting || answered.has(id)) return false;
    this.#watch();
    answered.set(id, false);
    this.#store.retrieveEntity({
      type,
      id,
      force: true,
      skipDefaultErrorHandling: true,
      success: () => {
        take?.();
        this.#take(answered, [id], { status: 200 });
      },
      error: (result) => this.#take(answered, [id], result),
    });
    return false;
  }

  #need(way: Way, ids: Iterable<string>, isHeld: (id: string) => boolean): boolean {
    let isWhole = true;
    for (const id of ids) {
      const isHere = isHeld(id);
      // It may go out of sight, and come back.
      if (isHere) way.answered.delete(id);
      if (isHere || way.answered.get(id)) continue;
      isWhole = false;
      if (this.#isResting || way.answered.has(id)) continue;
      this.#watch();
      way.answered.set(id, false);
      if (way.named.push(id) === 1) void nextTurn().then(() => this.#ask(way));
    }
    return isWhole;
  }

  #ask(way: Way): void {
    while (way.named.length && !this.#hasEnded) {
      const ids = way.named.splice(0, mostAtOnce);
      way.ask(ids, (result) => {
        if (this.#hasEnded) return;
        if (result.status === 200 && result.body) this.#store.loadEntities({ data: result.body });
        this.#take(way.answered, ids, result);
      });
    }
  }

  #take(answered: Map<string, boolean>, ids: readonly string[], { status, body }: ApiResult<Partial<Answer>>): void {
    if (this.#hasEnded) return;
    const hasAnswered = status !== 0 && status < 500;
    this.isCutOff = !hasAnswered;
    for (const id of ids) {
      // What has gone since then may still be shown somewhere, or come back.
      if (hasAnswered && !this.#store.hasGoneSince(Number(body?.sequenceNumber), id)) answered.set(id, true);
      else answered.delete(id);
    }
    if (!hasAnswered && !this.#isResting) {
      this.#isResting = true;
      this.#rest = setTimeout(() => this.#goOn(), restMs);
    }
    this.trigger('changed');
  }

  #goOn(): void {
    clearTimeout(this.#rest);
    this.#isResting = false;
    this.trigger('changed');
  }

  /**
   * What was refused may be in sight once the person belongs to another board. A load of everything also takes away what nobody had to
   * fetch: whoever has named anything at all hears of it.
   */
  #watch(): void {
    if (this.#isWatching) return;
    this.#isWatching = true;
    for (const kind of watched) {
      this.#store
        .getCollection(kind as 'PROJECT')
        .on('settled', (news) => touches(news, 'members') && this.#askAnew(), this);
    }
    Events.on('app:reloaded', () => this.#askAnew(), this);
    Events.on('app:network', (state) => state === 'online' && this.#goOn(), this);
  }

  #askAnew(): void {
    for (const answered of [this.#tasks.answered, this.#branches.answered, this.#boards, this.#targets]) {
      for (const [id, hasAnswer] of answered) if (hasAnswer) answered.delete(id);
    }
    this.trigger('changed');
  }
}
