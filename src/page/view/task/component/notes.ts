// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import { Cache } from '../../../base/cache/cache';
import { slot } from '../../../base/halvoran/slot';
import { drawHtml } from '../../../base/text/draw_html';
import { linkify } from '../../../base/text/links';
import { nl2br } from '../../../base/text/util';
import { increment, track } from '../../../base/tracking/tracking';
import { rewritePlainNotes } from '../../../model/notes';
import { RichNotes } from '../../editor/rich_notes';
import type { TaskContext } from '../context';
import { TaskField } from './field';

const right = 'task/update/notes';

/** The plain notes of a task, cut at eight lines until more is asked for. Where it has rich notes, those are edited. */
export class TaskNotes extends TaskField<{ 'event:toggled': [] }> {
  readonly #cache: Cache;
  readonly #field = document.createElement('textarea');
  readonly #measurer = new ResizeObserver(() => this.#measure());
  /** What the person began from. */
  #before: string;
  #isEditing = false;
  #isLong = false;
  #isWhole = false;

  constructor(context: TaskContext) {
    super(context, 'task-notes');
    const { entityManager, task } = context;
    const field = this.#field;
    this.#cache = new Cache({ entityManager });
    this.#before = this.#cache.getTaskNoteBaseCache(task.id);
    Object.assign(field, {
      className: 'input',
      dir: 'auto',
      ariaLabel: i18n.getSingular('Notes'),
      value: this.#cache.getTaskAddNoteCache(task.id),
    });
    this.#isEditing = field.value !== '' && context.can(right);
    this.listenToDom(field, 'input', () => this.#cache.updateTaskAddNoteCache(task.id, field.value, this.#before));
    this.listenToDom(field, 'keydown', (event) => {
      const isSaving = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
      if (!isSaving && event.key !== 'Escape') return;
      event.preventDefault();
      this.#end(isSaving);
    });
    this.#measurer.observe(this.el);
    this.own(() => this.#measurer.disconnect());
  }

  get isInUse(): boolean {
    const { notes, richNotes } = this.context.task.attributes;
    return this.#isEditing || richNotes !== null || notes !== '';
  }

  edit(): void {
    const { task } = this.context;
    const rich = this.getView('rich');
    if (!this.context.ask(right)) return;
    if (rich instanceof RichNotes) return rich.editor.focus();
    if (!this.#isEditing) this.#field.value = this.#before = task.get('notes');
    this.#isEditing = true;
    this.render();
    this.trigger('event:toggled');
    this.#field.focus();
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { entityManager, task } = context;
    if (this.#isEditing) {
      return html`${slot(this.#field)}
        <div class="actions">
          <button type="button" class="btn btn-quiet small" @click=${() => this.#end(false)}>
            ${i18n.getSingular('Cancel')}
          </button>
          <button type="button" class="btn btn-primary small" @click=${() => this.#end(true)}>
            ${i18n.getSingular('Save')}
          </button>
        </div>`;
    }
    if (task.get('richNotes') !== null) {
      if (!this.hasView('rich')) this.hold('rich', new RichNotes({ entityManager, model: task }));
      return html`${this.slot('rich')}`;
    }
    const onClick = ({ target }: Event): unknown =>
      (target instanceof Element && target.closest('a')) || (context.can(right) && this.edit());
    const toggle = (): void => {
      this.#isWhole = !this.#isWhole;
      this.render();
    };
    this.after(0, () => this.#measure());
    return html`<p
        class=${classMap({ 'notes-text': true, whole: this.#isWhole, disabled: !context.can(right) })}
        dir="auto"
        @click=${onClick}
      >
        <span>${drawHtml(nl2br(linkify(escapeHtml(task.get('notes')))))}</span>
      </p>
      ${this.#isLong ? html`<button type="button" class="link" @click=${toggle}>${this.#isWhole ? i18n.getSingular('See less') : i18n.getSingular('See more')}</button>` : nothing}`;
  }

  #measure(): void {
    const text = this.el.querySelector('.notes-text:not(.whole)');
    if (!text || this.#isLong === text.scrollHeight > text.clientHeight) return;
    this.#isLong = !this.#isLong;
    this.after(0, () => this.render());
  }

  #end(isSaving: boolean): void {
    const { context } = this;
    const { task } = context;
    const notes = this.#field.value.trim();
    if (isSaving && notes !== task.get('notes')) {
      if (!context.ask(right)) return;
      context.edit(rewritePlainNotes(task.get('richNotes'), 'notes', notes, this.#before), 'Edit Notes');
      track('notes updated');
      increment('#notes updated');
    }
    this.#cache.updateTaskAddNoteCache(task.id);
    this.#isEditing = false;
    this.render();
    this.trigger('event:toggled');
  }
}
