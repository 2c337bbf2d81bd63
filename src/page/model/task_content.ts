import { inListOrder, listItemOf } from '../../shared/derive/list_position';
import { extensionOf } from '../../shared/file_names';
import { htmlOfText, textOfHtml } from '../../shared/html_text';
import { searchable } from '../../shared/search_text';
import type { AttachmentEntry, CommentEntry } from '../../shared/protocol/fields/entries';
import { type Subtask, taskDefaults, type TaskFields } from '../../shared/protocol/fields/task';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';
import { countFiles, isImageAttachment, isLinkAttachment } from './attachments';

/** Files that stay with another service are not shown as pictures. */
const filesElsewhere = ['DROPBOX', 'GOOGLE_DRIVE'];

/** Searches read the notes of thousands of tasks at each key: their markup is taken off once. */
const read = new WeakMap<object, { richNotes: string; text: string }>();

function textOfNotes(task: object, richNotes: string): string {
  let held = read.get(task);
  if (held?.richNotes !== richNotes) read.set(task, (held = { richNotes, text: textOfHtml(richNotes) }));
  return held.text;
}

/** What a task holds: texts, tags, checklist, comments, files and cover. */
export abstract class TaskContent extends Model<TaskFields> {
  constructor(attributes: Partial<EntityRecord<'TASK'>> = {}) {
    super('TASK', taskDefaults(), attributes);
  }

  getName(): string {
    return this.attributes.name;
  }

  getDescription(): string {
    return this.attributes.notes;
  }

  /** The notes as HTML. Rich notes that were emptied win over the plain ones too. */
  getRichNotes(): string {
    return this.attributes.richNotes ?? htmlOfText(this.attributes.notes);
  }

  hasAnyKeyword(keywords: readonly string[], searchNotes = true): boolean {
    const text = this.#searchableText(searchNotes);
    return text !== undefined && keywords.some((keyword) => text.includes(searchable(keyword)));
  }

  hasAllKeywords(keywords: readonly string[], searchNotes = true): boolean {
    const text = this.#searchableText(searchNotes);
    return text !== undefined && keywords.every((keyword) => text.includes(searchable(keyword)));
  }

  hasTags(): boolean {
    return this.attributes.tags.length > 0;
  }

  hasAnyTag(tags: readonly string[]): boolean {
    return tags.some((tag) => this.attributes.tags.includes(tag));
  }

  hasAllTags(tags: readonly string[]): boolean {
    return tags.every((tag) => this.attributes.tags.includes(tag));
  }

  // Checklist, comments and files

  hasSubtasks(): boolean {
    return this.attributes.subtasks.length > 0;
  }

  getOrderedSubtasks(): Subtask[] {
    return inListOrder(this.attributes.subtasks, listItemOf);
  }

  getCompletedSubtask(): Subtask[] {
    return this.attributes.subtasks.filter(({ status }) => status === 'COMPLETED');
  }

  getSubtask(subtaskId: string): Subtask | undefined {
    return this.attributes.subtasks.find(({ _id }) => _id === subtaskId);
  }

  getComment(commentId: string): CommentEntry | undefined {
    return this.attributes.comments.find(({ _id }) => _id === commentId);
  }

  hasAttachments(): boolean {
    return this.attributes.attachments.length > 0;
  }

  getAttachment(attachmentId: string): AttachmentEntry | undefined {
    return this.attributes.attachments.find(({ _id }) => _id === attachmentId);
  }

  /** Pictures from the web search and in the notes are no files of the task. */
  getAttachmentsCount(): number {
    return countFiles(this.attributes.attachments);
  }

  getAttachmentExt(filename: string): string {
    return extensionOf(filename);
  }

  isLinkAttachment(attachment: AttachmentEntry): boolean {
    return isLinkAttachment(attachment);
  }

  isImageAttachment(attachment: AttachmentEntry, ignoreUnsplash = false): boolean {
    return !filesElsewhere.includes(attachment.type) && isImageAttachment(attachment, ignoreUnsplash);
  }

  getImageAttachments(ignoreUnsplash = false): AttachmentEntry[] {
    return this.attributes.attachments.filter((attachment) => this.isImageAttachment(attachment, ignoreUnsplash));
  }

  // Cover

  hasCoverImage(): boolean {
    return Boolean(this.attributes.coverImage);
  }

  getCoverImageLargeUrl(): string | undefined {
    return this.attributes.coverImage?.largeUrl;
  }

  getCoverImageSmallUrl(): string | null | undefined {
    return this.attributes.coverImage?.smallUrl;
  }

  hasCoverImageLarge(): boolean {
    return Boolean(this.getCoverImageLargeUrl());
  }

  hasCoverImageSmall(): boolean {
    return Boolean(this.getCoverImageSmallUrl());
  }

  attachmentIsCoverImage({ _id }: AttachmentEntry): boolean {
    return this.attributes.coverImage?.attachmentId === _id;
  }

  /** The name is not drawn over the cover. */
  isNameHidden(): boolean {
    return this.attributes.coverImage?.hideTaskName === true;
  }

  /** Name and notes as they read; none when both are empty. */
  #searchableText(searchNotes: boolean): string | undefined {
    const { name, notes, richNotes } = this.attributes;
    const text = richNotes === null ? notes : textOfNotes(this, richNotes);
    if (!name && !text) return undefined;
    // The separator keeps a keyword from matching across both.
    return searchable(searchNotes ? `${name}\0${text}` : name);
  }
}
