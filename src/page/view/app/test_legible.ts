import { vi } from 'vitest';
import type { Point } from '../../../shared/protocol/fields/entries';

// Measures what a drawing shows, by the letters and lines that the browser has really put there.

/** The ink of a letter: clockwise from its upper left, as it is read, in pixels of the window. */
type Ink = readonly Point[];

/** A name, a date or another text as it is drawn. */
export interface Writing {
  el: Element;
  /** Without spaces, and without what was cut off. */
  text: string;
  letters: readonly Ink[];
}

export interface Line {
  el: Element;
  points: readonly Point[];
}

interface Letter {
  text: string;
  ink: Ink;
}

/** How deep things may lie in a letter, in sizes of its font: less can't be seen. */
const slack = 0.05;
/** Of a line, in its own units. */
const step = 2;

const isSeen = (el: Element): boolean => el.checkVisibility({ opacityProperty: true, visibilityProperty: true });

export const writingsIn = (root: Element, selector: string): Writing[] =>
  [...root.querySelectorAll(selector)].filter(isSeen).map((el) => {
    const drawn = el instanceof SVGTextElement ? [el] : [...el.querySelectorAll('text')];
    const letters = drawn.length ? drawn.flatMap(drawnLetters) : boxedLetters(el);
    return { el, text: letters.map(({ text }) => text).join(''), letters: letters.map(({ ink }) => ink) };
  });

/** What fades in counts as not there while it begins. Spinners never end. */
const isFading = (): boolean =>
  document
    .getAnimations()
    .some(({ playState, effect }) => playState === 'running' && Number(effect?.getComputedTiming().endTime) < Infinity);

/** Reads until nothing has moved from one frame to a later one: a busy machine may draw none for a while. */
export async function whenStill(read: () => Writing[]): Promise<Writing[]> {
  let [last, before]: [Writing[], string] = [[], ''];
  const isStill = async (): Promise<boolean> => {
    await new Promise(requestAnimationFrame);
    last = read();
    const [now, old] = [JSON.stringify(last.map(({ letters }) => letters)), before];
    before = now;
    return now === old && !isFading();
  };
  await vi.waitUntil(isStill, { interval: 100 });
  return last;
}

const context = document.createElement('canvas').getContext('2d');

function metricsOf(letter: string, el: Element): TextMetrics & { size: number } {
  if (!context) throw new Error('Nothing can be measured');
  const { font, fontSize } = getComputedStyle(el);
  context.font = font;
  return Object.assign(context.measureText(letter), { size: Number.parseFloat(fontSize) });
}

function drawnLetters(el: SVGTextElement): Letter[] {
  const matrix = el.getScreenCTM() ?? undefined;
  const run = el.querySelector('tspan') ?? el;
  return el.textContent.split('').flatMap((text, index) => {
    // A path that is too short for all letters leaves the others without an extent.
    if (!text.trim() || !el.getExtentOfChar(index).width) return [];
    const { size, actualBoundingBoxAscent: top, actualBoundingBoxDescent: bottom } = metricsOf(text, run);
    const [from, to] = [el.getStartPositionOfChar(index), el.getEndPositionOfChar(index)];
    const width = Math.hypot(to.x - from.x, to.y - from.y);
    const [alongX, alongY] = [(to.x - from.x) / width, (to.y - from.y) / width];
    const place = (x: number, y: number): Point =>
      new DOMPoint(from.x + alongX * x - alongY * y, from.y + alongY * x + alongX * y).matrixTransform(matrix);
    return [{ text, ink: inkOf(0, width, -top, bottom, size).map(({ x, y }) => place(x, y)) }];
  });
}

/** Without those that the box cuts off. */
function boxedLetters(el: Element): Letter[] {
  const frame = el.getBoundingClientRect();
  const range = document.createRange();
  const found: Letter[] = [];
  const texts = document.createTreeWalker(el, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { currentNode: node } = texts;
    for (const [index, text] of (node.textContent ?? '').split('').entries()) {
      range.setStart(node, index);
      range.setEnd(node, index + 1);
      const { left, right, top, height } = range.getBoundingClientRect();
      if (!text.trim() || !node.parentElement) continue;
      const metrics = metricsOf(text, node.parentElement);
      const zoom = height / (metrics.fontBoundingBoxAscent + metrics.fontBoundingBoxDescent);
      const foot = top + metrics.fontBoundingBoxAscent * zoom;
      if (foot > frame.bottom + 1 || right > frame.right + 1) continue;
      const [high, low] = [metrics.actualBoundingBoxAscent, metrics.actualBoundingBoxDescent].map(
        (each) => each * zoom,
      );
      found.push({ text, ink: inkOf(left, right, foot - (high ?? 0), foot + (low ?? 0), metrics.size * zoom) });
    }
  }
  return found;
}

function inkOf(left: number, right: number, top: number, bottom: number, size: number): Ink {
  const [x1, x2] = [left + slack * size, Math.max(left, right - slack * size)];
  const [y1, y2] = [top + slack * size, Math.max(top, bottom - slack * size)];
  return [
    { x: x1, y: y1 },
    { x: x2, y: y1 },
    { x: x2, y: y2 },
    { x: x1, y: y2 },
  ];
}

export const linesIn = (root: Element, selector: string): Line[] =>
  [...root.querySelectorAll<SVGPathElement>(selector)].filter(isSeen).map((el) => {
    const matrix = el.getScreenCTM() ?? undefined;
    const count = Math.ceil(el.getTotalLength() / step);
    const points = Array.from({ length: count }, (_, at) => el.getPointAtLength(at * step).matrixTransform(matrix));
    return { el, points };
  });

/** On the inner side of each edge; with several points, whether any of them is. */
const sidesWith = (ink: Ink, points: readonly Point[]): boolean[] =>
  ink.map((from, index) => {
    const to = ink[(index + 1) % ink.length] ?? from;
    return points.some(({ x, y }) => (to.x - from.x) * (y - from.y) > (to.y - from.y) * (x - from.x));
  });

/** Letters are apart if all of one lies beyond an edge of the other. */
const areApart = (one: Ink, other: Ink): boolean =>
  sidesWith(one, other).includes(false) || sidesWith(other, one).includes(false);

export const touch = (one: Writing, other: Writing): boolean =>
  one.letters.some((a) => other.letters.some((b) => !areApart(a, b)));

export const crosses = ({ points }: Line, { letters }: Writing): boolean =>
  letters.some((ink) => points.some((point) => !sidesWith(ink, [point]).includes(false)));

/** On what is drawn of it, not only within its box. */
function isOn(el: Element, { x, y }: Point): boolean {
  if (!(el instanceof SVGGeometryElement)) return document.elementsFromPoint(x, y).includes(el);
  const at = new DOMPoint(x, y).matrixTransform(el.getScreenCTM()?.inverse());
  const { fill, stroke } = getComputedStyle(el);
  return (fill !== 'none' && el.isPointInFill(at)) || (stroke !== 'none' && el.isPointInStroke(at));
}

/** Some of the text lies beside the shape. */
export const leaves = ({ letters }: Writing, shape: Element): boolean =>
  letters.some((ink) => ink.some((corner) => !isOn(shape, corner)));

/** It hides some of the text. */
export function hides(mark: Element, { letters }: Writing): boolean {
  const { left, right, top, bottom } = mark.getBoundingClientRect();
  const isNear = ({ x, y }: Point): boolean => x > left && x < right && y > top && y < bottom;
  return letters.some((ink) => ink.some((corner) => isNear(corner) && isOn(mark, corner)));
}
