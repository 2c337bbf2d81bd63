import { entityKinds, type EntityKind, payloadKeys } from '../../shared/protocol/kinds';
import { type Held, parseEntity, projectIdIn } from './entity';
import { addNamed } from './named';
import { seenBy } from './presented';
import type { StoredEntity } from './storage';
import type { Work } from './work';

/** A text in pieces. */
export type LongText = readonly string[];

/** Kinds that go out as they are stored; the others carry the reader's rights, or less than all. */
const personal: ReadonlySet<EntityKind> = new Set(['USER', 'PROJECT', 'PAPER', 'PROJECT_BOARD', 'FOLDER']);

/**
 * An answer with entities, put together from their JSON texts: looking into every one of them, or building them up and
 * writing them out again, would cost several times as much as all the rest.
 */
export class Payload {
  readonly #texts = new Map<EntityKind, Map<string, string>>();

  constructor(private readonly work: Work) {}

  has(kind: EntityKind, id: string): boolean {
    return this.#texts.get(kind)?.has(id) ?? false;
  }

  ids(kind: EntityKind): Iterable<string> {
    return this.#texts.get(kind)?.keys() ?? [];
  }

  add(stored: StoredEntity): void {
    const { kind, id, text } = stored;
    if (this.has(kind, id)) return;
    // Only a task without a board has rights of its own.
    const isPersonal = personal.has(kind) || (kind === 'TASK' && projectIdIn(text) === undefined);
    this.#put(kind, id, isPersonal ? this.#textOf(parseEntity(stored)) : text);
  }

  addAll(entities: Iterable<StoredEntity>): void {
    for (const entity of entities) this.add(entity);
  }

  addHeld(one: Held): void {
    const { kind, entity } = one;
    if (!this.has(kind, entity._id)) this.#put(kind, entity._id, this.#textOf(one));
  }

  #put(kind: EntityKind, id: string, text: string): void {
    const texts = this.#texts.get(kind);
    if (texts) texts.set(id, text);
    else this.#texts.set(kind, new Map([[id, text]]));
  }

  *#records(single: StoredEntity | undefined): Generator<StoredEntity, void> {
    if (single) yield single;
    for (const [kind, texts] of this.#texts) for (const [id, text] of texts) yield { kind, id, text };
  }

  #textOf(one: Held): string {
    return JSON.stringify(seenBy(this.work, one, this.work.actor.userId));
  }

  /**
   * The JSON text of the answer: lists under their payload keys, with the people whom they name, and whatever else belongs to it. To
   * join its pieces would take as long as all the rest, so that is left to whoever sends them.
   */
  toText(more: Readonly<Record<string, unknown>>, single?: Held): LongText {
    const pieces = ['{'];
    const first = single && { kind: single.kind, id: single.entity._id, text: this.#textOf(single) };
    if (first) pieces.push(`"${payloadKeys[first.kind].one}":${first.text},`);
    addNamed(this.work, this, this.#records(first));
    for (const kind of entityKinds) {
      pieces.push(`"${payloadKeys[kind].many}":[`);
      for (const text of this.#texts.get(kind)?.values() ?? []) pieces.push(text, ',');
      if (pieces.at(-1) === ',') pieces.pop();
      pieces.push('],');
    }
    // What belongs to it never is nothing: every answer has its number.
    pieces.push(JSON.stringify(more).slice(1));
    return pieces;
  }
}
