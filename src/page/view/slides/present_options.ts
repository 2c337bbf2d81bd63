import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { readBoardSettings } from '../board/board_settings';
import { SlidesPanel, type SlidesOptions } from './panel';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'presenter:change': [isOpen: boolean];
  }
}

/** The "Present" button of a map or whiteboard, and the panel of slides that it opens. For members only. */
export class PresentOptions extends ViewComponent<SlidesOptions> {
  protected override start(): void {
    const { board, entityManager } = this.props;
    this.el.className = 'tray-part';
    this.listenTo(board, 'change:members', () => this.requestRender());
    // A presentation that was left running goes on.
    if (readBoardSettings(entityManager, board).presenterActive) this.setExpanded(true);
  }

  get #isOffered(): boolean {
    return this.props.board.isUserMember(this.props.entityManager.user?.id);
  }

  setExpanded(isOpen: boolean): void {
    if (isOpen === this.hasView('panel') || (isOpen && !this.#isOffered)) return;
    if (isOpen) {
      const panel = this.addView('panel', new SlidesPanel(this.props)).open();
      panel.on('view:closed', () => this.setExpanded(false));
    } else this.removeView('panel');
    this.requestRender();
    Events.trigger('presenter:change', isOpen);
  }

  protected override template(): TemplateResult | typeof nothing {
    if (!this.#isOffered) return nothing;
    const panel = this.getView('panel');
    const label = i18n.getSingular('Present');
    return html`<button
      type="button"
      class="btn btn-quiet present-button ${panel ? 'active' : ''}"
      aria-label=${label}
      aria-expanded=${panel !== undefined}
      @click=${() => (panel instanceof SlidesPanel ? panel.close() : this.setExpanded(true))}
    >
      <i class="icon-present"></i><span class="tool-label">${label}</span>
    </button>`;
  }
}
