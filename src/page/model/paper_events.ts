import type { PaperItem } from './paper_item';

/** What the views of one open map tell each other through the map itself. Whoever raises a new event adds its row here. */
export interface PaperEvents {
  /** The id of a map style. */
  setStyle: [styleId: string];
  'stylechooser:styleButtonClicked': [buttonId: string];
  'subheader:layoutButtonClicked': [];
  'paper:sketch:opened': [];
  'paper:sketch:closed': [];
  hidePopovers: [];
  applyReaction: [item: PaperItem, emoji: string];
  enterImageEditMode: [];
  leaveImageEditMode: [...args: unknown[]];
}
