import type { AttachmentEntry, CommentEntry, Point, ReactionEntry } from './entries';
import type { RichTextDocument } from './paper_item';

export const ProjectBoardItemTypes = {
  PROJECT: 'project',
  LIST: 'list',
  LIST_ITEM: 'list_item',
  SECTION: 'section',
  PAPER: 'paper',
  NOTE: 'note',
  IMAGE: 'image',
  ATTACHMENT: 'attachment',
  PROJECT_BOARD: 'project_board',
  LINK: 'link',
  GROUP: 'group',
  FLOWCHART: 'flowchart',
} as const;
export type ProjectBoardItemType = (typeof ProjectBoardItemTypes)[keyof typeof ProjectBoardItemTypes];

export interface AlignProperties {
  align: string;
  [property: string]: unknown;
}

/** One element of a whiteboard. */
export interface ProjectBoardItemFields {
  type: ProjectBoardItemType;
  projectBoardId: string;
  /** The list, section or group that holds the element. */
  parentId: string | null;
  /** The board that a reference element shows. */
  referencedEntityId: string | null;
  position: Point;
  /**
   * Of a section: how far its upper left corner was pulled in all. What it holds stays where it is then, so each position in it was
   * changed by as much.
   */
  pulled: Point;
  width: number | null;
  height: number | null;
  name: string | null;
  /** Older records hold it as markup. */
  text: RichTextDocument | string | null;
  plainText: string | null;
  textProperties: AlignProperties;
  description: string | null;
  richDescription: string | null;
  descriptionProperties: AlignProperties;
  richNotes: string | null;
  richEditorData: unknown;
  group: boolean;
  listPosition: number | null;
  size: string | null;
  stroke: string | null;
  fill: string | null;
  boxShape: string | null;
  data: unknown;
  attachments: AttachmentEntry[];
  comments: CommentEntry[];
  locked: boolean;
  layer: number;
  reactions: ReactionEntry[];
  pinned: boolean;
  userIdEditing: string | null;
  userIdEditingRichNotes: string | null;
  zIndex: number;
  createdBy?: string;
  /** The element that this one was copied from. */
  originalId?: string;
}
