import type { EntityKind } from '../../shared/protocol/kinds';
import { type Entity, parseEntity } from '../core/entity';
import type { StoredEntity } from '../core/storage';

/** For whoever knows the kind from the question that was asked. */
export const wholeEntity = <K extends EntityKind>(_kind: K, stored: StoredEntity): Entity<K> =>
  parseEntity(stored).entity as Entity<K>;
