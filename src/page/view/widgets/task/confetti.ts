/*
 * Draws falling paper pieces on a canvas laid over the page and removes it when time is up. The
 * exported functions choose the area and the motion; `play` adds the canvas, redraws it each frame
 * and hands back a function that ends it early.
 */
import { motionMs } from '../../../kit/slide';
import { hues } from '../../../style/theme/palette';

interface Shower {
  count: number;
  durationMs: number;
  /** Where the pieces start, as shares of the area's width and height. */
  from: () => { x: number; y: number };
  /** Pixels a second. */
  speed: number;
  fall: number;
}

const colours = Object.values(hues).slice(0, 10);

/** Confetti that rains over an element. Answers how to end it early. */
export const rainConfetti = (over: Element): (() => void) =>
  play(over.getBoundingClientRect(), {
    count: 140,
    durationMs: 4100,
    // A negative y starts a piece above the area, by up to 0.7 of its height, so they come in one
    // after another.
    from: () => ({ x: Math.random(), y: -Math.random() * 0.7 }),
    speed: 60,
    fall: 260,
  });

/** A short burst out of a button. It stands over the page, for the button usually goes with the click. */
export function burstConfetti(button: Element): void {
  const { left, top, width, height } = button.getBoundingClientRect();
  const area = new DOMRect(left + width / 2 - 140, top + height / 2 - 140, 280, 280);
  play(area, { count: 36, durationMs: 1000, from: () => ({ x: 0.5, y: 0.5 }), speed: 260, fall: 50 });
}

function play({ left, top, width, height }: DOMRect, { count, durationMs, from, speed, fall }: Shower): () => void {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d');
  // With a motion time of zero nothing is added, and the returned function has nothing to do.
  if (!pen || !motionMs(durationMs)) return () => {};
  Object.assign(canvas, { className: 'confetti', width: width * devicePixelRatio, height: height * devicePixelRatio });
  Object.assign(canvas.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  document.body.append(canvas);
  const pieces = Array.from({ length: count }, (_, index) => ({
    ...from(),
    colour: colours[index % colours.length] ?? '',
    angle: Math.random() * 2 * Math.PI,
    vigour: 0.5 + Math.random() / 2,
  }));
  const start = performance.now();
  const draw = (now: number): void => {
    const seconds = Math.max(0, now - start) / 1000;
    // The outward flight slows down: at speed 260 it nears 260 / 2.4, about 108 pixels, before
    // `vigour` scales it.
    const flown = (speed * (1 - Math.exp(-3 * seconds))) / 2.4;
    pen.reset();
    // Full strength for the first three quarters, then fading: with 1000 ms it is 1 at 750 ms and
    // 0.4 at 900 ms.
    pen.globalAlpha = Math.min(1, Math.max(0, (4 * (durationMs - seconds * 1000)) / durationMs));
    for (const { x, y, colour, angle, vigour } of pieces) {
      const turn = angle + seconds * 7 * vigour;
      // Sets the transform anew, or each piece would add to the shift and turn of the one before.
      pen.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
      pen.translate(
        x * width + Math.cos(angle) * flown * vigour + Math.sin(turn / 2) * 6,
        y * height + Math.sin(angle) * flown * vigour + fall * seconds * vigour,
      );
      pen.rotate(turn);
      pen.scale(1, Math.cos(turn * 1.3));
      pen.fillStyle = colour;
      pen.fillRect(-4.5, -2.5, 9, 5);
    }
    frame = requestAnimationFrame(draw);
  };
  let frame = requestAnimationFrame(draw);
  const stop = (): void => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    canvas.remove();
  };
  const timer = setTimeout(stop, durationMs);
  return stop;
}
