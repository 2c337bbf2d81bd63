import { noteOpening } from './openings';

/** Something that floats over the page: a dialog, a popover, a menu. */
export interface Layer {
  readonly el: HTMLElement;
  /** What Escape does. */
  dismiss(): void;
  /** It is a text field, or the list of one: a double click there selects a word. */
  readonly isOfField?: boolean;
  /** A press beside it means what is there, and does not end it by itself. */
  readonly letsPressesThrough?: boolean;
}

/** From the bottom up. */
const layers: Layer[] = [];
/** An element that stands in the body belongs to what opened it. */
const openers = new WeakMap<EventTarget, Element>();

/** Says that an element attached to the body belongs to another one, so that clicks in it count as clicks there. */
export function attachTo(opener: Element | undefined, float: Element): void {
  if (opener) openers.set(float, opener);
  else openers.delete(float);
}

/** The elements around a place, from the inside out, going on from a float to what opened it. */
function* surroundings(start: Iterable<EventTarget>): Generator<EventTarget> {
  for (const target of start) {
    yield target;
    const opener = openers.get(target);
    if (!opener) continue;
    yield* surroundings(ancestors(opener));
    return;
  }
}

function* ancestors(node: Node): Generator<Node> {
  for (let at: Node | null = node; at; at = at.parentNode) yield at;
}

/** Whether a place lies in an element, or in a picker, menu or dialog that was opened from within it. */
export function contains(root: Element, node: Node): boolean {
  for (const around of surroundings(ancestors(node))) if (around === root) return true;
  return false;
}

/** The same for an event, also when a redraw has meanwhile taken its target out of the page. Ask while it is being handled. */
export function isInside(event: Event, within: Element | { readonly el: Element }): boolean {
  const root = within instanceof Element ? within : within.el;
  for (const around of surroundings(event.composedPath())) if (around === root) return true;
  return false;
}

/** Whether a picker, menu or dialog is open that was opened from within the element. */
export const hasOpened = (root: Element): boolean =>
  layers.some(({ el }) => {
    const opener = openers.get(el);
    return opener !== undefined && contains(root, opener);
  });

export function isTopLayer(layer: Layer): boolean {
  return layers.at(-1) === layer;
}

/** Puts a layer on top; answers how to take it away. */
export function addLayer(layer: Layer): () => void {
  if (!layers.length) {
    document.addEventListener('keydown', onEscapeElsewhere, true);
    document.addEventListener('keydown', onEscape);
  }
  layers.push(layer);
  if (!layer.isOfField) noteOpening(layer.el, !layer.letsPressesThrough);
  layer.el.addEventListener('keydown', onEscape);
  return () => {
    const index = layers.indexOf(layer);
    if (index < 0) return;
    layers.splice(index, 1);
    layer.el.removeEventListener('keydown', onEscape);
    if (layers.length) return;
    document.removeEventListener('keydown', onEscapeElsewhere, true);
    document.removeEventListener('keydown', onEscape);
  };
}

/** With the focus in the layer, its editors and pickers come first: one that takes the key doesn't close the dialog around it. */
function onEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  if (!endSearch(event)) dismissTop(event);
}

const searches = '.search-field input, [type="search"], [role="combobox"]';

/** The first Escape empties the field of a search, the next one closes what it stands in. */
export function endSearch(event: KeyboardEvent): boolean {
  const { target } = event;
  if (!(target instanceof HTMLInputElement) || !target.matches(searches) || !target.value) return false;
  event.preventDefault();
  event.stopPropagation();
  target.value = '';
  target.dispatchEvent(new Event('input', { bubbles: true }));
  return true;
}

/** With the focus elsewhere the screen below must not take the key for itself. */
function onEscapeElsewhere(event: KeyboardEvent): void {
  const top = layers.at(-1);
  if (event.key !== 'Escape' || event.isComposing || !top) return;
  if (!isInside(event, top.el)) dismissTop(event);
}

function dismissTop(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopPropagation();
  layers.at(-1)?.dismiss();
}
