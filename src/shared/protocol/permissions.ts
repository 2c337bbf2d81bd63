/** What a right can be. Only `YES` allows by itself; the last three allow one's own things. */
export const PermissionValues = {
  YES: 'YES',
  NO: 'NO',
  CREATED_BY: 'CREATED_BY',
  ADDED_BY: 'ADDED_BY',
  LOGGED_IN_USER: 'LOGGED_IN_USER',
} as const;
export type PermissionValue = keyof typeof PermissionValues;

/** Why a right is refused. */
export const PermissionReasons = {
  PERMISSION_GROUP: 'PERMISSION_GROUP',
  PROJECT_ARCHIVED: 'PROJECT_ARCHIVED',
  PAPER_ARCHIVED: 'PAPER_ARCHIVED',
  PROJECT_BOARD_ARCHIVED: 'PROJECT_BOARD_ARCHIVED',
  PROJECT_TYPE: 'PROJECT_TYPE',
  PAPER_TYPE: 'PAPER_TYPE',
  PROJECT_BOARD_TYPE: 'PROJECT_BOARD_TYPE',
  NOT_CREATED_BY: 'NOT_CREATED_BY',
  NOT_ADDED_BY: 'NOT_ADDED_BY',
  NOT_ALLOWED: 'NOT_ALLOWED',
  NOT_ASSIGNED_TASK: 'NOT_ASSIGNED_TASK',
} as const;
export type PermissionReason = keyof typeof PermissionReasons;

export interface PermissionResult {
  value: PermissionValue;
  reason?: PermissionReason;
}

/** From a slash path ("project/task/update") to a right. A path that is missing takes its nearest ancestor's. */
export type PermissionMap = Record<string, PermissionResult>;

export const defaultPermissionNames = [
  'normalProject',
  'templateProject',
  'normalProjectWithParentBoard',
  'archivedProject',
  'archivedProjectWithParentBoard',
  'normalPaper',
  'templatePaper',
  'archivedPaper',
  'normalProjectBoard',
  'templateProjectBoard',
  'archivedProjectBoard',
  'folder',
] as const;

/** The owner's maps, for entities that the service has not answered for yet. */
export type DefaultPermissions = Record<(typeof defaultPermissionNames)[number], PermissionMap>;
