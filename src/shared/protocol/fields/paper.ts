import type { BoardFields } from './entries';

export const PaperTypes = {
  NORMAL: 'NORMAL',
  TEMPLATE: 'TEMPLATE',
  ZUVO_TEMPLATE: 'ZUVO_TEMPLATE',
  ZUVO_ORGANIC_TEMPLATE: 'ZUVO_ORGANIC_TEMPLATE',
  ZUVO_RADIAL_TEMPLATE: 'ZUVO_RADIAL_TEMPLATE',
} as const;
export type PaperType = keyof typeof PaperTypes;

/** In the order in which they are offered; the second one is chosen for new members. */
export const BoardPermissionGroups = { ADMIN: 'ADMIN', DEFAULT: 'DEFAULT', READ_ONLY: 'READ_ONLY' } as const;
export type BoardPermissionGroup = keyof typeof BoardPermissionGroups;

/** `FULL` rebuilds the layout, `PARTIAL` only resolves overlaps, `NONE` places nothing. */
export const LayoutTypes = { FULL: 'FULL', PARTIAL: 'PARTIAL', NONE: 'NONE' } as const;
export type LayoutType = keyof typeof LayoutTypes;

/** The width of a branch in map units by its class. A new branch is as wide as `MEDIUM`. */
export const LevelWidths = { SMALL: 90, MEDIUM: 130, LARGE: 200 } as const;
export type LevelWidth = keyof typeof LevelWidths;
export const DefaultLevelWidth: LevelWidth = 'MEDIUM';

export interface PublicPermissions {
  addBranch: boolean;
  comment: boolean;
  vote: boolean;
}

/** A mind map. */
export interface PaperFields extends BoardFields<BoardPermissionGroup> {
  type?: PaperType;
  publicPermissions: PublicPermissions;
  /** The map style. */
  themeId: string | null;
  /** Branch width by depth as text: positive on the right of the central idea, negative on the left. */
  levelWidths: Record<string, LevelWidth>;
  captureMode: boolean;
  dark: boolean;
  layoutType: LayoutType | null;
  voting: boolean;
  backgroundColor: string;
  boardFontFamily: string | null;
  boardFontSize: number | null;
  branchThickness: number | null;
  freehand: boolean;
  taskBarV2?: boolean;
  /** The colours of its small picture. */
  thumbnailPalette?: string | null;
}
