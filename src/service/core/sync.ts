import { isRecord } from '../../shared/json';
import { isEntityKind } from '../../shared/protocol/kinds';
import { limits } from '../../shared/protocol/limits';
import { type MessageResult, messageTypes } from '../../shared/protocol/message';
import type { Core, Session } from './core';
import { applyCustomMessage } from './client/custom';
import { Corrections } from './client/corrections';
import { createByClient } from './client/create';
import { updateByClient } from './client/update';
import { requireGuestMessage } from './guests';
import { invalid, Refusal } from './refusal';
import { isId, isInstant } from './shape';
import { isGuest } from './sight';
import { requireMessageSize } from './size';
import { StorageFault } from './storage';
import { type Delivery, Work, WorkCache } from './work';

type Message = Readonly<Record<string, unknown>>;

const maxMessages = 100;

/** What has become of a batch: what to push, and the messages that wait for the next call. */
export interface Applied {
  deliveries: Delivery[];
  rest: readonly unknown[];
}

/**
 * Applies a batch of client messages in order and in one transaction, at least the first and then as many as `mayGoOn`
 * allows. By the return they are on disk together with their results: a batch that was broken off may come again. A message
 * that is refused or faulty changes nothing and fails nobody else; one that was applied before isn't again.
 */
export function applyBatch(core: Core, session: Session, body: unknown, mayGoOn: () => boolean): Applied {
  const messages = messagesOf(body);
  if (messages.length === 0) return { deliveries: [], rest: [] };
  const { deliveries, count } = applyFirst(core, session, messages, mayGoOn);
  return { deliveries, rest: messages.slice(count) };
}

type Identified = Message & { _id: string };

function messagesOf(body: unknown): Identified[] {
  const messages = isRecord(body) ? body['messages'] : undefined;
  // Only with this status does a client give a batch up that can never be accepted.
  if (!Array.isArray(messages) || messages.length > maxMessages) throw new Refusal(400, 'INVALID_REQUEST');
  // Without an id nobody waits for a result.
  return messages.filter(isRecord).filter((message): message is Identified => isId(message['_id']));
}

/**
 * Nearly every refusal comes before anything is written. So a batch does without a savepoint for each message, which
 * would cost as much as writing it, and begins again with them when one is needed.
 */
class HalfWritten extends Error {}

function applyFirst(
  core: Core,
  session: Session,
  messages: readonly Identified[],
  mayGoOn: () => boolean,
): { deliveries: Delivery[]; count: number } {
  const { storage, environment } = core;
  const actor = { ...session, now: environment.now() };
  let count = 0;
  const apply = (goesOn: () => boolean, hasSavepoints: boolean): Delivery[] => {
    const cache = new WorkCache();
    const corrections = new Corrections();
    const results: MessageResult[] = [];
    const deliveries: Delivery[][] = [];
    for (const message of messages) {
      const { _id: messageId } = message;
      const key = `${session.userId}/${messageId}`;
      const former = storage.readRecord('result', key);
      count = results.length + 1;
      if (former !== undefined) {
        results.push({ messageId, ...(JSON.parse(former) as Result) });
        correct(corrections, message, false);
      } else {
        const { timestamp } = message;
        const madeAt = isInstant(timestamp) && timestamp < actor.now ? timestamp : actor.now;
        const work = new Work(storage, environment, { ...actor, madeAt }, cache);
        const result = applyOne(core, work, message, corrections, deliveries, hasSavepoints);
        storage.writeRecord('result', key, JSON.stringify(result));
        results.push({ messageId, ...result });
      }
      if (!goesOn()) break;
    }
    const closing = new Work(storage, environment, actor, cache);
    closing.tell([session.userId], 'SYNC_RESULTS', { results });
    corrections.tell(closing);
    return [...deliveries, closing.deliver()].flat();
  };
  try {
    return { deliveries: storage.transaction(() => apply(mayGoOn, false)), count };
  } catch (error) {
    if (!(error instanceof HalfWritten)) throw error;
    const last = count;
    return { deliveries: storage.transaction(() => apply(() => count < last, true)), count };
  }
}

type Result = Omit<MessageResult, 'messageId'>;

function applyOne(
  core: Core,
  work: Work,
  message: Message,
  corrections: Corrections,
  deliveries: Delivery[][],
  hasSavepoints: boolean,
): Result {
  const apply = (): Delivery[] => {
    applyMessage(work, message, corrections);
    return work.deliver();
  };
  try {
    deliveries.push(hasSavepoints ? core.storage.transaction(apply) : apply());
    return { status: 200 };
  } catch (error) {
    work.forget();
    // What the disk refuses is not the message's fault: the whole batch comes again.
    if (error instanceof StorageFault) throw error;
    if (work.hasWritten && !hasSavepoints) throw new HalfWritten();
    correct(corrections, message, true);
    if (!(error instanceof Refusal)) {
      core.environment.report(`message ${messageType(message)} could not be applied`, error);
      return { status: 422, error: { code: 'INVALID_REQUEST' } };
    }
    const { code, reasonCode, errorText } = error.error;
    const kind = isRecord(message['data']) && isEntityKind(message['data']['type']) ? message['data']['type'] : '';
    const what = [messageType(message), kind, error.status, code, reasonCode, errorText].filter(Boolean).join(' ');
    core.environment.report(`refused ${what}`);
    return { status: error.status, error: { ...(code && { code }), ...(reasonCode && { reasonCode }) } };
  }
}

/** For the log, which holds nothing that somebody has written. */
const messageType = ({ type }: Message): string =>
  typeof type === 'string' && Object.hasOwn(messageTypes, type) ? type : 'of unknown type';

function applyMessage(work: Work, message: Message, corrections: Corrections): void {
  const { type, userId, data } = message;
  if (userId !== undefined && userId !== null && userId !== work.actor.userId) throw new Refusal(403, 'WRONG_USER');
  if (!isRecord(data)) throw invalid('data');
  requireAccepted(work, message['follows']);
  requireMessageSize(type, data);
  if (isGuest(work.find('USER', work.actor.userId))) requireGuestMessage(type, data);
  if (type === 'CREATE_ENTITY') createByClient(work, data, corrections);
  else if (type === 'UPDATE_ENTITY') updateByClient(work, data);
  else applyCustomMessage(work, String(type), data);
}

/** What was moved because of a refused edit doesn't stay either. */
function requireAccepted(work: Work, follows: unknown): void {
  if (!Array.isArray(follows)) return;
  for (const messageId of follows.slice(0, limits.change)) {
    const result = isId(messageId) ? work.readRecord('result', `${work.actor.userId}/${messageId}`) : undefined;
    if (result !== undefined && (JSON.parse(result) as Result).status >= 300) throw new Refusal(409, 'NOT_ACCEPTED');
  }
}

/** The sender already shows the change: it gets the entity as it is, or loses what was never made. */
function correct(corrections: Corrections, { type, data }: Message, isRefused: boolean): void {
  if (!isRecord(data)) return;
  const { type: kind, id, attributes, paperId } = data;
  if (type === 'CREATE_ENTITY' && isEntityKind(kind) && isRecord(attributes) && typeof attributes['_id'] === 'string') {
    if (isRefused) corrections.remove(kind, attributes['_id'], attributes['parentId']);
    else corrections.reload(kind, attributes['_id']);
  } else if (type === 'UPDATE_ENTITY' && isEntityKind(kind) && typeof id === 'string') {
    corrections.reload(kind, id);
  } else if (isRefused && typeof paperId === 'string' && isAppliedAtSender(type)) {
    corrections.reload('PAPER', paperId);
  }
}

const isAppliedAtSender = (type: unknown): boolean =>
  type === 'SYNC_POSITIONS' || type === 'UPDATE_LAYOUT' || type === 'UPDATE_IMPORTANCE';
