import { html, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import type { User } from '../../model/user';
import { mayChangeFiles } from '../attachment/rights';
import type { AttachmentStore } from '../attachment/sources';
import { followRights, type Item, mayUpdate } from '../entity/item';
import { type Composed, Composer, type ComposerOptions } from '../input/composer';
import { addComment, checkMayComment, type CommentPlaceholder, placeholderOf } from './comments';

export interface CommentInputOptions {
  entityManager: AttachmentStore;
  model: Item;
  /** The person who is being answered. */
  initialMention?: User | undefined;
  /** Keeps what is written for the thing with this id until it is sent. */
  draftId?: string | undefined;
  allowAttachments?: boolean | undefined;
  autoFocus?: boolean | undefined;
  /** In a sidebar Enter sends. */
  sidebar?: boolean | undefined;
  onChange?: (() => void) | undefined;
}

export interface CommentInputEvents {
  /** Just before the comment is written. */
  'comment:add': [placeholder: CommentPlaceholder];
  'event:editPreviousComment': [];
  'feed:toggleNoFeedItems': [];
}

/** The field in which a comment on a task, a branch or a whiteboard element is written, with what is attached to it. */
export class CommentInputView extends View<CommentInputEvents> {
  readonly composer: Composer;
  protected readonly entityManager: AttachmentStore;
  protected readonly model: Item;

  constructor(options: CommentInputOptions, differences: Partial<ComposerOptions> = {}) {
    super();
    const { entityManager, model, sidebar, ...passed } = options;
    this.entityManager = entityManager;
    this.model = model;
    this.el.className = 'comment-input';
    const composer = new Composer({
      ...passed,
      entityManager,
      model,
      sortsAttachments: true,
      submitOnEnterKey: sidebar,
      mayAttach: (tellsWhy) =>
        (tellsWhy ? this.checkRight() : this.#mayComment) &&
        mayChangeFiles(entityManager, model, 'attachments/add', tellsWhy),
      onEditPreviousMessage: () => this.trigger('event:editPreviousComment'),
      onSend: (composed) => this.checkRight() && this.send(composed),
      ...differences,
    });
    this.composer = this.addView('composer', composer);
    const applyRights = (): void => composer.input.setReadOnly(!this.#mayComment);
    applyRights();
    followRights(this, entityManager, model, applyRights);
    this.listenToDom(this.el, 'click', () => this.checkRight());
  }

  override render(): this {
    this.composer.render();
    return super.render();
  }

  /** Whether text or an attachment has not been sent yet. */
  hasPendingComment(): boolean {
    return this.composer.hasPending;
  }

  hasPendingAttachments(): boolean {
    return this.composer.pending.size > 0;
  }

  focus(): void {
    this.composer.input.focus();
  }

  protected override template(): TemplateResult {
    return html`${this.slot('composer')}`;
  }

  /** Says why not. */
  protected checkRight(): boolean {
    return checkMayComment(this.entityManager, this.model);
  }

  /** Answers whether it was taken. */
  protected send(composed: Composed, placeholder = placeholderOf(composed)): boolean {
    this.trigger('comment:add', placeholder);
    addComment(this.entityManager, this.model, composed, placeholder._id);
    return true;
  }

  get #mayComment(): boolean {
    return mayUpdate(this.entityManager, this.model, 'comments/add');
  }
}
