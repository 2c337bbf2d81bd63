/*
 * Shows on a button how many levels of a radial map are visible, and opens a popover with a slider
 * to change that. Moving the slider sets a provisional limit, which button and slider show at
 * once, while the map gets it only after a pause. A finished layout and a choice take the same
 * path: the button is redrawn, then an event tells the open slider to redraw itself.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { debounce } from '../../../base/timing/debounce';
import { showPopover } from '../header/popover';
import type { RadialView } from '../radial';
import { MINIMUM_LEVELS_TO_DISPLAY as least } from '../radial/rotating';

const pauseMs = 250;

/** The slider in the popover of the depth selector. */
class DepthSelectorSlider extends View {
  constructor(private readonly selector: DepthSelector) {
    super();
    this.el.id = 'depth-selector-slider-container';
    this.listenTo(selector, 'currentLimitChanged', () => this.render());
  }

  protected override template(): TemplateResult {
    const { currentLimit, maxDepth } = this.selector;
    const message = i18n.getSingular('Display {{currentLimit}} of {{maxLimit}} levels', {
      currentLimit,
      maxLimit: maxDepth,
    });
    // The bounds come before the value because a range input clamps its value to them. With live,
    // the value is compared with what the input holds now, which dragging changes behind the
    // template's back. The percentage is the way covered from the least to the greatest level:
    // with a least of 1, a limit of 3 out of 5 gives 100 * 2 / 4 = 50%. Math.max avoids a division
    // by zero when both ends are equal.
    return html`<label class="message-container" for="depthSlider">${message}</label>
      <input
        id="depthSlider"
        class="slider"
        type="range"
        min=${least}
        max=${maxDepth}
        .value=${live(String(currentLimit))}
        style=${styleMap({ '--value': `${(100 * (currentLimit - least)) / Math.max(1, maxDepth - least)}%` })}
        @input=${({ target }: Event) => target instanceof HTMLInputElement && this.selector.choose(target.valueAsNumber)}
      />
      <div class="stops" aria-hidden="true"><span>${least}</span><span>${maxDepth}</span></div>`;
  }
}

/** Tells how many levels of a radial map show, and lets the person choose. */
export class DepthSelector extends View<{ currentLimitChanged: [] }> {
  /** The rings follow once the slider rests. */
  #chosen: number | undefined;

  constructor(private readonly map: RadialView) {
    super();
    this.el.id = 'depth-selector-container';
    this.el.className = 'tray';
    this.el.dataset['keepsDetails'] = '';
    this.listenTo(map.layout, 'layoutComplete', () => this.#show());
    this.listenToDom(this.el, 'mousedown', (event) => event.preventDefault());
    // A limit still waiting for its pause is dropped with the view, so it can't reach the map
    // afterwards.
    this.own(() => this.#apply.cancel());
  }

  get currentLimit(): number {
    // While a choice is pending it takes precedence over the layout, which still has the old
    // limit.
    return this.#chosen ?? this.map.layout.depthLimit;
  }

  get maxDepth(): number {
    return this.map.layout.maxDepth;
  }

  choose(limit: number): void {
    this.#chosen = limit;
    this.#show();
    this.#apply();
  }

  /**
   * Each further choice restarts the wait, so 3, 4 and 5 in quick succession lead to a single call
   * with 5. The limit must be read before the choice is cleared, since the getter falls back to
   * the layout's limit from then on.
   */
  readonly #apply = debounce(() => {
    const limit = this.currentLimit;
    this.#chosen = undefined;
    this.map.setMaxVisibleDepth(limit);
  }, pauseMs);

  #show(): void {
    // At or below the least number of levels there is nothing to choose, so the button hides and
    // takes its popover along, under the name it was opened with.
    this.el.hidden = this.maxDepth <= least;
    if (this.el.hidden) this.map.removeView('depth-selector');
    this.render().trigger('currentLimitChanged');
  }

  protected override template(): TemplateResult {
    const label = i18n.getSingular('Control how many levels to display');
    const toggle = ({ currentTarget: anchor }: Event): void => {
      if (!(anchor instanceof HTMLElement)) return;
      showPopover(
        this.map,
        'depth-selector',
        { anchor, label, placement: 'top', hasArrow: true },
        () => new DepthSelectorSlider(this),
      );
    };
    return html`<button type="button" class="btn btn-quiet" title=${label} aria-haspopup="dialog" @click=${toggle}>
      <i class="icon-levels"></i><span class="numbers">${this.currentLimit} / ${this.maxDepth}</span>
    </button>`;
  }
}

/**
 * Accounts that are renderers get no selector, while a map without a user does. Nothing is drawn
 * here: the first 'layoutComplete' does that, when the depths are known.
 */
export function showDepthSelector(map: RadialView): void {
  if (!map.entityManager.user?.isRenderer()) map.el.append(map.addView('depth-control', new DepthSelector(map)).el);
}
