import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { EntityTab } from '../../base/entity_tab';
import { View } from '../../base/halvoran/view';
import { type Lazy, lazy } from '../../base/lazy';
import type { AnyEntity } from '../../collection/entities';
import { drawCloseButton } from '../common/dialog_parts';
import { drawRetry } from '../common/states';
import { branchSidebar } from '../paper_item/panel';
import type { DetailsView, ShellEntityManager } from './contracts';
import { failureText } from './notice_screen';

export interface DetailsOptions {
  model: AnyEntity;
  entityManager: ShellEntityManager;
  openProject: string | undefined;
  openPaper: string | undefined;
  openProjectBoard: string | undefined;
  editorTabId: EntityTab | undefined;
}

export interface Details {
  icon: string;
  title: () => string;
  /** The name under which an opening is counted. */
  usageEvent?: string;
  /** What must be loaded before its view is made. */
  code?: Lazy<unknown>;
  make(options: DetailsOptions): DetailsView;
  /** Of what stands where only its details delete it. */
  delete?(options: DetailsOptions): void;
}

const elementSidebar = lazy(() => import('../project_board_item/sidebar'));
const taskSidebar = lazy(() => import('../task/sidebar'));

/** The panel of each kind of entity that has one. */
export type DetailsByKind = Readonly<Partial<Record<EntityKind, Details>>>;
export const detailsByKind: DetailsByKind = {
  TASK: {
    icon: 'tasks',
    title: () => i18n.getSingular('Task'),
    usageEvent: 'OPEN_TASK',
    code: taskSidebar,
    make: (options) => taskSidebar.now.makeTaskSidebar(options),
    delete: (options) => taskSidebar.now.askToDeleteTask(options),
  },
  PAPER_ITEM: {
    icon: 'mind-map',
    title: () => i18n.getSingular('Branch'),
    usageEvent: 'OPEN_BRANCH',
    code: branchSidebar,
    make: (options) => branchSidebar.now.makeSidebar(options),
  },
  PROJECT_BOARD_ITEM: {
    icon: 'whiteboard',
    title: () => i18n.getSingular('Whiteboard Element'),
    code: elementSidebar,
    make: (options) => elementSidebar.now.makeSidebar(options),
  },
};

const nameOf = ({ attributes }: AnyEntity): string => ('name' in attributes && attributes.name) || '';

/** Names what was opened when its panel could not be built. */
export class DetailsNotice extends View implements DetailsView {
  readonly model: AnyEntity;

  constructor(
    private readonly options: DetailsOptions,
    private readonly kind: Details,
    private readonly retry: () => void,
  ) {
    super();
    this.model = options.model;
    this.el.className = 'details-notice';
  }

  protected override template(): TemplateResult {
    const { icon, title } = this.kind;
    return html`${drawCloseButton(() => this.trigger('view:closed'))}
      <div class="empty">
        <span class="sign gone"><i class="icon-${icon}"></i></span>
        <h2 dir="auto">${nameOf(this.model) || title()}</h2>
        <p>${failureText()}</p>
        ${drawRetry(this.retry)}
        ${
          this.kind.delete
            ? html`<button type="button" class="btn btn-quiet" @click=${() => this.onClickDeleteEntity()}>
                ${i18n.getSingular('Delete')}
              </button>`
            : nothing
        }
      </div>`;
  }

  onClickDeleteEntity(): void {
    this.kind.delete?.(this.options);
  }
}
