import type {
  ArrowStyle,
  BoxShape,
  EdgeShape,
  EdgeStyle,
  PaperItemFields,
  TextProperties,
} from '../../../shared/protocol/fields/paper_item';

/** The look that the map's style gives an item; what the item has of its own counts more. */
export interface StyleProps {
  strokeColour?: string;
  fillStartColour?: string;
  fillEndColour?: string;
  textColour?: string;
  textProperties?: TextProperties;
  boxShape?: BoxShape | null;
  arrowStartStyle?: ArrowStyle;
  arrowEndStyle?: ArrowStyle;
  edgeStyle?: EdgeStyle;
  edgeShape?: EdgeShape;
  edgeStartColour?: string;
  edgeEndColour?: string;
  edgeWidth?: number;
  strokeWidth?: number;
}

/** What the program keeps on an item while it runs. Never stored, never sent, no events. */
export interface PaperItemMarks {
  /** The absolute place; none until it is worked out. */
  absX: number | null;
  absY: number | null;
  /** The place changed on this client and has not been reported. */
  localChange: boolean;
  /** Hidden below a folded ancestor, as opposed to the attribute, which folds the item's own children. */
  collapsed?: boolean;
  /** Levels from the central idea, negative on its left. */
  depth?: number;
  /** Not placed yet. */
  new?: boolean;
  /** The item or something below it changed since the last layout. */
  dirty?: boolean;
  /** Added by this person in this view. */
  localAdd?: boolean;
  /** Waits in the map's clipboard. */
  cut?: boolean;
  /** Drawn by hand. */
  drawn?: boolean;
  /** A floating idea that waits for its first text and is no entity yet. */
  placeholder?: boolean;
  deleteSoon?: boolean;
  /** Colours that are being tried; they are drawn in place of the item's. */
  preview?: Partial<PaperItemFields> | undefined;
  /** Of its picture on a line, for as long as the record says none. */
  pictureSize?: { width: number; height: number };
  localTasksHidden?: boolean;
}
