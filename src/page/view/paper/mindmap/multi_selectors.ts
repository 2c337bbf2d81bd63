/*
 * Keeps one marker element per layout node that is selected or hovered, on the overlay above the
 * map. Drawing a node creates, updates or drops its marker, and the position is set separately
 * after the scene has drawn. A single button for selecting the descendants moves between the
 * markers, after a delay that pointer events start and cancel. Clicks find their item through the
 * id on the marker and change the selection, which the next drawing shows.
 */
import { html, nothing, render } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';
import { besideLine } from './beside_lines';

const SELECT_DESCENDANTS_SHOW_DELAY = 400;
const SELECT_DESCENDANTS_HIDE_DELAY = 400;
/** From a floating idea to the middle of its marker. */
const gap = 18;
/** From the end of a line, where no name reaches, and from its edge. */
const [lineInset, lift] = [15, 13];

/** Where the middle of an item's marker stands. */
function placeOf(node: LayoutTreeNode): Point {
  const { model, width, height, right } = node;
  const [x, y] = [node.x + node.shiftX, node.y + node.shiftY];
  if (model.getType() === 'floatingidea') {
    // The marker turns with the idea around its middle. At width 100 the distance is 68:
    // unrotated, the turn is 90 degrees and the marker stands 68 to the left; rotated by 90 it is
    // 180 degrees, and the marker stands 68 above.
    const distance = width / 2 + gap;
    const turn = (model.getRotation() * Math.PI) / 180 + Math.PI / 2;
    return { x: x - distance * Math.sin(turn), y: y + distance * Math.cos(turn) };
  }
  if (!node.parent) return { x: x - width / 2, y: y + height / 2 };
  // Where besideLine finds no place, the marker falls back to the position of the node itself.
  if (node.organic) return besideLine(node, lineInset, -lift) ?? { x, y };
  return { x: x + (right ? -width : width), y: y + height / 2 };
}

/**
 * The marker beside the item under the pointer and beside each selected one in sight: a click adds it or takes it out. It grows and
 * shrinks with the map, so that it leaves names free from afar, too.
 */
export function showMultiSelectors(map: MindMap): void {
  const { selectionHandler, layers } = map;
  const markers = new Map<LayoutTreeNode, HTMLElement>();
  // The shared button has to leave before its marker goes, or the overlay would keep the class
  // that says children are offered.
  const drop = ({ node }: NodeView): void => {
    if (markers.get(node)?.contains(offer)) offerAt(undefined);
    markers.get(node)?.remove();
    markers.delete(node);
  };
  const place = (): void => {
    for (const [node, marker] of markers) {
      const { x, y } = placeOf(node);
      marker.style.left = `${x}px`;
      marker.style.top = `${y}px`;
    }
  };
  map.scene.decorate({
    draw: (view) => {
      const { node, look } = view;
      // Selected items count as well as the hovered one, but not while their text is edited or
      // while they are fully transparent.
      const isWanted = (look.isSelected || look.isHovered) && !look.state.isEditing && look.state.opacity !== 0;
      if (!isWanted || !mayCarryMarker(map, node.model)) return drop(view);
      // A marker that exists is used again, so the button and the pointer inside it survive a
      // redraw.
      const marker = markers.get(node) ?? layers.overlay.appendChild(makeMarker(node.id));
      markers.set(node, marker);
      marker.firstElementChild?.classList.toggle('selected', look.isSelected);
      marker.title = look.isSelected
        ? i18n.getSingular('Take out of the selection')
        : i18n.getSingular('Add to the selection');
    },
    drop,
  });
  map.listenTo(map.scene, 'drawn', place);
  // During a drag or while a line is drawn, a class on the overlay hides the markers; the elements
  // stay and need not be made again.
  for (const [event, isHidden] of [
    ['drag:start', true],
    ['draw:start', true],
    ['drag:end', false],
    ['draw:end', false],
  ] as const) {
    map.listenTo(map.layout, event, () => layers.overlay.classList.toggle('hides-markers', isHidden));
  }

  // One button serves all markers.
  const offer = document.createElement('span');
  // The first entry of the flattened tree is the item itself, which slice(1) leaves out. Without a
  // marker or a node the list is empty.
  const unselectedBelow = (marker: HTMLElement | undefined): PaperItem[] => {
    const node = map.layout.lookupNode(marker?.dataset['itemId']);
    const below = node ? map.layout.flattenTree(node).slice(1) : [];
    return below.map(({ model }) => model).filter(({ id }) => !selectionHandler.isModelSelected(id));
  };
  const offerAt = (marker: HTMLElement | undefined): void => {
    // Taken from the old marker first, because append further down moves the one button out of it.
    offer.parentElement?.classList.remove('expanded');
    const isOffered = marker !== undefined && unselectedBelow(marker).length > 0;
    const button = html`<button type="button" id="select-descendants-button" class="btn small" tabindex="-1">
      <i class="icon-select"></i>${i18n.getSingular('Select children')}
    </button>`;
    render(isOffered ? button : nothing, offer);
    layers.overlay.classList.toggle('offers-children', isOffered);
    if (!isOffered) return offer.remove();
    marker.append(offer);
    marker.classList.add('expanded');
  };
  let cancelWait: (() => void) | undefined;
  // A slow hand may be on its way to the button beside it, which the offer would cover: only one that rests gets it.
  for (const type of ['pointerover', 'pointermove', 'pointerout'] as const) {
    map.listenToDom(layers.overlay, type, (event) => {
      const marker = markerOf(event.target);
      // Passing between parts of one marker is no entering or leaving. A move counts until the
      // button is there, and starts the wait anew: with moves at 0 and 300 ms it appears at 700.
      const isSame = type === 'pointermove' ? marker?.contains(offer) : marker === markerOf(event.relatedTarget);
      if (!marker || isSame) return;
      // One wait serves both showing and hiding, so going straight on to another marker cancels
      // the hiding, and the button moves over after the new wait.
      cancelWait?.();
      cancelWait =
        type === 'pointerout'
          ? map.after(SELECT_DESCENDANTS_HIDE_DELAY, () => offerAt(undefined))
          : // By then its item may no longer be marked, and nothing would take the offer back.
            map.after(SELECT_DESCENDANTS_SHOW_DELAY, () => marker.isConnected && offerAt(marker));
    });
  }
  // Without this the press would take the focus or start a text selection before the click
  // arrives.
  map.listenToDom(layers.overlay, 'mousedown', (event) => markerOf(event.target) && event.preventDefault());
  map.listenToDom(layers.overlay, 'click', ({ target }) => {
    const marker = markerOf(target);
    const item = map.paperItems.get(marker?.dataset['itemId']);
    if (!item) return;
    map.commands.stopEditing?.();
    map.focus();
    if (target instanceof Node && offer.contains(target)) {
      // Adds the descendants to what is selected already; the item of the marker itself is not
      // added by this button.
      selectionHandler.selectModels([...map.getSelectionModels(), ...unselectedBelow(marker)]);
      offerAt(undefined);
    } else selectionHandler.selectModel(item, { multi: true, animated: true });
  });
}

/**
 * The shared button lies inside a marker, so an event on it finds that marker, too.
 */
const markerOf = (target: EventTarget | null): HTMLElement | undefined =>
  (target instanceof Element ? target.closest<HTMLElement>('.multi-selector') : null) ?? undefined;

function mayCarryMarker({ commands, entityManager, presentingBookmarks }: MindMap, item: PaperItem): boolean {
  const isFollowing = commands.isFollowing?.();
  // A branch just added here that has no text yet gets no marker.
  const isBeingSetUp = item.marks.localAdd === true && !item.hasText();
  return !isBeingSetUp && !presentingBookmarks && !isFollowing && item.canEditInCaptureMode(entityManager);
}

function makeMarker(itemId: string): HTMLElement {
  const marker = Object.assign(document.createElement('div'), {
    id: `multi-selector-${itemId}`,
    className: 'multi-selector',
  });
  // The item id is the only way back from an element to its item; event handlers read it from
  // here.
  Object.assign(marker.dataset, { itemId, mapControl: '', keepsDetails: '' });
  // The circle must stay the first child, since drawing sets its selected class through
  // firstElementChild. The button is appended behind it.
  marker.append(Object.assign(document.createElement('span'), { className: 'multi-selector-circle' }));
  return marker;
}
