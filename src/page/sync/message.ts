/*
 * Builds the records that carry an edit to the service; the create and update builders both go
 * through the base one, which adds the id, the time and the client.
 */
import type { EntityKind } from '../../shared/protocol/kinds';
import {
  type ClientMessageData,
  type ClientMessageRecord,
  type ClientMessageType,
  messageTypes,
} from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import { serverNow } from '../base/server_time/server_time';

/** Builds the messages that tell the service of an edit. */
export const Message = {
  Types: messageTypes,

  BuildBaseMessage<K extends ClientMessageType>(
    clientId: string,
    type: K,
    data: ClientMessageData[K],
  ): ClientMessageRecord<K> {
    // Each call draws a new id, so building the same edit twice gives two different messages.
    return { _id: crypto.randomUUID(), type, timestamp: serverNow(), clientId, data } as ClientMessageRecord<K>;
  },

  BuildCreateEntityMessage(
    clientId: string,
    entityType: EntityKind,
    attributes: Record<string, unknown> & { createdAt: string },
  ): ClientMessageRecord<'CREATE_ENTITY'> {
    const message = Message.BuildBaseMessage(clientId, 'CREATE_ENTITY', { type: entityType, attributes, version: 1 });
    // The creation time replaces the time of building, so message and entity name the same moment.
    return { ...message, timestamp: attributes.createdAt };
  },

  BuildUpdateEntityMessage(
    clientId: string,
    entityType: EntityKind,
    entityId: string,
    patches: Patch[],
  ): ClientMessageRecord<'UPDATE_ENTITY'> {
    // The patches go in as given; an empty list is not refused.
    return Message.BuildBaseMessage(clientId, 'UPDATE_ENTITY', { type: entityType, id: entityId, patches });
  },
};
