import { type EntityKind, entityKinds } from '../../shared/protocol/kinds';
import type { ClientMessageType } from '../../shared/protocol/message';
import { patchedAttributes } from '../../shared/protocol/patch';
import { Emitter } from '../base/halvoran/emitter';
import type { User } from '../model/user';
import type {
  AddEntityOptions,
  AnyEntity,
  CustomMessage,
  Entities,
  EntityStore,
  ModelOf,
  UpdateEntityOptions,
} from './entities';
import { entityClasses, makeEntity } from './entity_classes';

/** Entities without a service, local stores and undo, for samples, and for tests of whatever changes them. Notes what was asked of it. */
export class MemoryStore implements EntityStore {
  user: User | undefined;
  /** There is nothing besides. */
  readonly needs = Object.assign(new Emitter<{ changed: [] }>(), {
    isCutOff: false,
    tasks: () => true,
    branchesOf: () => true,
    contentsOf: () => true,
  });
  readonly updates: UpdateEntityOptions[] = [];
  readonly messages: CustomMessage<ClientMessageType>[] = [];
  readonly texts = new Map<string, string>();
  readonly #collections = new Map<EntityKind, unknown>(entityKinds.map((kind) => [kind, new entityClasses[kind][0]()]));
  #batches = 0;

  /** Signs somebody in when a record is given. */
  constructor(user?: Partial<User['attributes']>) {
    if (user) this.user = this.put('USER', user);
  }

  /** Holds an entity that was there before. */
  put<K extends EntityKind>(kind: K, attributes: Partial<ModelOf<K>['attributes']>): ModelOf<K> {
    const model = makeEntity(kind, attributes);
    const collection = this.getCollection(kind) as unknown as { add(model: AnyEntity, origin: 'load'): void };
    collection.add(model, 'load');
    return model;
  }

  getCollection<K extends EntityKind>(kind: K): Entities[K] {
    return this.#collections.get(kind) as Entities[K];
  }

  addEntity<K extends EntityKind>({ entityType, attributes }: AddEntityOptions<K>): ModelOf<K> {
    return this.put(entityType, attributes);
  }

  updateEntity(options: UpdateEntityOptions): void {
    this.updates.push(options);
    const { entity, patches, silent: isSilent = false } = options;
    const changed = patchedAttributes({ ...entity.attributes }, patches);
    (entity as { set(values: object, options: object): unknown }).set(changed, { isSilent });
  }

  retrieveEntity<K extends EntityKind>(options: {
    type: K;
    id: string;
    success: (entity: ModelOf<K>) => void;
    error?: () => void;
  }): void {
    const entity = this.getCollection(options.type).get(options.id) as ModelOf<K> | undefined;
    if (entity) options.success(entity);
    else options.error?.();
  }

  beginBatch(): string {
    return `batch-${++this.#batches}`;
  }

  addBatchItemOrRollback({ addItem }: { addItem: () => unknown }): boolean {
    addItem();
    return true;
  }

  commitBatch({ persistToDbCallback }: { persistToDbCallback?: () => void }): string[] {
    persistToDbCallback?.();
    return [];
  }

  beginCompoundUpdate(): void {}

  endCompoundUpdate(): void {}

  queueCustomMessage<T extends ClientMessageType>(message: CustomMessage<T>): void {
    this.messages.push(message as unknown as CustomMessage<ClientMessageType>);
  }

  getStorage(): { get(key: string): string | null; remove(key: string): void } {
    return { get: (key) => this.texts.get(key) ?? null, remove: (key) => void this.texts.delete(key) };
  }
}
