/*
 * Walks the keys of entityClasses and registers for each a newly built collection, with a callback
 * that makes entities of that kind from attributes.
 */
import type { EntityKind } from '../../shared/protocol/kinds';
import { entityClasses, makeEntity } from '../collection/entity_classes';
import type { HeldEntities } from './held_entities';

/** Gives the entity manager the collections of all kinds. */
export function addAllCollections(entityManager: HeldEntities): void {
  // Object.keys is typed as plain strings, so the cast holds only while every key of entityClasses
  // is a kind.
  for (const kind of Object.keys(entityClasses) as EntityKind[]) addKind(entityManager, kind);
}

function addKind<K extends EntityKind>(entityManager: HeldEntities, kind: K): void {
  const [CollectionClass] = entityClasses[kind];
  entityManager.addCollection(kind, new CollectionClass(), (attributes) => makeEntity(kind, attributes));
}
