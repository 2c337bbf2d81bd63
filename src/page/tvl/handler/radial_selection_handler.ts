import type { PaperItem } from '../../model/paper_item';
import { SelectionHandler as TreeSelectionHandler } from './selection_handler';

/** The selection of a radial map. Nothing steps in for a deleted item: that would turn the rings unasked. */
export class SelectionHandler extends TreeSelectionHandler {
  override removeModels(isGone: (item: PaperItem) => boolean): void {
    this.deselectWhere(isGone);
  }
}
