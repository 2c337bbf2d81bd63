/*
 * Draws the buttons that lie over the rings: those that add a branch around the one selected
 * segment, and those in the middle that lead back out. One element in the overlay layer holds them
 * all, and a single draw function renders its whole content anew from the state of the map at that
 * moment. Where a button stands and how large it is comes from placeButtons; here that place
 * becomes pixels and a handler.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { pointAt } from '../../../tvl/radial/arcs';
import { getAdjacentNode, type RingNode } from '../../../tvl/radial/rings';
import { drawTool } from '../../common/tool_button';
import type { InsertRequest } from '../contracts';
import type { RadialView } from '../radial';
import { type ButtonPlace, placeButtons } from './button_places';
import { startResize } from './resizing';

function drawInsertTargets(map: RadialView, node: RingNode): TemplateResult {
  const { layout, scene, scroller } = map;
  const places = placeButtons(scene, layout.turned(node), scroller.zoom);
  // Two of them stand on the edges, just where a hand takes those.
  const resizeFrom = (press: PointerEvent, side: 'before' | 'after'): void => {
    // Another mouse button, a hidden segment or a missing neighbour leaves the press a plain
    // click.
    const other = press.button || layout.isHidden(node) ? undefined : getAdjacentNode(layout.data, node, side);
    // The pair goes in the order of the ring, the earlier segment first.
    if (other) startResize(map, press, side === 'after' ? [node, other] : [other, node]);
  };
  const target = (name: string, label: string, place: ButtonPlace | undefined, request: InsertRequest) => {
    // No scale left this button room among the strips around it.
    if (!place) return nothing;
    const { x, y } = pointAt(place.turn, place.radius);
    return html`<button
      type="button"
      class="node-add-target addCircle ${name}"
      tabindex="-1"
      title=${label}
      aria-label=${label}
      style=${styleMap({ left: `${x}px`, top: `${y}px`, '--unzoom': String(place.scale) })}
      @click=${() => map.commands.insert?.(request)}
      @pointerdown=${(press: PointerEvent) => request.currentId && resizeFrom(press, request.above ? 'before' : 'after')}
    >
      <i class="icon-plus"></i>
    </button>`;
  };
  const child = target('addChildCircle', i18n.getSingular('Add Child Branch'), places.child, { parentId: node.id });
  // Both sibling requests need the id of a parent in the rings, so a node without one gets just
  // the child button.
  if (!node.parent) return html`${child}`;
  const beside = { parentId: node.parent.id, currentId: node.id };
  return html`${child}
  ${target('addSiblingBeforeCircle', i18n.getSingular('Add a branch before'), places.before, { ...beside, above: true })}
  ${target('addSiblingAfterCircle', i18n.getSingular('Add a branch after'), places.after, beside)}`;
}

/**
 * The distance from the middle follows the size of the centre: a dy of 100 gives a top of 42px.
 */
const drawFocusButtons = (map: RadialView, { dy }: RingNode): TemplateResult =>
  html`<div id="focus-buttons" style=${styleMap({ top: `${dy - 58}px` })}>
    ${drawTool('home', i18n.getSingular('Return to Central Idea'), () => map.goHome(), { className: 'small homeButton' })}
    ${drawTool('focus-out', i18n.getSingular('Focus Out'), () => map.focusOut(), { className: 'small focusOutButton' })}
  </div>`;

/** The buttons around the selected segment that add a branch, and those in the middle that lead back out. */
export function showButtons(map: RadialView): void {
  const { layout } = map;
  const el = Object.assign(document.createElement('div'), { id: 'insertTargets' });
  el.dataset['keepsDetails'] = '';
  map.layers.overlay.append(el);
  const draw = (): void => {
    const { centre } = layout;
    const [item, another] = map.getSelectionModels();
    const isFree = !map.edited && !layout.gesture && !map.presentingBookmarks && !map.multiSelectMode;
    // With two or more items selected there is no single segment to add to, so no node is looked
    // up.
    const node = isFree && !another && map.may('paperItem/create') ? layout.getNodeById(item?.id) : undefined;
    // Made anew for each place, they wait there until the rings have arrived.
    const targets = node
      ? keyed(`${node.id} ${node.dx} ${node.x + layout.diff} ${node.y}`, drawInsertTargets(map, node))
      : nothing;
    render([targets, centre?.model.isNode() ? drawFocusButtons(map, centre) : nothing], el);
  };
  // Preventing the default keeps the browser from moving the keyboard focus to the button; the
  // click still comes.
  map.listenToDom(el, 'mousedown', (event) => {
    event.preventDefault();
    map.focus();
  });
  let drawnZoom = map.scroller.zoom;
  map.listenTo(map.scroller, 'scroll-changed', ({ zoom }) => {
    // Places are in map units, so scrolling alone leaves them right, while a new zoom changes the
    // scale that fits.
    if (zoom !== drawnZoom) draw();
    drawnZoom = zoom;
  });
  // Nothing is rendered on installing; the element stays empty until one of these events calls
  // draw.
  for (const event of ['layoutComplete', 'drag:start', 'drag:end'] as const) map.listenTo(layout, event, draw);
  map.on('multiSelectModeChanged', draw);
  map.on('editingChanged', draw);
}
