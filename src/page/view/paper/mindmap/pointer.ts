import { i18n } from '../../../../shared/i18n/current';
import { ManualTooltip } from '../../../base/overlay/tooltip';
import { hasLeft, isInside } from '../../../canvas/scroller/idea_scroller';
import { fields } from '../../../kit/drag/drag';
import type { PaperItem } from '../../../model/paper_item';
import { svgElement } from '../../paper_item/svg';
import type { MindMap } from '../mindmap';

/** These take their presses themselves. */
const controls = `${fields}, button, a, [data-map-control], #paper-item-input-root`;

const isOnControl = ({ target }: Event): boolean => target instanceof Element && target.closest(controls) !== null;
const isOnHandle = ({ target }: Event): boolean => target instanceof Element && target.matches('.control-point');

/** Clicks select, a drag on the background pans or draws a lasso, and the item under the pointer lights up. */
export function followPointer(map: MindMap): void {
  const { scroller, selectionHandler, layout } = map;
  const { el } = scroller;
  /** The press that may still become a click. What it began on counts: a redraw may have put something else there. */
  let press: { event: PointerEvent; item: PaperItem | undefined } | undefined;

  map.listenToDom(el, 'pointerdown', (event) => {
    press = undefined;
    if (event.button !== 0 || isOnControl(event)) return;
    const item = map.getPaperItemForEvent(event);
    map.commands.stopEditing?.();
    map.focus();
    map.lastPress = { clientX: event.clientX, clientY: event.clientY };
    if (event.isPrimary && !isOnHandle(event)) press = { event, item };
    if (item && event.isPrimary) map.trigger('itemPress', event, item);
    else if (event.shiftKey || map.multiSelectMode) startLasso(map, event);
    else scroller.startPan(event);
  });
  // The focus stays where it was put, on the map or in an editor that the press has opened.
  map.listenToDom(el, 'mousedown', (event) => isOnControl(event) || event.preventDefault());
  map.listenTo(scroller, 'drag:start', () => map.trigger('mouse-drag-start'));
  const endClick = (event: PointerEvent): void => {
    if (press && hasLeft(press.event, event)) press = undefined;
  };
  map.listenToDom(window, 'pointermove', endClick, { capture: true });

  map.listenToDom(el, 'click', (event) => {
    const clicked = press;
    press = undefined;
    if (!clicked || isOnControl(event)) return;
    const { item } = clicked;
    const isOnLine = event.target instanceof Element && event.target.closest('.edge-svg') !== null;
    const { addControlPoint } = map.commands;
    if (!item) map.deselectAllModels();
    else if (event.shiftKey && isOnLine && addControlPoint && map.model.areControlPointsEnabled()) {
      addControlPoint(item, scroller.toMap(event));
    } else {
      const multi = event.ctrlKey || event.metaKey || event.shiftKey || map.multiSelectMode;
      selectionHandler.selectModel(item, { multi, centre: false, animated: true });
    }
  });
  map.listenToDom(el, 'dblclick', (event) => {
    const item = isOnControl(event) || isOnHandle(event) ? undefined : map.getPaperItemForEvent(event);
    if (!item || event.ctrlKey || event.metaKey || event.shiftKey) return;
    selectionHandler.selectModel(item, {});
    map.commands.edit?.(item);
  });

  let tooltip: ManualTooltip | undefined;
  const hover = (item: PaperItem | undefined): void => {
    const before = map.hoverModel;
    if (item === before) return;
    map.hoverModel = item;
    el.classList.toggle('is-over-item', item !== undefined && map.scene.isFar);
    for (const each of map.scene.isFar ? [] : [before, item]) if (each) map.scene.redraw(each);
    tooltip?.hide();
    const hidden = item && !item.canViewInCaptureMode(map.entityManager) ? map.scene.getView(item.id) : undefined;
    tooltip = hidden && new ManualTooltip(hidden.el, { placement: 'top' });
    tooltip?.show(i18n.getSingular('In Brainstorm Solo mode you can’t see other members ideas.'));
    map.trigger('hoverChanged', item, before);
  };
  map.listenToDom(el, 'pointermove', (event) => {
    if (event.buttons || layout.isBusy()) return;
    const item = map.getPaperItemForEvent(event);
    // On the way to one of its buttons the pointer has not left the item.
    if (item || !isOnControl(event)) hover(item);
  });
  map.listenToDom(el, 'pointerleave', () => layout.isBusy() || hover(undefined));
  map.listenTo(layout, 'layoutComplete', () => map.hoverModel?.isDeleted() && hover(undefined));
  map.own(() => tooltip?.hide());
}

/** Selects the ideas and branches that lie wholly inside the rectangle that is drawn. */
function startLasso(map: MindMap, press: PointerEvent): void {
  const { scroller, layout } = map;
  const from = scroller.toMap(press);
  const lasso = svgElement('rect', { id: 'marquee-container' });
  const rectTo = (event: PointerEvent) => {
    const { x, y } = scroller.toMap(event);
    return {
      x: Math.min(x, from.x),
      y: Math.min(y, from.y),
      width: Math.abs(x - from.x),
      height: Math.abs(y - from.y),
    };
  };
  const end = (): void => {
    for (const stop of listeners) stop();
    lasso.remove();
  };
  const move = (event: PointerEvent): void => {
    if (!event.buttons) return end();
    if (!lasso.isConnected && !hasLeft(press, event)) return;
    if (!lasso.isConnected) {
      map.layers.over.append(lasso);
      map.trigger('mouse-drag-start');
    }
    for (const [name, value] of Object.entries(rectTo(event))) lasso.setAttribute(name, String(value));
  };
  const release = (event: PointerEvent): void => {
    const wasDrawn = lasso.isConnected;
    end();
    if (!wasDrawn) return;
    const rect = rectTo(event);
    const enclosed = layout.visibleNodes.filter(
      (node) =>
        map.scene.isShown(node.id) &&
        isInside({ x: node.x, y: node.y, width: 0, height: 0 }, rect) &&
        isInside(layout.getBoundsForNode(node), rect),
    );
    map.selectionHandler.selectModels(enclosed.map(({ model }) => model));
    if (!event.shiftKey) map.setMultiSelectMode(false);
  };
  const capture = { capture: true };
  const listeners = [
    map.listenToDom(window, 'pointermove', move, capture),
    map.listenToDom(window, 'pointerup', release, capture),
    map.listenToDom(window, 'pointercancel', end, capture),
    map.listenToDom(window, 'keydown', ({ key }) => key === 'Escape' && end(), capture),
  ];
}
