import type { BoardFields } from './entries';
import type { BoardPermissionGroup } from './paper';

export const ProjectBoardTypes = { NORMAL: 'NORMAL', TEMPLATE: 'TEMPLATE', ZUVO_TEMPLATE: 'ZUVO_TEMPLATE' } as const;
export type ProjectBoardType = keyof typeof ProjectBoardTypes;

/** A whiteboard. */
export interface ProjectBoardFields extends BoardFields<BoardPermissionGroup> {
  type?: ProjectBoardType;
  /** The task board that new tasks of this whiteboard go to. */
  defaultProjectId: string | null;
  backgroundColor: string;
  voting: boolean;
  boardFontFamily: string | null;
}
