import { type nothing, render, type TemplateResult } from 'lit-html';
import { conf } from '../conf';
import { type FocusWish, wishFocus } from '../overlay/focus';
import { hideTooltip, listenForTooltips } from '../overlay/tooltip';
import type { EventsOf } from './emitter';
import { Listener } from './listener';
import { slot } from './slot';

/** Events that every view has; a kind of view adds its own. */
export interface ViewEvents {
  /** It wants to be closed: its owner removes it. */
  'view:closed': [options?: Readonly<Record<string, unknown>>];
}

/** A ready-made part of a screen that is mounted into an element of a view. */
export interface Component<P> {
  mount(container: HTMLElement, props: P): void;
  update(props: P): void;
  destroy(): void;
}
export type ComponentClass<P, C extends Component<P> = Component<P>> = new () => C;

/** What an owner does with every view, whatever its kind. Who needs more of one keeps it in a typed field. */
export interface SubView {
  readonly el: HTMLElement;
  readonly isRemoved: boolean;
  render(): SubView;
  remove(): void;
}

interface Mounted {
  made: ComponentClass<never>;
  component: Component<never>;
}

/** What became of a timer or an unwritten value when its view goes: dropped, or done now. */
export type AtEnd = 'cancel' | 'run';

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

const defaultNamespace = 'default';
const waiting = new Set<SubView>();
const mostRounds = 100;
let heldPlace: Element | undefined;
const heldViews = new Set<SubView>();

/** Draws at once what waits to be drawn after the present event. */
export function flushViews(): void {
  const failures: unknown[] = [];
  // A view drawn here may ask for another one, but not without end: nothing else on the page would run any more.
  for (let round = 0; waiting.size; round++) {
    if (round === mostRounds) {
      waiting.clear();
      failures.push(new Error('Views keep asking to be drawn while they are drawn'));
      break;
    }
    const views = [...waiting];
    waiting.clear();
    for (const view of views) {
      if (isHeld(view.el)) heldViews.add(view);
      else if (!view.isRemoved) attempt(failures, () => view.render());
    }
  }
  throwFirst(failures, 'be drawn');
}

/** Views in this place that ask to be drawn wait until it is let go: until the next call. Those that are told to draw do. */
export function holdViewsIn(place: Element | undefined): void {
  heldPlace = place;
  const views = [...heldViews];
  heldViews.clear();
  if (views.length && !waiting.size) queueMicrotask(flushViews);
  for (const view of views) waiting.add(view);
}

export const isHeld = (el: Element): boolean => heldPlace?.contains(el) ?? false;

/**
 * A screen, panel or dialog. It owns one element, its sub-views and whatever else must end with it. Rows of lists and items on
 * canvases are no views. The maker calls `render` or `start`; constructors draw nothing.
 */
export class View<X extends EventsOf<X> = NoEvents> extends Listener<ViewEvents & X> {
  readonly el: HTMLElement;
  #views: Map<string, Map<string, SubView>> | undefined;
  #components: Map<HTMLElement, Mounted> | undefined;
  #ends: Set<() => void> | undefined;
  #isRemoved = false;

  constructor(el: HTMLElement = document.createElement('div')) {
    super();
    this.el = el;
  }

  get isRemoved(): boolean {
    return this.#isRemoved;
  }

  /** Draws the template into the element, now. Only what differs is touched. */
  render(): this {
    waiting.delete(this);
    const template = this.template();
    if (template) render(template, this.el);
    return this;
  }

  /** Draws after the present event, once however often it is asked for. */
  requestRender(): void {
    if (this.#isRemoved) return;
    if (!waiting.size) queueMicrotask(flushViews);
    waiting.add(this);
  }

  /** Shows a held sub-view inside a template. */
  protected slot(id: string, namespace = defaultNamespace): unknown {
    return slot(this.getView(id, namespace)?.el);
  }

  /** Kinds that draw themselves by hand have none. */
  protected template(): TemplateResult | typeof nothing | undefined {
    return undefined;
  }

  // Sub-views

  addView<V extends SubView>(id: string, view: V, namespace = defaultNamespace): V {
    if (this.hasView(id, namespace)) {
      throw new Error(`Unable to add sub view with identifier: ${id}. Duplicate identifier`);
    }
    this.#views ??= new Map();
    const views = this.#views.get(namespace) ?? new Map<string, SubView>();
    this.#views.set(namespace, views.set(id, view));
    return view;
  }

  /** Puts a new sub-view where an old one may be. */
  replaceView<V extends SubView>(id: string, view: V, namespace = defaultNamespace): V {
    this.removeView(id, namespace);
    return this.addView(id, view, namespace);
  }

  removeView(id: string, namespace = defaultNamespace): void {
    const views = this.#views?.get(namespace);
    const view = views?.get(id);
    views?.delete(id);
    view?.remove();
  }

  getView(id: string, namespace = defaultNamespace): SubView | undefined {
    return this.#views?.get(namespace)?.get(id);
  }

  hasView(id: string, namespace = defaultNamespace): boolean {
    return this.#views?.get(namespace)?.has(id) ?? false;
  }

  getViews(namespace = defaultNamespace): ReadonlyMap<string, SubView> {
    return this.#views?.get(namespace) ?? new Map<string, SubView>();
  }

  hasNamespace(namespace: string): boolean {
    return this.#views?.has(namespace) ?? false;
  }

  removeAllViews(namespace?: string): this {
    const failures: unknown[] = [];
    for (const name of namespace === undefined ? [...(this.#views?.keys() ?? [])] : [namespace]) {
      for (const id of this.getViews(name).keys()) attempt(failures, () => this.removeView(id, name));
      if (name !== defaultNamespace) this.#views?.delete(name);
    }
    throwFirst(failures, 'end everything');
    return this;
  }

  /** Draws a held sub-view and answers its element, for the caller to insert. */
  renderView(id: string, namespace = defaultNamespace): HTMLElement {
    const view = this.getView(id, namespace);
    if (!view) throw new Error(`There is no sub view with identifier: ${id}`);
    return view.render().el;
  }

  // Components

  /** Mounts a component; where the container already shows one of this class, it is updated in place. */
  renderComponent<P, C extends Component<P>>(options: {
    container: HTMLElement;
    component: ComponentClass<P, C>;
    props: P;
  }): C {
    const { container, component: made, props } = options;
    if (!(container instanceof HTMLElement)) throw new Error('A component needs an element to stand in');
    const held = this.#components?.get(container);
    if (held && held.made === (made as unknown)) {
      const component = held.component as unknown as C;
      component.update(props);
      return component;
    }
    this.unmountComponent({ container });
    container.replaceChildren();
    const component = new made();
    component.mount(container, props);
    this.#components ??= new Map();
    this.#components.set(container, { made, component } as unknown as Mounted);
    return component;
  }

  unmountComponent({ container }: { container: HTMLElement }): void {
    const held = this.#components?.get(container);
    this.#components?.delete(container);
    held?.component.destroy();
  }

  // What ends with the view

  /** Hands over something that must end with the view; answers how to end it earlier. */
  own(end: () => void): () => void {
    this.#ends ??= new Set();
    const ends = this.#ends;
    const once = (): void => {
      if (ends.delete(once)) end();
    };
    ends.add(once);
    return once;
  }

  /** Listens to an event of the document until the view goes; answers how to end it earlier. */
  listenToDom<K extends keyof HTMLElementEventMap>(
    target: EventTarget,
    type: K,
    run: (event: HTMLElementEventMap[K]) => void,
    options: AddEventListenerOptions = {},
  ): () => void {
    const listener = run as (event: Event) => void;
    target.addEventListener(type, listener, options);
    return this.own(() => target.removeEventListener(type, listener, options));
  }

  /** Runs later; when the view goes first, `atEnd` says whether it is dropped or done now. Answers how to drop it. */
  after(milliseconds: number, run: () => void, atEnd: AtEnd = 'cancel'): () => void {
    let isWaiting = true;
    const timer = setTimeout(() => {
      isWaiting = false;
      end();
      run();
    }, milliseconds);
    const end = this.own(() => {
      clearTimeout(timer);
      if (isWaiting && atEnd === 'run') run();
    });
    return () => {
      isWaiting = false;
      end();
    };
  }

  /** Takes the view out of the page and ends all that it owns, even when one of these ends fails. */
  remove(): void {
    if (this.#isRemoved) return;
    this.#isRemoved = true;
    waiting.delete(this);
    const failures: unknown[] = [];
    attempt(failures, () => this.removeAllViews());
    for (const container of this.#components?.keys() ?? []) {
      attempt(failures, () => this.unmountComponent({ container }));
    }
    for (const end of this.#ends ?? []) attempt(failures, end);
    this.stopListening();
    this.el.remove();
    throwFirst(failures, 'end everything');
  }

  /** Puts the focus where it is to go as soon as that stands in the page, whenever its owner draws it. */
  focusSoon(find: FocusWish['find'], take?: FocusWish['take']): void {
    wishFocus({ find, take, isOver: () => this.#isRemoved });
  }

  /**
   * For a screen that was just written: it takes the focus over from its place, but only when it is on the window. Before, the
   * browser would lay out all of it for that, and again for its first picture.
   */
  focusOnceSeen(take: () => void): void {
    const frame = requestAnimationFrame(() => {
      this.after(0, () => document.activeElement?.contains(this.el) && take());
    });
    this.own(() => cancelAnimationFrame(frame));
  }

  // Small helpers of most screens

  /** A field, so that it can be handed on as a plain function. */
  readonly assetUrl = (path: string): string => conf.assetPath + path;

  /** Shows the `title` of each element as a tooltip, attached to the body or to the element that a selector names. */
  initTooltips(container?: string): void {
    if (container !== undefined) this.el.dataset['tooltipContainer'] = container;
    listenForTooltips();
  }

  /** Hides the tooltip of the element that was clicked. */
  closeTooltip(event: Event): void {
    hideTooltip(event);
  }

  /** Flashes an inline editor whose required text is empty. */
  highlightEditableError(input: HTMLElement): void {
    input.classList.remove('editable-bg-error-transition');
    input.style.backgroundColor = '#fbcfd2';
    this.after(10, () => {
      input.style.backgroundColor = '#fff';
      input.classList.add('editable-bg-error-transition');
    });
  }

  setFormFieldError(field: HTMLElement): void {
    markField(field, 'has-error');
  }

  setFormFieldSuccess(field: HTMLElement): void {
    markField(field, 'has-success');
  }

  clearFormFieldStatus(field: HTMLElement): void {
    markField(field, undefined);
  }
}

/** The group around a field carries the mark, so that its label and hint can follow. */
function markField(field: HTMLElement, state: 'has-error' | 'has-success' | undefined): void {
  const group = field.closest('.form-group') ?? field;
  for (const name of ['has-error', 'has-success']) group.classList.toggle(name, name === state);
  if (state === 'has-error') field.setAttribute('aria-invalid', 'true');
  else field.removeAttribute('aria-invalid');
}

function attempt(failures: unknown[], run: () => unknown): void {
  try {
    run();
  } catch (error) {
    failures.push(error);
  }
}

/** Once all else is done: one that fails must not keep the others from being drawn or ended. */
function throwFirst(failures: readonly unknown[], what: string): void {
  if (!failures.length) return;
  const [cause] = failures;
  throw new AggregateError(failures, `HV: a view could not ${what}: ${String(cause)}`, { cause });
}
