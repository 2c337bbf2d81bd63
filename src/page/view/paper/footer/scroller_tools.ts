/*
 * Draws the zoom buttons of a map with the current zoom as a percentage between them. The buttons
 * only call the scroller, and the label follows the scroller's change event, so a zoom made by
 * other means shows up here too.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import type { PaperScroller } from '../../../canvas/scroller/idea_scroller';
import { drawTool } from '../../common/tool_button';
import type { PaperView } from '../paper';

/**
 * Rounds to whole percent: a zoom of 0.666 reads 67%.
 */
const levelOf = ({ zoom }: PaperScroller): string => `${Math.round(zoom * 100)}%`;

/** Zooms in and out, back to full size, and so that the whole map shows. */
export class ScrollerTools extends View {
  #shown = '';

  constructor(private readonly scroller: PaperScroller) {
    super();
    this.el.id = 'zoom-buttons-container';
    this.el.className = 'tray zoom';
    this.el.dataset['keepsDetails'] = '';
    // The event can come without a visible change of the label, so the texts are compared first:
    // going from 1.001 to 1.004 stays at 100% and draws nothing.
    this.listenTo(scroller, 'scroll-changed', () => levelOf(scroller) !== this.#shown && this.render());
    // A click leaves the keys with the map.
    this.listenToDom(this.el, 'mousedown', (event) => event.preventDefault());
  }

  protected override template(): TemplateResult {
    const { scroller } = this;
    // Stored on each render, so the listener compares with what is on screen.
    this.#shown = levelOf(scroller);
    return html`${drawTool('minus', i18n.getSingular('Zoom out'), () => scroller.zoomOut(), { className: 'zoom-out' })}
      <button
        type="button"
        class="btn btn-quiet numbers zoom-level"
        title=${i18n.getSingular('Reset zoom')}
        @click=${() => scroller.zoomTo(1)}
      >
        ${this.#shown}
      </button>
      ${drawTool('plus', i18n.getSingular('Zoom in'), () => scroller.zoomIn(), { className: 'zoom-in' })}
      <span class="divider"></span>
      ${drawTool('fit', i18n.getSingular('Fit to screen'), () => scroller.fit(), { className: 'zoom-fit' })}`;
  }
}

export function showZoomTools(map: PaperView): void {
  // Without a user the check is undefined and the tools do appear; only renderers go without.
  if (map.entityManager.user?.isRenderer()) return;
  map.el.append(map.addView('scroller-tools', new ScrollerTools(map.scroller)).render().el);
}
