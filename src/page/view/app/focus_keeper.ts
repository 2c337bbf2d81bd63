import { canTakeFocus, findTabStops, leadFocusTo, textFields } from '../../base/overlay/focus';
import type { App } from './app';
import type { DetailsView } from './contracts';

const panels = '.edge-panel, .people-sidebar-content';
/** Whoever was at one of these stays there. */
const places = `${panels}, .task-board-panel`;
const floats = '[role="dialog"], [role="alertdialog"], .popover, .dropdown-menu';
/** What stands round every screen. */
const frame = '#header, #sub-header, #menu-sidebar, #people-sidebar-toggle';

type Enterable = Pick<DetailsView, 'el' | 'enterField'>;

/** The keys always have a place: when what has the focus goes away, this says who gets it. A person's own choice stays. */
export class FocusKeeper {
  /** What each region that can close was opened from, or what stands for it meanwhile. */
  readonly #openers = new Map<Element, Element>();
  /** Where the person was before what floats over it came. */
  #panel: Element | null = null;

  constructor(private readonly app: App) {
    app.listenToDom(document, 'focusin', ({ target }) => {
      if (target instanceof Element && !target.closest(floats)) this.#panel = target.closest(places);
    });
    app.listenToDom(document, 'focusout', ({ target, relatedTarget }) => {
      if (!relatedTarget && target instanceof HTMLElement && target.isConnected) this.#follow(target);
    });
    app.listenToDom(document, 'mousedown', (event) => this.#stayOnScreen(event));
  }

  /** To be called as a region opens: whatever has the focus now gets it back. */
  opens(region: Element): void {
    const { activeElement: at, body } = document;
    if (!at || region.contains(at)) return;
    if (at === body || at === this.app.regions.content) this.#openers.delete(region);
    else this.#openers.set(region, at);
  }

  /** Of these two one is there while the other is not. */
  pair(one: Element, other: Element): void {
    this.#openers.set(one, other).set(other, one);
  }

  /** To be called as a region closes or hides. */
  leaves(region: Element): void {
    if (region.contains(document.activeElement)) this.#giveBack(region);
  }

  /**
   * Into a panel that a person has just opened: to the field of its open tab, for people type where they look, else to the tab, which
   * says where one is. A press on something on the screen has only selected that, unless it meant the panel: the keys stay with it.
   */
  enter(region: HTMLElement, findPanel: () => Enterable | undefined, isMeant: boolean): void {
    if (!isMeant && this.app.regions.content.contains(document.activeElement)) return;
    // What is typed while its code, or that of the field, is on its way must not reach the screen.
    region.focus({ preventScroll: true });
    const find = (): HTMLElement | undefined => {
      const { el } = findPanel() ?? {};
      return el && firstStopIn(el);
    };
    this.app.focusSoon(find, (stop) => {
      findPanel()?.enterField?.();
      // There may be nothing to write now, or only later.
      if (document.activeElement === region) stop.focus({ preventScroll: true });
    });
  }

  /**
   * Whether a screen that somebody has asked for gets the keys. A list from which it was opened hands them on when it closes; whoever
   * is writing elsewhere keeps them.
   */
  goAlong(): boolean {
    const { activeElement: at } = document;
    const { content } = this.app.regions;
    if (!at?.closest(floats)) return !at?.matches(textFields) || content.contains(at);
    leadFocusTo(content);
    return false;
  }

  /** The same for something on the screen that is there. */
  comeBack(): void {
    const { activeElement: at } = document;
    const isThere = this.app.regions.content.contains(at) || at?.closest(panels);
    if (!isThere && this.goAlong()) this.toScreen();
  }

  /** To the drawing area of a map or whiteboard, where the keys work, else to the screen as a whole. */
  toScreen(): void {
    const { content, regions } = this.app;
    if (content?.takeKeys) content.takeKeys();
    else regions.content.focus({ preventScroll: true });
  }

  /**
   * Whoever presses a button beside a map or whiteboard looks there again afterwards. So the keys go there, and what opens gives them
   * back to the drawing: at the button, Tab and Enter would press its neighbour.
   */
  #stayOnScreen(event: MouseEvent): void {
    const { content } = this.app;
    const isBeside = event.target instanceof Element && event.target.closest('button')?.closest(frame);
    if (event.defaultPrevented || !isBeside || !content?.takeKeys || document.activeElement?.closest(panels)) return;
    event.preventDefault();
    content.takeKeys();
  }

  #follow(lost: HTMLElement): void {
    const boxes = [lost.closest(`${places}, ${floats}`), this.#panel];
    const region = [...this.#openers.keys()].find((each) => each.contains(lost));
    this.app.after(0, () => {
      const { activeElement: at, body } = document;
      // One that is still there has been left by a press beside it.
      if ((at && at !== body) || canTakeFocus(lost)) return;
      const box = boxes.find((each) => each instanceof HTMLElement && canTakeFocus(each));
      const next = box && (composerIn(box) ?? firstStopIn(box));
      if (next) next.focus({ preventScroll: true });
      else this.#giveBack(region);
    });
  }

  #giveBack(region: Element | undefined): void {
    const opener = region && this.#openers.get(region);
    const isThere = opener instanceof HTMLElement && canTakeFocus(opener);
    const next = isThere && opener.tabIndex >= 0 ? opener : isThere && firstStopIn(opener);
    if (next) next.focus({ preventScroll: true });
    else this.toScreen();
  }
}

/** Whoever has edited or deleted a message goes on writing. */
const composerIn = (box: Element): HTMLElement | undefined =>
  [...box.querySelectorAll<HTMLElement>('.composer-zone [contenteditable="true"]')].find(canTakeFocus);

const firstStopIn = (box: Element): HTMLElement | undefined =>
  box.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]') ?? findTabStops(box)[0];
