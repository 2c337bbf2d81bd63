import { html, nothing, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { i18n } from '../../../../shared/i18n/current';
import { textOfHtml } from '../../../../shared/html_text';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { rewritePlainNotes } from '../../../model/notes';
import { showWrittenText } from '../../comment/comments';
import { tellForbiddenWhileWriting } from '../../common/lost_words';
import { RichNotes } from '../../editor/rich_notes';
import { editItem, followItem, followRights } from '../../entity/item';
import { drawWriters, Writers } from '../../entity/writers';
import { Input } from '../../input/input';
import { isOnMap, type ItemContext, mayChange } from '../context';

export interface NotesOptions extends ItemContext {
  /** Empty notes are open for typing at once. */
  opensWhenEmpty?: boolean;
}

/** The notes of an item: the formatted ones where it has such, else its plain ones. What is typed is kept when it goes. */
export class NotesTab extends View {
  readonly #options: NotesOptions;
  readonly #writers: Writers;
  #input: Input | undefined;
  /** What the person began from. */
  #before = '';
  #shown = '';

  constructor(options: NotesOptions) {
    super();
    const { entityManager, model } = options;
    this.#options = options;
    this.el.className = 'task-sidebar-text item-notes';
    this.#writers = new Writers(this, {
      entityManager,
      model,
      attribute: 'userIdEditingRichNotes',
      onChange: () => this.requestRender(),
    });
    followItem(this, model, ['description', 'richNotes'], () => this.#follow());
    followRights(this, entityManager, model, () => this.requestRender());
    this.listenTo(Events, 'app:closing', () => this.#input?.onSubmit());
    this.#follow();
    if (options.opensWhenEmpty && !model.hasRichNotes() && !this.hasView('rich')) this.#open();
  }

  /** Notes that stand there are to be read first. */
  focus(): void {
    const rich = this.getView('rich');
    if (rich instanceof RichNotes) rich.focus();
    else this.#input?.focus();
  }

  override remove(): void {
    if (!this.isRemoved) this.#input?.onSubmit();
    super.remove();
  }

  protected override template(): TemplateResult {
    if (this.hasView('rich')) return html`${this.slot('rich')}`;
    if (this.#input) {
      return html`${this.slot('input')}
        <p class="new-line-hint">${i18n.getSingular('New line')} <kbd>Shift+Enter</kbd></p>
        ${drawWriters(this.#writers)}`;
    }
    const mayEdit = mayChange(this.#options);
    const open = ({ target }: Event): void => {
      if (!(target instanceof Element) || target.closest('a')) return;
      this.#open();
      this.focus();
    };
    const empty = mayEdit ? i18n.getSingular('Click to add notes') : i18n.getSingular('No notes');
    return html`<div
        class="notes-text ${mayEdit ? '' : 'disabled'} ${this.#shown ? '' : 'muted'}"
        dir="auto"
        @click=${open}
      >
        <span>${this.#shown ? unsafeHTML(this.#shown) : empty}</span>
      </div>
      ${
        mayEdit
          ? html`<button type="button" class="btn btn-quiet small edit-notes" @click=${open}>
              <i class="icon-edit"></i>${i18n.getSingular('Edit notes')}
            </button>`
          : nothing
      }
      ${drawWriters(this.#writers)}`;
  }

  #follow(): void {
    const { entityManager, model } = this.#options;
    if (this.#input && !this.#before && !this.#input.getText() && model.hasRichNotes()) return this.#giveWay();
    if (model.has('richNotes') && !this.#input && !this.hasView('rich')) {
      this.addView('rich', new RichNotes({ entityManager, model })).render();
    }
    const notes = model.getDescription() ?? '';
    showWrittenText(notes, entityManager, (shown) => {
      if (notes === (model.getDescription() ?? '')) this.#shown = shown;
      this.requestRender();
    });
  }

  #open(): void {
    const { entityManager, model } = this.#options;
    if (!mayChange(this.#options) || this.#input) return;
    const before = (this.#before = model.getDescription() ?? '');
    this.#input = new Input({
      entityManager,
      model,
      initialText: before,
      placeholder: i18n.getSingular('Set notes'),
      isEditing: true,
      isDescriptionInput: true,
      submitOnEnterKey: true,
      allowMentions: false,
      allowEmptyValue: true,
      onChange: () => this.#writers.begin(),
      onBlur: () => this.#writers.end(),
      onCancel: () => this.#close(),
      onSubmit: ({ text }) => {
        this.#close();
        if (text === before || !isOnMap(this.#options)) return;
        if (!mayChange(this.#options)) return tellForbiddenWhileWriting(textOfHtml(text));
        editItem(entityManager, model, rewritePlainNotes(model.get('richNotes'), 'description', text, before));
      },
    });
    this.addView('input', this.#input).render();
    this.requestRender();
  }

  /** An empty field would hide what others have written meanwhile: whoever has the caret in it goes on behind their words. */
  #giveWay(): void {
    const hadFocus = this.#input?.hasFocus;
    this.#close();
    if (!hadFocus) return;
    if (!this.hasView('rich')) this.#open();
    this.focus();
  }

  #close(): void {
    const hadFocus = this.el.contains(document.activeElement);
    this.#input = undefined;
    this.removeView('input');
    this.#writers.end();
    this.#follow();
    this.render();
    if (hadFocus) this.el.querySelector<HTMLElement>('.edit-notes')?.focus();
  }
}
