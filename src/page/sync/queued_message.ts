import { isDeletion } from '../../shared/derive/deletion';
import { isRecord } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import { limits } from '../../shared/protocol/limits';
import type { ClientMessageRecord } from '../../shared/protocol/message';
import type { Attributes, Patch } from '../../shared/protocol/patch';

/** What a message changes on this client besides what it says itself: what rules and models made of the edit. */
export interface FollowUp {
  type: EntityKind;
  id: string;
  created?: Attributes;
  patches: readonly Patch[];
}

/** A message of the outbound queue, as it is stored. */
export type QueuedMessage = ClientMessageRecord & {
  userId: string;
  /** Accepted by the service; it stays queued until the service has told its result. */
  sent: boolean;
  sentAt?: string;
  /** Rises with each message: clocks are shifted and two edits may share a millisecond. Absent in records of former clients. */
  queueNumber?: number;
  /** Former clients stored none with some deletions. */
  followUps?: FollowUp[];
  /** The entity that the result is wanted for: a callback does not outlast a restart, this does. */
  wantedFor?: string;
};

/** The message as the service takes it: of what only this client needs, it gets the names of what a deletion took along. */
export function forService({
  queueNumber: _number,
  followUps,
  wantedFor: _wantedFor,
  ...message
}: QueuedMessage): ClientMessageRecord {
  if (!followUps || message.type !== 'UPDATE_ENTITY' || !isDeletion(message.data.patches)) return message;
  const { type } = message.data;
  const along = followUps.filter((one) => one.type === type && isDeletion(one.patches)).map(({ id }) => id);
  // Of more than a message may name, all goes: the service notes it.
  return along.length > limits.list ? message : { ...message, data: { ...message.data, along } };
}

/** A stored message, perhaps of a former client and of a type that only the service judges; nothing for a document that is none. */
export function parseQueuedMessage(document: Attributes): QueuedMessage | undefined {
  const { _id, type, data, userId, timestamp } = document;
  if (typeof _id !== 'string' || typeof type !== 'string' || typeof userId !== 'string' || !isRecord(data))
    return undefined;
  const instant = typeof timestamp === 'string' || typeof timestamp === 'number' ? new Date(timestamp) : new Date(NaN);
  return {
    ...document,
    timestamp: Number.isNaN(instant.getTime()) ? new Date(0).toISOString() : instant.toISOString(),
    sent: document['sent'] === true,
    // The type says what `data` holds, and only this client writes these documents.
  } as QueuedMessage;
}

/** A former client has delivered it. No result will come, and sent again it would undo what was done since. */
export const isLongDone = (message: QueuedMessage): boolean =>
  message.sent && 'delivered' in message && message.sentAt === message.timestamp;

/** The order in which messages were queued: those of former clients, which have no number, come first by their time. */
export function inQueueOrder(a: QueuedMessage, b: QueuedMessage): number {
  if (a.queueNumber !== undefined || b.queueNumber !== undefined) return (a.queueNumber ?? 0) - (b.queueNumber ?? 0);
  return a.timestamp < b.timestamp ? -1 : a.timestamp > b.timestamp ? 1 : 0;
}
