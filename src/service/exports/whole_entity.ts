import type { EntityKind } from '../../shared/protocol/kinds';
import { attributesOf, type Entity, parseEntity } from '../core/entity';
import { complete } from '../core/shape';
import type { StoredEntity } from '../core/storage';

/** The entity with all that an earlier version has left out because it was empty. */
export function wholeEntity<K extends EntityKind>(kind: K, stored: StoredEntity): Entity<K> {
  const record = { ...attributesOf(parseEntity(stored).entity) };
  complete(kind, record);
  return record as unknown as Entity<K>;
}
