import { isFiled } from '../../../shared/derive/folder';
import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { settle } from '../../base/halvoran/settle';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { Folder } from '../../model/folder';
import type { Filed } from '../folder/util';
import { kindOf } from './kinds';

const entryOf = (model: Filed): FolderDocumentRef => ({
  entityType: model instanceof Folder ? 'FOLDER' : kindOf(model),
  entityId: model.id,
});

/**
 * Takes each out of every folder that lists it, then files it last in the target. Without one it stands at the top. Hundreds are
 * one change of each folder.
 */
export function moveToFolder(entityManager: EntityStore, models: readonly Filed[], target: Folder | undefined): void {
  const entries = models.map(entryOf);
  settle(() => {
    for (const folder of entityManager.getCollection('FOLDER')) {
      const builder = new PatchBuilder();
      for (const entry of entries.filter((each) => isFiled(folder.attributes, each))) {
        sendWebEvent('Folder', 'Remove Document');
        builder.removeByObject('documents', entry);
      }
      if (folder === target) for (const entry of entries) builder.add('documents', entry, entry);
      const patches = builder.getPatches();
      if (patches.length) entityManager.updateEntity({ entity: folder, patches });
    }
  });
}
