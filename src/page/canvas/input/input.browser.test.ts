/*
 * Plays pointer events on an element in the page and compares the gestures that `Input` tells,
 * their order and their data. Each test gets a new element and a new `Input`, whose handler
 * collects the names in `told`. Tests give `play` a list of steps, in which numbers move the faked
 * timeouts on, so that no test waits for a hold.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Input } from './input';

let el: HTMLElement;
let input: Input;
let told: string[];

const names = 'touch tap doubletap hold dragstart drag dragend release';

beforeEach(() => {
  // Only timeouts are faked; animation frames and other clocks stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  el = document.createElement('div');
  document.body.append(el);
  told = [];
  input = new Input(el).on(names, ({ type }) => told.push(type));
});
// A test may have called `input.remove()` already; a second call does no harm, as it finds no
// recognizer.
afterEach(() => {
  input.remove();
  el.remove();
  vi.useRealTimers();
});

type Step = [type: 'down' | 'move' | 'up' | 'cancel', x: number, options?: PointerEventInit] | number;

/** Pointer events at places on one line, and pauses in milliseconds. */
function play(steps: readonly Step[], shared: PointerEventInit = {}): void {
  // The steps run without a real pause between them, so moves that follow each other directly fall
  // within one frame.
  for (const step of steps) {
    if (typeof step === 'number') {
      vi.advanceTimersByTime(step);
      continue;
    }
    const [type, clientX, options] = step;
    // As in a browser, no button is down any more at the end of a press. A step can say otherwise
    // by its options.
    const buttons = type === 'up' || type === 'cancel' ? 0 : 1;
    // Later entries win: the options of a step over those shared by all steps, and these over the
    // defaults of a mouse.
    const init = { bubbles: true, pointerId: 1, pointerType: 'mouse', buttons, clientX, ...shared, ...options };
    el.dispatchEvent(new PointerEvent(`pointer${type}`, init));
  }
}

const finger = { pointerType: 'touch' };
const second = { pointerId: 2 };

// A pause of 400 is just the default `holdTimeout`. A mouse drags after moving by 1, while a
// finger that moves by 3 still taps. A second finger tells a `touch` of its own, but `release`
// comes once, after the last finger is up.
test.each<[string, Step[], PointerEventInit, string]>([
  [
    'two taps',
    [
      ['down', 5],
      ['up', 5],
      ['down', 6],
      ['up', 6],
    ],
    {},
    'touch tap release touch tap doubletap release',
  ],
  ['a hold', [['down', 5], 400, ['up', 5]], {}, 'touch hold release'],
  ['a drag', [['down', 5], ['move', 6], 400, ['up', 6]], {}, 'touch dragstart drag dragend release'],
  ['a drag after a rest', [['down', 5], 400, ['move', 9], ['up', 9]], {}, 'touch hold dragstart drag dragend release'],
  [
    'a finger that trembles',
    [
      ['down', 5],
      ['move', 8],
      ['up', 8],
    ],
    finger,
    'touch tap release',
  ],
  [
    'a press that the system takes away',
    [
      ['down', 5],
      ['cancel', 5],
    ],
    finger,
    'touch release',
  ],
  [
    'two fingers',
    [
      ['down', 5],
      ['down', 50, second],
      ['move', 60, second],
      ['up', 60, second],
      ['up', 5],
    ],
    finger,
    'touch touch dragstart drag dragend release',
  ],
])('tells %s', (_, steps, shared, expected) => {
  play(steps, shared);
  expect(told.join(' ')).toBe(expected);
});

test('tells where, and with which button', () => {
  const places: unknown[] = [];
  input.on('drag', (event) => {
    // Compared by identity below: without a change both places are the same object.
    const { x } = event.pagePosition;
    places.push([x, event.position === event.pagePosition, input.isMouseAndNotLeftClick(event)]);
  });
  play([
    ['down', 5],
    ['move', 20],
    ['up', 20],
  ]);
  play(
    [
      ['down', 5],
      ['move', 30],
      ['up', 30],
    ],
    { button: 2, buttons: 2 },
  );
  play(
    [
      ['down', 5],
      ['down', 50, second],
      ['move', 60, second],
      ['up', 60, second],
      ['up', 5],
    ],
    finger,
  );
  // One entry for each press. With two fingers the place is the middle between them: (5 + 60) / 2
  // = 32.5.
  expect(places).toEqual([
    [20, true, false],
    [30, true, true],
    [32.5, true, false],
  ]);
});

test('what an element keeps to itself it still hears to the end', () => {
  // These handlers stand behind the collecting one of the same `Input`. Stopping must neither end
  // the gesture under way nor spoil the next press.
  for (const name of ['touch', 'tap']) input.on(name, (event) => event.stopPropagation());
  play([['down', 5], ['up', 5], ['down', 90], 400, ['up', 90]]);
  expect(told.join(' ')).toBe('touch tap release touch hold release');
});

test('an inner element can keep a press to itself, and nothing is told after the end', () => {
  const inner = document.createElement('span');
  el.append(inner);
  const own = new Input(inner).on('touch', (event) => event.stopPropagation());
  // Sent at the inner element, the events bubble up to `el`, so without the stop `told` would hold
  // the gestures of this press.
  inner.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, buttons: 1 }));
  inner.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  own.remove();
  expect(told).toEqual([]);
  input.remove();
  play([
    ['down', 5],
    ['up', 5],
  ]);
  expect(told).toEqual([]);
});

// Each row breaks off a drag in another way; the last is a move with no button down, as when the
// release happened elsewhere. The `up` that follows must not end the drag a second time, so just
// one `dragend` is expected.
test.each<[string, () => unknown]>([
  ['Escape', () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
  ['a lost window', () => window.dispatchEvent(new Event('blur'))],
  ['a release that was not told', () => play([['move', 40, { buttons: 0 }]])],
])('a drag ends as cancelled at %s', (_, interrupt) => {
  const ends: boolean[] = [];
  input.on('dragend', ({ isCancelled }) => ends.push(isCancelled));
  play([
    ['down', 5],
    ['move', 30],
  ]);
  interrupt();
  play([['up', 50]]);
  expect(ends).toEqual([true]);
});

test('of many moves within a frame the first is told at once, the last before the release', () => {
  const places: number[] = [];
  input.on('drag', ({ position }) => places.push(position.x));
  play([
    ['down', 5],
    ['move', 10],
    ['move', 20],
    ['move', 30],
    ['up', 30],
  ]);
  // 20 is passed over, as 30 replaced it within the frame. 30 is not lost, although the release
  // comes before the next frame.
  expect(places).toEqual([10, 30]);
});
