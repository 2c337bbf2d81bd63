import { i18n } from '../../../../shared/i18n/current';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { lineColours } from '../../paper_item/colours';
import { takesChildren } from '../edit/adding';
import type { MindMap } from '../mindmap';
import { mostScaleAt, reach, scaleAt } from './button_scale';
import { startDrag } from './dragging';
import { startDrawing } from './drawing';
import { nameRectOf, touches, touchesBox, touchesLine } from './geometry';
import { lingerMs } from './pointer';
import { startBoxResizeControlDrag } from './shaping';

/** At a point of the map, and so many of its own pixels beside it. */
type Spot = readonly [x: number, y: number, beside?: number];

/** Of the smaller button that sizes a box. */
const resizeReach = 10;
const mostOnLine = 1.2;
/** So long the pointer must be on another item before that gets the buttons of the selected one, which it may be on its way to. */
const passingMs = 150;

/** Where names stand that a button beside the item could cover. Those lower than a pixel can't be seen. */
function namesAround({ layout, scroller }: MindMap, { left, top, width, height }: LayoutTreeNode): Rect[] {
  const pad = 3 * reach * mostScaleAt(scroller.zoom);
  const area = { x: left - pad, y: top - pad, width: width + 2 * pad, height: height + 2 * pad };
  return layout.visibleNodes
    .filter((node) => node.label.height * scroller.zoom > 1 && (touchesBox(node, area) || touchesLine(node, area)))
    .flatMap((node) => nameRectOf(node) ?? []);
}

/** At the end of a line the marker of the item stands, too. */
function scaleOf([x, y, beside = 0]: Spot, names: readonly Rect[], zoom: number, ownReach: number): number | undefined {
  const most = mostScaleAt(zoom);
  const isFree = (scale: number): boolean => {
    const [middle, around] = [x + beside * scale, ownReach * scale];
    return !names.some((name) => touches(name, middle, y, middle, y, around));
  };
  return scaleAt(zoom, isFree, beside ? most : Math.min(most, mostOnLine));
}

/** The buttons at the selected item, or at the one under the pointer: for a new child on either side, to move it, to size it. */
export function showInsertTargets(map: MindMap): void {
  const { layout, scene, scroller, selectionHandler, model } = map;
  let hovered: PaperItem | undefined;
  let node: LayoutTreeNode | undefined;
  let cancelLeave: (() => void) | undefined;

  const button = (id: string, label: string, icon: string, onPress: typeof startDrawing): HTMLElement => {
    const el = Object.assign(document.createElement('button'), { id, type: 'button', tabIndex: -1, hidden: true });
    el.className = 'node-add-target';
    el.title = el.ariaLabel = label;
    el.dataset['keepsDetails'] = '';
    if (icon) el.append(Object.assign(document.createElement('i'), { className: `icon-${icon}` }));
    map.listenToDom(el, 'mousedown', (event) => event.preventDefault());
    map.listenToDom(el, 'pointerdown', (event) => {
      if (event.button !== 0 || !node || map.edited) return;
      map.focus();
      onPress(map, event, node);
    });
    return map.layers.overlay.appendChild(el);
  };
  const addButton = (id: string, offset: number): HTMLElement => {
    const el = button(id, i18n.getSingular('Add Child Branch'), 'plus', startDrawing);
    map.listenToDom(el, 'click', ({ shiftKey: box }) => {
      if (!node || map.edited) return;
      el.classList.add('is-spent');
      map.after(lingerMs, () => {
        el.classList.remove('is-spent');
        draw();
      });
      map.commands.insert?.({ parentId: node.id, offset, box });
    });
    return el;
  };
  const move = button('moveTarget', i18n.getSingular('Move Branch'), '', (_map, press, at) =>
    startDrag(map, press, at.model),
  );
  const [left, right] = [addButton('addChildLeft', -1), addButton('addChildRight', 1)];
  const resize = button('resizeTarget', i18n.getSingular('Resize Box'), 'resize', startBoxResizeControlDrag);

  const put = (el: HTMLElement, spot: Spot | undefined, names: readonly Rect[], ownReach = reach): void => {
    if (el.matches('.is-spent')) return;
    const scale = spot && scaleOf(spot, names, scroller.zoom, ownReach);
    el.hidden = !scale;
    if (!spot || !scale || !node) return;
    const [x, y, beside = 0] = spot;
    el.dataset['itemId'] = node.id;
    el.style.left = `${x + node.shiftX}px`;
    el.style.top = `${y + node.shiftY}px`;
    el.style.setProperty('--beside', `${beside}px`);
    el.style.setProperty('--unzoom', String(scale));
  };
  const draw = (): void => {
    const item = selectionHandler.getSelectedCount() > 1 ? undefined : (hovered ?? map.getSelectedModel());
    const isFree = !map.edited && !layout.isBusy() && !map.presentingBookmarks && !map.multiSelectMode;
    const isShown = item && isFree && !item.marks.cut && scene.isShown(item.id);
    node = isShown ? layout.lookupNode(item.id) : undefined;
    const spots = node ? spotsAt(map, node) : {};
    const names = node ? namesAround(map, node) : [];
    put(move, spots.move, names);
    put(left, spots.left, names);
    put(right, spots.right, names);
    put(resize, spots.resize, names, resizeReach);
    if (node && spots.move) move.style.color = lineColours(node.model, model).end;
    move.classList.toggle('freehand', model.get('freehand'));
    resize.classList.toggle('is-left', node?.parent !== undefined && !node.right);
  };
  const hover = (item: PaperItem | undefined): void => {
    cancelLeave?.();
    hovered = item;
    draw();
  };

  map.on('hoverChanged', (item) => {
    const selected = map.getSelectedModel();
    const isPassing = item && selected && item !== selected && node?.model === selected;
    if (!isPassing && (!item || takesChildren(map, item))) return hover(item);
    const hoverIn = (ms: number): void => {
      cancelLeave?.();
      // What the pointer has only crossed gets none.
      const next = (): void =>
        map.isHoverLeft ? hoverIn(passingMs) : hover(takesChildren(map, item) ? item : undefined);
      cancelLeave = map.after(ms, next);
    };
    hoverIn(isPassing ? passingMs : lingerMs);
  });
  map.on('selectionChanged', () => hover(undefined));
  map.on('multiSelectModeChanged', draw);
  map.on('editingChanged', draw);
  map.listenTo(scene, 'drawn', draw);
  let drawnZoom = scroller.zoom;
  map.listenTo(scroller, 'scroll-changed', ({ zoom }) => {
    if (zoom !== drawnZoom) draw();
    drawnZoom = zoom;
  });
  map.listenTo(model, 'change:freehand', draw);
  for (const event of ['drag:start', 'draw:start'] as const) map.listenTo(layout, event, draw);
}

function spotsAt(map: MindMap, node: LayoutTreeNode): Partial<Record<'move' | 'left' | 'right' | 'resize', Spot>> {
  const { model: item, parent, x, y, left, top, width, height, organic } = node;
  const isOrganic = map.model.isOrganicTheme();
  const isFreehand = isOrganic && map.model.get('freehand');
  const mayAdd = takesChildren(map, item) && map.may('paperItem/create');
  const mayResize =
    !organic && map.selectionHandler.isModelSelected(item.id) && !item.marks.localTasksHidden && map.mayChange(item);
  const turn = (item.getRotation() * Math.PI) / 180;
  const [sin, cos] = [Math.sin(turn), Math.cos(turn)];
  // A floating idea is turned around its middle, and has handles at its corners: the button stands beside one.
  const cornerX = x + (width * cos - height * sin) / 2;
  const beside: Spot = [cornerX, y + (width * sin + height * cos) / 2, cornerX < x ? -20 : 20];
  const inCorner: Spot = parent && !node.right ? [left, top + height, -4] : [left + width, top + height, 4];
  const corner = item.getType() === 'floatingidea' ? beside : inCorner;
  const resize = mayResize && { resize: corner };
  const onLeft = mayAdd && !node.isOneSided && { left: [left, y, -20] satisfies Spot };
  if (!parent) return { ...resize, ...onLeft, ...(mayAdd && { right: [left + width, y, 20] }) };
  const mayMove = isOrganic && map.mayChange(item, 'paperItem/update/relative');
  // A line drawn by hand begins where its parent ends: the button stands there, within the ring that moves it.
  const add: Spot = [x, y, isFreehand ? 0 : (node.right ? 1 : -1) * (mayMove ? 26 : 20)];
  return { ...resize, ...(mayMove && { move: [x, y] }), ...(mayAdd && (node.right ? { right: add } : { left: add })) };
}
