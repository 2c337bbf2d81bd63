import type { BoardFields } from './entries';

export const ProjectBoardTypes = { NORMAL: 'NORMAL', TEMPLATE: 'TEMPLATE', ZUVO_TEMPLATE: 'ZUVO_TEMPLATE' } as const;
export type ProjectBoardType = keyof typeof ProjectBoardTypes;

/** A whiteboard. */
export interface ProjectBoardFields extends BoardFields {
  type?: ProjectBoardType;
  /** The task board that new tasks of this whiteboard go to. */
  defaultProjectId: string | null;
  backgroundColor: string;
  voting: boolean;
  boardFontFamily: string | null;
}
