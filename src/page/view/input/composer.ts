import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { makeDropZone } from '../../kit/drop_zone';
import type { Stamp } from '../../sync/upload/attachments';
import { mayUpload } from '../attachment/rights';
import { type AttachmentStore, chooseAttachments, linkDraft } from '../attachment/sources';
import { Input, type InputOptions, type Submission } from './input';
import { PendingAttachments, type PictureSizes } from './pending_attachments';

/** One time stamps the text and all its attachments. */
export interface Composed extends Submission, Stamp {
  attachments: AttachmentEntry[];
}

type OwnOptions = 'onSubmit' | 'onPasteFiles' | 'onClickAddAttachment' | 'onRemoveAttachment' | 'attachments';

export interface ComposerOptions extends Omit<InputOptions, OwnOptions> {
  entityManager: AttachmentStore;
  /** False says that it was not taken: text and attachments stay. */
  onSend: (composed: Composed) => unknown;
  dropText?: string;
  /** Also while attachments wait. */
  keepsPlaceholder?: boolean;
  pictureSizes?: PictureSizes;
  /** Attachments stand by where they come from, not in the order in which they came. */
  sortsAttachments?: boolean;
}

/** By session and draft: files that are still on their way when an input goes, as at a change of tab, come back with the next one. */
const leftBehind = new WeakMap<object, Map<string, PendingAttachments>>();

/** An input with the attachments that go with its text: chosen, dropped, pasted or drawn. It writes no entity. */
export class Composer extends View {
  readonly input: Input;
  readonly pending: PendingAttachments;
  readonly #options: ComposerOptions;
  #placeholder: string;

  constructor(options: ComposerOptions) {
    super();
    const { entityManager, draftId } = options;
    const kept = leftBehind.get(entityManager) ?? new Map<string, PendingAttachments>();
    leftBehind.set(entityManager, kept);
    const left = draftId ? kept.get(draftId) : undefined;
    this.#options = options;
    this.#placeholder = options.placeholder ?? i18n.getSingular('Add comment');
    this.el.className = 'composer-zone';
    this.pending = left ?? new PendingAttachments(entityManager, options);
    this.pending.onChange = () => {
      if (this.isRemoved) return;
      this.#showPending();
      options.onChange?.();
    };
    this.input = this.addView(
      'input',
      new Input({
        ...options,
        onSubmit: (submission) => this.#send(submission),
        onRemoveAttachment: (id) => {
          this.pending.remove(id);
          this.input.focus();
        },
        onPasteFiles: (files) => this.#takeFiles(files),
        onClickAddAttachment: (kind, link) => {
          if (!this.#mayAttach(true)) return;
          if (kind !== 'link') chooseAttachments(kind, this, entityManager, this.pending);
          else if (link) this.pending.addDrafts([linkDraft(link)]);
        },
      }),
    );
    this.takeDropsOn(this.el);
    if (!draftId) return;
    kept.delete(draftId);
    if (this.pending.size) this.#showPending();
    this.own(() => {
      if (this.pending.size) kept.set(draftId, this.pending);
    });
  }

  /** Whether something would be lost with it: text, or an attachment, also one on its way. */
  get hasPending(): boolean {
    return this.input.getText() !== '' || this.pending.size > 0;
  }

  /** What was written is not to be sent, now or later. */
  discard(): void {
    for (const { _id } of this.pending.rows) this.pending.remove(_id);
    this.input.setText('');
  }

  override render(): this {
    this.input.render();
    return super.render();
  }

  /** Also takes the files that are dropped on a larger place, such as a whole chat; it carries "drag-over" meanwhile. */
  takeDropsOn(el: HTMLElement): void {
    const onFiles = (files: File[]): void => {
      this.#takeFiles(files);
      this.input.focus();
    };
    const mayDrop = (): boolean => mayUpload(this.#options.entityManager) && this.#mayAttach(false);
    this.own(makeDropZone(el, { onFiles, mayDrop, tellsWhy: this.#options.allowAttachments }));
  }

  updatePlaceholder(placeholder: string): void {
    this.#placeholder = placeholder;
    this.#showPlaceholder();
  }

  protected override template(): TemplateResult {
    const { allowAttachments, dropText = i18n.getSingular('Drop files here to attach them to comment') } =
      this.#options;
    return html`${this.slot('input')}${allowAttachments ? html`<p class="drop-hint">${dropText}</p>` : nothing}`;
  }

  #takeFiles(files: readonly File[]): void {
    // Guests hear from the service why it keeps none of theirs.
    if (files.length && this.#mayAttach(true)) this.pending.addFiles(files);
  }

  #mayAttach(tellsWhy: boolean): boolean {
    const { allowAttachments = false, mayAttach } = this.#options;
    return allowAttachments && (mayAttach?.(tellsWhy) ?? true);
  }

  #showPlaceholder(): void {
    const isWaiting = this.pending.size > 0 && !this.#options.keepsPlaceholder;
    this.input.updatePlaceholder(isWaiting ? i18n.getSingular('Send to add attachment') : this.#placeholder);
  }

  #showPending(): void {
    this.input.updateAttachments(this.pending.rows);
    this.input.updateAreAttachmentsUploading(this.pending.isUploading);
    this.#showPlaceholder();
  }

  #send(submission: Submission): boolean {
    const { entityManager, onSend } = this.#options;
    if (!entityManager.user) return false;
    const stamp = { addedBy: entityManager.user.id, addedAt: serverNow() };
    if (onSend({ ...submission, ...stamp, attachments: this.pending.getEntries(stamp) }) === false) return false;
    this.pending.clear();
    return true;
  }
}
