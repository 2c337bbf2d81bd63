import type { TemplateResult } from 'lit-html';
import type { Span } from './scale';
import type { GanttLink, GanttRow, Landing, RowNode } from './tree';

/** What can be taken hold of: a bar, its ends, its progress, a link out of it, the free lane of a row, the row itself. */
export type Grip = 'move' | 'start' | 'end' | 'progress' | 'link' | 'draw' | 'row';

export interface RowLook {
  text: string;
  /** Of the whole row, such as its hue. */
  classes: string;
  /** Before the text of the bar; what follows "icon-". */
  icon?: string | undefined;
  percent?: number;
}

/** The chart holds only the places of rows. All else it asks its owner, and only for the rows in view. */
export interface ChartOwner<R extends GanttRow> {
  label: string;
  /** The column headers of the grid. */
  drawHead(): TemplateResult;
  /** The cells of a row in the grid. A click on an element with `data-toggle` opens or closes the row. */
  drawCells(node: RowNode<R>): unknown;
  lookOf(row: R): RowLook;
  tooltipOf(row: R): TemplateResult;
  may(grip: Grip, row: R): boolean;
  classesOfLink(link: GanttLink): string;
  /** On the timeline. */
  now(): number;
}

/** By how many whole days each end of a bar has moved. */
export type Shift = Span;

/** Only gestures are told. The chart changes nothing itself: it shows what its owner gives it next. */
export interface ChartEvents<R extends GanttRow> {
  /** `target` is what was clicked in the grid or on the bar; none for the Enter key. */
  'row:click': [row: R, target: Element | undefined];
  /** A double-click in the grid asks for a task at this placeholder. */
  'row:add': [placeholder: R];
  'row:drop': [row: R, landing: Landing];
  'bar:shift': [row: R, shift: Shift];
  'bar:progress': [row: R, percent: number];
  /** Whole days. What is drawn below all rows belongs to the last placeholder. */
  'range:draw': [row: R, days: Span];
  'link:draw': [source: R, target: R];
  'link:delete': [link: GanttLink];
  zoom: [];
}

/** What a gesture shows while it lasts. */
export type Preview = { rowId: string } & (
  | { kind: 'shift'; shift: Shift }
  | { kind: 'progress'; percent: number }
  | { kind: 'draw'; days: Span }
  | { kind: 'link'; to: { time: number; y: number }; targetId: string | undefined }
  | { kind: 'row'; landing: Landing | undefined }
);

export const rowHeight = 46;
export const headHeight = 40;
/** The grid of a chart that is drawn for a page. */
export const pageGridWidth = 500;
/** The line of the progress keeps this distance from both ends of its bar. */
export const barPadding = 13;
