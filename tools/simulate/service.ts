/*
 * Answers requests in memory, with the clock and the random numbers of the simulation. `answer`
 * finds the route, builds a call around the present core and turns the handler's result or refusal
 * into a status and a text. What the core wants told passes through `#push`, which records it and
 * hands it to the open listeners of that user. `kill` and `restart` lose listeners and core but
 * keep the storage, so numbering and records outlast them.
 */
import { Core, type Session } from '../../src/service/core/core';
import { createPerson } from '../../src/service/core/account';
import { MemoryStorage } from '../../src/service/core/test_memory_storage';
import { Refusal } from '../../src/service/core/refusal';
import type { Delivery } from '../../src/service/core/work';
import { Accounts } from '../../src/service/http/accounts';
import { JsonText } from '../../src/service/http/answers';
import type { Call, Handler, Handlers } from '../../src/service/http/call';
import { isRecord } from '../../src/shared/json';
import { findRoute } from '../../src/service/http/router';
import { Streams } from '../../src/service/http/streams';
import { syncHandlers } from '../../src/service/http/sync_handlers';
import { parseQuery, Values } from '../../src/service/http/values';
import { readHandlers } from '../../src/service/reads/handlers';
import type { Scheduler } from './scheduler';
import { textOf, type Trace } from './text';

export interface Request {
  method: string;
  url: string;
  headers: Readonly<Record<string, string>>;
  body?: string | undefined;
}

export interface Answer {
  status: number;
  text: string;
}

export interface Listener {
  session: Session;
  hear(message: { number: number; text: string }): void;
  end(): void;
}

const tickMs = 15_000;

/** The core of the real service behind its real handlers, without its wire. Of a killed one the store stays. */
export class SimulatedService {
  readonly storage = new MemoryStorage();
  /**
   * A restart puts a new one here, so callers should read it from the service each time rather
   * than keep it.
   */
  core: Core;
  isUp = true;
  readonly faults: string[] = [];
  /** What clients have sent, by the keys under which the core keeps the results. */
  readonly received = new Map<string, Readonly<Record<string, unknown>>>();
  /** All that was told, also what the core has thrown away since. */
  readonly told: { userId: string; text: string }[] = [];
  readonly #listeners = new Set<Listener>();
  readonly #names = new Map<string, string>();
  readonly #handlers: Handlers;

  constructor(
    private readonly scheduler: Scheduler,
    private readonly trace: Trace | undefined,
  ) {
    this.core = this.#newCore();
    const streams = new Streams(this.core);
    // Closed at once, because messages go out through `listen` and `#push` here; the sync handlers
    // merely need the object.
    streams.close();
    this.#handlers = {
      ...syncHandlers(new Accounts(this.core), streams, () => undefined),
      ...readHandlers,
      // Both entries stand after the spread ones, so they win over handlers of the same name.
      sync: (call) => this.#applyInParts(call),
      getServerTime: () => ({ serverTime: this.#now() }),
    };
    this.#tick();
  }

  signUp(name: string): string {
    const person = { fullname: name, email: `${name}@example.org`, signupStep: null };
    const { userId } = createPerson(this.core, person);
    this.#names.set(userId, name);
    return userId;
  }

  answer({ method, url, headers, body }: Request): Answer {
    const { pathname, searchParams } = new URL(url);
    const match = findRoute(method, pathname);
    const handler = match && (this.#handlers[match.name] as Handler | undefined);
    // An unknown route throws instead of answering 404, so a gap in the simulation does not pass
    // for an answer of the service.
    if (!match || !handler) throw new Error(`The simulation knows no ${method} ${pathname}`);
    // The token is simply the user id that `signUp` returned.
    const session = { userId: headers['X-Auth-Token'] ?? '', clientId: headers['X-Client-Id'] };
    const values = new Values(method === 'GET' ? parseQuery(searchParams) : JSON.parse(body || '{}'));
    const push = (deliveries: readonly Delivery[]): void => this.#push(deliveries);
    const settings = { origin: '', signupSteps: [], uploads: '' };
    // Noted before the handler runs, so `received` also holds messages that are then refused or
    // never reached because the sync broke off.
    if (match.name === 'sync') this.#noteMessages(session, values.all['messages']);
    const call = { core: this.core, settings, session, params: match.params, values, push } as unknown as Call;
    try {
      const given = handler(call);
      if (given === undefined) return { status: 204, text: '' };
      return { status: 200, text: given instanceof JsonText ? given.pieces.join('') : JSON.stringify(given) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // A sync refused with 413 or 422 reaches the client as 400; other refusals keep their
      // status. Errors that are no refusal are thrown on.
      const isHopeless = match.name === 'sync' && (error.status === 413 || error.status === 422);
      return { status: isHopeless ? 400 : error.status, text: JSON.stringify({ error: error.error }) };
    }
  }

  /** Now and then it ends between two messages: what was applied by then stays, and the client hears of no end. */
  #applyInParts({ core, session, values, push }: Call<'sync'>): undefined {
    // Say a, b and c are sent and the core stops after a. The deliveries of a are pushed first, so
    // others hear of it whatever follows. Then one time in five a 500 is thrown and b and c stay
    // undone; otherwise the next round takes them, with a body that holds nothing but messages.
    for (let body = values.all; ;) {
      const { deliveries, rest } = core.sync(session, body, () => !this.scheduler.chance(0.1));
      push(deliveries);
      if (rest.length === 0) return;
      if (this.scheduler.chance(0.2)) throw new Refusal(500, 'UNKNOWN_ERROR');
      body = { messages: rest };
    }
  }

  /** Opens a stream on a channel, with what was missed since the last message. None for a channel that is not known. */
  listen(channelId: string, last: number, listener: Omit<Listener, 'session'>): Listener | undefined {
    const session = this.core.sessionOfChannel(channelId);
    if (!session) return undefined;
    const opened = { ...listener, session };
    this.#listeners.add(opened);
    // With 7 as the last number heard, everything from 8 on is heard before this method returns.
    // With 0 nothing is made up for.
    if (last > 0) {
      for (const missed of this.storage.readMessages(session.userId, last + 1, Infinity)) listener.hear(missed);
    }
    return opened;
  }

  unlisten(listener: Listener): void {
    this.#listeners.delete(listener);
  }

  /** As after a long time: of the clients, or of what was told until now. Answers whether of the clients. */
  forget(): boolean {
    const isOfClients = this.scheduler.chance(0.5);
    if (isOfClients) this.forgetClients();
    else this.forgetMessages();
    return isOfClients;
  }

  forgetClients(): void {
    for (const { key } of this.storage.findRecords('client', '')) this.storage.writeRecord('client', key, undefined);
  }

  forgetMessages(): void {
    this.storage.dropMessages(this.#now());
  }

  kill(): void {
    this.isUp = false;
    // Copied and cleared before anyone is told, so a listener that opens or removes a stream while
    // it ends does not disturb the loop.
    const listeners = [...this.#listeners];
    this.#listeners.clear();
    for (const listener of listeners) listener.end();
  }

  restart(): void {
    // A restart while it is up must change nothing, since a delayed one can follow that of
    // `settle`.
    if (this.isUp) return;
    this.core = this.#newCore();
    this.isUp = true;
  }

  #noteMessages({ userId }: Session, messages: unknown): void {
    for (const message of Array.isArray(messages) ? messages.filter(isRecord) : []) {
      this.received.set(`${userId}/${String(message['_id'])}`, message);
    }
  }

  #newCore(): Core {
    // Time and ids come from the scheduler, or the same seed would not give the same run.
    return new Core(this.storage, {
      now: () => this.#now(),
      newId: () => this.scheduler.newId(),
      report: (text, error) => {
        // Reports without an error are ordinary news and no fault.
        if (error !== undefined) this.faults.push(`${text}: ${textOf(error)}`);
      },
    });
  }

  #now(): string {
    return new Date(this.scheduler.now).toISOString();
  }

  #tick(): void {
    // Sets itself again even while the service is down, so ticks go on after a restart. The queue
    // therefore never runs empty.
    this.scheduler.after(tickMs, () => {
      if (this.isUp) for (const deliveries of this.core.tick()) this.#push(deliveries);
      this.#tick();
    });
  }

  #push(deliveries: readonly Delivery[]): void {
    // The texts of one delivery are numbered on from its number: three texts from 7 on become 7, 8
    // and 9.
    const messages = deliveries.flatMap(({ userId, number, texts }) =>
      texts.map((text, index) => ({ userId, number: number + index, text })),
    );
    for (const { userId, ...delivery } of messages) {
      this.told.push({ userId, text: delivery.text });
      this.trace?.(`service: tells ${this.#names.get(userId) ?? userId} ${delivery.number} ${delivery.text}`);
      for (const listener of this.#listeners) if (listener.session.userId === userId) listener.hear(delivery);
    }
  }
}
