import { boardDefaults, type BoardFields } from './entries';

export const ProjectTypes = {
  NORMAL: 'NORMAL',
  TEMPLATE: 'TEMPLATE',
  INBOX: 'INBOX',
  ZUVO_TEMPLATE: 'ZUVO_TEMPLATE',
} as const;
export type ProjectType = keyof typeof ProjectTypes;

export const DefaultViews = { CANVAS: 'CANVAS', WORKFLOW: 'WORKFLOW', GANTT: 'GANTT' } as const;
export type DefaultView = keyof typeof DefaultViews;

/** In the order in which they are offered; the second one is chosen for new members. */
export const ProjectPermissionGroups = {
  ADMIN: 'ADMIN',
  DEFAULT: 'DEFAULT',
  READ_ONLY: 'READ_ONLY',
  ASSIGNED_TASKS: 'ASSIGNED_TASKS',
} as const;
export type ProjectPermissionGroup = keyof typeof ProjectPermissionGroups;

/** A task board. */
export interface ProjectFields extends BoardFields<ProjectPermissionGroup> {
  type: ProjectType;
  defaultView: DefaultView | null;
  /** The mind map whose branches' tasks the board holds. */
  parentBoardId?: string | null;
  allowWorkflowSubCategories?: boolean;
  /** Moving a task moves the dates of the tasks that depend on it. */
  autoUpdateDependantTaskDates?: boolean;
  themeId?: string | null;
}

export const projectDefaults = (): ProjectFields => ({
  ...boardDefaults(),
  type: 'NORMAL',
  defaultView: null,
});
