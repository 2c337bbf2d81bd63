/*
 * Three views built from the data of one item: its attachments, the beginning of its notes and its
 * reactions. The constructors hand `followItem` the attributes on which the view depends. When one
 * changes, attachments and notes trigger `view:closed` on themselves; reactions draw again as long
 * as a group is left. The views don't remove themselves, so whoever opens one has to listen for
 * that event.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { drawHtml } from '../../base/text/draw_html';
import { sanitizeHtml } from '../../base/text/sanitize';
import { readNotes, writeNotes } from '../editor/notes_document';
import { findAttachments } from '../entity/attachments';
import { drawLinkAttachment } from '../entity/attachments/link_attachment';
import { drawAttachment } from '../entity/attachments/list_item';
import { Thumbnails } from '../entity/attachments/thumbnails';
import { followItem, mayOnBranch } from '../entity/item';
import { drawReactions, groupReactions, type ReactionOptions } from '../reaction/reaction';
import type { ItemContext } from './context';

// What the pointer finds when it rests on a mark. Each asks to be closed when what it shows is no longer true.

export class ViewAttachments extends View {
  readonly #thumbnails: Thumbnails;

  constructor(private readonly context: ItemContext) {
    super();
    const { entityManager, model } = context;
    this.#thumbnails = new Thumbnails(this, entityManager, model);
    // Asked for once: a change of the attachments closes the view, so no second list has to be
    // loaded.
    this.#thumbnails.load(model.get('attachments'));
    followItem(this, model, ['attachments'], () => this.trigger('view:closed'));
  }

  protected override template(): TemplateResult {
    const { model } = this.context;
    return html`${findAttachments(model.get('attachments'), '', 'recent').map((attachment) => {
      if (model.isLinkAttachment(attachment)) return drawLinkAttachment(attachment);
      const thumbnailUrl = this.#thumbnails.get(attachment._id);
      return drawAttachment({ ...this.context, attachment, thumbnailUrl, canEdit: false, canDelete: false });
    })}`;
  }
}

/** Letters and line ends: a few pages. A click opens all. */
const mostInPreview = 10_000;

export class ViewNotes extends View {
  constructor(
    private readonly context: ItemContext,
    openNotes: () => void,
  ) {
    super();
    this.el.className = 'notes-preview';
    this.el.dir = 'auto';
    followItem(this, context.model, ['richNotes', 'description'], () => this.trigger('view:closed'));
    this.listenToDom(this.el, 'click', ({ target }) => {
      // A click on a link within the notes belongs to the link: the preview stays and the editor
      // isn't opened.
      if (target instanceof Element && target.closest('a')) return;
      this.trigger('view:closed');
      openNotes();
    });
  }

  protected override template(): TemplateResult {
    // As the editor reads them: typed spaces are to be seen, line ends between tags aren't.
    const notes = this.context.model.getRichNotes();
    // Markup takes up part of the string, so five times the limit is read: 50,000 characters.
    // Cutting before parsing keeps the cost of very long notes bounded.
    const start = readNotes(notes.slice(0, 5 * mostInPreview));
    const shown = start.content.size > mostInPreview ? start.cut(0, mostInPreview) : start;
    // Either cut counts. Notes of 60,000 characters whose markup leaves 4,000 in the document
    // aren't cut by `cut`, yet get the ellipsis, as the last 10,000 characters were never read.
    const isWhole = shown === start && notes.length <= 5 * mostInPreview;
    return html`${drawHtml(sanitizeHtml(writeNotes(shown)))}${isWhole ? nothing : '…'}`;
  }
}

export class ViewReactions extends View {
  constructor(private readonly context: ItemContext) {
    super();
    followItem(this, context.model, ['reactions'], () => {
      if (groupReactions(this.#options).size) this.requestRender();
      else this.trigger('view:closed');
    });
  }

  protected override template(): TemplateResult {
    return html`${drawReactions(this.#options)}`;
  }

  /**
   * Made anew at each use, so that the permission is the present one, and shared by the check for
   * emptiness and the drawing.
   */
  get #options(): ReactionOptions {
    const { entityManager, model } = this.context;
    const hasUpdateReactionsPermission = mayOnBranch(entityManager, model, 'paperItem/update/reactions');
    return { entityManager, model, hasUpdateReactionsPermission, hideThumbsUp: true };
  }
}
