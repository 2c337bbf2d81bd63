import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { followItem, type Item, mayUpdate } from './item';

/** Until then whoever still writes has answered that somebody else has stopped. */
const answerMs = 1000;

export interface WritersOptions {
  entityManager: EntityStore;
  model: Item;
  /** Which mark stands for the text. */
  attribute: 'userIdEditing' | 'userIdEditingRichNotes';
  onChange: () => void;
}

/**
 * Who writes in the same text. The mark on the item has room for one, so whoever writes there answers each new writer with their own
 * mark, and marks the text again when somebody takes the mark away. The service does that for people who are gone.
 */
export class Writers {
  /** By person: whether the mark has told of them since it was taken away. */
  readonly #others = new Map<string, boolean>();
  readonly #options: WritersOptions;
  #isWriting = false;

  constructor(
    private readonly host: Pick<View, 'listenTo' | 'own' | 'after'>,
    options: WritersOptions,
  ) {
    this.#options = options;
    const { model, attribute } = options;
    followItem(host, model, [attribute], () => this.#follow());
    host.own(() => this.end());
    // A window that was ended in the middle of writing has left its mark.
    if (this.#marked === this.#me) this.#mark(null);
    else if (this.#marked) this.#others.set(this.#marked, true);
  }

  get others(): User[] {
    const users = this.#options.entityManager.getCollection('USER');
    return [...this.#others.keys()].flatMap((id) => users.get(id) ?? []);
  }

  begin(): void {
    if (this.#isWriting) return;
    this.#isWriting = true;
    this.#mark(this.#me);
  }

  end(): void {
    if (!this.#isWriting) return;
    this.#isWriting = false;
    this.#mark(null);
  }

  get #me(): string | null {
    return this.#options.entityManager.user?.id ?? null;
  }

  get #marked(): string | null {
    const { model, attribute } = this.#options;
    const id: unknown = Reflect.get(model.attributes, attribute);
    return typeof id === 'string' ? id : null;
  }

  #mark(userId: string | null): void {
    const { entityManager, model, attribute } = this.#options;
    if (model.isDeleted() || !mayUpdate(entityManager, model)) return;
    const patches = new PatchBuilder().update(attribute, userId).getPatches();
    entityManager.updateEntity({ entity: model, patches, undoable: false });
  }

  #follow(): void {
    const id = this.#marked;
    if (id === this.#me) return;
    if (id) {
      const isKnown = this.#others.get(id);
      this.#others.set(id, true);
      if (!isKnown && this.#isWriting) this.#mark(this.#me);
    } else {
      for (const other of this.#others.keys()) this.#others.set(other, false);
      this.host.after(answerMs, () => this.#dropSilent());
      if (this.#isWriting) this.#mark(this.#me);
    }
    this.#options.onChange();
  }

  #dropSilent(): void {
    for (const [id, isHeard] of this.#others) if (!isHeard) this.#others.delete(id);
    this.#options.onChange();
  }
}

/** A line that is there before anybody writes: only so do screen readers tell of it. */
export const drawWriters = ({ others }: Writers): TemplateResult =>
  html`<div class="writers" role="status">
    ${others.map(
      (user) =>
        html`<p>
          ${drawFace(user, { size: 20, isDecorative: true })}${i18n.getSingular('{{name}} is writing', { name: user.getDisplayName() })}
        </p>`,
    )}
  </div>`;
