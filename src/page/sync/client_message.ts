import type { ClientMessageRecord } from '../../shared/protocol/message';

/** Fails with the name of the first field that is missing or null. */
export function requireFields(values: Readonly<Record<string, unknown>>, names: readonly string[]): void {
  const missing = names.find((name) => values[name] === undefined || values[name] === null);
  if (missing !== undefined) throw new Error(`${missing} is required`);
}

/** A message on its way to the service, as the queue holds it. */
export class ClientMessage {
  readonly _id: string;
  readonly type: ClientMessageRecord['type'];
  readonly timestamp: string;
  readonly clientId: string;
  readonly data: ClientMessageRecord['data'];
  sent = false;
  acknowledged = false;

  constructor(given: ClientMessageRecord) {
    requireFields({ ...given }, ['_id', 'type', 'timestamp', 'clientId', 'data']);
    this._id = given._id;
    this.type = given.type;
    this.timestamp = given.timestamp;
    this.clientId = given.clientId;
    this.data = given.data;
  }

  setSent(sent: boolean): void {
    this.sent = sent;
  }

  setAcknowledged(acknowledged: boolean): void {
    this.acknowledged = acknowledged;
  }
}
