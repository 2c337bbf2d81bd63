import { expect, test } from 'vitest';
import { report } from '../../../../../tools/bench/figure';
import { Events } from '../../../base/halvoran/events';
import { measureFrames, percentile } from '../../../base/measure/test_frames';
import { startScreen } from '../../../test_screen';
import { papers, wordsOf } from '../elements';
import { ProjectBoard } from '../project_board';
import { beginMove } from './gestures';

const noteCount = 5000;
const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

test('A whiteboard of 5,000 notes', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT_BOARD');
  const projectBoardItems = Array.from({ length: noteCount }, (_, index) => ({
    _id: `note-${index}`,
    type: 'note' as const,
    projectBoardId: model.id,
    position: { x: (index % 70) * 240, y: Math.floor(index / 70) * 160 },
    fill: papers()[index % 8]?.fill ?? null,
    boxShape: 'folded',
    zIndex: index,
    ...wordsOf(`Borrow the long table, number ${index}`),
  }));
  entityManager.loadEntities({ data: { projectBoardItems } });
  await pause(500);

  const start = performance.now();
  const { canvas } = screen.show(new ProjectBoard({ model, entityManager }));
  await new Promise(requestAnimationFrame);
  await pause(0);
  report({ name: 'whiteboard: first picture', value: performance.now() - start, unit: 'ms', limit: 500 });
  if (!canvas) throw new Error('The whiteboard is not shown');
  expect(canvas.scene.size).toBe(noteCount);

  const { scroller, scene } = canvas;
  const measure = async (name: string, zoom: number, step: (part: number) => void): Promise<void> => {
    scroller.setScrollerValues({ left: 0, top: 0, zoom });
    await pause(800);
    report({
      name: `whiteboard: ${name}`,
      value: percentile((await measureFrames(step)).times, 0.95),
      unit: 'ms',
      limit: 20,
    });
  };
  for (const zoom of [1, 0.08]) {
    await measure(`pan at ${zoom}`, zoom, (part) =>
      scroller.setScrollerValues({ left: part * 900, top: part * 300, zoom }),
    );
  }
  await measure('zoom from 1 to 0.1', 1, (part) => scroller.setScrollerValues({ left: 0, top: 0, zoom: 0.1 ** part }));
  canvas.select(scene.items.slice(71, 72));
  const move = beginMove(canvas, { x: 0, y: 0 });
  canvas.overlay.setBusy(true);
  const event = new PointerEvent('pointermove');
  await measure('drag', 1, (part) => move?.step({ x: part * 900, y: part * 500 }, event));
  move?.end(true);

  canvas.insertion.addSectionAround(scene.items.slice(0, 500));
  canvas.editing.finish();
  const { undoManager } = entityManager;
  undoManager.enable(canvas.board.id);
  canvas.edits.remove(scene.sections);
  await pause(500);
  const began = new Promise((resolve) => Events.once('undo_manager/undo_redo_start', () => resolve(performance.now())));
  const ended = new Promise<void>((resolve) => Events.once('undo_manager/undo_redo_end', resolve));
  undoManager.undo();
  const from = Number(await began);
  await ended;
  await new Promise(requestAnimationFrame);
  await pause(0);
  expect(scene.size).toBe(noteCount + 1);
  const name = 'whiteboard: a section with 500 notes comes back';
  report({ name, value: performance.now() - from, unit: 'ms', limit: 250 });
});
