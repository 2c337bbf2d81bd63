import type { PaperItem } from '../../../../model/paper_item';

/** A branch as the geometry needs it: a node of the layout tree, or the place under the pointer while a branch is drawn. */
export interface BranchNode {
  /** The outer end of the branch, at mid-height. */
  readonly x: number;
  readonly y: number;
  /** 1 for a branch whose label runs along its line. */
  readonly width: number;
  readonly model: PaperItem;
  readonly children: readonly unknown[];
  /** Corrects the end of the line. */
  readonly offsetX?: number | undefined;
  /** So much of the outer part of an organic line runs on at the height of its end. */
  readonly level?: number | undefined;
  readonly startThickness?: number | undefined;
  readonly endThickness?: number | undefined;
  /** The sizes of the label's pieces, when its text runs along the line. */
  readonly textMetrics?: readonly { readonly width: number; readonly height: number }[] | null | undefined;
}

export interface ParentNode {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height?: number | undefined;
  /** The radius of its corners; 0 when not given. */
  readonly corner?: number | undefined;
  /** Levels from the central idea, negative on its left. */
  readonly depth: number;
}
