import { leastToHit } from './layers';

/** So far around its middle a button on the map takes clicks. */
export const reach = 16;

export const mostScaleAt = (zoom: number): number => Math.max(1, 1 / zoom);

/** From afar a button keeps its size on the screen, but only as far as it leaves all names free. None where it can't be hit then. */
export function scaleAt(
  zoom: number,
  isFree: (scale: number) => boolean,
  most = mostScaleAt(zoom),
): number | undefined {
  for (let scale = most; scale * zoom >= leastToHit; scale *= 0.9) if (isFree(scale)) return scale;
  return undefined;
}
