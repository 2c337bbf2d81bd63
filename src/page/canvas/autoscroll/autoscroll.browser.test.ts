import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { makeDraggable } from '../../kit/drag/drag';
import { TestMouse } from '../../kit/drag/test_mouse';
import { Autoscroll } from './autoscroll';
import { create } from './util';

let place: HTMLElement;
const find = (selector: string): HTMLElement => {
  const el = place.querySelector<HTMLElement>(selector);
  if (!el) throw new Error(`No ${selector}`);
  return el;
};

beforeEach(() => {
  place = document.createElement('div');
  place.innerHTML = `
    <div class="strip" style="position: fixed; left: 100px; top: 100px; width: 800px; height: 500px; overflow: auto">
      <div style="width: 4000px; height: 3000px; position: relative">
        <div class="column" style="position: absolute; left: 1300px; top: 1100px; width: 200px; height: 300px; overflow: auto">
          <div style="height: 2000px"></div>
        </div>
      </div>
    </div>
    <div class="item" style="position: fixed; left: 950px; top: 20px; width: 80px; height: 30px">Task</div>`;
  document.body.append(place);
  find('.strip').scrollTo(1000, 1000);
  find('.column').scrollTo(0, 500);
});
afterEach(() => place.remove());

const container = { scrollContainer: true, containerClass: '.strip' };
const lists = { scrollLists: true, listClass: '.column' };

describe('one step of a drag', () => {
  test.each([
    ['50 px below the upper edge scrolls up by 5 px', container, { x: 500, y: 150 }, [0, -5, 0]],
    ['60 px above it by 16 px, and never sideways', container, { x: 110, y: 40 }, [0, -16, 0]],
    ['near the right edge scrolls to the right', container, { x: 800, y: 350 }, [10, 0, 0]],
    ['in the middle scrolls nothing', container, { x: 500, y: 350 }, [0, 0, 0]],
    // The column stands from 200 to 500, the picture from 180 to 210.
    ['scrolls a list by the picture, not by the pointer', lists, { x: 500, y: 210 }, [0, 0, -7]],
  ])('%s', (_, options, point, expected) => {
    const helper = find('.item');
    helper.style.top = `${point.y - 30}px`;
    const run = new Autoscroll(options);
    // On the strip, beside the column.
    const start = { x: 700, y: 350 };
    run.start({ item: helper, helper, start, point: start });
    run.step({ item: helper, helper, start, point });
    const { scrollLeft, scrollTop } = find('.strip');
    expect([scrollLeft - 1000, scrollTop - 1000, find('.column').scrollTop - 500]).toEqual(expected);
  });

  test.each([
    ['a short way, scrolls nothing until it is at the edge itself', [800, 860, 892, 895], [0, 0, 19, 20]],
    ['a lift at the edge, scrolls nothing', [880, 899], [0, 0]],
    ['a long way, scrolls by all from then on', [720, 800, 820, 800], [0, 0, 12, 10]],
    ['away first, counts from there', [800, 760, 850, 860, 800], [0, 0, 0, 16, 10]],
    ['from beside the strip, scrolls nothing before it has been there', [980, 1100, 850, 500, 850], [0, 0, 0, 0, 15]],
  ])('near the right edge, %s', (_, places, expected) => {
    const helper = find('.item');
    const run = new Autoscroll(container);
    const [x = 0, ...later] = places;
    const start = { x, y: 350 };
    run.start({ item: helper, helper, start, point: start });
    let now = performance.now();
    const scrolled = [x, ...later].map((at) => {
      find('.strip').scrollLeft = 1000;
      run.step({ item: helper, helper, start, point: { x: at, y: 350 } }, (now += 16));
      return find('.strip').scrollLeft - 1000;
    });
    expect(scrolled).toEqual(expected);
  });

  test.each([
    ['on it scrolls nothing', 850, false, 0],
    ['beside its screen scrolls by the edge where that begins', 900, false, 22],
    ['beside it on the same screen scrolls, too', 900, true, 22],
    ['beside it that would take the thing scrolls nothing', 900, true, 0, {}],
    ['beside it that refuses the thing scrolls', 900, true, 22, { refuses: true }],
  ])('over a panel %s', (_, left, isOnScreen, expected, options?: object) => {
    const helper = find('.item');
    const panel = document.createElement('aside');
    panel.style.cssText = `position: fixed; inset: 0 0 0 ${left}px`;
    (isOnScreen ? place : document.body).append(panel);
    onTestFinished(() => panel.remove());
    const drop = options && { target: panel, options: { accept: '*', ...options } };
    const run = new Autoscroll(container);
    const start = { x: 500, y: 350 };
    run.start({ item: helper, helper, start, point: start });
    run.step({ item: helper, helper, start, point: { x: 920, y: 350 }, drop });
    expect(find('.strip').scrollLeft - 1000).toBe(expected);
  });

  test('over the scrollbar below the lists goes on in the list above it', () => {
    const [helper, strip, column] = [find('.item'), find('.strip'), find('.column')];
    // Browsers without a window draw no scrollbars: a border takes as much room.
    Object.assign(strip.style, { boxSizing: 'border-box', borderBottom: '15px solid' });
    Object.assign(find('.strip > div').style, { height: '100%' });
    Object.assign(column.style, { top: '0', height: '100%' });
    const run = new Autoscroll({ ...container, ...lists });
    const point = { x: 500, y: 598 };
    const start = { x: 500, y: 350 };
    run.start({ item: helper, helper, start, point: start });
    helper.style.top = '590px';
    run.step({ item: helper, helper, start, point });
    expect(column.scrollTop).toBeGreaterThan(500);
    expect(column.contains(document.elementFromPoint(500, run.findPoint(point).y))).toBe(true);
  });

  test('beside the strip, which moves on there, a row is at its edge; what else is dragged is where the pointer is', () => {
    const item = find('.item');
    const places = [item, undefined].map((placeholder) => {
      const run = new Autoscroll(container);
      // From a list at its side.
      const drag = { item, helper: item, start: { x: 50, y: 350 }, placeholder };
      const seek = (): number[] => [20, 950].map((x) => run.findPoint({ x, y: 350 }).x);
      run.start({ ...drag, point: drag.start });
      const before = seek();
      run.step({ ...drag, point: { x: 500, y: 350 } });
      return [before, seek()];
    });
    const asTheyAre = [20, 950];
    expect(places).toEqual([
      [asTheyAre, [100, 899]],
      [asTheyAre, asTheyAre],
    ]);
  });

  test('waits as long as the item asks for', () => {
    const helper = find('.item');
    helper.dataset['autoscrollDelay'] = '2000';
    const run = new Autoscroll(container);
    const drag = { item: helper, helper, start: { x: 20, y: 350 }, point: { x: 500, y: 150 } };
    const before = performance.now();
    run.start(drag);
    // The way counts all the same.
    run.step({ ...drag, point: { x: 500, y: 350 } }, before + 100);
    run.step(drag, before + 1900);
    expect(find('.strip').scrollTop).toBe(1000);
    run.step(drag, performance.now() + 2100);
    expect(find('.strip').scrollTop).toBeLessThan(1000);
  });
});

test('a real drag scrolls while the pointer rests near an edge, and no longer afterwards', async () => {
  const told: string[] = [];
  const options = { onStart: () => told.push('start'), onEnd: () => told.push('end') };
  const end = makeDraggable(find('.item'), create(container, options));
  const mouse = new TestMouse();
  await mouse.press(find('.item'));
  await mouse.move({ x: 500, y: 560 });
  const { scrollTop } = find('.strip');
  await expect.poll(() => find('.strip').scrollTop).toBeGreaterThan(scrollTop + 30);
  await mouse.release();
  const after = find('.strip').scrollTop;
  await new Promise((done) => setTimeout(done, 100));
  expect([find('.strip').scrollTop, told]).toEqual([after, ['start', 'end']]);
  end();
});
