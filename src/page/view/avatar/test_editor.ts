import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityManager } from '../../sync/entity_manager';
import type { API } from '../../sync/api/api';
import { EditableAvatar } from './avatar_editable';

/** For tests in the running program: shows the picture of a new team, and keeps what its person chooses. */
export function editNewTeam(entityManager: EntityManager & { getAPI(): API }): void {
  const team = entityManager.addEntity({ entityType: 'USER_GROUP', attributes: { name: 'Summer fair' } });
  const avatar = new EditableAvatar({ entityManager, model: team });
  const keep = (url: string): void => {
    const patches = new PatchBuilder().update('avatarUrl', url).getPatches();
    entityManager.updateEntity({ entity: team, patches });
  };
  avatar.on('event:avatar-changed', (picture) => picture instanceof Blob && avatar.uploadAvatar(picture, keep));
  document.body.prepend(avatar.render().el);
}
