import { entityKinds, type EntityKind, payloadKeys } from '../../shared/protocol/kinds';
import { type Held, held, parseEntity, projectIdIn } from './entity';
import { seenBy } from './presented';
import type { StoredEntity } from './storage';

/** Kinds that go out as they are stored; the others carry the reader's rights, or less than all. */
const personal: ReadonlySet<EntityKind> = new Set(['USER', 'PROJECT', 'PAPER', 'PROJECT_BOARD', 'FOLDER']);

/**
 * An answer with entities, put together from their JSON texts: looking into every one of them, or building them up and
 * writing them out again, would cost several times as much as all the rest.
 */
export class Payload {
  readonly #userId: string;
  readonly #texts = new Map<EntityKind, Map<string, string>>();

  constructor(userId: string) {
    this.#userId = userId;
  }

  has(kind: EntityKind, id: string): boolean {
    return this.#texts.get(kind)?.has(id) ?? false;
  }

  ids(kind: EntityKind): Iterable<string> {
    return this.#texts.get(kind)?.keys() ?? [];
  }

  add(stored: StoredEntity): void {
    const { kind, id, text } = stored;
    let texts = this.#texts.get(kind);
    if (!texts) this.#texts.set(kind, (texts = new Map()));
    if (texts.has(id)) return;
    // Only a task without a board has rights of its own.
    const isPersonal = personal.has(kind) || (kind === 'TASK' && projectIdIn(text) === undefined);
    texts.set(id, isPersonal ? JSON.stringify(seenBy(parseEntity(stored), this.#userId)) : text);
  }

  addAll(entities: Iterable<StoredEntity>): void {
    for (const entity of entities) this.add(entity);
  }

  addHeld(one: Held): void {
    this.add({ kind: one.kind, id: one.entity._id, text: JSON.stringify(one.entity) });
  }

  /** The JSON text of the answer: lists under their payload keys, and whatever else belongs to it. */
  toText(more: Readonly<Record<string, unknown>>, single?: Held): string {
    const members: string[] = [];
    if (single) {
      const text = JSON.stringify(seenBy(held<EntityKind>(single.kind, single.entity), this.#userId));
      members.push(`"${payloadKeys[single.kind].one}":${text}`);
    }
    for (const kind of entityKinds) {
      const texts = this.#texts.get(kind)?.values() ?? [];
      members.push(`"${payloadKeys[kind].many}":[${[...texts].join(',')}]`);
    }
    for (const [name, value] of Object.entries(more)) members.push(`${JSON.stringify(name)}:${JSON.stringify(value)}`);
    return `{${members.join(',')}}`;
  }
}
