import type { ProjectBoard as Board } from '../../model/project_board';
import type { TestScreen } from '../../test_screen';
import type { Canvas } from './canvas/canvas';
import type { Point } from './canvas/geometry';
import { type Changes, type Item, wordsOf } from './elements';
import { ProjectBoard } from './project_board';

/** A note unless another type is given. */
export function anElement(screen: TestScreen, board: Board, text: string, at: Point, given: Changes = {}): Item {
  const record = { projectBoardId: board.id, createdBy: screen.user.id, position: at, ...wordsOf(text) };
  return screen.put('PROJECT_BOARD_ITEM', { type: 'note', ...record, ...given });
}

/** The origin of the board lies in the corner of the window: at a zoom of 1 both have the same places. */
export function showBoard(screen: TestScreen, model: Board, zoom = 1): { host: ProjectBoard; canvas: Canvas } {
  const { entityManager } = screen;
  const host = screen.show(new ProjectBoard({ model, entityManager }));
  const { canvas } = host;
  if (!canvas) throw new Error('The whiteboard is not shown');
  entityManager.undoManager.enable(model.id);
  canvas.scroller.setScrollerValues({ left: 0, top: 0, zoom });
  canvas.focus();
  return { host, canvas };
}
