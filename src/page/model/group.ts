import { archiveStamps } from '../../shared/derive/archive';
import { groupDefaults, type GroupFields, GroupStyles } from '../../shared/protocol/fields/group';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { EntityStore } from '../collection/entities';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import { sendWebEvent } from '../base/tracking/web_analytics';
import type { Project } from './project';

/** One category of a task board. */
export class Group extends Model<GroupFields> {
  static readonly Styles = GroupStyles;

  constructor(attributes: Partial<EntityRecord<'GROUP'>> = {}) {
    super('GROUP', groupDefaults(), attributes);
  }

  getName(): string {
    return this.get('name');
  }

  isOnWorkspace(projectId: string): boolean {
    return this.get('projectId') === projectId;
  }

  /** Rights on categories are asked of their board. */
  checkPermission(_permissionName: string): boolean {
    return true;
  }

  hasParent(): boolean {
    return this.get('parentId') !== null;
  }

  hasListPosition(): boolean {
    return typeof this.get('listPosition') === 'number';
  }

  getProject(projectId: string | null, entityManager: EntityStore): Project | undefined {
    return entityManager.getCollection('PROJECT').get(projectId);
  }

  /** An archived category archives all that is below it. */
  isArchived(entityManager: EntityStore): boolean {
    if (this.get('archived')) return true;
    const groups = entityManager.getCollection('GROUP');
    return groups.getParentIds(this).some((id) => groups.get(id)?.get('archived'));
  }

  /** The category itself when nothing is known above it. */
  getTopLevelParent(entityManager: EntityStore): Group {
    return entityManager.getCollection('GROUP').getFirstParent(this);
  }

  updateArchived(entityManager: EntityStore, isArchived: boolean): void {
    const { user } = entityManager;
    if (!user || isArchived === this.get('archived')) return;
    const project = this.getProject(this.get('projectId'), entityManager);
    if (project?.get('type') === 'TEMPLATE') sendWebEvent('Templates', 'Category - Archive');
    else sendWebEvent('Category', 'Archive');
    entityManager.updateEntity({
      entity: this,
      patches: new PatchBuilder().update('archived', isArchived).getPatches(),
    });
    entityManager.updateEntity({
      entity: this,
      patches: archiveStamps(isArchived, { userId: user.id, now: serverNow() }),
      sendToServer: false,
    });
  }
}
