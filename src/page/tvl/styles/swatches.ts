import type { ArrowStyle, EdgeStyle } from '../../../shared/protocol/fields/paper_item';
import { branchPalette, pastelFills, strongFills } from './palettes';

/* What the style panels of map items offer. Items hold the values themselves; panels name a choice by its place in its table. */

export interface NodeColour {
  /** The fill runs from `start` at the bottom to `end` at the top. */
  readonly start: string;
  readonly end: string;
  readonly stroke: string;
  readonly text: string;
  /** The room below the swatch, which ends its row. */
  readonly padding?: number;
}

export interface ArrowColour {
  readonly start: string;
  readonly end: string;
  /** Its single colour; a line that has it from end to end counts as this choice. */
  readonly stroke: string;
}

export interface ArrowStyleChoice {
  readonly start: ArrowStyle;
  readonly middle: EdgeStyle;
  readonly end: ArrowStyle;
  readonly shape: 'curve' | 'tapered' | 'wave' | 'zigzag';
}

const dark = '#3A3A3C';
const light = '#FFFFFF';
const grey = '#BABABA';

const plain = (fill: string, stroke: string, text: string): NodeColour => ({ start: fill, end: fill, stroke, text });
const endsRow = (swatches: NodeColour[]): NodeColour[] =>
  swatches.map((swatch, index) => (index === swatches.length - 1 ? { ...swatch, padding: 8 } : swatch));

/** The first one also stands for items that look different. */
export const nodeColours: readonly NodeColour[] = [
  ...endsRow([
    plain(light, grey, dark),
    plain('transparent', grey, dark),
    plain('transparent', 'transparent', dark),
    plain(dark, dark, light),
  ]),
  ...endsRow(strongFills.map((fill, index) => plain(fill, branchPalette[index] ?? fill, light))),
  ...endsRow(pastelFills.map((fill, index) => plain(fill, branchPalette[index] ?? fill, dark))),
  { start: '#00A0FF', end: '#5BDAFF', stroke: '#4DC9FF', text: light },
  { start: '#0CD3AB', end: '#99E06F', stroke: '#7BDA42', text: light },
  { start: '#FF792B', end: '#FAD65F', stroke: '#FB8E00', text: light },
  { start: '#F53B83', end: '#FF9E33', stroke: '#F24E54', text: light },
  { start: '#40C6FC', end: '#A97EF3', stroke: '#B088F6', text: light },
  { start: '#595959', end: '#888888', stroke: '#767676', text: light },
];

/** The first one also stands for items that look different. */
export const arrowColours: readonly ArrowColour[] = [
  ...[grey, ...branchPalette, '#D26AC4', '#767676', dark].map((colour) => ({
    start: colour,
    end: colour,
    stroke: colour,
  })),
  { start: '#AD61E6', end: '#69AAFF', stroke: '#69AAFF' },
  { start: '#0DD3AB', end: '#7BDA42', stroke: '#7BDA42' },
  { start: '#FCA302', end: '#F5B500', stroke: '#F5B500' },
  { start: '#FF9E33', end: '#F24E54', stroke: '#F24E54' },
];

/** The second one is the usual line; it also stands for items that look different or like none of these. */
export const arrowStyles: readonly ArrowStyleChoice[] = [
  { start: 'straight', middle: 'solid', end: 'straight', shape: 'tapered' },
  { start: 'straight', middle: 'solid', end: 'straight', shape: 'curve' },
  { start: 'none', middle: 'solid', end: 'arrow', shape: 'curve' },
  { start: 'arrow', middle: 'solid', end: 'arrow', shape: 'curve' },
  { start: 'dot', middle: 'solid', end: 'dot', shape: 'curve' },
  { start: 'straight', middle: 'dashed', end: 'straight', shape: 'curve' },
  { start: 'none', middle: 'dashed', end: 'arrow', shape: 'curve' },
  { start: 'dot', middle: 'dashed', end: 'arrow', shape: 'curve' },
  { start: 'straight', middle: 'dotted', end: 'straight', shape: 'curve' },
  { start: 'none', middle: 'dotted', end: 'arrow', shape: 'curve' },
  { start: 'straight', middle: 'solid', end: 'straight', shape: 'wave' },
  { start: 'straight', middle: 'solid', end: 'straight', shape: 'zigzag' },
];
