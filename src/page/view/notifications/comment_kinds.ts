/*
 * Draws the notifications about something written: chat messages, pulse posts and their answers,
 * and comments on branches and whiteboard elements. A subclass fetches in load what it needs and
 * hands show a function that reads the present state; the base class calls that function at each
 * draw for text, author, time, reactions and link. Until show has been called there is nothing to
 * read, and the entry is its sentence with the notification's own time. The last class stands
 * apart and adds just a link.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { wordAdded } from '../../model/attachments';
import { boardOf } from '../../model/board_of';
import { hasPermission } from '../../model/permissions/permissions';
import { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { showGlimpse } from '../comment/comments';
import { drawTool } from '../common/tool_button';
import { canReact } from '../discussion/rights';
import { openEmojiPicker } from '../emoji/emoji_picker';
import { drawReactions, type ReactionOptions } from '../reaction/reaction';
import { addReaction, type Reacted } from '../reaction/reactions';
import { ViewNotification } from './notification';

/** A comment or a message, and the way to where it stands. */
interface Said {
  text: string;
  /** What stands there when nothing was written. */
  withoutText?: string;
  authorId: string | undefined;
  time: string;
  reactions: ReactionOptions;
  link: unknown;
}

/** The panel follows it by its class. */
const drawLink = (className: string, id: string, label: string, tab?: string): TemplateResult =>
  html`<button type="button" class="btn small ${className}" data-id=${id} data-editor-tab-id=${tab ?? nothing}>
    ${label}
  </button>`;

/**
 * The tab id makes the link open at the comments; drawLink leaves the attribute out when no tab is
 * given.
 */
const drawViewComments = (className: string, id: string): TemplateResult =>
  drawLink(className, id, i18n.getSingular('View comments'), 'comment');

/** Shows what somebody wrote, so that one can read it and react without leaving the feed. */
abstract class SaidNotification extends ViewNotification {
  /**
   * A function and not a value, so that an edit or a new reaction shows at the next draw without
   * loading again.
   */
  #read: (() => Said | undefined) | undefined;

  protected show(holder: Reacted, read: () => Said | undefined): void {
    if (this.isRemoved) return;
    // One listener is enough however often show is called, for it only asks for a draw, and the
    // draw uses the latest read.
    if (!this.#read) this.listenTo(holder, 'change', () => this.requestRender());
    this.#read = read;
  }

  /**
   * Undefined in three cases: nothing loaded yet, the entry is gone, or read no longer finds the
   * comment. Each caller has to cope with that.
   */
  get #said(): Said | undefined {
    return this.state.kind === 'gone' ? undefined : this.#read?.();
  }

  /**
   * With nothing to read, the text is drawn only for an unreachable entry. While loading, the
   * footer's spinner is enough, and an entry that is gone gets its own words there.
   */
  protected override drawDetails(): unknown {
    const said = this.#said;
    if (!said) {
      const text = i18n.getSingular("What was written can't be loaded right now.");
      return this.state.kind === 'unreachable' ? html`<p class="small muted">${text}</p>` : nothing;
    }
    // An author who isn't in the collection is drawn as an empty user, so the text still shows.
    const author = this.entityManager.getCollection('USER').get(said.authorId) ?? new User();
    return html`<div class="chat-comment said-comment">
      ${drawFace(author, { size: 24 })}
      <div>
        ${
          said.text
            ? html`<p class="chat-comment-content" dir="auto">${this.drawMarkup(said.text, showGlimpse)}</p>`
            : html`<p class="muted">${said.withoutText}</p>`
        }
        ${drawReactions(said.reactions)}
      </div>
    </div>`;
  }

  /**
   * Passing undefined lets the default of the base method apply, so the notification's timestamp
   * stands until the time of writing is known.
   */
  protected override drawTime(): unknown {
    return super.drawTime(this.#said?.time);
  }

  /**
   * The base template calls this in every state, also when the entry is gone; the getter then
   * gives undefined and no button is drawn.
   */
  protected override drawAction(): unknown {
    const said = this.#said;
    if (!said) return nothing;
    const react = (button: Element): unknown => openEmojiPicker(button, (emoji) => addReaction(said.reactions, emoji));
    const picker = drawTool('smile', i18n.getSingular('Add reaction'), react, { className: 'small' });
    return html`${said.reactions.hasUpdateReactionsPermission ? picker : nothing}${said.link}`;
  }
}

/** A mention in a chat or in the pulse, or an answer to one's own pulse. */
export class ViewNotificationMessage extends SaidNotification {
  /**
   * Whatever isn't a mention in a chat counts as pulse, so a new type sent to this class would get
   * the pulse label and link.
   */
  get #isPulse(): boolean {
    return !this.model.isTypeDiscussionMention();
  }

  /**
   * Mentions show their message whatever their data says. A notification of type PULSE does so
   * only for an added comment; otherwise load fetches nothing and the entry has just its link.
   */
  get #showsMessage(): boolean {
    return !this.model.isTypePulse() || this.model.get('data').type === 'COMMENT_ADDED';
  }

  protected override async load(): Promise<void> {
    if (!this.#showsMessage) return;
    const { entityManager } = this;
    const { discussionMessageId, replyDiscussionMessageId } = this.model.get('data');
    // The label is what the entry calls the thing if it is gone. With message m2 in reply to m1,
    // m2 is fetched as 'comment' and m1 as 'pulse'; without a reply id, m2 itself is the 'pulse'.
    // In a chat the reply id is ignored.
    const [label, postId] = this.#isPulse ? ['pulse', replyDiscussionMessageId] : ['message', undefined];
    const model = await this.retrieve('DISCUSSION_MESSAGE', discussionMessageId, postId ? 'comment' : label);
    // The link leads to the post, so a comment whose post can't be had isn't shown either. A
    // failed retrieve has already set the state, so returning is enough.
    if (!model || (postId && !(await this.retrieve('DISCUSSION_MESSAGE', postId, label)))) return;
    const chat = await this.retrieve('DISCUSSION', model.get('discussionId'), label);
    if (!chat) return;
    // This is false for a chat outside the sidebar; the fallback to nothing below keeps lit-html
    // from writing that word out.
    const chatLink =
      chat.isChatSidebarChat(entityManager) && drawLink('discussion-link', chat.id, i18n.getSingular('Go to chat'));
    // Ids that the chat can't resolve still count: of three ids with one unknown, wordAdded gets 3
    // and two attachments.
    const { attachmentIds = [] } = model.get('data');
    this.show(model, () => ({
      text: model.get('text'),
      withoutText: wordAdded(
        attachmentIds.length,
        attachmentIds.flatMap((id) => chat.getAttachment(id) ?? []),
      ),
      authorId: model.get('createdBy'),
      time: model.getCreatedAt(),
      reactions: { entityManager, model, hasUpdateReactionsPermission: canReact(entityManager, chat) },
      link: this.#isPulse ? this.#drawPulseLink() : chatLink || nothing,
    }));
  }

  protected override drawAction(): unknown {
    return this.#showsMessage ? super.drawAction() : this.#drawPulseLink();
  }

  #drawPulseLink(): TemplateResult {
    // The post wins over the comment: for m2 in reply to m1 the link carries m1.
    const { discussionMessageId = '', replyDiscussionMessageId } = this.model.get('data');
    return drawLink(
      'pulse-answer-link',
      replyDiscussionMessageId || discussionMessageId,
      i18n.getSingular('Go to Pulse'),
    );
  }
}

/**
 * This record and the next hold all that differs between the two kinds, so one load serves both.
 * The const assertion keeps the literal types that retrieve and the lookup in data need.
 */
const branch = {
  type: 'PAPER_ITEM',
  key: 'paperItemId',
  label: 'branch',
  right: 'paper/paperItem/update',
  link: 'paper-item-link',
} as const;
const element = {
  type: 'PROJECT_BOARD_ITEM',
  key: 'projectBoardItemId',
  label: 'whiteboard element',
  right: 'projectBoard/projectBoardItem/update',
  link: 'project-board-item-link',
} as const;

/** A mention in a comment on a branch or on an element of a whiteboard. */
export class ViewNotificationItemMention extends SaidNotification {
  protected override async load(): Promise<void> {
    const { entityManager } = this;
    const data = this.model.get('data');
    const { type, key, label, right, link } = this.model.isTypePaperItemMention() ? branch : element;
    const model = await this.retrieve(type, data[key], label);
    if (!model) return;
    // Looks the comment up by id at each draw, for it is part of its branch or element and may be
    // edited or deleted after loading. Once deleted, text and buttons vanish.
    const read = (): Said | undefined => {
      const comment = model.attributes.comments.find(({ _id }) => _id === data.commentId);
      if (!comment) return undefined;
      const board = boardOf(entityManager, model);
      // The reactions belong to a comment inside the model, so the update has to name the
      // attribute and the comment's id as well. Without a board there are no permissions to ask,
      // and reacting is off.
      const reactions: ReactionOptions = {
        entityManager,
        model,
        updateSubEntity: { attribute: 'comments', entityId: comment._id },
        hasUpdateReactionsPermission: board !== undefined && hasPermission(right, board.attributes.permissions),
      };
      return {
        text: comment.text,
        authorId: comment.addedBy,
        time: comment.addedAt,
        reactions,
        link: drawViewComments(link, model.id),
      };
    };
    // The parent may be there while the comment is not. Setting the state here lasts, since the
    // caller turns only 'loading' into 'shown'.
    if (read()) this.show(model, read);
    else this.state = { kind: 'gone', label: 'discussion message' };
  }
}

/** Something happened on a branch that one has to do with. */
export class ViewNotificationPaperItem extends ViewNotification {
  /**
   * The state has to be checked here, because the template draws the action even for an entry that
   * is gone.
   */
  protected override drawAction(): unknown {
    const { type, paperItemId } = this.model.get('data');
    return type === 'COMMENT_ADDED' && paperItemId && this.state.kind !== 'gone'
      ? drawViewComments(branch.link, paperItemId)
      : nothing;
  }
}
