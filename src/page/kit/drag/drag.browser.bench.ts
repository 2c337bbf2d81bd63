import { html } from 'lit-html';
import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import '../../css/index.css';
import { RowList } from '../row_list';
import { makeSortable } from './sortable';
import { measureFrames, TestMouse } from './test_mouse';

test('figures of dragging in long lists', async () => {
  const lists = ['a', 'b'].map((name, at) => {
    const list = new RowList<string>(
      (key) => key,
      (key) =>
        html`<div class="pill-task hue-3">
          <p class="title">${key}</p>
          <div class="meta">Friday</div>
        </div>`,
      (row) => row.classList.add('pill-task-wrapper'),
    );
    list.el.className = 'stack long-list';
    list.el.style.cssText = `position: fixed; left: ${at * 400}px; top: 0; width: 360px; height: 900px; overflow: auto`;
    document.body.append(list.el);
    list.show(Array.from({ length: 500 }, (_, index) => `${name} ${index}`));
    return list;
  });
  const ends = lists.map(({ el }) => makeSortable(el, { connectWith: '.long-list' }));
  const mouse = new TestMouse();
  await mouse.press({ x: 100, y: 30 });
  const times = await measureFrames(async () => {
    for (const [x, y] of [
      [100, 850],
      [500, 850],
      [500, 40],
      [100, 60],
    ] as const)
      await mouse.move({ x, y }, 40);
  });
  expect(document.querySelector('.dragged')).not.toBeNull();
  await mouse.release();
  const value = times[Math.floor(times.length * 0.95)] ?? NaN;
  report({ name: 'a frame while dragging between lists of 500 rows (95 of 100)', value, unit: 'ms', limit: 16 });
  for (const end of ends) end();
  document.body.replaceChildren();
});
