import { hasLeft, type Rect } from '../../canvas/scroller/idea_scroller';
import { fields } from '../../kit/drag/drag';
import { PointerHold } from '../../kit/drag/pointer_hold';
import type { PaperItem } from '../../model/paper_item';
import { svgElement } from '../paper_item/svg';
import type { PaperView } from './paper';

/** What the pointer leaves to a kind of map. */
export interface PressRules {
  /** Where the lasso is drawn. */
  sheet: SVGElement;
  /** Answers what a drag from here begins, in place of a pan or a lasso. */
  onPress(event: PointerEvent, item: PaperItem | undefined): (() => void) | undefined;
  /** Answers whether it did something in place of selecting. */
  onClick?(event: MouseEvent, item: PaperItem): boolean;
  /** Those that lie wholly inside. */
  itemsWithin(rect: Rect): PaperItem[];
}

/** These take their presses themselves. */
const controls = `${fields}, button, a, [data-map-control], #paper-item-input-root`;

export const isOnControl = ({ target }: Event): boolean =>
  target instanceof Element && target.closest(controls) !== null;
/** These are there to be dragged: a finger needn't rest on them. */
const handles = '.control-point, .image-control';
/** On these, too, a finger that moves pushes the map: they only know clicks. */
const marks = ':is(button, a):not(.node-add-target, [data-map-control] *, #paper-item-input-root *)';
/** Such a press takes the bend away. */
const isOffBend = ({ target, shiftKey }: PointerEvent): boolean =>
  shiftKey && target instanceof Element && target.matches('.control-point');
/** Whether the pointer is on the line of an item, which can be bent there, and not on the words along it. */
export const isOnLine = ({ target }: Event): boolean =>
  target instanceof Element &&
  target.closest('.edge-svg, .relationship') !== null &&
  !target.closest('text, .emoji-picture, .control-point');

/** Pixels. A click that slips is no frame: it would let go of all that is selected. */
const leastFrame = 12;

/** Clicks select, double clicks edit, and a drag on the background pans or draws a lasso. */
export function followPresses(map: PaperView, rules: PressRules): void {
  const { scroller, selectionHandler } = map;
  const { el } = scroller;
  /** The press that may still become a click. What it began on counts: a redraw may have put something else there. */
  let press: { event: PointerEvent; item: PaperItem | undefined } | undefined;
  /** The map itself selects one item when it opens, and another in place of a deleted one: nobody means to add to that. */
  let isChosen = false;
  map.on('selectionChanged', ({ new: items, old }, { multi = false }) => {
    // What is left of a selection was chosen, too.
    isChosen = multi || items.length > 1 || items.some((item) => old.includes(item));
  });
  const selectWithin = (rect: Rect): void => {
    const within = rules.itemsWithin(rect).filter((item) => item.canEditInCaptureMode(map.entityManager));
    // One that misses leaves nothing selected: what is deleted next must not be something else.
    const others = isChosen && within.length ? selectionHandler.getSelectionModels() : [];
    selectionHandler.selectModels([...new Set([...others, ...within])]);
    isChosen = true;
  };

  map.listenToDom(el, 'pointerdown', (event) => {
    press = undefined;
    if (!event.isPrimary || event.button !== 0) return;
    if (isOnControl(event)) {
      const isMark = event.target instanceof Element && event.target.closest(marks) !== null;
      if (isMark && event.pointerType === 'touch') scroller.startPan(event);
      return;
    }
    const item = map.getPaperItemForEvent(event);
    map.commands.stopEditing?.();
    map.focusByPointer();
    if (!isOffBend(event)) press = { event, item };
    const begin = rules.onPress(event, item);
    const isHandle = event.target instanceof Element && event.target.matches(handles);
    if (begin && (isHandle || event.pointerType !== 'touch')) begin();
    else if (event.shiftKey || map.multiSelectMode) startLasso(map, event, rules.sheet, selectWithin);
    else {
      const pickUp = (): void => {
        // The menu that has opened under a finger goes.
        map.trigger('mouse-drag-start');
        begin?.();
      };
      scroller.startPan(event, begin && pickUp);
    }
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
    if (!item) map.deselectAllModels();
    else if (!rules.onClick?.(event, item)) {
      const multi = event.ctrlKey || event.metaKey || event.shiftKey || map.multiSelectMode;
      selectionHandler.selectModel(item, { multi, centre: false, animated: true });
      isChosen = true;
    }
  });
  map.listenToDom(el, 'dblclick', (event) => {
    const item = isOnControl(event) ? undefined : map.getPaperItemForEvent(event);
    if (!item || event.ctrlKey || event.metaKey || event.shiftKey) return;
    selectionHandler.selectModel(item, {});
    map.commands.edit?.(item);
  });
}

/** Adds the ideas and branches to the selection that lie wholly inside the rectangle that is drawn. */
function startLasso(map: PaperView, press: PointerEvent, sheet: SVGElement, select: (rect: Rect) => void): void {
  const { scroller } = map;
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
  const end = map.own(() => {
    hold.end();
    scroller.off('pinch:start', end);
    lasso.remove();
  });
  const hold = new PointerHold({
    isOurs: (pointerId) => pointerId === press.pointerId,
    isDragging: () => lasso.isConnected,
    onMove: (event) => {
      const isSlip = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < leastFrame;
      if (!lasso.isConnected && isSlip) return;
      if (!lasso.isConnected) {
        sheet.append(lasso);
        map.trigger('mouse-drag-start');
      }
      for (const [name, value] of Object.entries(rectTo(event))) lasso.setAttribute(name, String(value));
    },
    onRelease: (event) => {
      const wasDrawn = lasso.isConnected;
      end();
      if (!wasDrawn) return;
      select(rectTo(event));
      if (!event.shiftKey) map.setMultiSelectMode(false);
    },
    onCancel: () => end(),
  });
  scroller.on('pinch:start', end);
}
