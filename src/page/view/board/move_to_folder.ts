import { settle } from '../../base/halvoran/settle';
import type { EntityStore } from '../../collection/entities';
import { Folder } from '../../model/folder';
import type { Filed } from '../folder/util';
import { kindOf } from './kinds';

/** Takes each out of every folder that lists it, then files it last in the target. Without one it stands at the top. */
export function moveToFolder(entityManager: EntityStore, models: readonly Filed[], target: Folder | undefined): void {
  const folders = entityManager.getCollection('FOLDER');
  settle(() => {
    for (const model of models) {
      const kind = model instanceof Folder ? 'FOLDER' : kindOf(model);
      for (const folder of folders) folder.removeDocument(entityManager, kind, model.id);
      target?.addDocument(entityManager, kind, model.id);
    }
  });
}
