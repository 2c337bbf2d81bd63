import { Events } from '../../base/halvoran/events';
import { noteOpening } from '../../base/overlay/openings';
import { motionMs, slide } from '../../kit/slide';
import type { App } from './app';

const usualMs = 300;

/** A region that slides in from the right edge of the sheet. An opening during a closing, or the other way round, takes its place. */
export class EdgePanel {
  state: 'closed' | 'opening' | 'open' | 'closing' = 'closed';
  #dropEnd: (() => void) | undefined;

  constructor(
    private readonly app: App,
    private readonly el: HTMLElement,
    private readonly width: number,
  ) {
    el.classList.add('edge-panel');
    el.style.width = `${width}px`;
    el.inert = true;
    slide(el, 'right', -width, 0);
  }

  /** Open, or on its way there. */
  get isShown(): boolean {
    return this.state === 'opening' || this.state === 'open';
  }

  /** Answers how long it takes. */
  open(opened: () => void, milliseconds = usualMs): number {
    this.app.focus.opens(this.el);
    noteOpening(this.el);
    this.el.inert = false;
    const isFirst = !this.app.regions.mainContentWrapper.classList.contains('has-edge-panel');
    const duration = this.#move('opening', 'open', milliseconds, opened);
    if (isFirst) Events.trigger('board:narrowed');
    return duration;
  }

  close(closed: () => void, milliseconds = usualMs): number {
    this.app.focus.leaves(this.el);
    this.el.inert = true;
    return this.#move('closing', 'closed', milliseconds, closed);
  }

  #move(during: 'opening' | 'closing', after: 'open' | 'closed', wishedMs: number, end: () => void): number {
    const milliseconds = motionMs(wishedMs);
    const { mainContent, mainContentWrapper } = this.app.regions;
    const isAnyOpen = [...mainContent.children].some((el) => el.matches('.edge-panel:not([inert])'));
    mainContentWrapper.classList.toggle('has-edge-panel', isAnyOpen);
    this.state = during;
    slide(this.el, 'right', after === 'open' ? 0 : -this.width, milliseconds);
    this.#dropEnd?.();
    this.#dropEnd = this.app.after(milliseconds, () => {
      this.state = after;
      end();
    });
    return milliseconds;
  }
}
