import { cascadedStyles, cascadingProperties } from '../../../shared/derive/paper_item';
import type { PaperItemFields } from '../../../shared/protocol/fields/paper_item';
import type { EntityRecord } from '../../../shared/protocol/kinds';
import type { BranchLayout } from '../../../shared/protocol/message';
import type { EntityStore } from '../../collection/entities';
import { BentPaperItem } from './bent';
import type { StyleProps } from './marks';
import type { PaperItemAttributes } from './record';

type Attributes = EntityRecord<'PAPER_ITEM'>;

/** One branch of a mind map. */
export class Node extends BentPaperItem {
  static readonly CASCADING_PROPERTIES = cascadingProperties;

  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'node' }, {
      boxShape: null,
      controlPoints: null,
      width: 130,
      height: 42,
    });
  }

  isBoxBranch(entityManager?: EntityStore): boolean {
    const shape = this.getBoxShape(entityManager);
    const hasList = entityManager !== undefined && this.hasTasksAndBoardSupportsTaskBarV2(entityManager);
    return hasList || (shape !== null && shape !== undefined && shape !== 'none');
  }

  /**
   * Hands a value down into the style that the items below take from their map. With `replace` they lose their own
   * value for it; without, an item with a value of its own keeps it, and so does everything below that item.
   */
  override cascadeStyleProperty<K extends keyof PaperItemFields & keyof StyleProps>(
    entityManager: EntityStore,
    key: K,
    value: Attributes[K],
    replace = true,
  ): void {
    const keepers = new Set<string>();
    for (const item of this.getDescendantModels(entityManager)) {
      const isBelowKeeper = keepers.has(item.getParentId() ?? '');
      if (isBelowKeeper || (!replace && item.hasModelStyle(key))) {
        keepers.add(item.id);
        continue;
      }
      if (item.hasModelStyle(key)) item.updateProperty(entityManager, key, null as Attributes[K]);
      item.styleProps = { ...item.styleProps, [key]: value ?? undefined };
      item.trigger('styleChanged', key);
    }
  }

  /** Copies the branch's own style to everything below it on this client; the service repeats it when told to. */
  propagateStyling(entityManager: EntityStore, undoable = false): void {
    const items = entityManager.getCollection('PAPER_ITEM');
    for (const { id, patches } of cascadedStyles(this.attributes, items.sourceOf(this.get('paperId')))) {
      const item = items.get(id);
      if (item) entityManager.updateEntity({ entity: item, patches, sendToServer: false, undoable });
    }
  }

  /** The place of the branch as messages about a map's layout hold it. */
  createSyncPatch(): BranchLayout {
    const place: BranchLayout = {
      paperItemId: this.id,
      relative: { x: this.getX(), y: this.getY() },
      controlPoints: this.get('controlPoints') ?? null,
    };
    const cover = this.get('coverImage');
    return cover
      ? { ...place, coverImage: { position: cover.position ?? null, rotation: cover.rotation ?? null } }
      : place;
  }
}
