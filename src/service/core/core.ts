import { dayMs, toInstant } from '../../shared/days';
import { isEntityKind } from '../../shared/protocol/kinds';
import { type InitRequest, pathWords, type RegisterAnswer } from '../../shared/protocol/routes';
import type { Held } from './entity';
import { entityAnswer } from './entity_answer';
import { initialData } from './initial';
import type { LongText } from './payload';
import { invalid, notFound, Refusal } from './refusal';
import { isId } from './shape';
import type { Storage } from './storage';
import { type Applied, applyBatch } from './sync';
import { afterTime } from './time';
import { type Delivery, Work } from './work';

/** What the core can't know by itself: so a simulation can run it with a clock and ids of its own. */
export interface Environment {
  now(): string;
  /** A random UUID that nobody can guess. */
  newId(): string;
  /** One line for whoever runs the service, without contents. */
  report(text: string, error?: unknown): void;
}

/** A signed-in person, on one client. */
export interface Session {
  userId: string;
  clientId?: string | undefined;
  /** The hash of the token; a client's channel closes when it is revoked. */
  tokenHash?: string | undefined;
}

interface Client extends Session {
  channelId: string;
  seenAt: string;
}

/** Everybody who gets somebody's changes reads the id of that client: only together with its person it is known. */
const clientKey = (userId: string, clientId = ''): string => `${userId}/${clientId}`;

/** Server messages are kept this long for clients that were away. */
export const keptDays = 30;
/** Whoever was away for long asks several times. */
const maxAnswerBytes = 2_000_000;

/** The service without its wire: accounts, entities and messages over a store. Every call is whole when it returns. */
export class Core {
  readonly storage: Storage;
  readonly environment: Environment;

  constructor(storage: Storage, environment: Environment) {
    this.storage = storage;
    this.environment = environment;
  }

  /** A piece of work for a person, without a transaction: for reading. */
  work({ userId, clientId }: Session): Work {
    return new Work(this.storage, this.environment, { userId, clientId, now: this.environment.now() });
  }

  /** Changes entities in one transaction and answers what to push. */
  change(session: Session, run: (work: Work) => void): Delivery[] {
    return this.storage.transaction(() => {
      const work = this.work(session);
      run(work);
      return work.deliver();
    });
  }

  lastNumber(userId: string): number {
    // Clients take a stored 0 for "nothing stored": the first message has the number 2.
    return Math.max(1, this.storage.lastNumber(userId));
  }

  /** The same client of the same person keeps its channel, or it would load everything again at each start. */
  register({ userId, clientId, tokenHash }: Session): RegisterAnswer {
    if (!isId(clientId)) throw invalid('X-Client-Id');
    const { environment, storage } = this;
    const now = environment.now();
    const key = clientKey(userId, clientId);
    const held = this.#client(key);
    const isCurrent = held !== undefined && held.seenAt >= toInstant(Date.parse(now) - keptDays * dayMs);
    const channelId = isCurrent ? held.channelId : `${environment.newId()}${environment.newId()}`.replaceAll('-', '');
    storage.transaction(() => {
      if (held && !isCurrent) storage.writeRecord('channel', held.channelId, undefined);
      const client: Client = { userId, clientId, channelId, tokenHash, seenAt: now };
      storage.writeRecord('client', key, JSON.stringify(client));
      storage.writeRecord('channel', channelId, key);
    });
    return { channelId, sequenceNumber: this.lastNumber(userId) };
  }

  #client(key: string | undefined): Client | undefined {
    const text = key && this.storage.readRecord('client', key);
    return text ? (JSON.parse(text) as Client) : undefined;
  }

  requireClient({ userId, clientId }: Session): void {
    if (!this.#client(clientKey(userId, clientId))) throw new Refusal(400, 'CLIENT_NOT_REGISTERED');
  }

  /** Whose messages a channel carries, and for which client. */
  sessionOfChannel(channelId: string): Session | undefined {
    const client = this.#client(this.storage.readRecord('channel', channelId));
    return client?.channelId === channelId ? client : undefined;
  }

  init(session: Session, request: InitRequest): LongText {
    return initialData(this.work(session), request, this.lastNumber(session.userId));
  }

  /** Applies a client's messages; whoever wants a break in between hands the rest in again. */
  sync(session: Session, body: unknown, mayGoOn = (): boolean => true): Applied {
    this.requireClient(session);
    return applyBatch(this, session, body, mayGoOn);
  }

  /** The server messages from `start` to `end`, both included, as JSON text; `more` when they were too many for one answer. */
  getMessages(session: Session, start: number, end = Infinity): string {
    this.requireClient(session);
    const { storage } = this;
    const messages = storage.readMessages(session.userId, start, end, maxAnswerBytes);
    const first = Math.max(2, start);
    const last = Math.min(end, this.lastNumber(session.userId));
    const isThrownAway = first <= last && messages[0]?.number !== first;
    if (isThrownAway) throw notFound();
    this.#noteSeen(session);
    const more = (messages.at(-1)?.number ?? last) < last;
    return `{"messages":[${messages.map(numbered).join(',')}]${more ? ',"more":true' : ''}}`;
  }

  /** Once a day is enough to know that a client still follows. */
  #noteSeen({ userId, clientId }: Session): void {
    const key = clientKey(userId, clientId);
    const client = this.#client(key);
    const now = this.environment.now();
    if (!client || Date.parse(now) - Date.parse(client.seenAt) < dayMs) return;
    this.storage.writeRecord('client', key, JSON.stringify({ ...client, seenAt: now }));
  }

  /** Draws what follows from the time alone, part by part. Called every few seconds. */
  tick(): Generator<Delivery[], void> {
    return afterTime(this);
  }

  getEntity(session: Session, word: string, id: string): LongText {
    const kind = word === pathWords.ZOOM_MEETING ? 'VIDEO_MEETING' : kindOfWord(word);
    const work = this.work(session);
    const one = work.get(id);
    if (!kind || one?.kind !== kind) throw notFound();
    return entityAnswer(work, one, this.lastNumber(session.userId));
  }
}

export function kindOfWord(word: string): Held['kind'] | undefined {
  const kind = Object.entries(pathWords).find(([, known]) => known === word)?.[0];
  return isEntityKind(kind) ? kind : undefined;
}

/** A message of the log with its number: the store keeps both apart, so that all readers share one text. */
export const numbered = ({ number, text }: { number: number; text: string }): string =>
  `{"sequenceNumber":${number},${text.slice(1)}`;
