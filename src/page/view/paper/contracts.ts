import type { Point } from '../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';
import type { SelectionChange } from '../../tvl/handler/selection_handler';

/** Adds one concern to an open map. All that it listens to and owns through the map ends with the map. */
export type MapModule<M> = (map: M) => void;

/**
 * What the modules of a map do for each other. Each is offered by one module of a kind of map, or by none: a menu shows only what
 * exists. Whoever offers a new one adds its row here.
 */
export interface MapCommands {
  /** Opens the editor on the item's label; `text` is what was typed to begin it. */
  edit(item: PaperItem, options?: { text?: string; dontSelect?: boolean }): void;
  /** Keeps what was typed and closes the editor. */
  stopEditing(): void;
  /** Asks for the right and, where needed, the person. */
  deleteItems(items: readonly PaperItem[]): void;
  /** These act on the selection. */
  cut(): void;
  copy(): void;
  paste(): void;
  /** Bends the item's line at a point of the map. */
  addControlPoint(item: PaperItem, at: Point): void;
  runLocalCleanup(): void;
}

/** What a map view tells its modules. Whoever raises a new event adds its row here. */
export interface MapEvents {
  /** The map is drawn, and its first selection is made. */
  paperViewLoaded: [];
  /** The view shows the new selection already. */
  selectionChanged: [change: SelectionChange, options: SelectionOptions];
  hoverChanged: [item: PaperItem | undefined, before: PaperItem | undefined];
  /** The main button went down on an item, on its line or on one of its handles. */
  itemPress: [event: PointerEvent, item: PaperItem];
  /** A press on the background has become a pan or a lasso. */
  'mouse-drag-start': [];
  multiSelectModeChanged: [isOn: boolean];
  autoCollapseChanged: [isOn: boolean];
  showEditor: [request: { node: PaperItem; tab?: string; minimal?: boolean; done?: () => void }];
}

export interface Border {
  left: number;
  right: number;
  top: number;
  bottom: number;
}
