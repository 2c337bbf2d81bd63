import { rgb } from 'd3-color';
import { isLight } from '../../../base/luminance/util';
import type { PaperItem } from '../../../model/paper_item';
import { DARK_BACKGROUND_COLOUR as dark, LIGHT_BACKGROUND_COLOUR as light } from '../../../style/map_background';
import type { RingNode } from '../../../tvl/radial/rings';

export interface SegmentColours {
  /** At the inner edge, and at the outer one. */
  start: string;
  end: string;
  stroke: string;
  text: string;
}

const grey = '#BABABA';

/** So much of the colour, and the rest white. Whatever is no plain colour comes out white. */
function tint(colour: string | undefined, share = 1): string {
  const { r, g, b, opacity } = rgb(colour ?? light);
  const mixed = (part: number): number => (Number.isNaN(part) ? 255 : 255 - (255 - part) * share * opacity);
  return rgb(mixed(r), mixed(g), mixed(b)).formatHex().toUpperCase();
}

/** The colour that stands for the item: that of its outline where that can be seen, else that of its line. */
export const getIndicatorStrokeColour = (item: PaperItem): string =>
  [item.getStrokeColour(), item.getEdgeEndColour(), item.getFillEndColour()]
    .map((colour) => tint(colour))
    .find((colour) => colour !== light) ?? grey;

export const inkOn = (fill: string): string => (isLight(fill) ? dark : light);

/** A fill that somebody has chosen is used as it is. Else a segment has the colour of its branch, paler further out. */
export function coloursOf({ model, depth }: RingNode): SegmentColours {
  const stroke = getIndicatorStrokeColour(model);
  const isChosen = !model.isNode() || model.hasModelStyle('fillStartColour');
  const [inner, outer] = depth === 1 ? [0.55, 0.85] : depth % 2 ? [0.22, 0.22] : [0.36, 0.36];
  const start = isChosen ? tint(model.getFillStartColour()) : tint(stroke, inner);
  const end = isChosen ? tint(model.getFillEndColour() ?? start) : tint(stroke, outer);
  const own = model.hasModelStyle('textColour') ? tint(model.getTextColour()) : undefined;
  return { start, end, stroke, text: own ?? inkOn(start) };
}

/** Every change of an item builds new nodes; a selection or a step of a drag does not. */
const narrowFills = new WeakMap<RingNode, string>();

/** For the thousands that show nothing but their colour. */
export function narrowFillOf(node: RingNode): string {
  const fill = narrowFills.get(node) ?? coloursOf(node).end;
  narrowFills.set(node, fill);
  return fill;
}

/** White and black change places where they would vanish. */
export function runColour(ofRun: string, { start, text }: SegmentColours): string {
  const colour = ofRun ? tint(ofRun) : text;
  if (colour !== light && colour !== dark) return colour;
  return inkOn(start);
}
