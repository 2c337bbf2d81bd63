import { afterEach, beforeEach, describe, expect, test } from 'vitest';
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
    run.start({ item: helper, helper, point: { x: 20, y: 20 } });
    run.step({ item: helper, helper, point });
    const { scrollLeft, scrollTop } = find('.strip');
    expect([scrollLeft - 1000, scrollTop - 1000, find('.column').scrollTop - 500]).toEqual(expected);
  });

  test('begun near an edge scrolls nothing for a lift, but by all once it is meant or has been away', () => {
    const helper = find('.item');
    let run = new Autoscroll(container);
    let now = performance.now();
    const at = (x: number): number => {
      find('.strip').scrollLeft = 1000;
      run.step({ item: helper, helper, point: { x, y: 350 } }, (now += 16));
      return find('.strip').scrollLeft - 1000;
    };
    run.start({ item: helper, helper, point: { x: 800, y: 350 } });
    expect([at(820), at(830), at(800)]).toEqual([0, 13, 10]);
    run = new Autoscroll(container);
    run.start({ item: helper, helper, point: { x: 800, y: 350 } });
    expect([at(800), at(500), at(800)]).toEqual([0, 0, 10]);
  });

  test('over a panel scrolls nothing', () => {
    const helper = find('.item');
    place.insertAdjacentHTML('beforeend', '<aside style="position: fixed; inset: 0 0 0 850px"></aside>');
    const run = new Autoscroll(container);
    run.start({ item: helper, helper, point: { x: 500, y: 350 } });
    run.step({ item: helper, helper, point: { x: 880, y: 350 } });
    expect(find('.strip').scrollLeft).toBe(1000);
  });

  test('over the scrollbar below the lists goes on in the list above it', () => {
    const [helper, strip, column] = [find('.item'), find('.strip'), find('.column')];
    // Browsers without a window draw no scrollbars: a border takes as much room.
    Object.assign(strip.style, { boxSizing: 'border-box', borderBottom: '15px solid' });
    Object.assign(find('.strip > div').style, { height: '100%' });
    Object.assign(column.style, { top: '0', height: '100%' });
    const run = new Autoscroll({ ...container, ...lists });
    const point = { x: 500, y: 598 };
    run.start({ item: helper, helper, point: { x: 500, y: 350 } });
    helper.style.top = '590px';
    run.step({ item: helper, helper, point });
    expect(column.scrollTop).toBeGreaterThan(500);
    expect(column.contains(document.elementFromPoint(500, run.findPoint(point).y))).toBe(true);
  });

  test('waits as long as the item asks for', () => {
    const helper = find('.item');
    helper.dataset['autoscrollDelay'] = '2000';
    const run = new Autoscroll(container);
    const drag = { item: helper, helper, point: { x: 500, y: 150 } };
    const before = performance.now();
    run.start({ ...drag, point: { x: 20, y: 20 } });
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
