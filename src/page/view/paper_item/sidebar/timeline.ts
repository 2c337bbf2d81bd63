import type { AttachmentEntry, CommentEntry } from '../../../../shared/protocol/fields/entries';

/** The oldest entry that is shown. Its time alone would not tell it from others of the same instant. */
export type Cursor = Pick<CommentEntry, '_id' | 'addedAt'>;

export const pageSize = 20;

/** The comments and, as comments without a text, the files that came without one. Equal times keep their stored order. */
export function listEntries(comments: readonly CommentEntry[], files: readonly AttachmentEntry[]): CommentEntry[] {
  const shown = new Set(comments.flatMap(({ attachments }) => attachments.map(({ attachmentId }) => attachmentId)));
  const alone = files
    .filter(({ _id }) => !shown.has(_id))
    .map(({ _id, addedAt, addedBy }) => ({
      _id,
      addedAt,
      addedBy,
      text: '',
      attachments: [{ attachmentId: _id }],
      notifiedUsers: [],
      reactions: [],
    }));
  return [...comments, ...alone].sort((a, b) => Date.parse(a.addedAt) - Date.parse(b.addedAt));
}

/** Where the shown entries begin. When the entry of the cursor has gone, all of its instant are shown. */
export function findStart(entries: readonly CommentEntry[], cursor: Cursor | undefined): number {
  if (!cursor) return 0;
  const index = entries.findIndex(({ _id }) => _id === cursor._id);
  const start = index < 0 ? entries.findIndex(({ addedAt }) => addedAt >= cursor.addedAt) : index;
  return start < 0 ? Math.max(0, entries.length - pageSize) : start;
}

/** The cursor one page before that place; none once all is shown, whatever arrives later. */
export const pageBefore = (entries: readonly CommentEntry[], start: number): Cursor | undefined =>
  start > pageSize ? entries[start - pageSize] : undefined;
