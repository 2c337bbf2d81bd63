import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Cache } from '../../../base/cache/cache';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { letterOf } from '../../../base/shell/letter_of';
import { drawHtml } from '../../../base/text/draw_html';
import { writtenText } from '../../../base/text/entity_names';
import { trimLines } from '../../../base/text/util';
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

/**
 * The notes of an item: the formatted ones where it has such, else its plain ones. What is typed is saved when it goes, and stands
 * there again after a crash.
 */
export class NotesTab extends View {
  readonly #options: NotesOptions;
  readonly #writers: Writers;
  readonly #drafts: Cache;
  #input: Input | undefined;
  /** What was written is saved and shown, and the field has the caret out of sight: whoever types on goes on in it. */
  #isResting = false;
  /** What the person began from. */
  #before = '';
  #isWritten = false;
  /** Where the field has begun a line of its own. */
  #goesOnAt: number | undefined;
  #shown = '';

  constructor(options: NotesOptions) {
    super();
    const { entityManager, model } = options;
    this.#options = options;
    this.#drafts = new Cache({ entityManager });
    this.el.className = 'task-sidebar-text item-notes';
    this.#writers = new Writers(this, {
      entityManager,
      model,
      attribute: 'userIdEditingRichNotes',
      onChange: () => this.requestRender(),
    });
    followItem(this, model, ['description', 'richNotes'], () => this.#follow());
    followRights(this, entityManager, model, () => this.requestRender());
    this.listenTo(Events, 'app:closing', () => this.#save());
    this.listenToDom(this.el, 'keydown', (event) => this.#isResting && this.#onKeyAtRest(event), { capture: true });
    if (this.#hasDraft) this.#open();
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
    if (!this.isRemoved) this.#save();
    super.remove();
  }

  protected override template(): TemplateResult {
    if (this.hasView('rich')) return html`${this.slot('rich')}`;
    const isOpen = this.#input !== undefined && !this.#isResting;
    return html`${isOpen ? nothing : this.#drawNotes()}
      <div class=${this.#isResting ? 'screen-reader-only' : ''}>${this.slot('input')}</div>
      ${isOpen ? html`<p class="new-line-hint">${i18n.getSingular('New line')} <kbd>Shift+Enter</kbd></p>` : nothing}
      ${drawWriters(this.#writers)}`;
  }

  #drawNotes(): TemplateResult {
    const mayEdit = mayChange(this.#options);
    const open = ({ target }: Event): void => {
      if (!(target instanceof Element) || target.closest('a')) return;
      this.#open();
      this.focus();
    };
    const empty = mayEdit ? i18n.getSingular('Click to add notes') : i18n.getSingular('No notes');
    const classes = `btn btn-quiet small edit-notes ${this.#isResting ? 'focus' : ''}`;
    return html`<div
        class="notes-text ${mayEdit ? '' : 'disabled'} ${this.#shown ? '' : 'muted'}"
        dir="auto"
        @click=${open}
      >
        <span>${this.#shown ? drawHtml(this.#shown) : empty}</span>
      </div>
      ${
        mayEdit
          ? html`<button type="button" class=${classes} tabindex=${this.#isResting ? -1 : nothing} @click=${open}>
              <i class="icon-edit"></i>${i18n.getSingular('Edit notes')}
            </button>`
          : nothing
      }`;
  }

  #follow(): void {
    const { entityManager, model } = this.#options;
    const isOutdated = this.#before !== (model.getDescription() ?? '') || model.has('richNotes');
    if (this.#isResting && isOutdated) {
      this.#close();
      return this.#rest();
    }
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

  #open(goesOnAt?: number): void {
    const { entityManager, model } = this.#options;
    if (!mayChange(this.#options) || (this.#input && !this.#isResting)) return;
    this.#end();
    this.#before = model.getDescription() ?? '';
    this.#isWritten = this.#hasDraft;
    this.#goesOnAt = goesOnAt;
    this.#input = new Input({
      entityManager,
      model,
      initialText: this.#before,
      editedId: model.id,
      goesOnAt,
      placeholder: i18n.getSingular('Set notes'),
      isEditing: true,
      isDescriptionInput: true,
      submitOnEnterKey: true,
      allowMentions: false,
      allowEmptyValue: true,
      onChange: () => {
        this.#isWritten = true;
        this.#show();
        this.#writers.begin();
      },
      onBlur: () => this.#onBlur(),
      onCancel: () => this.#close(),
      onEscape: () => this.#save(),
      onSubmit: () => {
        const place = (!this.#isWritten && this.#goesOnAt) || this.#input?.caret;
        const caret = this.#input?.hasFocus ? place : undefined;
        this.#save();
        if (caret !== undefined) this.#rest(caret);
      },
    });
    this.addView('input', this.#input).render();
    this.requestRender();
  }

  get #hasDraft(): boolean {
    const { model } = this.#options;
    const draft = this.#drafts.getTaskAddNoteCache(model.id).trim();
    return draft !== '' && draft !== model.getDescription()?.trim();
  }

  #save(): void {
    if (!this.#input || this.#isResting) return;
    const { entityManager, model } = this.#options;
    const [text, before, isWritten] = [this.#input.getText(), this.#before, this.#isWritten];
    this.#close();
    // An undo may bring the item back, and its notes are then as they were left.
    if (!isWritten || !isOnMap(this.#options)) return;
    if (text !== trimLines(before)) {
      if (mayChange(this.#options))
        editItem(entityManager, model, rewritePlainNotes(model.get('richNotes'), 'description', text, before));
      else tellForbiddenWhileWriting(writtenText(entityManager, text), model);
    }
    // Not before they are safe.
    this.#drafts.updateTaskAddNoteCache(model.id);
  }

  /** Only a field takes dead keys and input methods. So the caret stays in one, where the button seems to have the focus. */
  #rest(caret = Infinity): void {
    if (!this.hasView('rich')) this.#open(caret);
    this.#isResting = this.#input !== undefined;
    this.render();
    this.focus();
  }

  #show(): void {
    if (!this.#isResting) return;
    this.#isResting = false;
    this.render();
  }

  /** What moves the caret shows it. Some keys are meant for the button, and for what lies around it. */
  #onKeyAtRest(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, isComposing } = event;
    const isForButton = key === 'Escape' || ((ctrlKey || metaKey) && /^[yz]$/.test(letterOf(event)));
    if (isComposing) return;
    if (/^(Arrow|Page|Home|End)/.test(key)) return this.#show();
    if (key !== 'Enter' && !isForButton) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isForButton) return this.#show();
    this.#close();
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', event));
  }

  #onBlur(): void {
    this.#writers.end();
    // Not while the editor is still busy with it. A window that loses the focus keeps it here.
    this.after(0, () => this.#isResting && !this.#input?.hasFocus && this.#close());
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
    const hadFocus = this.getView('input')?.el.contains(document.activeElement);
    this.#end();
    this.#writers.end();
    this.#follow();
    this.render();
    if (hadFocus) this.el.querySelector<HTMLElement>('.edit-notes')?.focus();
  }

  #end(): void {
    this.#isResting = false;
    this.#input = undefined;
    this.removeView('input');
  }
}
