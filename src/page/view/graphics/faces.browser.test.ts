/*
 * Follows a window over a board of 1500 tasks and checks which of them have their names drawn:
 * those in sight, those kept ready around it, and none of those left far behind.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startScreen } from '../../test_screen';
import { reaches } from './faces';
import { GroupCanvas } from './group_canvas';
import { sampleBoard } from './test_board';
import { TaskNode } from './task/task';

test('a pan by a whole window finds the names drawn, and a long way brings new ones for those left behind', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  entityManager.loadEntities({ data: sampleBoard(model.id, 'ann', { groups: 1, tasks: 1500 }) });
  const canvas = screen.show(new GroupCanvas({ entityManager, model }));
  const tasks = [...canvas.nodes.values()].filter((node) => node instanceof TaskNode);
  const lookAt = (x: number): void => canvas.scroller.getScroller().place({ left: x - 720, top: 5550, zoom: 1 });
  const inSight = (): TaskNode[] => tasks.filter(({ circle }) => reaches(circle, canvas.visibleArea()));
  const areNamed = (some: TaskNode[]): boolean => some.length > 0 && some.every(({ hasFace }) => hasFace);

  // While the clock stands, the work is not cut into slices.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  onTestFinished(() => clock.mockRestore());
  lookAt(4400);
  // The 700 are the nearest tasks outside of the window, drawn only once scrolling rests, hence
  // the poll.
  await expect.poll(() => tasks.filter(({ hasFace }) => hasFace).length).toBe(inSight().length + 700);
  const first = inSight();
  lookAt(4400 + 1440);
  // Asked at once, without a poll: these names must already have been drawn while they were out of
  // sight.
  expect(areNamed(inSight())).toBe(true);
  lookAt(8000);
  await expect.poll(() => areNamed(inSight())).toBe(true);
  expect(first.some(({ hasFace }) => hasFace)).toBe(false);
  // With more than 300 tasks on the board, details wait until the window rests.
  await expect.poll(() => inSight().every(({ el }) => el.querySelector('.task-details'))).toBe(true);
});
