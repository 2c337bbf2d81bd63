import type { AttachmentEntry, CommentEntry, CoverImage, LinkedEntity, Point, ReactionEntry } from './entries';

export const PaperItemTypes = {
  mainidea: 'mainidea',
  node: 'node',
  relationship: 'relationship',
  category: 'category',
  floatingidea: 'floatingidea',
} as const;
export type PaperItemType = keyof typeof PaperItemTypes;

export const BoxShapes = {
  rounded: 'rounded',
  box: 'box',
  speech: 'speech',
  oval: 'oval',
  cloud: 'cloud',
  stadium: 'stadium',
  bulge: 'bulge',
  disc: 'disc',
  tilted: 'tilted',
  brackets: 'brackets',
  curlyBrackets: 'curlyBrackets',
  mathBrackets: 'mathBrackets',
  none: 'none',
} as const;
export type BoxShape = keyof typeof BoxShapes;

export const LinkedEntityTypes = { TASK: 'TASK', PAPER_ITEM: 'PAPER_ITEM' } as const;
export type LinkedEntityType = keyof typeof LinkedEntityTypes;

export const nodeWidths = ['auto-w', 'small-w', 'medium-w', 'large-w', 'user-w'] as const;
export type NodeWidth = (typeof nodeWidths)[number];
export const nodeHeights = ['auto-h', 'small-h', 'medium-h', 'large-h', 'user-h'] as const;
export type NodeHeight = (typeof nodeHeights)[number];
export const edgeStyles = ['solid', 'dashed', 'dotted'] as const;
export type EdgeStyle = (typeof edgeStyles)[number];
export const edgeShapes = ['curve', 'linear', 'tapered', 'wave', 'zigzag'] as const;
export type EdgeShape = (typeof edgeShapes)[number];
export const arrowStyles = ['straight', 'arrow', 'dot', 'none'] as const;
export type ArrowStyle = (typeof arrowStyles)[number];

export interface RichTextStyleRange {
  offset: number;
  length: number;
  /** For example "BOLD", "fontsize-18" or "fontfamily-Open Sans". */
  style: string;
}

export interface RichTextBlock {
  text: string;
  inlineStyleRanges?: RichTextStyleRange[];
  key?: string;
  type?: string;
  depth?: number;
  entityRanges?: unknown[];
  data?: Record<string, unknown>;
}

export interface RichTextDocument {
  blocks: RichTextBlock[];
  entityMap?: Record<string, unknown>;
}

export interface TextProperties {
  family?: string;
  size?: number;
  weight?: string | number;
  /** Words with spaces between them, such as "italic underline". */
  style?: string;
  align?: string;
}

export interface PaperItemCoverImage extends CoverImage {
  hideText?: boolean;
  /** The outline of a label over the picture; chosen by the text colour when absent. */
  textOutline?: 'white' | 'black' | 'none';
  imageStyle?: 'fit' | 'fill' | 'stretch' | null;
  imageAlign?: 'cover' | 'left' | 'right' | 'top' | 'bottom';
  imageSize?: 'small' | 'medium' | 'large' | 'giant';
  /** Organic maps: where the picture stands on its branch. */
  position?: Point | null;
  rotation?: number | null;
  width?: number;
  height?: number;
}

/** One element of a mind map: the central idea, a branch, a floating idea, a relationship or a category. */
export interface PaperItemFields {
  type: PaperItemType;
  paperId: string;
  parentId: string | null;
  /** Absolute place in older records; read only while `relative` is null. */
  position: Point;
  /** Place from the parent's place; without a parent the absolute one. */
  relative: Point | null;
  rotation: number;
  scale: Point;
  width: number;
  height: number;
  zindex: number;
  /** Plain, but in some older records markup: `plainLabel` gives the words. */
  text: string;
  /** Older records hold it as HTML; empty when there is none. */
  richText: RichTextDocument | string | null;
  textProperties: TextProperties | null;
  textColour: string | null;
  fillEndColour: string | null;
  fillStartColour: string | null;
  strokeColour: string | null;
  strokeWidth: number;
  attachments: AttachmentEntry[];
  collapsed: boolean;
  description: string | null;
  richNotes: string | null;
  edgeStyle: EdgeStyle | null;
  edgeShape: EdgeShape | null;
  edgeStartColour: string | null;
  edgeEndColour: string | null;
  arrowStartStyle: ArrowStyle | null;
  arrowEndStyle: ArrowStyle | null;
  listPosition: number | null;
  creationIndex: number | null;
  linkedEntities: LinkedEntity[];
  sourceId: string | null;
  targetId: string | null;
  categoryMembers: string[];
  collapsedUserIds: string[];
  comments: CommentEntry[];
  coverImage: PaperItemCoverImage | null;
  nodeHeight: NodeHeight;
  nodeWidth: NodeWidth;
  reactions: ReactionEntry[];
  importance: number;
  userIdEditingRichNotes: string | null;
  boxShape?: BoxShape | null;
  sticker?: string | null;
  /** Bends of a line: `x` as a part of the way from start to end, `y` as the distance from the straight line. */
  controlPoints?: Point[] | null;
  /**
   * On organic maps no line runs under a box if either says so. A branch does since it was last typed, renamed or made a box: earlier ones
   * stand where people know them.
   */
  clearOfLines?: boolean;
  createdBy?: string;
  /** How to show the creator where the person's record is not loaded. */
  createdByObject?: { _id: string; fullname: string; avatarUrl: string | null; avatarPalette: string | null };
  /** The item that this one was copied from. */
  originalId?: string;
}
