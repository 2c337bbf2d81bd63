/*
 * Builds SVG fragments as lit-html templates without an `svg` element around them, so whoever uses
 * one supplies the element and its coordinate system. Scenes are put together from shared helpers
 * that take a position and a colour, and within a scene later shapes paint over earlier ones, so
 * their order matters. Groups with a `picture-` class mark the parts that style sheets can move.
 */
import { svg, type TemplateResult } from 'lit-html';

// Small pictures, 160 × 90, drawn for the dark ground of a bubble and for white paper alike.

const blue = '#4DC9FF';
const violet = '#B088F6';
const yellow = '#F5B500';
const red = '#F24E54';
const green = '#3fae86';
const line = '#7f9a91';

/**
 * `x` and `y` are the centre of the disc. The mark is placed relative to them: for (32, 16) it
 * starts at (27.5, 16.5), dips to (30.7, 19.9) and ends at (36.5, 13.3), inside the radius of 10.
 */
const tick = (x: number, y: number, colour: string): TemplateResult =>
  svg`<circle cx=${x} cy=${y} r="10" fill=${colour} /><path
    d="M${x - 4.5} ${y + 0.5}l3.2 3.4 5.8-6.6"
    fill="none" stroke="#112c26" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" />`;

/**
 * `x` and `y` are the top left corner; a radius of half the height makes both ends round.
 */
const bar = (x: number, y: number, width: number, colour: string, height = 8): TemplateResult =>
  svg`<rect x=${x} y=${y} width=${width} height=${height} rx=${height / 2} fill=${colour} />`;

/**
 * All four strokes start at (80, 46), and the white disc drawn after them hides the joint.
 */
export const branches = (): TemplateResult => svg`
  <g fill="none" stroke-linecap="round" stroke-width="5">
    <path d="M80 46C62 46 56 22 30 20" stroke=${violet} />
    <path d="M80 46C100 46 104 18 132 18" stroke=${blue} />
    <path d="M80 46C98 48 104 72 128 74" stroke=${yellow} />
    <path d="M80 46C64 48 58 70 36 74" stroke=${green} />
  </g>
  <circle cx="80" cy="46" r="13" fill="#fff" stroke=${line} stroke-width="2" />
  <g class="picture-grow"><circle cx="132" cy="18" r="8" fill=${blue} /><circle cx="30" cy="20" r="8" fill=${violet} /></g>`;

export const circles = (): TemplateResult => svg`
  <circle cx="46" cy="50" r="30" fill=${blue} />
  <circle cx="102" cy="58" r="22" fill=${yellow} />
  <g class="picture-grow"><circle cx="126" cy="24" r="14" fill=${violet} /></g>
  ${tick(66, 28, '#fff')}`;

/**
 * A bar 8 high at y 12, 41 or 70 has its middle at 16, 45 or 74, the centre of the mark beside it.
 * A ring of radius 8.5 with a stroke of 3 reaches out to 10, as large as the tick.
 */
export const list = (): TemplateResult => svg`
  ${bar(50, 12, 84, blue)}${bar(50, 41, 62, yellow)}${bar(50, 70, 74, violet)}
  <circle cx="32" cy="45" r="8.5" fill="none" stroke=${yellow} stroke-width="3" />
  <circle cx="32" cy="74" r="8.5" fill="none" stroke=${violet} stroke-width="3" />
  <g class="picture-grow">${tick(32, 16, blue)}</g>`;

export const done = (): TemplateResult => svg`
  <g class="picture-grow" stroke-width="5" stroke-linecap="round">
    <path d="M80 4v6M80 80v6" stroke=${yellow} />
    <path d="M40 45h-6M126 45h-6" stroke=${red} />
    <path d="m51 16 4 4M105 70l4 4M51 74l4-4M105 20l4-4" stroke=${violet} />
  </g>
  <circle cx="80" cy="45" r="25" fill=${blue} />
  <path d="m68 46 8.5 9 16-18" fill="none" stroke="#112c26" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" />`;

/**
 * The dashed lines come first so that the bars cover them.
 */
export const timeline = (): TemplateResult => svg`
  <path d="M44 4v82M80 4v82M116 4v82" stroke=${line} stroke-width="1.5" stroke-dasharray="3 4" />
  ${bar(18, 12, 52, yellow, 14)}${bar(56, 38, 56, blue, 14)}
  <g class="picture-slide">${bar(96, 64, 44, violet, 14)}</g>`;

/**
 * The yellow bubble overlaps the corner of the blue one and must be drawn after it.
 */
export const talk = (): TemplateResult => svg`
  <path d="M26 12h64a10 10 0 0 1 10 10v18a10 10 0 0 1-10 10H44L30 62V50h-4a10 10 0 0 1-10-10V22a10 10 0 0 1 10-10Z" fill=${blue} />
  ${bar(30, 22, 52, '#112c26', 5)}${bar(30, 34, 34, '#112c26', 5)}
  <g class="picture-grow"><path d="M88 42h44a10 10 0 0 1 10 10v12a10 10 0 0 1-10 10h-2v11L118 74H88a10 10 0 0 1-10-10V52a10 10 0 0 1 10-10Z" fill=${yellow} />
  <g fill="#112c26"><circle cx="98" cy="58" r="3.5" /><circle cx="110" cy="58" r="3.5" /><circle cx="122" cy="58" r="3.5" /></g></g>`;

/**
 * `x` is the middle; the shoulders reach 21 to either side.
 */
const person = (x: number, colour: string): TemplateResult => svg`
  <circle cx=${x} cy="32" r="12" fill=${colour} />
  <path d="M${x - 21} 76a21 25 0 0 1 42 0Z" fill=${colour} />`;

/**
 * Figures 42 wide stand 40 apart, so the middle one, drawn last, overlaps each neighbour by 2.
 */
export const people = (): TemplateResult => svg`
  ${person(40, violet)}${person(120, yellow)}<g class="picture-grow">${person(80, blue)}</g>`;

/**
 * Lines are inset by 10 on both sides: 52 − 2 × 10 = 32.
 */
const sheet = (x: number, y: number): TemplateResult => svg`
  <rect x=${x} y=${y} width="52" height="64" rx="7" fill="#fff" stroke=${line} stroke-width="2.5" />
  ${bar(x + 10, y + 14, 32, line, 4)}${bar(x + 10, y + 25, 32, line, 4)}${bar(x + 10, y + 36, 20, line, 4)}`;

/**
 * The sheet that slides lies on top of the one that stays.
 */
export const files = (): TemplateResult => svg`
  ${sheet(36, 18)}<g class="picture-slide">${sheet(70, 8)}</g>`;

/** A sheet that is on its way out or in. */
export const transfer = (direction: 'up' | 'down'): TemplateResult => svg`
  ${sheet(54, 4)}
  <g class="picture-${direction}">
    <circle cx="106" cy="62" r="17" fill=${green} />
    <path d=${direction === 'up' ? 'M106 70V55m-7 6 7-7 7 7' : 'M106 54v15m-7-6 7 7 7-7'}
      fill="none" stroke="#fff" stroke-width="3.5" stroke-linecap="round" stroke-linejoin="round" />
  </g>`;
