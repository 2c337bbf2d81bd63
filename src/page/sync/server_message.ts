/*
 * Turns a loosely typed record into a read-only message at construction. A missing whole number
 * throws, while optional fields of another type become undefined, so readers need no type checks
 * of their own beyond that.
 */
import { isRecord } from '../../shared/json';
import { requireFields } from './client_message';

/** What came from the service as one numbered message; its content is judged where it is applied. */
export class ServerMessage {
  readonly _id: string;
  readonly type: string;
  readonly timestamp: string;
  readonly sequenceNumber: number;
  readonly clientId: string | undefined;
  readonly userId: string | undefined;
  readonly data: Readonly<Record<string, unknown>> | undefined;
  readonly partial: boolean;

  constructor(given: Readonly<Record<string, unknown>>) {
    requireFields(given, ['_id', 'type', 'timestamp', 'sequenceNumber']);
    const { sequenceNumber, clientId, userId, data } = given;
    // Nothing is converted here, unlike the three texts below: '7', 1.5 and NaN all throw.
    if (typeof sequenceNumber !== 'number' || !Number.isInteger(sequenceNumber))
      throw new Error('sequenceNumber is no number');
    this._id = String(given['_id']);
    this.type = String(given['type']);
    this.timestamp = String(given['timestamp']);
    this.sequenceNumber = sequenceNumber;
    this.clientId = typeof clientId === 'string' ? clientId : undefined;
    this.userId = typeof userId === 'string' ? userId : undefined;
    this.data = isRecord(data) ? data : undefined;
    // Only a literal true counts; 'true' or 1 gives false.
    this.partial = given['partial'] === true;
  }

  isPartial(): boolean {
    return this.partial;
  }
}
