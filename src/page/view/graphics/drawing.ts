/*
 * Builds the SVG parts that the board's drawings share: elements, colours, path strings and
 * glyphs. The ring paths are laid out around the origin with angles in radians: `onCircle` turns
 * an angle into a point and `pair` writes it as path text. Colours are set as custom properties on
 * an element and reach its descendants by inheritance.
 */
import { svg, type SVGTemplateResult } from 'lit-html';
import type { Point } from '../../canvas/math/vector';
import type { StyleId } from '../../style/base';
import { Group as GroupStyle } from '../../style/group';
import { TaskStyle } from '../../style/task';
import type { ThemePalette } from '../../style/theme/palette';

export const canvasFont = "'Open Sans', Arial, sans-serif";

export function makeSvg<K extends keyof SVGElementTagNameMap>(name: K, className?: string): SVGElementTagNameMap[K] {
  // Without the SVG namespace the browser would make an unknown HTML element that draws nothing.
  const el = document.createElementNS('http://www.w3.org/2000/svg', name);
  // On an SVG element `className` is not a plain string, so the attribute is set instead.
  if (className) el.setAttribute('class', className);
  return el;
}

/** Gives all circles inside an element the colours of a category. */
export function paint(el: HTMLElement | SVGElement, styleId: StyleId, palette: ThemePalette): void {
  const task = TaskStyle.createStyle(styleId, palette);
  const group = GroupStyle.createStyle(styleId, palette);
  const colours = {
    disc: task.getFillColor(),
    label: task.getTextColor(),
    stroke: task.getStrokeColor(),
    done: task.getCompleteText(),
    drop: task.getDropEffectCircleFill(),
    'on-drop': task.getDropEffectTextFill(),
    plate: group.getFillColor(),
    ring: group.getStrokeColor(),
    name: group.getTextColor(),
    pale: group.colors.uiStroke,
  };
  // An element painted inside another painted one uses its own values, since the nearest ones win.
  for (const [name, colour] of Object.entries(colours)) el.style.setProperty(`--circle-${name}`, colour);
}

/** Angles count from twelve o'clock, clockwise. */
export const onCircle = (radius: number, angle: number): Point => ({
  x: radius * Math.sin(angle),
  y: -radius * Math.cos(angle),
});

/**
 * Two decimals keep paths short and tiny numbers out of exponent form: 3 and -0.456 become "3.00
 * -0.46".
 */
export const pair = ({ x, y }: Point): string => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** Part of a circle around the origin, of any length below a whole turn and in either direction. */
export const arcPath = (radius: number, from: number, to: number): string =>
  `M${pair(onCircle(radius, from))}${arcTo(radius, from, to)}`;

/**
 * Continues a path that already stands at `from`. The first flag picks the long way round for more
 * than half a turn, the second goes clockwise when the angle grows: 0 to 4 gives 1 and 1, 4 to 0
 * gives 1 and 0. A whole turn would end where it began, and SVG leaves out such an arc.
 */
const arcTo = (radius: number, from: number, to: number): string =>
  `A${radius} ${radius} 0 ${Number(Math.abs(to - from) > Math.PI)} ${Number(to > from)} ${pair(onCircle(radius, to))}`;

/** A tab that stands on a ring, with its outer corners rounded. */
export function makeTabPath(from: number, to: number, radius: number, height: number, corner: number): string {
  const top = radius + height;
  // The angle that spans `corner` along the outer edge: radius 90, height 10 and corner 5 give 5 /
  // 100 = 0.05. The tab must be wider than two of these, or its outer arc would run backwards.
  const turn = corner / top;
  const at = (distance: number, angle: number): string => pair(onCircle(distance, angle));
  // Goes out along one side, over the top and back down the other, then returns along the ring.
  // Each rounded corner is a curve whose control point is the sharp corner it replaces.
  return (
    `M${at(radius, from)}L${at(top - corner, from)}Q${at(top, from)} ${at(top, from + turn)}` +
    `${arcTo(top, from + turn, to - turn)}Q${at(top, to)} ${at(top - corner, to)}` +
    `L${at(radius, to)}${arcTo(radius, to, from)}Z`
  );
}

/** Outlines in a square of 24. */
const glyphs = {
  flag: 'M4 22V4a1 1 0 0 1 .4-.8A6 6 0 0 1 8 2c3 0 5 2 7.333 2q2 0 3.067-.8A1 1 0 0 1 20 4v10a1 1 0 0 1-.4.8A6 6 0 0 1 16 16c-3 0-5-2-8-2a6 6 0 0 0-4 1.528',
  bolt: 'M15.914 4a1.5 1.5 0 0 0-2.474-1.561l-9 9A1.5 1.5 0 0 0 5.5 14h4.002a.5.5 0 0 1 .471.666L8.086 20a1.5 1.5 0 0 0 2.475 1.56l9-9A1.5 1.5 0 0 0 18.5 10h-3.997a.5.5 0 0 1-.472-.667z',
  clip: 'm16 6-8.414 8.586a2 2 0 0 0 2.829 2.829l8.414-8.586a4 4 0 1 0-5.657-5.657l-8.379 8.551a6 6 0 1 0 8.485 8.485l8.379-8.551',
  pause: 'M2 12a10 10 0 0 0 20 0a10 10 0 0 0-20 0M10 15V9M14 15V9',
  tick: 'M20 6 9 17l-5-5',
  pencil:
    'M21.174 6.812a1 1 0 0 0-3.986-3.987L3.842 16.174a2 2 0 0 0-.5.83l-1.321 4.352a.5.5 0 0 0 .623.622l4.353-1.32a2 2 0 0 0 .83-.497zM15 5l4 4',
  move: 'M12 2v20M15 19l-3 3-3-3M19 9l3 3-3 3M2 12h20M5 9l-3 3 3 3M9 5l3-3 3 3',
  collapse: 'M7 20l5-5 5 5M7 4l5 5 5-5',
  expand: 'M7 15l5 5 5-5M7 9l5-5 5 5',
  cross: 'M18 6 6 18M6 6l12 12',
  flip: 'M8 3 4 7l4 4M4 7h16M16 21l4-4-4-4M20 17H4',
  archive: 'M2 3h20v5H2zM4 8v11a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8M10 12h4',
};
/**
 * Taken from the keys above, so a new outline there is at once a valid name.
 */
export type Glyph = keyof typeof glyphs;

/**
 * The transforms work from right to left: the middle of the square goes to the origin, is scaled
 * and turned there, then moved into place. A size of 12 scales by 0.5. `angle` is in radians,
 * while SVG's rotate takes degrees.
 */
export const drawGlyph = (name: Glyph, middle: Point, size: number, angle = 0): SVGTemplateResult =>
  svg`<path class="glyph" d=${glyphs[name]}
    transform="translate(${pair(middle)}) rotate(${(angle * 180) / Math.PI}) scale(${size / 24}) translate(-12 -12)" />`;
