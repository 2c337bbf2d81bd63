import type { PaperItemFields } from '../../../shared/protocol/fields/paper_item';
import type { PaperItem } from '../paper_item';

export interface SelectionOptions {
  /** Adds to the selection, or takes away what is in it. */
  multi?: boolean;
  centre?: boolean;
  animated?: boolean;
  pan?: boolean;
  isInitialising?: boolean;
  showEditorOverSidebar?: boolean;
  /** False leaves the address of the window as it is. */
  shouldUpdateURI?: boolean;
}

/** What is told through one item of a map. */
export interface PaperItemEvents {
  requestSelection: [item: PaperItem, options?: SelectionOptions];
  requestDeselection: [item: PaperItem, options?: SelectionOptions];
  /** A value that the map's style gives the item changed; without a key any of them may have. */
  styleChanged: [key?: keyof PaperItemFields];
}
