import { expect, test } from 'vitest';
import { startScreen } from '../../test_screen';
import { GroupCanvas } from './group_canvas';

async function openBoard(name: string) {
  const screen = await startScreen();
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  const group = screen.aGroup(model, { name });
  for (let count = 0; count < 20; count++) screen.aTask({ name, projectId: model.id, groupId: group.id });
  const canvas = screen.show(new GroupCanvas({ entityManager, model }));
  const node = canvas.nodes.get(group.id);
  if (!node) throw new Error('The category is not shown');
  return { canvas, node };
}

test('at each zoom a category has its name at the same place of its ring, in letters that can be read', async () => {
  const { canvas, node } = await openBoard('Shelves');
  const ring = node.el.querySelector('.ring');
  for (const zoom of [1.2, 0.6, 0.5, 0.3, 0.2, 0.12, 0.4, 0.7]) {
    canvas.scroller.getScroller().zoomTo(zoom);
    const label = canvas.names.of(node)?.querySelector('text') ?? node.el.querySelector<SVGTextElement>('text.name');
    const matrix = label?.getScreenCTM();
    if (!ring || !label || !matrix) throw new Error(`There is no name at ${zoom}`);
    const size = Number(label.getAttribute('font-size')) * matrix.a;
    const { x, y } = label.getStartPositionOfChar(0).matrixTransform(matrix);
    const { left, top, width } = ring.getBoundingClientRect();
    const [dx, dy] = [x - left - width / 2, y - top - width / 2];
    expect(size).toBeGreaterThanOrEqual(10);
    expect(Math.atan2(dx, -dy)).toBeCloseTo(-Math.PI / 3, 1);
    expect(width / 2 - Math.hypot(dx, dy)).toBeCloseTo(size, 0);
  }
});

test('a name from right to left with other words in it is read as in a list', async () => {
  const { canvas } = await openBoard('ספרים 3 kg');
  await expect.poll(() => canvas.el.querySelectorAll('.task-circle tspan').length).toBeGreaterThan(19);
  const lines = [...canvas.el.querySelectorAll<SVGTextElement>('.task-circle .name text, text.name')];
  const endsLeft = lines.map((line) => line.getStartPositionOfChar(0).x > line.getStartPositionOfChar(8).x);
  expect(new Set(endsLeft)).toEqual(new Set([true]));
});
