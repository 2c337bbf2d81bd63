import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { convertX, isNarrow, middleOf, pointAt } from '../../../tvl/radial/arcs';
import { getAdjacentNode, type RingNode } from '../../../tvl/radial/rings';
import { drawTool } from '../../common/tool_button';
import type { InsertRequest } from '../contracts';
import type { RadialView } from '../radial';
import { startResize } from './resizing';

/** In map units: from the outer edge to the button that adds a child; the least between the two that add a sibling. */
const [childOffset, leastApart] = [20, 92];
/** Names that run outwards leave them only the outer edge, beside the marks. */
const [outerOffset, leastApartOutside] = [4, 50];

function drawInsertTargets(map: RadialView, node: RingNode): TemplateResult {
  const arc = map.layout.turned(node);
  // Two of them stand on the edges, just where a hand takes those.
  const resizeFrom = (press: PointerEvent, side: 'before' | 'after'): void => {
    const other = press.button || map.layout.isHidden(node) ? undefined : getAdjacentNode(map.layout.data, node, side);
    if (other) startResize(map, press, side === 'after' ? [node, other] : [other, node]);
  };
  const target = (
    name: string,
    label: string,
    turn: number,
    radius: number,
    request: InsertRequest,
  ): TemplateResult => {
    const { x, y } = pointAt(turn, radius);
    return html`<button
      type="button"
      class="node-add-target addCircle ${name}"
      tabindex="-1"
      title=${label}
      aria-label=${label}
      style=${styleMap({ left: `${x}px`, top: `${y}px` })}
      @click=${() => map.commands.insert?.(request)}
      @pointerdown=${(press: PointerEvent) => request.currentId && resizeFrom(press, request.above ? 'before' : 'after')}
    >
      <i class="icon-plus"></i>
    </button>`;
  };
  const [middle, outer] = [node.parent ? middleOf(arc) : 0, arc.y + arc.dy];
  const child = target(
    'addChildCircle',
    i18n.getSingular('Add Child Branch'),
    middle,
    outer + (node.parent ? childOffset : 0),
    {
      parentId: node.id,
    },
  );
  if (!node.parent) return child;
  const [radius, apart] = isNarrow(arc) ? [outer - outerOffset, leastApartOutside] : [arc.y + arc.dy / 2, leastApart];
  // A whole ring has no edges.
  const half = arc.dx === 1 ? 0.2 : Math.max(arc.dx, apart / convertX(radius)) / 2;
  const beside = { parentId: node.parent.id, currentId: node.id };
  return html`${child}
  ${target('addSiblingBeforeCircle', i18n.getSingular('Add a branch before'), middle - half, radius, { ...beside, above: true })}
  ${target('addSiblingAfterCircle', i18n.getSingular('Add a branch after'), middle + half, radius, beside)}`;
}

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
    const node = isFree && !another && map.may('paperItem/create') ? layout.getNodeById(item?.id) : undefined;
    // Made anew for each place, they wait there until the rings have arrived.
    const targets = node
      ? keyed(`${node.id} ${node.dx} ${node.x + layout.diff} ${node.y}`, drawInsertTargets(map, node))
      : nothing;
    render([targets, centre?.model.isNode() ? drawFocusButtons(map, centre) : nothing], el);
  };
  map.listenToDom(el, 'mousedown', (event) => {
    event.preventDefault();
    map.focus();
  });
  for (const event of ['layoutComplete', 'drag:start', 'drag:end'] as const) map.listenTo(layout, event, draw);
  map.on('multiSelectModeChanged', draw);
  map.on('editingChanged', draw);
}
