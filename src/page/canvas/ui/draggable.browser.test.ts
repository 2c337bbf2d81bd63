/*
 * Drives a draggable button with a simulated mouse in a real page and checks the events it tells,
 * with their positions, and the picture that follows the pointer. Each test gets a new button and
 * an empty list of events. The draggable is kept in a shared variable so that it is removed after
 * the test, even a failed one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestMouse } from '../../kit/drag/test_mouse';
import { Draggable, type DraggableEvents } from './draggable';

const mouse = new TestMouse();
let el: HTMLElement;
let told: string[];
let draggable: Draggable;

function aPicture(): HTMLElement {
  const picture = document.createElement('div');
  picture.className = 'picture';
  return picture;
}

function follow(made: Draggable): void {
  draggable = made;
  for (const event of ['tap', 'drag:start', 'drag:end', 'release'] satisfies (keyof DraggableEvents)[]) {
    made.on(event, ({ pagePosition: { x, y } }) => told.push(`${event} ${Math.round(x)},${Math.round(y)}`));
  }
}

beforeEach(() => {
  told = [];
  el = document.createElement('button');
  el.style.cssText = 'position: fixed; left: 100px; top: 100px; width: 40px; height: 40px';
  document.body.append(el);
});

afterEach(() => {
  draggable.remove();
  el.remove();
});

test('a drag stays where it ended until it is taken back', async () => {
  follow(new Draggable(el, { placeholder: { el: aPicture(), width: 60, height: 80 } }));
  await mouse.drag(el, { x: 400, y: 300 });
  // Only the end positions are compared; where exactly the drag starts depends on the mouse's
  // steps.
  expect(told.map((line) => line.replace(/^drag:start.*/, 'drag:start'))).toEqual([
    'drag:start',
    'drag:end 400,300',
    'release 400,300',
  ]);
  const { left, top, width } = document.querySelector('.picture')?.getBoundingClientRect() ?? new DOMRect();
  // The picture is centred on the pointer: 400 - 60 / 2 = 370 and 300 - 80 / 2 = 260.
  expect([left, top, width]).toEqual([370, 260, 60]);
  draggable.revert();
  expect(document.querySelector('.picture')).toBeNull();
});

test('the next drag shows the picture given meanwhile', async () => {
  follow(new Draggable(el));
  const next = aPicture();
  draggable.updatePlaceholder({ el: next });
  await mouse.press(el);
  await mouse.move({ x: 300, y: 300 });
  // Given without a size, the picture measures 300 by 150.
  expect([next.isConnected, next.offsetWidth, next.offsetHeight]).toEqual([true, 300, 150]);
  await mouse.release();
});

test('a tap moves nothing', async () => {
  follow(new Draggable(el));
  await mouse.click(el);
  // The middle of the button: 100 + 40 / 2 = 120.
  expect(told).toEqual(['tap 120,120', 'release 120,120']);
});

test('a drag that is cancelled at its start tells nothing more, and one that is removed leaves nothing behind', async () => {
  follow(new Draggable(el));
  // Registered after the recording listener, so the start is noted before the drag is cancelled.
  draggable.on('drag:start', () => draggable.cancel());
  await mouse.drag(el, { x: 400, y: 300 });
  expect(told).toEqual([expect.stringMatching(/^drag:start/)]);
  // The next call replaces the shared variable, and the cleanup would no longer reach this one.
  draggable.remove();
  follow(new Draggable(el, { placeholder: { el: aPicture() } }));
  await mouse.press(el);
  await mouse.move({ x: 400, y: 300 });
  // Removed in the middle of a drag, and once more by the cleanup, so a second removal has to do
  // no harm.
  draggable.remove();
  expect(document.querySelector('.picture')).toBeNull();
  // All tests share the mouse, so its button must not stay down.
  await mouse.release();
});
