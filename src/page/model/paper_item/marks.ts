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
  /** What a gesture makes of the item while it is under way. It is read in place of the record's values, and never stored. */
  tried?: Partial<PaperItemFields> | undefined;
  /** This person has folded or unfolded the branch for this screen only, in place of what was stored then. */
  foldInPlaceOf?: boolean | undefined;
  /** Hidden below a folded ancestor, as opposed to the attribute, which folds the item's own children. */
  collapsed?: boolean;
  /** Levels from the central idea, negative on its left. */
  depth?: number;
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
