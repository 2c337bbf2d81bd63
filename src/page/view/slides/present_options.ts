import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { ProjectBoard } from '../../model/project_board';
import { readBoardSettings } from '../board/board_settings';
import { SlidesPanel, type SlidesOptions } from './panel';
import { makeWhiteboardStage, type Stage } from './stage';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'presenter:change': [isOpen: boolean];
  }
}

/** A whiteboard needs no stage: it is steered over the bus. */
export type PresentOptionsProps = Omit<SlidesOptions, 'stage'> & { stage?: Stage };

/** The "Present" button of a map or whiteboard, and the panel of slides that it opens. For members only. */
export class PresentOptions extends ViewComponent<PresentOptionsProps> {
  #stage: Stage | undefined;

  protected override start(): void {
    const { board, entityManager, stage } = this.props;
    this.el.className = 'tray-part';
    this.#stage = board instanceof ProjectBoard ? makeWhiteboardStage(this, board, entityManager) : stage;
    this.listenTo(board, 'change:members', () => this.requestRender());
    // A presentation that was left running goes on.
    if (readBoardSettings(entityManager, board).presenterActive) this.setExpanded(true);
  }

  get #isOffered(): boolean {
    return this.props.board.isUserMember(this.props.entityManager.user?.id);
  }

  setExpanded(isOpen: boolean): void {
    const stage = this.#stage;
    if (!stage || isOpen === this.hasView('panel') || (isOpen && !this.#isOffered)) return;
    if (isOpen) {
      const panel = this.addView('panel', new SlidesPanel({ ...this.props, stage })).open();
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
