import { html, type TemplateResult } from 'lit-html';
import { updatePatch } from '../../../shared/derive/change';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { InlineEdit } from '../../kit/inline_edit';
import type { Discussion } from '../../model/discussion';

/** A blank name, or the one that it has, writes nothing. */
export function renameChat(store: EntityStore, discussion: Discussion, typed: string): void {
  const name = typed.trim();
  if (name && name !== discussion.get('name'))
    store.updateEntity({ entity: discussion, patches: [updatePatch('name', name)] });
}

/** The title of a chat that may be named: it shows a text of its host's choice, and edits the name. */
export class ChatName extends View<{ save: [name: string]; toggle: [] }> {
  readonly #editor: InlineEdit;
  #title = '';
  #name = '';

  constructor() {
    super();
    const label = i18n.getSingular('Name the chat');
    this.el.className = 'chat-name';
    this.#editor = new InlineEdit(document.createElement('div'), {
      placeholder: label,
      label,
      hasButtons: true,
      onBlur: 'ignore',
      maxLength: 200,
    });
    this.#editor.on('save', (name) => this.trigger('save', name));
    this.#editor.on('hidden', () => {
      this.render().el.querySelector('button')?.focus();
      this.trigger('toggle');
    });
    this.own(() => this.#editor.destroy());
  }

  get isOpen(): boolean {
    return this.#editor.isOpen;
  }

  show(title: string, name: string): HTMLElement {
    [this.#title, this.#name] = [title, name];
    return this.render().el;
  }

  open(): void {
    this.#editor.setValue(this.#name);
    this.#editor.open();
    this.render();
    this.#editor.input?.select();
    this.#editor.input?.focus();
    this.trigger('toggle');
  }

  /** Takes what is being typed. */
  submit(): void {
    if (this.isOpen) this.#editor.submit();
  }

  protected override template(): TemplateResult {
    if (this.isOpen) return html`${this.#editor.el}`;
    return html`<h2>
      <button
        type="button"
        class="clip"
        title=${this.#title}
        aria-description=${i18n.getSingular('Name the chat')}
        @click=${() => this.open()}
      >
        <bdi>${this.#title}</bdi>
      </button>
    </h2>`;
  }
}
