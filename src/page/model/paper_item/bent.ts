import type { Point } from '../../../shared/protocol/fields/entries';
import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import { PaperItem } from '../paper_item';
import { isFinitePoint } from './record';

/** An item with a line that people bend by hand. */
export abstract class BentPaperItem extends PaperItem {
  getControlPoints(): readonly Point[] {
    return this.get('controlPoints') ?? [];
  }

  /** An empty list changes nothing: only a new style of the map takes bends away. Bends that are nowhere are refused. */
  setControlPoints(entityManager: EntityStore, points?: Point[] | null, builder?: PatchBuilder): void {
    if (points?.length && points.every(isFinitePoint))
      this.updateProperty(entityManager, 'controlPoints', points, builder);
  }
}
