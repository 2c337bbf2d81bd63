/*
 * Measures names as a real browser draws them, on a board with one category and 20 tasks that all
 * bear the same name. The tests compare positions on screen: the place and size of a category's
 * name at several zooms, the order and fit of an overlay, and the sequence of letters where
 * writing directions mix.
 */
import { svg } from 'lit-html';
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
    // Zoomed out, the name stands in the drawing of its own; when that holds no text, the one
    // inside the node is measured.
    const label = canvas.names.of(node)?.querySelector('text') ?? node.el.querySelector<SVGTextElement>('text.name');
    const matrix = label?.getScreenCTM();
    if (!ring || !label || !matrix) throw new Error(`There is no name at ${zoom}`);
    // The matrix holds the scale to the screen: a font size of 20 at a scale of 0.5 gives 10, the
    // least that passes.
    const size = Number(label.getAttribute('font-size')) * matrix.a;
    const { x, y } = label.getStartPositionOfChar(0).matrixTransform(matrix);
    const { left, top, width } = ring.getBoundingClientRect();
    // Counted from the middle of the ring. Its width serves for the height as well, since it is a
    // circle.
    const [dx, dy] = [x - left - width / 2, y - top - width / 2];
    expect(size).toBeGreaterThanOrEqual(10);
    // With these arguments the angle is 0 at the top and grows clockwise, so the name begins 60
    // degrees to the left of the top.
    expect(Math.atan2(dx, -dy)).toBeCloseTo(-Math.PI / 3, 1);
    // The first letter starts about one letter size inside the ring, to within half a pixel.
    expect(width / 2 - Math.hypot(dx, dy)).toBeCloseTo(size, 0);
  }
});

test('what is drawn over a category, such as its controls, covers names and stays in its place at each zoom', async () => {
  const { canvas, node } = await openBoard('Shelves');
  const { el } = canvas.addOverlay(() => svg`<circle cx=${node.x} cy=${node.y} r=${node.r} />`, 'STYLE_1');
  const name = canvas.names.of(node);
  // The name comes earlier in the document, so the overlay is painted above it. A missing name
  // fails here too.
  expect(name && el.compareDocumentPosition(name)).toBe(Node.DOCUMENT_POSITION_PRECEDING);
  for (const zoom of [1, 0.5, 0.12]) {
    canvas.scroller.getScroller().zoomTo(zoom);
    const [over, ring] = [el, node.el.querySelector('.ring')].map((each) => each?.getBoundingClientRect());
    // A box that is missing gives NaN, which fails the comparison.
    expect(Math.abs((over?.left ?? NaN) - (ring?.left ?? NaN))).toBeLessThan(1);
    expect(Math.abs((over?.bottom ?? NaN) - (ring?.bottom ?? NaN))).toBeLessThan(1);
  }
});

test('each line of a name has its letters in the order of a list', async () => {
  const { canvas } = await openBoard('ספרים ישנים, 3 kg! (Elm Street) לילדים 50%');
  // For 20 tasks, 40 lines are two each on average, so the wait ends only when names have been
  // broken into lines.
  await expect.poll(() => canvas.el.querySelectorAll('.task-circle tspan').length).toBeGreaterThan(39);
  // Sorts the letters by their left edges, which gives them as the eye meets them from left to
  // right.
  const inOrder = (letters: string, leftOf: (index: number) => number): string =>
    letters
      .split('')
      .map((letter, index) => ({ letter, left: leftOf(index) }))
      .toSorted((a, b) => a.left - b.left)
      .map(({ letter }) => letter)
      .join('');
  // The browser's own layout of the same letters in a paragraph is the measure.
  const listed = (letters: string): string => {
    const row = canvas.el.appendChild(Object.assign(document.createElement('p'), { dir: 'auto' }));
    const text = row.appendChild(new Text(letters));
    const range = document.createRange();
    return inOrder(letters, (index) => {
      range.setStart(text, index);
      range.setEnd(text, index + 1);
      return range.getBoundingClientRect().left;
    });
  };
  const name = canvas.el.querySelector<SVGTextElement>('.task-circle .name text');
  // getExtentOfChar counts through the whole text, so each line starts where the one before it
  // ended.
  let from = 0;
  for (const { textContent: letters } of name?.querySelectorAll('tspan') ?? []) {
    const start = from;
    expect(inOrder(letters, (index) => name?.getExtentOfChar(start + index).x ?? 0)).toBe(listed(letters));
    from += letters.length;
  }
  // Without a name or its lines the loop would check nothing and pass.
  expect(from).toBeGreaterThan(0);
});
