/*
 * Shows texts of a board and lets them be edited in place. PlainTextField keeps one InlineEdit for
 * its whole life, while MarkupField makes an Input when its button is pressed and drops it on
 * submit or cancel. Both read the text from the board at each render and ask form.may() whether it
 * can be edited; if not, drawFixed() shows it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { View } from '../../../base/halvoran/view';
import { writtenText } from '../../../base/text/entity_names';
import { InlineEdit } from '../../../kit/inline_edit';
import { followPeople } from '../../avatar/face_template';
import { Input } from '../../input/input';
import type { SettingsForm } from './form';

interface TextOptions<N> {
  name: N;
  /** Stands in place of an empty text. */
  empty: string;
  /** Stands in the empty field. */
  prompt: string;
}

interface PlainTextOptions extends TextOptions<'name' | 'url'> {
  /**
   * Gives the message to show when a text is refused, or undefined when it is accepted.
   */
  validate?: ((text: string) => string | undefined) | undefined;
  save: (text: string) => void;
}

/** One line of a board's settings that is edited where it stands. */
export class PlainTextField extends View {
  readonly #editor: InlineEdit;

  constructor(
    private readonly form: SettingsForm,
    private readonly options: PlainTextOptions,
  ) {
    super();
    const { name, empty, prompt, validate, save } = options;
    this.el.className = `board-text keeps-short board-${name}`;
    this.#editor = new InlineEdit(document.createElement('div'), {
      placeholder: empty,
      opensOnClick: true,
      ...(validate && { validate }),
    });
    // The editor's own placeholder is the text for an empty value; the field gets its separate
    // prompt each time it is shown.
    this.#editor.on('shown', (field) => (field.placeholder = prompt));
    // The render after saving compares the editor with the board again, which restores the old
    // text if save() did not take the new one.
    this.#editor.on('save', (text) => {
      save(text);
      this.render();
    });
    // The editor is not added as a child view, so its end has to be tied to this view by hand.
    this.own(() => this.#editor.destroy());
  }

  protected override template(): TemplateResult {
    const { name, empty } = this.options;
    const text = this.form.board.attributes[name] ?? '';
    // The editor is set only when it differs from the board, so a render without a change leaves
    // it alone.
    if (text !== this.#editor.value) this.#editor.setValue(text);
    return this.form.may(name) ? html`${this.#editor.el}` : drawFixed(text, empty);
  }
}

/** The description of a board, in which people can be mentioned. */
export class MarkupField extends View {
  #input: Input | undefined;

  constructor(
    private readonly form: SettingsForm,
    private readonly options: TextOptions<'description' | 'caption'>,
  ) {
    super();
    this.el.className = 'board-text keeps-short board-description';
    // The text can mention people, so a change to them asks for a new render.
    followPeople(this, form.store, () => this.requestRender());
  }

  /** What is typed when the dialog closes is kept. */
  save(): void {
    // Does nothing while no input is open.
    this.#input?.onSubmit();
  }

  #open(): void {
    const { form } = this;
    const { name, prompt } = this.options;
    // The text at opening is kept for comparison. Submitting it unchanged writes nothing, and
    // clearing 'Notes' passes null instead of an empty string.
    const before = form.board.attributes[name] ?? '';
    const input = new Input({
      entityManager: form.store,
      model: form.board,
      initialText: before,
      placeholder: prompt,
      autoFocus: true,
      isEditing: true,
      submitOnEnterKey: true,
      singleLine: true,
      allowEmojis: false,
      allowEmptyValue: true,
      onCancel: () => this.#close(),
      onSubmit: ({ text }) => {
        if (text !== before) form.rewrite(name, text || null, before);
        this.#close();
      },
    });
    // The field must be set before render(), because template() picks the input slot by it. The
    // input is rendered last, once its slot is in place.
    this.#input = this.replaceView('input', input);
    this.render();
    input.render();
  }

  /**
   * Focus is noted before the input goes, since removing it would lose that knowledge. Only if
   * focus was inside does the button that render() brings back receive it.
   */
  #close(): void {
    const hadFocus = this.el.contains(document.activeElement);
    this.#input = undefined;
    this.removeView('input');
    this.render();
    if (hadFocus) this.el.querySelector('button')?.focus();
  }

  protected override template(): TemplateResult {
    const { name, empty } = this.options;
    const text = writtenText(this.form.store, this.form.board.attributes[name] ?? '');
    if (!this.form.may(name)) return drawFixed(text, '');
    if (this.#input) return html`${this.slot('input')}`;
    return html`<div class="editable editable-click">
      <button
        type="button"
        class="editable-text ${text ? '' : 'editable-empty'}"
        dir="auto"
        @click=${() => this.#open()}
      >
        ${text || empty}
      </button>
    </div>`;
  }
}

/**
 * A text of more than 100 characters can be reached with the Tab key; one of exactly 100 cannot.
 */
const drawFixed = (text: string, empty: string): TemplateResult =>
  html`<div class="editable">
    <bdi class="editable-text ${text ? '' : 'editable-empty'}" tabindex=${text.length > 100 ? 0 : nothing}
      >${text || empty}</bdi
    >
  </div>`;
