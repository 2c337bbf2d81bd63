import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { AttachmentEntry, CommentEntry } from '../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { toImage } from '../../base/emoji/convert';
import type { SubView } from '../../base/halvoran/view';
import { type EntityFinder, writtenText } from '../../base/text/entity_names';
import { clipText, getHTMLFromHalvoranXML, linkify, nl2br, trimLines } from '../../base/text/util';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { boardOf } from '../../model/board_of';
import { PaperItem } from '../../model/paper_item';
import * as Permissions from '../../model/permissions/permissions';
import { Task } from '../../model/task';
import { editItem, findRefusal, isOnTemplate, type Item, labelOf, mayUpdate } from '../entity/item';
import { tellDeletedWhileWriting } from '../common/lost_words';
import type { Composed } from '../input/composer';
import { Input } from '../input/input';

/** A comment as its owner shows it until the service's record of it arrives. */
export interface CommentPlaceholder {
  _id: string;
  createdAt: string;
  likes: never[];
  comment: { addedBy: string; text: string; attachments: AttachmentEntry[] };
}

export const placeholderOf = ({ addedAt, addedBy, text, attachments }: Composed): CommentPlaceholder => ({
  _id: crypto.randomUUID(),
  createdAt: addedAt,
  likes: [],
  comment: { addedBy, text, attachments },
});

export function commentOf(item: Item, composed: Composed, _id: string = crypto.randomUUID()): CommentEntry {
  const { addedBy, addedAt, notifiedUsers, text } = composed;
  const attachments = composed.attachments.map((entry) => ({ attachmentId: entry._id }));
  return {
    _id,
    addedBy,
    addedAt,
    notifiedUsers,
    attachments,
    text,
    ...(item instanceof Task ? {} : { reactions: [] }),
  };
}

/** The comment and its attachments, in one update. */
export function addComment(store: EntityStore, item: Item, composed: Composed, id?: string): void {
  const builder = new PatchBuilder().add('comments', commentOf(item, composed, id));
  for (const entry of composed.attachments) builder.add('attachments', entry);
  sendWebEvent(item instanceof Task ? 'Task' : item instanceof PaperItem ? 'Branch' : 'Whiteboard Element', 'Comment');
  track('comments created');
  increment('#comments created');
  editItem(store, item, builder);
}

function mayChange(store: EntityStore, item: Item, comment: CommentEntry, change: 'remove' | 'update/text'): boolean {
  const board = boardOf(store, item);
  const userId = store.user?.id;
  if (item instanceof Task)
    return Permissions.hasTaskCommentPermission(`task/update/comments/${change}`, item, board, comment, userId);
  if (!board) return false;
  return item instanceof PaperItem
    ? Permissions.hasPaperItemCommentPermission(
        `paperItem/update/comments/${change}`,
        board,
        comment.addedBy === userId,
      )
    : Permissions.hasProjectBoardItemCommentPermission(
        `projectBoardItem/update/comments/${change}`,
        board,
        comment.addedBy === userId,
      );
}

/** On a task its author may, and nobody else. */
export const mayEditComment = (store: EntityStore, item: Item, comment: CommentEntry): boolean =>
  item instanceof Task ? comment.addedBy === store.user?.id : mayChange(store, item, comment, 'update/text');

export const mayDeleteComment = (store: EntityStore, item: Item, comment: CommentEntry): boolean =>
  mayChange(store, item, comment, 'remove');

/** Somebody else has deleted the comment that is being edited. */
export function handBackEdit(
  store: EntityStore,
  input: SubView | undefined,
  { text: before }: Pick<CommentEntry, 'text'>,
): void {
  if (!(input instanceof Input)) return;
  const text = input.getText();
  tellDeletedWhileWriting(text === trimLines(before) ? '' : writtenText(store, text));
}

/** An empty or unchanged text writes nothing. */
export function editComment(store: EntityStore, item: Item, { _id, text: stored }: CommentEntry, text: string): void {
  if (text && text !== stored)
    editItem(store, item, new PatchBuilder().updateByObject('comments', { _id }, 'text', text));
}

export function removeComment(
  store: EntityStore,
  item: Item,
  comment: CommentEntry,
  { withAttachments = false } = {},
): void {
  const builder = new PatchBuilder();
  for (const { attachmentId } of withAttachments ? comment.attachments : [])
    builder.removeByObject('attachments', { _id: attachmentId });
  editItem(store, item, builder.removeByObject('comments', { _id: comment._id }));
}

/** Asks the right, and says why when it is refused. */
export function checkMayComment(store: EntityStore, item: Item, onTemplate?: string): boolean {
  if (mayUpdate(store, item, 'comments/add')) return true;
  if (!isOnTemplate(findRefusal(store, item, 'comments/add'))) {
    Alert.warn(i18n.getSingular("This {{entityName}} is read only and can't be edited", { entityName: labelOf(item) }));
  } else if (item instanceof Task)
    Alert.warn(onTemplate ?? i18n.getSingular('You cannot add comments on template tasks'));
  else Alert.warn(i18n.getSingular('Comments cannot be added on templates'));
  return false;
}

/** Stands where there are no comments, and invites only those who may write one. */
export function drawNoComments(store: EntityStore, item: Item, invitation: string): TemplateResult {
  const text = mayUpdate(store, item, 'comments/add')
    ? invitation
    : isOnTemplate(findRefusal(store, item, 'comments/add'))
      ? i18n.getSingular('Comments cannot be added on templates')
      : i18n.getSingular('No comments yet');
  return html`<div class="empty no-comments-indicator">
    <span class="sign"><i class="icon-comment"></i></span>
    <h3>${text}</h3>
  </div>`;
}

/** What a person wrote, as HTML with its names, links, emoji and lines. Nothing else of the markup reaches the page. */
export function showWrittenText(markup: string, entityManager: EntityFinder, done: (html: string) => void): void {
  getHTMLFromHalvoranXML(markup, entityManager, (shown) => done(nl2br(toImage(linkify(shown)))));
}

/** More than the few lines of a glimpse hold. */
const mostOfGlimpse = 2000;

/** The beginning of it, for places that show only some lines: the browser would lay out all that lies below them. */
export const showGlimpse: typeof showWrittenText = (markup, entityManager, done) =>
  showWrittenText(markup, entityManager, (shown) => done(clipText(shown, mostOfGlimpse)));
