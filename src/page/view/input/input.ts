import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import type { Markup } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { mergedText } from '../../../shared/merged_text';
import type { Right } from '../../../shared/protocol/rights';
import { Cache } from '../../base/cache/cache';
import { Events } from '../../base/halvoran/events';
import { slot } from '../../base/halvoran/slot';
import { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import { trimLines } from '../../base/text/util';
import type { AnyEntity, EntityStore } from '../../collection/entities';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { Popup } from '../../kit/popover';
import { hasPermission } from '../../model/permissions/permissions';
import type { User } from '../../model/user';
import { hearsWhyNot } from '../attachment/rights';
import { drawTool } from '../common/tool_button';
import { askForLink } from '../editor/link_prompt';
import type { MarkupEditor, TextFormat } from '../editor/markup_editor';
import { openEmojiPicker } from '../emoji/emoji_picker';
import { attachEntries, type AttachmentKind } from './attach_menu';
import { findMentionable } from './mentionable';
import { drawPendingRows, type PendingRow } from './pending_rows';

export const editorCode = lazy(() => import('../editor/markup_editor'));

export interface Submission {
  text: Markup;
  notifiedUsers: { userId: string }[];
}

export interface InputOptions {
  entityManager: EntityStore;
  /** What the text belongs to: its people are offered behind "@". */
  model?: AnyEntity | undefined;
  /** Entity markup, or plain text in the format "plainText". */
  initialText?: string | null | undefined;
  initialMention?: User | undefined;
  /** Begins with the caret on a new line, below that of this place. */
  goesOnAt?: number | undefined;
  format?: TextFormat;
  placeholder?: string | undefined;
  /** Keeps what is typed for the thing with this id, also over a restart, until it is sent. */
  draftId?: string | undefined;
  /** The same for changes of the text with this id. What others have written in it meanwhile stays. */
  editedId?: string | undefined;
  /** It changes a text that exists: it has Save and Cancel, and does not empty. */
  isEditing?: boolean | undefined;
  /** It edits notes or a description, and begins higher. */
  isDescriptionInput?: boolean;
  autoFocus?: boolean | undefined;
  /** Otherwise Enter begins a new line, and Ctrl or Cmd with Enter submits. */
  submitOnEnterKey?: boolean | undefined;
  singleLine?: boolean;
  allowMentions?: boolean;
  /** Who is offered behind "@" in place of the model's people. */
  findPeople?: () => readonly User[];
  allowEmojis?: boolean;
  /** The attach menu leaves these out. */
  withoutKinds?: readonly AttachmentKind[];
  allowAttachments?: boolean | undefined;
  /** Asked before anything is attached; with `tellsWhy` the person has asked for it, and a refusal should say why. */
  mayAttach?: ((tellsWhy: boolean) => boolean) | undefined;
  allowEmptyValue?: boolean;
  /** Without this right in the model's own permissions the text is read only. */
  permission?: Right | undefined;
  attachments?: readonly PendingRow[];
  /** False says that the text was not taken: it stays. */
  onSubmit?: ((submission: Submission) => unknown) | undefined;
  onCancel?: (() => void) | undefined;
  /** In place of cancelling. */
  onEscape?: (() => void) | undefined;
  onChange?: (() => void) | undefined;
  onFocus?: (() => void) | undefined;
  onBlur?: (() => void) | undefined;
  onPasteFiles?: ((files: File[]) => void) | undefined;
  onClickAddAttachment?: ((kind: AttachmentKind, link?: { name: string; url: string }) => void) | undefined;
  onRemoveAttachment?: ((id: string) => void) | undefined;
  /** The arrow up was pressed in the empty box. */
  onEditPreviousMessage?: (() => void) | undefined;
  onAddTask?: (() => void) | undefined;
}

/** The box in which comments, messages and plain notes are written, with mentions, emoji and attachments. */
export class Input extends View {
  readonly #options: InputOptions;
  readonly #cache: Cache;
  #editor: MarkupEditor | undefined;
  #popup: Popup | undefined;
  #placeholder: string;
  #attachments: readonly PendingRow[];
  #isOnline = true;
  #isUploading = false;
  #isReadOnly: boolean;
  #isStarted = false;

  constructor(options: InputOptions) {
    super();
    const { entityManager, model, permission } = options;
    if (!entityManager) throw new Error('entityManager is required');
    this.#options = options;
    this.#cache = new Cache({ entityManager });
    this.#placeholder = options.placeholder ?? i18n.getSingular('Add comment');
    this.#attachments = options.attachments ?? [];
    const rights = model && 'permissions' in model.attributes ? model.attributes.permissions : undefined;
    this.#isReadOnly = Boolean(permission && rights && !hasPermission(permission, rights));
    this.el.className = 'rich-input';
    this.listenTo(Events, 'app:network', (state) => this.setOnlineStatus(state === 'online'));
    this.own(() => {
      this.#popup?.close();
      this.#editor?.destroy();
      Events.trigger('input:focus:change', false);
    });
  }

  override render(): this {
    super.render();
    if (this.#isStarted) return this;
    this.#isStarted = true;
    editorCode.use(({ MarkupEditor }) => {
      if (this.isRemoved) return;
      this.#editor = this.#makeEditor(MarkupEditor);
      super.render();
    });
    if (this.#options.autoFocus) this.focus();
    return this;
  }

  getComponent(): this {
    return this;
  }

  /** In its format, without the white space at its ends. */
  getText(): Markup {
    if (!this.#editor) return trimLines(this.#firstText());
    return this.#editor.isEmpty ? '' : trimLines(this.#editor.getValue());
  }

  /** Replaces what was typed. */
  setText(text: string): void {
    this.#editor?.setValue(text);
    this.#onChange();
  }

  get hasFocus(): boolean {
    return this.#editor?.hasFocus ?? false;
  }

  get caret(): number | undefined {
    return this.#editor?.caret;
  }

  focus(): void {
    this.focusSoon(
      () => this.#editor?.el,
      () => this.#editor?.focus(),
    );
  }

  /** Hands over what has been typed, if there is something to hand over. */
  onSubmit(): void {
    const editor = this.#editor;
    if (!editor || !this.#maySubmit) return;
    const answer = this.#options.onSubmit?.({ text: this.getText(), notifiedUsers: editor.getNotifiedUsers() });
    if (answer === false) return;
    // Its owner may have closed it on taking the text.
    if (this.isRemoved || this.#options.isEditing) this.#keepDraft('');
    else this.setText('');
  }

  showEmojiPicker(): void {
    this.#popup = openEmojiPicker(this.el.querySelector('.input-emoji') ?? this.el, (emoji) => {
      this.#editor?.insertText(emoji);
      this.focus();
    });
  }

  updatePlaceholder(placeholder: string): void {
    this.#placeholder = placeholder;
    this.#editor?.setPlaceholder(placeholder);
  }

  updateAttachments(attachments: readonly PendingRow[]): void {
    this.#attachments = attachments;
    this.requestRender();
  }

  updateAreAttachmentsUploading(isUploading: boolean): void {
    this.#isUploading = isUploading;
    this.requestRender();
  }

  setOnlineStatus(isOnline: boolean): void {
    this.#isOnline = isOnline;
  }

  setReadOnly(isReadOnly: boolean): void {
    this.#isReadOnly = isReadOnly;
    this.#editor?.setReadOnly(isReadOnly);
    this.requestRender();
  }

  protected override template(): TemplateResult {
    const { isEditing = false, isDescriptionInput = false, onAddTask, onRemoveAttachment } = this.#options;
    const tool = { className: '', isDisabled: this.#isReadOnly };
    const classes = { 'editor-wrapper': true, 'read-only': this.#isReadOnly, description: isDescriptionInput };
    return html`<div class=${classMap(classes)} @mousedown=${this.#onPress}>
        ${drawPendingRows(this.#attachments, onRemoveAttachment)}
        <div class="input-line">
          ${
            this.#mayAttach || onAddTask
              ? drawTool('plus', i18n.getSingular('Attach'), (button) => this.#openAttachMenu(button), tool)
              : nothing
          }
          <div class="input-text">${slot(this.#editor?.el)}</div>
          ${
            this.#hasEmoji
              ? drawTool('smile', i18n.getSingular('Emoji'), () => this.showEmojiPicker(), {
                  ...tool,
                  className: 'input-emoji',
                })
              : nothing
          }
          ${isEditing ? nothing : this.#drawSend()}
        </div>
      </div>
      ${isEditing && !this.#isReadOnly ? this.#drawActions() : nothing}`;
  }

  #drawSend(): TemplateResult {
    const label = this.#isUploading ? i18n.getSingular('Waiting for the upload') : i18n.getSingular('Send');
    const send = (): void => {
      this.onSubmit();
      this.focus();
    };
    return html`<button
      type="button"
      class="btn btn-primary btn-icon input-send"
      title=${label}
      aria-label=${label}
      ?disabled=${!this.#maySubmit}
      @click=${send}
    >
      <i class="icon-send"></i>
    </button>`;
  }

  #drawActions(): TemplateResult {
    const { onCancel } = this.#options;
    return html`<div class="input-actions" @mousedown=${(event: Event) => event.preventDefault()}>
      ${
        onCancel
          ? html`<button type="button" class="btn btn-quiet small" @click=${() => this.#cancel()}>
              ${i18n.getSingular('Cancel')}
            </button>`
          : nothing
      }
      <button type="button" class="btn btn-primary small" ?disabled=${!this.#maySubmit} @click=${() => this.onSubmit()}>
        ${i18n.getSingular('Save')}
      </button>
    </div>`;
  }

  get #mayAttach(): boolean {
    const { allowAttachments = false, entityManager, mayAttach, model } = this.#options;
    return allowAttachments && ((mayAttach?.(false) ?? true) || hearsWhyNot(entityManager, model));
  }

  get #hasEmoji(): boolean {
    return this.#options.allowEmojis ?? true;
  }

  get #maySubmit(): boolean {
    if (this.#isReadOnly || this.#isUploading || !this.#editor) return false;
    return !this.#editor.isEmpty || this.#attachments.length > 0 || this.#options.allowEmptyValue === true;
  }

  #firstText(): string {
    const { draftId, editedId = '', initialText } = this.#options;
    const first = initialText ?? '';
    if (draftId) return this.#cache.getTaskAddCommentCache(draftId) || first;
    const edited = this.#cache.getTaskAddNoteCache(editedId);
    return edited ? String(mergedText(this.#cache.getTaskNoteBaseCache(editedId), edited, first)) : first;
  }

  #makeEditor(Editor: typeof MarkupEditor): MarkupEditor {
    const options = this.#options;
    const { entityManager, model, format = 'xml', allowMentions = true } = options;
    const tellFocus = (hasFocus: boolean): void => {
      Events.trigger('input:focus:change', hasFocus);
      if (!this.isRemoved) (hasFocus ? options.onFocus : options.onBlur)?.();
    };
    return new Editor({
      format,
      text: this.#firstText(),
      mention: options.initialMention,
      nameOf: (id) => entityManager.getCollection('USER').get(id)?.getDisplayName(),
      goesOnAt: options.goesOnAt,
      placeholder: this.#placeholder,
      isReadOnly: this.#isReadOnly,
      isSingleLine: options.singleLine,
      hasEmoji: this.#hasEmoji,
      findPeople:
        options.findPeople ??
        (allowMentions && format === 'xml' ? () => findMentionable(entityManager, model) : undefined),
      onChange: () => this.#onChange(),
      onFocus: () => tellFocus(true),
      onBlur: () => tellFocus(false),
      onKeyDown: (event) => this.#onKeyDown(event),
      onPasteFiles: options.allowAttachments ? options.onPasteFiles : undefined,
    });
  }

  #onChange(): void {
    this.#keepDraft(this.#editor?.isEmpty ? '' : this.#editor?.getValue());
    this.requestRender();
    this.#options.onChange?.();
  }

  #keepDraft(text: string | undefined): void {
    const { draftId, editedId, initialText } = this.#options;
    if (draftId) this.#cache.updateTaskAddCommentCache(draftId, text);
    if (editedId) this.#cache.updateTaskAddNoteCache(editedId, text, initialText ?? '');
  }

  #cancel(): void {
    this.#keepDraft('');
    this.#options.onCancel?.();
  }

  #onKeyDown({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
    const { submitOnEnterKey, singleLine, onCancel, onEscape, onEditPreviousMessage } = this.#options;
    if (key === 'Enter' && (ctrlKey || metaKey || singleLine || (submitOnEnterKey && !shiftKey))) this.onSubmit();
    else if (key === 'Escape' && onEscape) onEscape();
    else if (key === 'Escape' && onCancel) this.#cancel();
    else if (key === 'ArrowUp' && onEditPreviousMessage && !this.#editor?.getText()) onEditPreviousMessage();
    else return false;
    return true;
  }

  /** The whole box is a way into the text. */
  readonly #onPress = (event: MouseEvent): void => {
    if (event.target instanceof Element && event.target.closest('.text-editor, .pending-attachments')) return;
    event.preventDefault();
    this.focus();
  };

  #openAttachMenu(button: Element): void {
    const { entityManager, onClickAddAttachment, onAddTask } = this.#options;
    const choose = (kind: AttachmentKind): void => {
      if (kind !== 'link') return onClickAddAttachment?.(kind);
      this.#popup = askForLink(button, {
        onLink: (link) => {
          onClickAddAttachment?.(kind, link);
          this.focus();
        },
      });
    };
    const entries: MenuEntry[] = this.#mayAttach
      ? attachEntries(entityManager, choose, { isOnline: this.#isOnline, without: this.#options.withoutKinds })
      : [];
    if (onAddTask) entries.push({ icon: 'tasks', label: i18n.getSingular('Task'), run: onAddTask });
    this.#popup = openMenu(button, entries, { placement: 'top-start' });
  }
}
