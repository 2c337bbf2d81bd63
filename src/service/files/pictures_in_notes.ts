import { randomUUID } from 'node:crypto';
import { isPictureWithin, readPictureWithin } from '../../shared/pictures';
import { type AttachmentEntry, AttachmentTypes } from '../../shared/protocol/fields/entries';
import type { Patch } from '../../shared/protocol/patch';
import type { Work } from '../core/work';
import type { FileStore } from './file_store';

/**
 * Earlier versions stored what was pasted with its pictures within the text, where no window draws them any more. They become files
 * like those that are pasted today.
 */
export function storePicturesInNotes(work: Work, files: FileStore, id: string): void {
  const one = work.get(id);
  const notes = one && 'richNotes' in one.entity ? one.entity.richNotes : null;
  if (!one || !notes?.includes('data:image/')) return;
  const addedBy = ('createdBy' in one.entity && one.entity.createdBy) || '';
  const entries: AttachmentEntry[] = [];
  const store = (address: string): string => {
    const { type, base64 } = readPictureWithin(address);
    const content = Buffer.from(base64, 'base64');
    const filename = `image.${type.slice('image/'.length)}`;
    const url = files.storeNow({ userId: addedBy, name: filename, contentType: type, isPublic: true }, content);
    const stamp = { _id: randomUUID(), addedBy, addedAt: work.actor.now };
    entries.push({ ...stamp, filename, filesize: content.length, type: AttachmentTypes.RICH_NOTES, url });
    return url;
  };
  const written = notes.replace(/<img\b[^<>]*>/gi, (tag) =>
    tag.replace(/(?<=\ssrc=")[^"]*/i, (address) => (isPictureWithin(address) ? store(address) : address)),
  );
  if (!entries.length) return;
  const patches: Patch[] = [
    { op: 'UPDATE', path: '/richNotes', value: written },
    ...entries.map((value): Patch => ({ op: 'ADD', path: '/attachments/_p0', value, _p0: { push: true } })),
  ];
  work.update(one.kind, id, patches, { isWhole: true });
}
