import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { ViewComponent } from '../../base/halvoran/component';
import { Events } from '../../base/halvoran/events';
import { lazy } from '../../base/lazy';
import { Paper } from '../../model/paper';
import type { ProjectBoard } from '../../model/project_board';
import type { ShellEntityManager } from '../app/contracts';
import { writeBoardSetting } from '../board/board_settings';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'event:task-bar-state-changed': [state: { expanded: boolean }];
    'taskbar:click': [];
  }
}

export interface TaskBarProps {
  parentBoard: Paper | ProjectBoard;
  entityManager: ShellEntityManager;
}

const code = lazy(() => import('./panel'));

/** The button that opens a task board at the foot of a whiteboard or an older map. It shows only where there may be one. */
export class TaskBar extends ViewComponent<TaskBarProps> {
  protected readonly side: 'right' | 'foot' = 'foot';

  protected override start(): void {
    const { parentBoard, entityManager } = this.props;
    this.el.className = this.side === 'foot' ? 'tray task-bar-toggle' : 'tray-part';
    this.el.dataset['keepsDetails'] = '';
    this.listenTo(parentBoard, 'change', () => this.requestRender());
    this.listenTo(Events, `event:task-bar:${parentBoard.id}:open-board`, ({ projectId }) => {
      if (!this.#isOffered) return;
      writeBoardSetting(entityManager, parentBoard, 'taskBarProjectId', projectId);
      this.setExpanded(true);
    });
  }

  get #isOffered(): boolean {
    const { parentBoard: board, entityManager } = this.props;
    const { user } = entityManager;
    if (!user || user.isRenderer() || conf.isBrindlewick || board.isTypeTemplate()) return false;
    if (board.isPublic() && !board.isUserMember(user.id)) return false;
    const isNewMap = board instanceof Paper && board.supportsTaskBarV2();
    if (this.side === 'foot') return !isNewMap && !board.isArchived();
    return isNewMap && !board.isRadialTheme() && !board.isCaptureTheme();
  }

  setExpanded(expanded: boolean): void {
    code.use(({ TaskBoardPanel }) => {
      if (this.isRemoved || expanded === this.hasView('panel')) return;
      if (expanded) {
        const panel = this.addView('panel', new TaskBoardPanel({ ...this.props, side: this.side }));
        panel.el.id = this.side === 'foot' ? 'task-bar' : 'task-bar-v2-wrapper';
        panel.open().on('view:closed', () => this.setExpanded(false));
      } else this.removeView('panel');
      this.requestRender();
      Events.trigger('event:task-bar-state-changed', { expanded });
    });
  }

  override render(): this {
    this.el.hidden = !this.#isOffered;
    if (this.el.hidden && this.hasView('panel')) this.setExpanded(false);
    return super.render();
  }

  protected override template(): TemplateResult | typeof nothing {
    if (this.el.hidden) return nothing;
    const isOpen = this.hasView('panel');
    const label = i18n.getSingular('Tasks');
    return html`<button
      type="button"
      class="btn btn-quiet task-bar-button ${isOpen ? 'active' : ''}"
      aria-label=${label}
      aria-expanded=${isOpen}
      @click=${() => this.setExpanded(!isOpen)}
    >
      <i class="icon-task-board"></i><span class="tool-label">${label}</span>
    </button>`;
  }
}

/** The same for a map with a task board of its own: a button in a tray of the sub-header, and the board at the side. */
export class TaskBarV2 extends TaskBar {
  protected override readonly side = 'right';
}
