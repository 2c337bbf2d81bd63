import { type Arc, convertX, distanceTo, middleOf, type Polar, type Strip, widthOf } from '../../../tvl/radial/arcs';
import { mostScaleAt, reach, scaleAt } from '../mindmap/button_scale';
import type { RingScene } from './scene';

/** In map units: from the outer edge to a button beyond it, and to the middle of the gap between two rings. */
const [beyond, halfGap] = [20, 2.4];
/** Along the outer edge from its middle, in shares of the segment. */
const childShares = [0, 1, -1, 2, -2, 3, -3].map((step) => step / 8);
/** Along the edges beside it, in shares of the way outwards. */
const siblingShares = [0.5, 0.7, 0.85, 1, 0.3];
/** From the middle to the buttons beside a narrow segment: where its name runs outwards, past its marks, and past the button for a child. */
const [besideName, besideMarks, besideChild] = [25, 36, 34];
/** Each place is left only for one where the buttons can be so much larger. */
const preference = 0.93;

/** Where one or two buttons would stand if they had this scale. */
type Places = (scale: number) => readonly Polar[];

export interface ButtonPlace extends Polar {
  scale: number;
}

function bestOf(all: readonly Places[], taken: readonly Strip[], zoom: number): ButtonPlace[] {
  let [best, most]: [ButtonPlace[], number] = [[], 0];
  for (const [index, places] of all.entries()) {
    const isFree = (scale: number): boolean =>
      places(scale).every((at) => taken.every((strip) => distanceTo(strip, at) >= reach * scale));
    const scale = scaleAt(zoom, isFree) ?? 0;
    const worth = scale * preference ** index;
    if (worth > most) [best, most] = [places(scale).map((at) => ({ ...at, scale })), worth];
  }
  return best;
}

/** The buttons that add a branch to a segment, before it and after it leave free all that stands in the rings. */
export function placeButtons(
  scene: RingScene,
  arc: Arc,
  zoom: number,
): Partial<Record<'child' | 'before' | 'after', ButtonPlace>> {
  const isCentre = !arc.y;
  const [middle, outer] = [isCentre ? 0 : middleOf(arc), arc.y + arc.dy];
  const distance = widthOf(arc) + arc.dy + 3 * reach * mostScaleAt(zoom);
  const taken = scene.stripsNear({ turn: middle, radius: outer }, distance);

  const onOuterEdge = childShares.flatMap((share): Places[] => {
    const turn = middle + share * arc.dx;
    const onEdge: Places = () => [{ turn, radius: outer + halfGap }];
    return isCentre ? [onEdge] : [(scale) => [{ turn, radius: outer + beyond * scale }], onEdge];
  });
  const [child] = bestOf(onOuterEdge, taken, zoom);
  if (isCentre) return { child };

  if (child) taken.push({ ...child, width: 2 * reach * child.scale, height: 2 * reach * child.scale });
  const onBothSides = (radius: number, aside: number): Polar[] => {
    // A whole ring has no edges.
    const half = arc.dx === 1 ? 0.2 : Math.max(arc.dx / 2, aside / convertX(radius));
    return [middle - half, middle + half].map((turn) => ({ turn, radius }));
  };
  const onEdges = (aside: number): Places[] =>
    siblingShares.map((share) => (scale) => onBothSides(arc.y + arc.dy * share, aside * scale));
  const besideIt: Places = (scale) => onBothSides(outer + beyond * scale, besideChild * scale);
  const all = [...onEdges(reach), besideIt, ...onEdges(besideName), ...onEdges(besideMarks)];
  const [before, after] = bestOf(all, taken, zoom);
  return { child, before, after };
}
