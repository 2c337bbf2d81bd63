import { i18n } from '../../../../shared/i18n/current';
import { ManualTooltip } from '../../../base/overlay/tooltip';
import { isInside } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { MindMap } from '../mindmap';
import { followPresses, isOnControl, isOnLine } from '../presses';

/** So long an item and its buttons wait for a pointer that has left it, and a button that was clicked for a second click. */
export const lingerMs = 400;

/** In widths of a button, from its middle: the lines that begin beside it are touched only on the way to it. */
const wayToButton = 2;

/** Whose button the pointer is about to reach. */
function aimedAt({ layers, paperItems }: MindMap, { clientX, clientY }: MouseEvent): PaperItem | undefined {
  const buttons = layers.overlay.querySelectorAll<HTMLElement>('.node-add-target:not([hidden])');
  const near = [...buttons].find((button) => {
    const { left, top, width, height } = button.getBoundingClientRect();
    return Math.hypot(left + width / 2 - clientX, top + height / 2 - clientY) < width * wayToButton;
  });
  return paperItems.get(near?.dataset['itemId']);
}

/** Clicks select, a drag on the background pans or draws a lasso, and the item under the pointer lights up. */
export function followPointer(map: MindMap): void {
  const { scroller, layout } = map;
  const { el } = scroller;
  followPresses(map, {
    sheet: map.layers.over,
    onPress: (event, item) => {
      map.lastPress = { clientX: event.clientX, clientY: event.clientY };
      return item && (() => map.trigger('itemPress', event, item));
    },
    onClick: (event, item) => {
      const { addControlPoint } = map.commands;
      if (!event.shiftKey || !isOnLine(event) || !addControlPoint || !map.model.areControlPointsEnabled()) return false;
      addControlPoint(item, scroller.toMap(event));
      return true;
    },
    itemsWithin: (rect) =>
      layout.visibleNodes
        .filter(
          (node) =>
            map.scene.isShown(node.id) &&
            isInside({ x: node.x, y: node.y, width: 0, height: 0 }, rect) &&
            isInside(layout.getBoundsForNode(node), rect),
        )
        .map(({ model }) => model),
  });

  let tooltip: ManualTooltip | undefined;
  let cancelLeave: (() => void) | undefined;
  const hover = (item: PaperItem | undefined): void => {
    cancelLeave?.();
    cancelLeave = undefined;
    map.isHoverLeft = false;
    const before = map.hoverModel;
    if (item === before) return;
    map.hoverModel = item;
    for (const each of map.scene.isFar ? [] : [before, item]) if (each) map.scene.redraw(each);
    tooltip?.hide();
    const hidden = item && !item.canViewInCaptureMode(map.entityManager) ? map.scene.getView(item.id) : undefined;
    tooltip = hidden && new ManualTooltip(hidden.el, { placement: 'top' });
    tooltip?.show(i18n.getSingular('In Brainstorm Solo mode you can’t see other members ideas.'));
    map.trigger('hoverChanged', item, before);
  };
  map.listenToDom(el, 'pointermove', (event) => {
    if (event.buttons || layout.isBusy()) return;
    const item = (isOnLine(event) ? aimedAt(map, event) : undefined) ?? map.getPaperItemForEvent(event);
    const isDrawn = event.target instanceof Element && event.target.closest('[data-item-id]') !== null;
    el.classList.toggle('is-over-item', item !== undefined && !isDrawn);
    if (!item && !isOnControl(event)) {
      map.isHoverLeft = true;
      cancelLeave ??= map.after(lingerMs, () => hover(undefined));
      return;
    }
    hover(item ?? map.hoverModel);
  });
  map.listenToDom(el, 'pointerleave', () => {
    el.classList.remove('is-over-item');
    if (!layout.isBusy()) hover(undefined);
  });
  map.listenTo(layout, 'layoutComplete', () => map.hoverModel?.isDeleted() && hover(undefined));
  map.own(() => tooltip?.hide());
}
