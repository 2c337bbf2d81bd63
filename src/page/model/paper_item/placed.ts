import type { Point } from '../../../shared/protocol/fields/entries';
import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import type { CollectionPaperItem } from '../../collection/paper_item';
import type { PaperItem } from '../paper_item';
import type { PaperItemMarks } from './marks';
import { isFinitePoint, PaperItemRecord } from './record';

/** Smaller moves of a branch are not worth a message. */
const isWorthReporting = (from: Point | null, to: Point): boolean =>
  !from || Math.abs(to.x - from.x) > 1 || Math.abs(to.y - from.y) > 1;

/** Where an item stands: its place from its parent is stored, the absolute one is worked out. */
export abstract class PlacedPaperItem extends PaperItemRecord {
  readonly marks: PaperItemMarks = { absX: null, absY: null, localChange: false };

  getPosition(): Point | null {
    return this.get('relative');
  }

  getX(): number {
    return this.#place().x;
  }

  getY(): number {
    return this.#place().y;
  }

  getAbsoluteX(): number | null {
    return this.marks.absX;
  }

  getAbsoluteY(): number | null {
    return this.marks.absY;
  }

  getParentModel(entityManager: EntityStore): PaperItem | undefined {
    return entityManager.getCollection('PAPER_ITEM').get(this.getParentId());
  }

  getParent(entityManager: EntityStore): PaperItem | undefined {
    return this.getParentModel(entityManager);
  }

  getChildModels(entityManager: EntityStore): CollectionPaperItem {
    return entityManager.getCollection('PAPER_ITEM').filterChildModelsById(this.id);
  }

  isLeaf(entityManager: EntityStore): boolean {
    return this.getChildModels(entityManager).isEmpty();
  }

  isMainBranch(entityManager: EntityStore): boolean {
    return this.getParentModel(entityManager)?.getType() === 'mainidea';
  }

  /** Appends everything below the item, each item before its own children. */
  getDescendantModels(entityManager: EntityStore, list: PaperItem[] = []): PaperItem[] {
    return entityManager.getCollection('PAPER_ITEM').appendDescendants(this.id, list);
  }

  getRelationshipModels(entityManager: EntityStore): CollectionPaperItem {
    return entityManager.getCollection('PAPER_ITEM').filterRelationshipsById(this.id);
  }

  setPosition(entityManager: EntityStore, position: Point, builder?: PatchBuilder): void {
    if (!isFinitePoint(position)) {
      console.log('PAPER: invalid value for relative provided', position);
      return;
    }
    const { x, y } = position;
    const before = this.getPosition();
    if (before?.x === x && before.y === y) return;
    if (isWorthReporting(before, position)) this.marks.localChange = true;
    this.updateProperty(entityManager, 'relative', { x, y }, builder);
    this.recalculateAbsolute(entityManager, true);
  }

  /** Places the item without telling the service, which hears of it when local changes are reported. */
  setAbsolutePosition(entityManager: EntityStore, { x, y }: Point, silent = true, recursive = false): void {
    if (!isFinitePoint({ x, y })) return;
    this.marks.absX = x;
    this.marks.absY = y;
    const parent = this.getParentModel(entityManager)?.marks;
    const relative = { x: x - (parent?.absX ?? 0), y: y - (parent?.absY ?? 0) };
    if (parent && isWorthReporting(this.getPosition(), relative)) this.marks.localChange = true;
    this.set({ relative }, { isSilent: silent });
    if (recursive) for (const item of this.getDescendantModels(entityManager)) item.recalculateAbsolute(entityManager);
  }

  recalculateAbsolute(entityManager: EntityStore, recursive = false): void {
    const parent = this.getParentModel(entityManager)?.marks;
    this.marks.absX = (parent?.absX ?? 0) + this.getX();
    this.marks.absY = (parent?.absY ?? 0) + this.getY();
    if (recursive) for (const item of this.getDescendantModels(entityManager)) item.recalculateAbsolute(entityManager);
  }

  /** Places the item and everything below it; records that hold an absolute place get one from their parent. */
  relativeToAbsolute(entityManager: EntityStore): void {
    for (const item of [this, ...this.getDescendantModels(entityManager)]) {
      if (item.getPosition()) item.recalculateAbsolute(entityManager);
      else item.setAbsolutePosition(entityManager, item.get('position'));
    }
  }

  flipHorizontal(entityManager: EntityStore, recursive = true): void {
    // Not "-x", which makes 0 a negative zero.
    this.set({ relative: { x: 0 - this.getX(), y: this.getY() } }, { isSilent: true });
    this.marks.localChange = true;
    this.recalculateAbsolute(entityManager);
    if (recursive) this.flipDescendants(entityManager);
  }

  flipDescendants(entityManager: EntityStore): void {
    for (const item of this.getDescendantModels(entityManager)) item.flipHorizontal(entityManager, false);
  }

  #place(): Point {
    return this.get('relative') ?? this.get('position');
  }
}
