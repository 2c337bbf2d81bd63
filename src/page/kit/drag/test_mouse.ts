import { cdp } from 'vitest/browser';
import type { Point } from './picture';
import { fingerRestMs } from './pointer_hold';

declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(
      method: `Input.${'dispatchMouseEvent' | 'dispatchTouchEvent' | 'setIgnoreInputEvents'}`,
      params: object,
    ): Promise<unknown>;
  }
}

/** The real mouse of the browser, for tests: synthetic events can't be captured. Places are in the test's own window. */
export class TestMouse {
  hasCtrl = false;
  hasShift = false;
  #at: Point = { x: 0, y: 0 };

  async hover(at: Point | Element): Promise<void> {
    await this.#send('mouseMoved', middleOf(at), 0);
  }

  async press(at: Point | Element): Promise<void> {
    await this.hover(at);
    await this.#send('mousePressed', this.#at, 1);
  }

  /** The release is on its way before the press has been answered: on a busy machine it would else become a hold. */
  async click(at: Point | Element): Promise<void> {
    await this.hover(at);
    await Promise.all([this.#send('mousePressed', this.#at, 1), this.release()]);
  }

  /** Moves in several steps, as a hand does, and waits until the drag has followed. */
  async move(to: Point | Element, steps = 4): Promise<void> {
    const from = this.#at;
    const end = middleOf(to);
    for (let step = 1; step <= steps; step++) {
      const share = step / steps;
      await this.#send('mouseMoved', { x: from.x + (end.x - from.x) * share, y: from.y + (end.y - from.y) * share }, 1);
      await nextFrame();
    }
    await nextFrame();
  }

  async release(): Promise<void> {
    await this.#send('mouseReleased', this.#at, 0);
  }

  async drag(from: Point | Element, to: Point | Element): Promise<void> {
    await this.press(from);
    await this.move(to);
    await this.release();
  }

  async #send(type: string, at: Point, buttons: number): Promise<void> {
    this.#at = at;
    const { x, y } = inRunner(at);
    const button = type === 'mouseMoved' ? 'none' : 'left';
    const modifiers = (this.hasCtrl ? 2 : 0) + (this.hasShift ? 8 : 0);
    await cdp().send('Input.dispatchMouseEvent', { type, x, y, button, buttons, modifiers, clickCount: 1 });
  }
}

/** The test's window is shown smaller inside the runner's. */
function inRunner({ x, y }: Point): Point {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  return { x: frame.left + (x * frame.width) / innerWidth, y: frame.top + (y * frame.height) / innerHeight };
}

/** Real fingers, for tests. */
export class TestFingers {
  #at: readonly Point[] = [];

  /** One more lands. */
  async press(place: Point | Element): Promise<void> {
    this.#at = [...this.#at, middleOf(place)];
    await this.#send('touchStart');
  }

  /** The move is on its way before the landing has been answered: on a busy machine it would else become a rest. */
  async push(from: Point | Element, to: Point | Element): Promise<void> {
    // Only a session that is there keeps them in order.
    await cdp().send('Input.setIgnoreInputEvents', { ignore: false });
    const landing = this.press(from);
    this.#at = [middleOf(to)];
    await Promise.all([landing, this.#send('touchMove')]);
    await nextFrame();
    await nextFrame();
  }

  /** Until the one that is down takes along what it is on. */
  rest = (ms = 2 * fingerRestMs): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

  /** Each to its place, in several steps. */
  async move(...places: (Point | Element)[]): Promise<void> {
    const [from, to, steps] = [this.#at, places.map(middleOf), 12];
    for (let step = 1; step <= steps; step++) {
      const between = (a: number, b = a): number => a + ((b - a) * step) / steps;
      this.#at = from.map(({ x, y }, finger) => ({ x: between(x, to[finger]?.x), y: between(y, to[finger]?.y) }));
      await this.#send('touchMove');
      await nextFrame();
    }
    await nextFrame();
  }

  /** All at once. */
  async release(): Promise<void> {
    this.#at = [];
    await this.#send('touchEnd');
  }

  async #send(type: string): Promise<void> {
    await cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: this.#at.map((at, id) => ({ ...inRunner(at), id })),
    });
  }
}

/** Puts a real finger down, lets it rest, and takes it to another place. */
export async function dragByFinger(from: Point | Element, to: Point | Element, restMs: number): Promise<void> {
  const fingers = new TestFingers();
  if (restMs) {
    await fingers.press(from);
    await fingers.rest(restMs);
  } else {
    const [start, end] = [middleOf(from), middleOf(to)];
    await fingers.push(start, { x: (2 * start.x + end.x) / 3, y: (2 * start.y + end.y) / 3 });
  }
  await fingers.move(to);
  await fingers.release();
}

export const nextFrame = (): Promise<unknown> => new Promise(requestAnimationFrame);

export function middleOf(place: Point | Element): Point {
  if (!(place instanceof Element)) return place;
  const { left, top, width, height } = place.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** What the page's thread does for each frame, up to handing the picture over. */
export async function measureFrames(run: () => Promise<void>): Promise<number[]> {
  const times: number[] = [];
  const { port1, port2 } = new MessageChannel();
  let start = 0;
  let isRunning = true;
  port1.onmessage = () => times.push(performance.now() - start);
  const watch = (): void => {
    start = performance.now();
    port2.postMessage(undefined);
    if (isRunning) requestAnimationFrame(watch);
  };
  requestAnimationFrame(watch);
  await run();
  isRunning = false;
  await nextFrame();
  port1.close();
  return times.toSorted((a, b) => a - b);
}
