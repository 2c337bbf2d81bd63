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

/** What views, gestures and the layout tell the views of one item. Whoever raises a new event adds its row here. */
export interface PaperItemEvents {
  requestSelection: [item: PaperItem, options?: SelectionOptions];
  requestDeselection: [item: PaperItem, options?: SelectionOptions];
  /** A value that the map's style gives the item changed; without a key any of them may have. */
  styleChanged: [key?: keyof PaperItemFields];
  themeChanged: [];
  enterEditMode: [];
  stopEditing: [];
  maybeDeleteSoon: [];
  hoverIn: [];
  hoverOut: [];
  showToolbar: [];
  hideToolbar: [];
  collapse: [];
  expand: [done?: () => void];
  maybeUpdateCollapsedState: [];
  maybeUpdateStatePositions: [];
  updateBoxShape: [];
  updateBoxDimensions: [];
  updateFloatingIdea: [];
  updateCategory: [item?: PaperItem];
  showRelationship: [];
  hideRelationship: [];
  updateRelationship: [options?: { animated: boolean }];
  showParentDrop: [];
  hideParentDrop: [];
  showNodeDrop: [];
  hideNodeDrop: [];
  fadeInNode: [options: { duration: number }];
  translate: [by: { tx: number; ty: number }];
  showToolTip: [options: { enable: boolean; text?: string }];
}
