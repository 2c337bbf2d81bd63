import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { announce } from '../../../kit/announce';
import type { Paper } from '../../../model/paper';
import type { PaperItem } from '../../../model/paper_item';
import type { Project } from '../../../model/project';
import type { ShellEntityManager } from '../../app/contracts';
import { nameWithinMap } from '../../board/kinds';
import { linkedTasksLabel } from '../menus/task_entries';
import { ConditionalCreateForm } from '../../widgets/task/conditional_create_form';

interface SendOptions {
  entityManager: ShellEntityManager;
  paper: Paper;
  models: readonly PaperItem[];
  /** The map's own task board: offered first, and chosen to begin with. */
  ownBoard?: Project | undefined;
}

/** No list of boards holds the one that belongs to a map. */
class SendingForm extends ConditionalCreateForm {
  protected override getProjects(): readonly Project[] {
    const own = this.findProject(this.options.attributes?.projectId);
    return [...(own ? [own] : []), ...super.getProjects().filter((project) => project !== own)];
  }

  protected override nameOf(project: Project): string {
    return nameWithinMap(project);
  }
}

/** Makes one task of each branch, named after it and linked to it. */
export class SendToTaskBoard extends View<{ 'event:sent': []; 'event:cancel': [] }> {
  readonly #form: ConditionalCreateForm;

  constructor(private readonly options: SendOptions) {
    super();
    const { entityManager, paper, ownBoard } = options;
    this.el.className = 'send-to-task-popover-content';
    const form = new SendingForm({
      entityManager,
      attributes: ownBoard?.checkPermission('project/task/create') ? { projectId: ownBoard.id } : {},
      assignedUserId: entityManager.user?.id,
      showSections: true,
      hideSections: { input: true, actionButtons: true },
      allowAddingProjectless: true,
      restrictToPaperIdMembers: paper.id,
    });
    this.#form = this.addView('task-board-chooser', form).render();
    form.on('event:form-state-updated', () => this.requestRender());
    form.on('event:cancel', () => this.trigger('event:cancel'));
  }

  #send(): void {
    const { entityManager, models } = this.options;
    const items = models.filter((item) => !item.isDeleted());
    if (!this.#form.enabled) return;
    entityManager.compound(() => {
      for (const item of items) {
        this.#form.setName(item.getWords(entityManager));
        const taskId = this.#form.onSubmitForm();
        if (taskId) item.addTask(entityManager, taskId);
      }
    });
    announce(i18n.getPlural('1 task created', '{{count}} tasks created', { count: items.length }));
    this.trigger('event:sent');
  }

  protected override template(): TemplateResult {
    const count = this.options.models.length;
    return html`<h3>${linkedTasksLabel(count)}</h3>
      <p class="muted">
        ${i18n.getPlural('The branch becomes a task and stays linked to it.', 'Each of the {{count}} branches becomes a task and stays linked to it.', { count })}
      </p>
      ${this.slot('task-board-chooser')}
      <footer>
        <button type="button" class="btn btn-quiet cancel-button" @click=${() => this.trigger('event:cancel')}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button
          type="button"
          class="btn btn-primary send-tasks-button"
          ?disabled=${!this.#form.enabled}
          @click=${() => this.#send()}
        >
          ${i18n.getPlural('Create 1 task', 'Create {{count}} tasks', { count })}
        </button>
      </footer>`;
  }
}
