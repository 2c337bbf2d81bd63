/*
 * Decides what a press on the rings starts, and shows it beforehand through the cursor. Both ask
 * the same two questions in the same order: whether an edge between two segments is under the
 * pointer, then whether the item may be moved. A pointer that rests on a segment also brings up
 * its label as a tooltip, which moves, presses, scrolling and new layouts take away.
 */
import { ManualTooltip } from '../../../base/overlay/tooltip';
import { isInside } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import { middleOf, pointAt, rectOf } from '../../../tvl/radial/arcs';
import { findPair, getCursorBasedOnAngle, type Pair } from '../../../tvl/radial/drags';
import { followPresses, isOnControl } from '../presses';
import type { RadialView } from '../radial';
import { startMove } from './moving';
import { startResize } from './resizing';

const TOOLTIP_DELAY = 500;

/** An edge resizes, the selected segment moves, and all else pans. */
export function followPointer(map: RadialView): void {
  const { layout, scroller, selectionHandler } = map;
  const { el } = scroller;
  const isFree = (): boolean => !map.presentingBookmarks && !map.multiSelectMode;
  // While the rings glide, edges are seen elsewhere than the layout has them, so no pair is
  // offered.
  const pairAt = (event: PointerEvent): Pair | undefined =>
    isFree() && !event.shiftKey && !map.scene.isMoving
      ? findPair(layout.data, layout.polarAt(event), layout.depthLimit)
      : undefined;
  const isMovable = (item: PaperItem | undefined): item is PaperItem =>
    isFree() &&
    selectionHandler.getSelectedCount() === 1 &&
    item === map.getSelectedModel() &&
    item !== map.getFocusedCentre();

  followPresses(map, {
    sheet: map.layers.over,
    onPress: (event, item) => {
      map.lastPress = item && { event, item };
      const pair = pairAt(event);
      if (pair) return () => startResize(map, event, pair);
      // An undefined answer starts neither a resize nor a move. With Shift held that is the case
      // everywhere.
      return !event.shiftKey && isMovable(item) ? () => startMove(map, event, item) : undefined;
    },
    itemsWithin: (rect) =>
      layout.data
        .filter((node) => node.depth <= layout.depthLimit && isInside(rectOf(layout.turned(node)), rect))
        .map(({ model }) => model),
  });

  const anchor = map.layers.overlay.appendChild(
    Object.assign(document.createElement('i'), { className: 'radial-anchor' }),
  );
  const tooltip = new ManualTooltip(anchor, { placement: 'top' });
  let cancelWait: (() => void) | undefined;
  const hideTooltip = (): void => {
    // Each move cancels the wait, so the tooltip needs a pointer that has been still for the whole
    // delay.
    cancelWait?.();
    tooltip.hide();
  };
  const showTooltip = (item: PaperItem): void => {
    const node = layout.getNodeById(item.id);
    if (!node || !item.canViewInCaptureMode(map.entityManager) || el.querySelector('#paper-item-input-root')) return;
    const arc = layout.turned(node);
    // Three quarters of the way outwards: with y 100 and dy 40 the radius is 130. The middle is a
    // disc, so its tooltip stands straight up from the centre.
    const { x, y } = pointAt(node.parent ? middleOf(arc) : 0, arc.y + arc.dy * 0.75);
    anchor.style.cssText = `left: ${x}px; top: ${y}px`;
    tooltip.show(item.getLabel());
  };
  map.listenToDom(el, 'pointermove', (event) => {
    hideTooltip();
    if (event.buttons) return;
    const item = isOnControl(event) ? undefined : map.getPaperItemForEvent(event);
    const mayArrange = item !== undefined && map.may('paperItem/update');
    // The layout's turn was taken off to find the edge; the cursor needs the angle as it is seen,
    // so it is added again.
    if (mayArrange && pairAt(event)) el.style.cursor = getCursorBasedOnAngle(layout.polarAt(event).turn + layout.diff);
    else el.style.cursor = item ? (mayArrange && isMovable(item) ? 'grab' : 'pointer') : '';
    if (item) cancelWait = map.after(TOOLTIP_DELAY, () => showTooltip(item));
  });
  for (const type of ['pointerleave', 'pointerdown'] as const) map.listenToDom(el, type, hideTooltip);
  map.listenTo(scroller, 'scroll-changed', hideTooltip);
  map.listenTo(layout, 'layoutComplete', hideTooltip);
  map.on('editingChanged', hideTooltip);
  map.own(hideTooltip);
}
