import type { View } from '../../base/halvoran/view';
import type { Rect } from '../../canvas/scroller/idea_scroller';

/** One thing on the small picture of a board, in the board's units. */
export interface Figure {
  id: string;
  bounds: Rect;
  /** Where the line that leads to it begins. A figure without one is drawn as a box. */
  from?: Rect | undefined;
}

/** What the slides need of the board that shows them. */
export interface Stage {
  getSelection(): readonly string[];
  /** None for what is gone. */
  findName(id: string): string | undefined;
  getFigures(): Figure[];
  /** The figures that a slide of these things lights. */
  getShown(ids: readonly string[]): readonly string[];
  /** Gives the keys to the board. */
  focus(): void;
  show(slide: { index: number; ids: readonly string[]; isPresenting: boolean }): void;
  /** Calls back, while the view lives, when the selection or what is on the board has changed. */
  follow(view: View, changed: (what: 'selection' | 'content') => void): void;
}
