import { hasImageExtension } from '../../shared/file_names';
import { i18n } from '../../shared/i18n/current';
import type { AttachmentEntry } from '../../shared/protocol/fields/entries';

/** Pictures of the web search and those inside rich notes, which older records name `RICH_TEXT`, are no files of their own. */
const pictureTypes = ['UNSPLASH', 'RICH_NOTES', 'RICH_TEXT'];

const isPicture = ({ type }: AttachmentEntry): boolean => pictureTypes.includes(type);

export const isLinkAttachment = ({ type }: AttachmentEntry): boolean => type === 'LINK';

export function isImageAttachment(attachment: AttachmentEntry, ignoreUnsplash = false): boolean {
  if (isLinkAttachment(attachment)) return false;
  return isPicture(attachment) ? !ignoreUnsplash : hasImageExtension(attachment.filename);
}

export const countFiles = (attachments: readonly AttachmentEntry[]): number =>
  attachments.filter((attachment) => !isPicture(attachment)).length;

/** In the place of a text that nobody wrote: so many were added, of which these are still there. */
export const wordAdded = (count: number, files: readonly AttachmentEntry[]): string =>
  count && count === files.length && files.every(isLinkAttachment)
    ? i18n.getPlural('Added {{count}} link', 'Added {{count}} links', { count })
    : i18n.getPlural('Uploaded {{count}} file', 'Uploaded {{count}} files', { count });
