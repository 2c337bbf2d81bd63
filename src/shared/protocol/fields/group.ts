import type { Point } from './entries';

/** The colour styles of categories; every theme has colours under these names. */
export const GroupStyles = {
  STYLE_1: 'STYLE_1',
  STYLE_2: 'STYLE_2',
  STYLE_3: 'STYLE_3',
  STYLE_4: 'STYLE_4',
  STYLE_5: 'STYLE_5',
  STYLE_6: 'STYLE_6',
  STYLE_7: 'STYLE_7',
  STYLE_8: 'STYLE_8',
  STYLE_9: 'STYLE_9',
  STYLE_10: 'STYLE_10',
  STYLE_11: 'STYLE_11',
  STYLE_12: 'STYLE_12',
} as const;
export type GroupStyle = keyof typeof GroupStyles;

/** A category of a task board. */
export interface GroupFields {
  name: string;
  /** Null until somebody places it; the canvas then finds a place. */
  position: Point | null;
  projectId: string | null;
  style: GroupStyle;
  archived: boolean;
  archivedAt: string | null;
  archivedBy: string | null;
  parentId: string | null;
  listPosition?: number | null;
  createdBy?: string;
}

export const groupDefaults = (): GroupFields => ({
  name: '',
  position: null,
  projectId: null,
  style: 'STYLE_1',
  archived: false,
  archivedAt: null,
  archivedBy: null,
  parentId: null,
});
