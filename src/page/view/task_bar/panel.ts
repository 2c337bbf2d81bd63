import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { Paper } from '../../model/paper';
import type { Project } from '../../model/project';
import type { ProjectBoard } from '../../model/project_board';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { createBoard } from '../board/actions';
import { readBoardSettings, writeBoardSetting } from '../board/board_settings';
import { isFilling, whenFilled } from '../board/filling';
import { nameWithinMap, openBoard } from '../board/kinds';
import { drawLoadFailure } from '../common/states';
import { drawTool } from '../common/tool_button';
import { boardEntries } from '../component_kit/entity_entries';
import { EntityPicker, type EntityPickerProps } from '../component_kit/entity_picker';
import { SidePanel } from '../component_kit/side_panel';
import { Loading } from '../loading/loading';
import { Column } from '../project/column';

export interface TaskBoardPanelOptions {
  parentBoard: Paper | ProjectBoard;
  entityManager: ShellEntityManager;
  side: 'right' | 'foot';
}

/** A task board beside a map or whiteboard: the one that was chosen there last, else its own. */
export class TaskBoardPanel extends SidePanel {
  readonly #options: TaskBoardPanelOptions;
  readonly #pickerEl = document.createElement('div');
  #project: Project | undefined;
  #state: 'none' | 'loading' | 'failed' | 'shown' = 'none';
  #request: RequestHandle | null = null;
  /** Tells the answer to the latest wish from those to earlier ones. */
  #wish = 0;

  constructor(options: TaskBoardPanelOptions) {
    super(options.side, i18n.getSingular('Tasks'), 'task-board-panel');
    this.#options = options;
    const { entityManager } = options;
    // Whoever has clicked anywhere in it is at the tasks.
    Object.assign(this.el, { tabIndex: -1 }).dataset['withoutUndo'] = '';
    this.addView('loading', new Loading()).render();
    this.own(() => this.#request?.abort());
    this.listenToDom(this.el, 'click', () => Events.trigger('taskbar:click'));
    this.listenTo(Events, 'app:network', (state) => state === 'online' && this.#state === 'failed' && this.#load());
    if (entityManager.user) this.listenTo(entityManager.user, 'change', () => this.#followChoice());
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.#followChoice());
  }

  override open(): this {
    super.open();
    this.#load();
    return this;
  }

  get #hasOwnBoard(): boolean {
    const { parentBoard } = this.#options;
    return parentBoard instanceof Paper && parentBoard.supportsTaskBarV2();
  }

  get #ownBoard(): Project | undefined {
    const { parentBoard, entityManager } = this.#options;
    const projects = entityManager.getCollection('PROJECT');
    if (parentBoard instanceof Paper) return projects.getByParentBoardId(parentBoard.id);
    const made = projects.get(parentBoard.get('defaultProjectId'));
    return made?.isArchived() ? undefined : made;
  }

  get #chosen(): Project | undefined {
    const { parentBoard, entityManager } = this.#options;
    const id = readBoardSettings(entityManager, parentBoard).taskBarProjectId;
    const chosen = entityManager.getCollection('PROJECT').get(id);
    return chosen && !chosen.isArchived() ? chosen : this.#ownBoard;
  }

  #choose(project: Project | undefined): void {
    const { parentBoard, entityManager } = this.#options;
    if (project) writeBoardSetting(entityManager, parentBoard, 'taskBarProjectId', project.id);
  }

  #followChoice(): void {
    if (this.#chosen === this.#project) return this.requestRender();
    // Not in the middle of a change: loading may write.
    queueMicrotask(() => !this.isRemoved && this.#chosen !== this.#project && this.#load());
  }

  #load(): void {
    const { parentBoard, entityManager } = this.#options;
    const project = (this.#project = this.#chosen);
    const wish = ++this.#wish;
    const end = (isLoaded: boolean): void => {
      if (wish !== this.#wish || this.isRemoved) return;
      this.#project = this.#chosen;
      if (isLoaded && this.#project) this.#show(this.#project);
      else this.#enter('failed');
    };
    this.#request?.abort();
    this.removeView('columns');
    if (project?.loaded) return this.#show(project);
    this.#enter(project || this.#hasOwnBoard ? 'loading' : 'none');
    if (project && isFilling(project)) void whenFilled(project).then(() => end(true));
    else if (project) {
      const success = (): void => {
        entityManager.setProjectLoaded(project, conf.supportOffline);
        end(true);
      };
      const asked = { type: 'PROJECT', id: project.id, force: true } as const;
      this.#request = entityManager.retrieveEntity({
        ...asked,
        success,
        error: ({ aborted }) => aborted || end(false),
      });
    } else if (parentBoard instanceof Paper && this.#hasOwnBoard) {
      parentBoard.getOrCreateLinkedProject({ entityManager }, (linked) => end(linked !== undefined));
    }
  }

  #enter(state: 'none' | 'loading' | 'failed' | 'shown'): void {
    this.#state = state;
    this.render();
  }

  #show(model: Project): void {
    const { entityManager, side } = this.#options;
    const options = { entityManager, model, vertical: side === 'right', showPaperBreadcrumbs: true };
    const columns = this.replaceView('columns', new Column({ ...options, disableOnboarding: true }));
    this.#enter('shown');
    columns.render();
    this.#choose(model);
  }

  async #createBoard(): Promise<void> {
    const { parentBoard, entityManager } = this.#options;
    const prefilledUsers = parentBoard.attributes.members.filter(({ userId }) => userId !== entityManager.user?.id);
    const made = await createBoard(entityManager, 'PROJECT', { prefilledUsers });
    this.#choose(entityManager.getCollection('PROJECT').get(made?.id));
  }

  override render(): this {
    const { entityManager } = this.#options;
    const getEntities = (): { entity: Project }[] => {
      const own = this.#ownBoard;
      return [...(own ? [{ entity: own }] : []), ...boardEntries(entityManager).filter(({ entity }) => entity !== own)];
    };
    this.renderComponent<EntityPickerProps<Project>, EntityPicker<Project>>({
      container: this.#pickerEl,
      component: EntityPicker<Project>,
      props: {
        entityType: 'PROJECT',
        label: i18n.getSingular('Task Board'),
        notSetLabel: i18n.getSingular('Choose a Task Board'),
        activeEntity: this.#project,
        nameOf: nameWithinMap,
        getEntities,
        onEntitySelect: (project) => this.#choose(project),
      },
    });
    return super.render();
  }

  protected override template(): TemplateResult {
    const project = this.#project;
    const isAtFoot = this.#options.side === 'foot';
    const choice = html`<div class="board-choice">
      ${this.#pickerEl}${drawTool('plus', i18n.getSingular('New Task Board'), () => this.#createBoard())}
    </div>`;
    const open = project && drawTool('external', i18n.getSingular('Open Task Board'), () => openBoard(project));
    const add = this.#drawAddTask();
    return html`${this.drawHeader('', html`${isAtFoot ? html`${choice}${add}` : nothing}${open}`)}
      ${isAtFoot ? nothing : choice}
      <div class="panel-body">${this.#drawBody()}</div>
      ${isAtFoot || !add ? nothing : html`<footer>${add}${i18n.getSingular('Drag a task onto a branch.')}</footer>`}`;
  }

  #drawAddTask(): TemplateResult | undefined {
    const project = this.#project;
    if (this.#state !== 'shown' || !project?.checkPermission('project/task/create')) return undefined;
    const attributes = { projectId: project.id };
    const form = { attributes, saveSelectedProject: false, showSections: { group: true }, goesOn: true };
    return html`<button type="button" class="btn small" @click=${() => Events.trigger('task/create/view', form)}>
      <i class="icon-plus"></i>${i18n.getSingular('Add task')}
    </button>`;
  }

  #drawBody(): unknown {
    if (this.#state === 'shown') return this.slot('columns');
    if (this.#state === 'loading') return this.slot('loading');
    if (this.#state === 'none') {
      return html`<div class="empty">
        <p>${i18n.getSingular('Choose a Task Board to have its tasks at hand here.')}</p>
        <button type="button" class="btn" @click=${() => void this.#createBoard()}>
          ${i18n.getSingular('New Task Board')}
        </button>
      </div>`;
    }
    return drawLoadFailure(i18n.getSingular('This Task Board could not be loaded.'), () => this.#load());
  }
}
