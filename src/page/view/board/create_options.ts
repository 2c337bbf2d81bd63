import type { BoardKind } from '../../../shared/derive/permissions';
import type { Markup } from '../../../shared/html_text';
import type { DefaultView } from '../../../shared/protocol/fields/project';

/** How a board, or a template, is to begin. */
export interface CreateOptions {
  type?: 'NORMAL' | 'TEMPLATE' | undefined;
  templateId?: string | undefined;
  /** The board to copy; for a new template, the board that it is made of. */
  sourceId?: string | undefined;
  /** The source is a template that somebody else shares. */
  importingSharedTemplate?: boolean | undefined;
  name?: string | undefined;
  description?: Markup | null | undefined;
  /** Of a mind map. */
  style?: string | null | undefined;
  showMapStyleChooser?: boolean | undefined;
  /** Of a task board. */
  defaultView?: DefaultView | null | undefined;
  prefilledUsers?: readonly { userId: string }[] | undefined;
  showIncludeCompletedTasksCheckbox?: boolean | undefined;
  showFade?: boolean | undefined;
}

/** What is asked of the shell over the bus, where each kind has its own names for the source. */
export interface CreateRequest extends CreateOptions {
  createPaperFromPaperId?: string;
  createProjectFromProjectId?: string;
  createProjectBoardFromProjectBoardId?: string;
  createTemplateFromPaperId?: string;
  createTemplateFromProjectId?: string;
  createTemplateFromProjectBoardId?: string;
  /** Every create dialog has one. */
  showCancelButton?: boolean;
  tavorellDataId?: string;
  /** Gets the id of the new board, or nothing when none was made. */
  closedCallback?: (boardId?: string) => void;
}

const sourceNames = {
  PAPER: ['createTemplateFromPaperId', 'createPaperFromPaperId'],
  PROJECT: ['createTemplateFromProjectId', 'createProjectFromProjectId'],
  PROJECT_BOARD: ['createTemplateFromProjectBoardId', 'createProjectBoardFromProjectBoardId'],
} as const;

export function readRequest(kind: BoardKind, request: CreateRequest): CreateOptions {
  const [templateOf, copyOf] = sourceNames[kind].map((name) => request[name]);
  if (templateOf) return { ...request, type: 'TEMPLATE', sourceId: templateOf };
  return copyOf ? { ...request, type: 'NORMAL', sourceId: copyOf } : request;
}
