import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { TaskRight } from '../../../../shared/protocol/rights';
import { Events } from '../../../base/halvoran/events';
import { slot } from '../../../base/halvoran/slot';
import type { Group } from '../../../model/group';
import type { Project } from '../../../model/project';
import { drawTool } from '../../common/tool_button';
import { areGroupsComing, boardEntries, groupEntries, recentBoardEntries } from '../../component_kit/entity_entries';
import { EntityPicker } from '../../component_kit/entity_picker';
import { type Layout, type TaskContext, warnReadOnly } from '../context';
import { drawProperty, drawValueButton, TaskField } from './field';
import {
  areLinksComing,
  checkMayCreateOn,
  checkNobodyMissing,
  getUserIdsNotOnProject,
  mayCreateOn,
  moveTask,
} from './move';

export const openTaskBoard = ({ task }: TaskContext): void =>
  void Events.trigger('controller/load/view', 'project', { projectId: task.get('projectId') ?? undefined });

/** The task's board and category, and the choosers that move it. */
export class TaskLocation extends TaskField {
  readonly #boardPlace = document.createElement('div');
  readonly #groupPlace = document.createElement('div');

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
    /** The board on the screen behind. */
    private readonly openProject: string | undefined,
  ) {
    super(context, 'task-location');
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { board, isInbox } = context;
    const isElsewhere = board && !isInbox && board.id !== this.openProject;
    const view = isElsewhere
      ? drawTool('arrow-right', i18n.getSingular('View Task Board'), () => openTaskBoard(context))
      : nothing;
    return html`${drawProperty('task-board', i18n.getSingular('Task Board'), html`<div class="value-line">${this.#drawBoard()}${view}</div>`)}
    ${board && !isInbox ? drawProperty('folder', i18n.getSingular('Category'), this.#drawGroup()) : nothing}`;
  }

  #drawBoard(): unknown {
    const { context } = this;
    const { entityManager, board, isInbox } = context;
    const isPanel = this.layout === 'panel';
    const needed: TaskRight[] = isPanel ? ['task/update/projectId', 'task/duplicate'] : ['task/update/projectId'];
    const refused = needed.find((right) => !context.can(right));
    if (refused) {
      const texts = {
        onTemplate: i18n.getSingular('Template tasks cannot be moved'),
        otherwise: i18n.getSingular('You do not have the permission to move this task.'),
      };
      return drawFixed((!isInbox && board?.getName()) || i18n.getSingular('Not set'), () =>
        context.ask(refused, texts),
      );
    }
    const isDisabled = (other: Project): boolean =>
      other !== context.board && (!mayCreateOn(context, other) || getUserIdsNotOnProject(context, other).length > 0);
    this.renderComponent({
      container: this.#boardPlace,
      component: EntityPicker<Project>,
      props: {
        entityType: 'PROJECT' as const,
        label: i18n.getSingular('Task Board'),
        activeEntity: board,
        inboxId: isInbox ? board?.id : undefined,
        showBlankOption: false,
        showRecents: true,
        // Which boards are refused hangs on the maps of the task.
        areMoreComing: () => areLinksComing(context),
        getEntities: () => (areLinksComing(context) ? [] : boardEntries(entityManager, isDisabled, !isPanel)),
        getRecentEntities: () =>
          areLinksComing(context) ? [] : recentBoardEntries(entityManager, isDisabled, !isPanel),
        onEntitySelect: (chosen: Project | undefined) => this.#moveTo(chosen),
      },
    });
    return slot(this.#boardPlace);
  }

  #drawGroup(): unknown {
    const { context } = this;
    const { entityManager, task, group } = context;
    const dot = group ? html`<span class="badge dot category-dot"></span>` : nothing;
    if (!context.can('task/update/groupId'))
      return html`${dot}${drawFixed(group?.getName() ?? i18n.getSingular('No category'), warnReadOnly)}`;
    this.renderComponent({
      container: this.#groupPlace,
      component: EntityPicker<Group>,
      props: {
        entityType: 'GROUP' as const,
        label: i18n.getSingular('Category'),
        activeEntity: group,
        showBlankOption: true,
        getEntities: () => groupEntries(entityManager, task.get('projectId')),
        areMoreComing: () => areGroupsComing(entityManager, task.get('projectId')),
        onEntitySelect: (chosen: Group | undefined) =>
          moveTask(
            context,
            { projectId: task.get('projectId'), groupId: chosen?.id ?? null },
            { keepsPlace: this.layout === 'panel' },
          ),
      },
    });
    return html`<div class="value-line">${dot}${slot(this.#groupPlace)}</div>`;
  }

  #moveTo(board: Project | undefined): boolean {
    const { context } = this;
    if (!board || board === context.board) return false;
    if (!checkMayCreateOn(context, board) || !checkNobodyMissing(context, getUserIdsNotOnProject(context, board)))
      return false;
    moveTask(context, { projectId: board.id, groupId: null });
    return true;
  }
}

const drawFixed = (name: string, refuse: () => unknown): TemplateResult =>
  drawValueButton(html`<bdi class="clip">${name}</bdi>`, refuse, { isEnabled: false });
