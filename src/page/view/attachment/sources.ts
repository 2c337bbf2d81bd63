import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { chooseFiles } from '../../kit/drop_zone';
import type { UploadStore } from '../../sync/upload/attachments';
import { type DriveDocument, GooglePicker, type GooglePickerOptions } from '../google/picker';
import type { AttachmentKind } from '../input/attach_menu';
import { openSketch, type SketchOwner } from '../sketch/sketch';
import { DropboxChooser, type DropboxFile } from './dropbox_chooser';

/** An attachment that has no id, author and time yet. */
export type AttachmentDraft = Omit<AttachmentEntry, '_id' | 'addedBy' | 'addedAt'>;

export type AttachmentStore = UploadStore & GooglePickerOptions['entityManager'];

/** What takes the things that were chosen. */
export interface AttachmentTaker {
  /** To be uploaded; a drawing has the type "SKETCH". `onEnd` hears of each whether it is stored; the signal breaks it off. */
  addFiles(files: readonly File[], type?: 'SKETCH', onEnd?: (isStored: boolean) => void, signal?: AbortSignal): void;
  /** They stay where they are. */
  addDrafts(drafts: readonly AttachmentDraft[]): void;
}

export const linkDraft = ({ name, url }: { name: string; url: string }): AttachmentDraft => ({
  filename: name,
  url,
  filesize: 0,
  thumbnailUrl: null,
  type: 'LINK',
});

export const dropboxDraft = ({ name, link, bytes, thumbnailLink }: DropboxFile): AttachmentDraft => ({
  filename: name,
  url: link,
  filesize: bytes,
  thumbnailUrl: thumbnailLink ?? null,
  type: 'DROPBOX',
});

export const driveDraft = ({ name, url, sizeBytes, iconUrl }: DriveDocument): AttachmentDraft => ({
  filename: name,
  url,
  filesize: sizeBytes,
  thumbnailUrl: iconUrl ?? null,
  type: 'GOOGLE_DRIVE',
});

/** Opens what belongs to a source. Choosers and the sketch editor are sub-views of the owner, and end with it. */
export function chooseAttachments(
  kind: Exclude<AttachmentKind, 'link'>,
  owner: SketchOwner,
  entityManager: GooglePickerOptions['entityManager'],
  taker: AttachmentTaker,
): void {
  switch (kind) {
    case 'computer':
      return void chooseFiles().then((files) => files.length && taker.addFiles(files));
    case 'sketch':
      return void openSketch(owner, (image, end, signal) => taker.addFiles([image], 'SKETCH', end, signal));
    case 'dropbox':
      return hold(owner, new DropboxChooser((files) => taker.addDrafts(files.map(dropboxDraft))));
    case 'google':
      return hold(
        owner,
        new GooglePicker({ entityManager, onGooglePickerSelect: (file) => taker.addDrafts([driveDraft(file)]) }),
      );
  }
}

function hold(owner: SketchOwner, chooser: DropboxChooser | GooglePicker): void {
  owner.replaceView('chooser', chooser).on('view:closed', () => chooser.remove());
  chooser.render();
}
