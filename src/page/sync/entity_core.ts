import type { EntityKind } from '../../shared/protocol/kinds';
import type { EditContext } from './edit_context';
import type { EntityRecords } from './entity_records';
import type { OutboundMessageManager } from './outbound_message_manager';
import type { RecordDatabases } from './record_databases';

/** What the parts of the entity manager share. */
export interface EntityCore {
  readonly records: EntityRecords;
  readonly context: EditContext;
  readonly databases: RecordDatabases<EntityKind>;
  readonly outbound: OutboundMessageManager;
  /** To be called with the number of every answer that entities are taken from, and with 0 once none is ahead. */
  readonly noteAnswer: (sequenceNumber: number) => void;
}
