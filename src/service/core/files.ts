import { localServiceOrigin } from '../../shared/desktop_conf';
import { drawingType } from '../../shared/pictures';
import { servicePrefixes } from '../../shared/protocol/routes';
import type { Entity, Held } from './entity';
import { sightOf } from './sight';
import type { Storage } from './storage';
import type { Work } from './work';

export const filesPath = `${servicePrefixes.api}/files/`;

export interface StoredFile {
  /** Who stored it. */
  userId: string;
  name: string;
  size: number;
  contentType: string;
  /** Anyone with the address may read it. */
  isPublic: boolean;
  /** The file whose contents it shares; its own when not given. */
  contentId?: string;
}

/** A drawing can hold anything, and a few lines of one keep a browser busy for ever: pages show the copy that its owner has made. */
export const isDrawing = ({ contentType }: StoredFile): boolean => contentType === drawingType;

export function findFile(storage: Storage, fileId: string): StoredFile | undefined {
  const text = storage.readRecord('file', fileId);
  return text === undefined ? undefined : (JSON.parse(text) as StoredFile);
}

const addresses = new RegExp(`${localServiceOrigin}${filesPath}([\\da-f-]{36})`, 'g');

/** The files of this service whose addresses stand in the text. */
export const filesIn = (text: string): Set<string> => new Set([...text.matchAll(addresses)].map(([, id = '']) => id));

/** The files of this service that are attached to the entity. */
function filesOf(entity: Entity | undefined): Set<string> {
  if (!entity || !('attachments' in entity)) return new Set();
  const cover = 'coverImage' in entity ? entity.coverImage : null;
  if (!entity.attachments?.length && !cover) return new Set();
  return filesIn(JSON.stringify([entity.attachments, cover]));
}

/**
 * Notes which files the entity opens to its readers. An address alone opens nothing: whoever attaches a file has stored
 * it, or sees something that it is attached to.
 */
export function noteFiles(work: Work, before: Held | undefined, after: Held): void {
  const { storage, actor } = work;
  const old = filesOf(before?.entity);
  for (const fileId of filesOf(after.entity)) {
    if (old.has(fileId)) continue;
    const file = findFile(storage, fileId);
    const isOpen = (): boolean =>
      storage.findRecords('file-place', `${fileId}/`).some(({ key }) => {
        const one = work.get(key.slice(fileId.length + 1));
        return one !== undefined && sightOf(work, one, actor.userId) === 'yes';
      });
    // A file that is still on its way has an address that only its owner knows.
    if (!file || file.userId === actor.userId || isOpen()) {
      storage.writeRecord('file-place', `${fileId}/${after.entity._id}`, '1');
    }
  }
}

/** Whether somebody who sees the entity may read the file by it. */
export const opensFile = (storage: Storage, { kind, entity }: Held, fileId: string): boolean =>
  // Exports are the service's own work.
  kind === 'EXPORT_JOB' ||
  findFile(storage, fileId)?.isPublic === true ||
  storage.readRecord('file-place', `${fileId}/${entity._id}`) !== undefined;
