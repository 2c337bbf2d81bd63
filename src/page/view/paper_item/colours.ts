import type { RightOn } from '../../../shared/protocol/rights';
import { contrastOf, isLight } from '../../base/luminance/util';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { DARK_BACKGROUND_COLOUR as dark, LIGHT_BACKGROUND_COLOUR as light } from '../../style/map_background';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';

/** What the views of items need of their map. */
export interface ItemHost {
  readonly model: Paper;
  readonly entityManager: EntityStore;
  readonly backgroundColour: string;
  readonly presentingBookmarks: boolean;
  may(path: RightOn<'PAPER'>, item?: PaperItem): boolean;
}

const clear = 'transparent';
const defaultStroke = '#BABABA';

/** Colours come from other people's records: anything but a plain one could name a file to fetch. */
export const plainColour = (colour: string | undefined, otherwise: string): string =>
  colour && /^(?:#[\da-f]{3,8}|[a-z]+|rgba?\([\d\s,.%/]+\))$/i.test(colour) ? colour : otherwise;

const is = (colour: string | undefined, other: string): boolean => colour?.toUpperCase() === other;
const groundOf = (paper: Paper): string => (paper.getDarkMode() ? dark : light);

export function boxColours(item: PaperItem, paper: Paper, entityManager: EntityStore) {
  const { start, end } = item.getFillColours({ paper, entityManager });
  const fillStart = plainColour(start, clear);
  const stroke = plainColour(item.getStrokeColour(), defaultStroke);
  const isBare =
    item.getBoxShape() === 'none' && !item.isNode() && (item.getType() !== 'mainidea' || item.hasCoverImage());
  return {
    fillStart,
    fillEnd: plainColour(end, fillStart),
    stroke: isBare ? clear : is(stroke, light) || is(stroke, dark) ? groundOf(paper) : stroke,
  };
}

/** A clear end of a line melts into the map. */
export function lineColours(item: PaperItem, paper: Paper): { start: string; end: string } {
  const shown = (colour: string | undefined): string =>
    colour === clear ? groundOf(paper) : plainColour(colour, defaultStroke);
  return { start: shown(item.getEdgeStartColour()), end: shown(item.getEdgeEndColour()) };
}

/** The item's strongest colour that can be seen on this map. */
export function selectionStroke(item: PaperItem, paper: Paper): string {
  const [fill, stroke] = [
    plainColour(item.getFillStartColour(), clear),
    plainColour(item.getStrokeColour(), defaultStroke),
  ];
  const contrast = paper.getDarkMode() ? light : dark;
  const line = item.isNode() ? plainColour(item.getEdgeEndColour(), contrast) : contrast;
  if (fill === item.getFillEndColour() && fill !== clear && !is(fill, light)) return fill;
  if (stroke === clear) return is(line, groundOf(paper)) ? contrast : line;
  return is(stroke, groundOf(paper)) ? line : stroke;
}

/** The central idea or a floating one stands on a pale drawing in place of a box. */
export const isOnSticker = ({ parent, room, model }: LayoutTreeNode): boolean =>
  !parent && room.list === undefined && model.has('sticker');

/** How much the colour of a line has to differ from a dark ground to be that of its name, and the tone of a name from a light one. */
const [leastOnDark, leastOnLight] = [4.5, 2.5];
/** By the colour and its ground: thousands of names share a few. */
const coloursOnGrounds = new Map<string, string>();

/** The tones that a style gives to names on the bare map are for light maps: on a dark one a name takes the colour of its line. */
function toneOn(ground: string, tone: string, item: PaperItem, paper: Paper): string {
  const isOnLight = isLight(ground);
  const wanted = isOnLight ? tone : lineColours(item, paper).end;
  const key = `${wanted} ${ground}`;
  let colour = coloursOnGrounds.get(key);
  if (colour === undefined) {
    const isLegible = contrastOf(wanted, ground) >= (isOnLight ? leastOnLight : leastOnDark);
    colour = isLegible ? wanted : isOnLight ? dark : light;
    coloursOnGrounds.set(key, colour);
  }
  return colour;
}

/** The colour of a run of the label, or of the item's text; black and white change places where they would vanish. */
export function textColourOf(node: LayoutTreeNode, ofRun: string, host: ItemHost): string {
  const { model: item, organic } = node;
  const { model: paper, entityManager } = host;
  const colour = ofRun || plainColour(item.getTextColour(), dark);
  if (organic && !ofRun && paper.getDarkMode()) return light;
  const isOverPicture = item.hasCoverImage() && !item.isCoverImageAligned();
  if (!is(colour, dark) && !is(colour, light)) {
    const isOwn = Boolean(ofRun) || item.has('textColour') || item.styleProps.textColour !== colour;
    const isBare = !isOverPicture && item.getFillStartColour() === clear && item.getFillEndColour() === clear;
    return isOwn || !isBare ? colour : toneOn(host.backgroundColour, colour, item, paper);
  }
  if (isOnSticker(node)) return dark;
  if (!organic && isOverPicture) return colour;
  const { start, end } = organic ? { start: clear, end: clear } : item.getFillColours({ paper, entityManager });
  if (start !== end) return colour;
  if (start === clear) return isLight(host.backgroundColour) ? dark : light;
  return is(start, dark) ? light : is(start, light) ? dark : colour;
}
