/*
 * Describes where the former client of each supported platform kept its messages, and turns a row
 * of its table into a document for the store. The function of each platform only maps column
 * names; createMessage() then checks and converts for both. A row that can't be used gives
 * undefined, which migrateTable() skips without keeping the file for another try.
 */
import type { StoreDocument } from '../../shared/bridge/values';
import { isRecord } from '../../shared/json';

/** Where a former client kept its messages, below the folder of all applications' data. */
export interface LegacySource {
  file: string;
  /**
   * Put into the SELECT between double quotes, so it must not contain one.
   */
  table: string;
  migrateRecord: (row: Record<string, unknown>) => StoreDocument | undefined;
}

/**
 * Keyed by platform id; migrateDatabase() does nothing for one that is missing here.
 */
export const legacySources: Record<string, LegacySource> = {
  darwin: {
    file: 'com.halvoran.Halvoran/Halvoran.sqlite',
    table: 'ZMESSAGE',
    migrateRecord: migrateMacRecord,
  },
  win32: {
    file: 'Halvoran/halvoran-reload-storage-release.db',
    table: 'ClientMessage',
    migrateRecord: migrateWindowsRecord,
  },
};

export function migrateMacRecord(row: Record<string, unknown>): StoreDocument | undefined {
  return createMessage({
    userId: row['ZMUSERID'],
    data: row['ZMDATA'],
    delivered: row['ZMDELIVERED'],
    timestamp: row['ZMTIMESTAMP'],
    _id: row['ZMID'],
    type: row['ZMTYPE'],
  });
}

export function migrateWindowsRecord(row: Record<string, unknown>): StoreDocument | undefined {
  return createMessage({
    userId: row['UserId'],
    data: row['SerializedData'],
    delivered: row['Sent'],
    timestamp: row['SentAt'],
    _id: row['Id'],
    type: row['Type'],
  });
}

interface LegacyMessage {
  userId: unknown;
  data: unknown;
  delivered: unknown;
  timestamp: unknown;
  _id: unknown;
  type: unknown;
}

/** None for a row without a readable time or data. */
function createMessage(row: LegacyMessage): StoreDocument | undefined {
  const data = parseRecord(row.data);
  const timestamp = parseInstant(row.timestamp);
  if (data === undefined || timestamp === undefined) return undefined;
  const { userId, delivered, _id, type } = row;
  const message = { userId, data, delivered, timestamp, _id, type };
  // What the service already has must not be sent again.
  return isTrue(delivered) ? { ...message, sent: true, sentAt: timestamp } : message;
}

function parseRecord(text: unknown): Record<string, unknown> | undefined {
  if (typeof text !== 'string') return undefined;
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

function parseInstant(value: unknown): string | undefined {
  // Null has to stop here: new Date(null) would be the start of 1970.
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const instant = new Date(value);
  // toISOString() throws on an invalid date, hence the test. 1577934245006 gives
  // 2020-01-02T03:04:05.006Z.
  return Number.isNaN(instant.getTime()) ? undefined : instant.toISOString();
}

function isTrue(value: unknown): boolean {
  // Other values, null included, count as not delivered, so the message gets no sent mark.
  return value === 1 || value === true || value === 'true' || value === '1';
}
