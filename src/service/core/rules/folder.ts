import { updatePatch } from '../../../shared/derive/change';
import type { Entity } from '../entity';
import type { Work } from '../work';

/** A deleted folder is in no other, whoever has deleted it. */
export function afterFolder(work: Work, before: Entity<'FOLDER'> | undefined, after: Entity<'FOLDER'>): void {
  if (after.deleted && !before?.deleted)
    work.linked('FOLDER.document', after._id).forEach((parent) => tidy(work, parent));
}

/** Takes out the folders that are gone. */
export function tidy(work: Work, folder: Entity<'FOLDER'>): void {
  const documents = folder.documents.filter(
    (held) => held.entityType !== 'FOLDER' || work.find('FOLDER', held.entityId),
  );
  if (documents.length < folder.documents.length)
    work.update('FOLDER', folder._id, [updatePatch('documents', documents)]);
}
