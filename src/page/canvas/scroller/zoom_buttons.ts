/*
 * Draws a row of buttons for zooming out, zooming in and fitting the drawing, with the zoom in per
 * cent between them. A tap or a keyboard click asks the engine for one large step, and a held
 * button repeats small steps from an interval until release. The interval's handle and the
 * engine's animation time are shared by both buttons. The template has to be rendered before the
 * percentage can be shown.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { Input } from '../input/input';
import type { ScrollEngine } from './engine';

interface ZoomButtonEvents {
  'event:zoomedIn': [];
  'event:zoomedOut': [];
  'event:fitToView': [];
}

/**
 * Zooming out uses the inverse ratio, 1 / 1.25 = 0.8, so one tap each way leads back to the same
 * zoom.
 */
const tap = { ratio: 1.25, ms: 200 };
/** While the button is held, so often. */
const hold = { ratio: 1.06, ms: 60, everyMs: 60, afterMs: 250 };

/** Zooms by taps, and steadily while a button is held. */
export class ZoomButtons extends View<ZoomButtonEvents> {
  #repeat = 0;
  readonly #restingMs: number;

  constructor(
    private readonly engine: ScrollEngine,
    private readonly showAll: () => void,
  ) {
    super();
    this.#restingMs = engine.animationMs;
    this.el.id = 'zoom-buttons-container';
    this.el.className = 'tray zoom';
    this.own(() => this.#endHold());
  }

  override render(): this {
    // The elements have to exist first: the lookups below throw if a selector finds nothing.
    super.render();
    this.#follow('.zoom-out', 1 / hold.ratio, 1 / tap.ratio, 'event:zoomedOut');
    this.#follow('.zoom-in', hold.ratio, tap.ratio, 'event:zoomedIn');
    const fit = this.#find('.zoom-fit');
    this.listenToDom(fit, 'click', () => {
      this.showAll();
      this.trigger('event:fitToView');
    });
    this.initTooltips('body');
    return this;
  }

  protected override template(): TemplateResult {
    const button = (name: string, icon: string, title: string): TemplateResult =>
      html`<button class="btn btn-quiet btn-icon ${name}" title=${title} data-placement="top">
        <i class="icon-${icon}"></i>
      </button>`;
    return html`${button('zoom-out', 'minus', i18n.getSingular('Zoom out'))}<span class="label numbers"></span
      >${button('zoom-in', 'plus', i18n.getSingular('Zoom in'))}<span class="divider"></span
      >${button('zoom-fit', 'fit', i18n.getSingular('Fit to screen'))}`;
  }

  showZoom(zoom: number): void {
    const text = `${Math.round(zoom * 100)}%`;
    const label = this.#find('.label');
    // Many small zoom changes round to the same text, such as 1.001 and 1.004 to 100%, and then
    // the label is not touched.
    if (label.textContent !== text) label.textContent = text;
  }

  #find(selector: string): HTMLElement {
    const el = this.el.querySelector<HTMLElement>(selector);
    if (!el) throw new Error(`HV: the zoom buttons lack ${selector}`);
    return el;
  }

  #follow(selector: string, holdRatio: number, tapRatio: number, done: 'event:zoomedIn' | 'event:zoomedOut'): void {
    const button = this.#find(selector);
    const input = new Input(button, { holdTimeout: hold.afterMs, dragMinDistance: Infinity });
    this.own(() => input.remove());
    const step = (): void => this.#zoom(tapRatio, tap.ms);
    input.on('tap', (event) => {
      if (!input.isMouseAndNotLeftClick(event)) step();
    });
    input.on('hold', (event) => {
      if (input.isMouseAndNotLeftClick(event)) return;
      this.closeTooltip(event.gesture.srcEvent);
      // A step lasts as long as the interval, 60 ms, so the steps join into one steady movement.
      this.#repeat = window.setInterval(() => this.#zoom(holdRatio, hold.ms), hold.everyMs);
    });
    input.on('release', () => {
      this.#endHold();
      this.trigger(done);
    });
    // A click without a press comes from the keyboard.
    this.listenToDom(button, 'click', ({ detail }) => {
      // A mouse click has a count above 0 here. Its zoom came with the tap already, and a second
      // step would double it.
      if (detail) return;
      step();
      this.trigger(done);
    });
  }

  #zoom(ratio: number, ms: number): void {
    // The engine has one animation time for all who use it, so the step's own time is set just for
    // this call and the resting time is put back after it.
    this.engine.animationMs = ms;
    this.engine.zoomBy(ratio, true);
    this.engine.animationMs = this.#restingMs;
  }

  #endHold(): void {
    clearInterval(this.#repeat);
    this.#repeat = 0;
  }
}
