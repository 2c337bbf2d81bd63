import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import type { EntityStore } from '../../collection/entities';
import type { ProjectBoard } from '../../model/project_board';
import type { ProjectBoardItem } from '../../model/project_board_item';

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
  show(slide: { index: number; ids: readonly string[]; isPresenting: boolean }): void;
  /** Calls back, while the view lives, when the selection or what is on the board has changed. */
  follow(view: View, changed: (what: 'selection' | 'content') => void): void;
}

export function makeWhiteboardStage(owner: View, board: ProjectBoard, store: EntityStore): Stage {
  const items = store.getCollection('PROJECT_BOARD_ITEM');
  let selection: readonly string[] = store.user?.getBoardSettings('PROJECT_BOARD', board.id)?.lastSelected ?? [];
  owner.listenTo(Events, 'projectboard:selectionChange', (ids) => (selection = ids));
  const boundsOf = (item: ProjectBoardItem): Rect => {
    const { position, width, height } = item.attributes;
    const within = item.getParentModel(store)?.attributes.position;
    const [x, y] = [(position?.x ?? 0) + (within?.x ?? 0), (position?.y ?? 0) + (within?.y ?? 0)];
    return { x, y, width: width || 200, height: height || 120 };
  };
  return {
    getSelection: () => selection,
    findName(id) {
      const item = items.get(id);
      return item && (item.getPlainText() || item.getName() || item.getFriendlyTypeName());
    },
    getFigures: () =>
      items.filterByProjectBoardId(board.id).models.map((item) => ({ id: item.id, bounds: boundsOf(item) })),
    show: ({ ids, isPresenting }) =>
      Events.trigger('presenter:requestSelection', { ids, fit: isPresenting, animate: true }),
    follow(view, changed) {
      view.listenTo(Events, 'projectboard:selectionChange', () => changed('selection'));
      view.listenTo(items, 'settled', () => changed('content'));
    },
  };
}
