/*
 * Connects the commands for focus, visible depth and rotation to the map and its layout.
 */
import type { RadialView } from '../radial';

/** What toolbars, options and a live share ask of the rings. */
export function offerFocus(map: RadialView): void {
  const { layout, paperItems } = map;
  map.provide({
    focusIn: (item) => map.focusOn(item),
    getFocus: () => ({ focused: layout.centre?.id ?? null, depth: layout.depthLimit }),
    showFocus: ({ focused, depth }) => {
      const centre = paperItems.get(focused);
      // An item of another paper does not move the focus.
      if (centre?.getPaperId() === map.model.id) map.focusOn(centre);
      // A depth of 0 leaves the limit alone; 3.7 becomes 3.
      if (depth) map.setMaxVisibleDepth(Math.trunc(depth));
    },
    isRotatingMode: () => layout.rotatingMode,
    setRotatingMode: (isOn) => {
      layout.rotatingMode = isOn;
      layout.turn();
    },
  });
}
