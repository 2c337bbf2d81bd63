import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { AllTasksRequest } from '../../../shared/protocol/routes';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import { clipPlain } from '../../base/text/clip';
import { debounce } from '../../base/timing/debounce';
import { type DragSession, drags } from '../../kit/drag/drag';
import { type MenuItem, openMenu } from '../../kit/menu';
import type { ShellEntityManager } from '../app/contracts';
import { originOf } from '../column/column_drag';
import { scrollTaskIntoView } from '../column/util';
import { drawSearchField, searchAfterPause } from '../common/search_field';
import { signedInUser } from '../common/signed_in';
import { siteLink } from '../common/site_links';
import { type SideChoices, SideColumnGroup, type SideListOptions } from './side_column_group';
import { askingFor, TaskLoad } from './task_load';

export interface SideColumnOptions extends SideListOptions {
  entityManager: ShellEntityManager;
  request?: AllTasksRequest;
  hasOrderChooser?: boolean;
}

const searchDelayMs = 300;

/** The content of the panel at the planner's left edge: a list with its search and choosers, and an overlay during drags. */
export abstract class SideColumn extends View {
  /** Covers the column while a card of the main columns is dragged. */
  protected readonly overlay = document.createElement('div');
  readonly #choices: SideChoices = { projectId: '', searchText: '', sortBy: 'recent' };
  readonly #group: SideColumnGroup;
  readonly #load: TaskLoad;
  readonly #search = debounce((searchText: string) => this.#choose({ searchText }), searchDelayMs);

  constructor(private readonly options: SideColumnOptions) {
    super();
    const { entityManager, assignedUserId, identifier } = options;
    this.el.className = 'side-column';
    Object.assign(this.overlay, { className: 'side-column-overlay', hidden: true });
    this.#group = this.addView('list', new SideColumnGroup(options, this.#choices));
    const request: AllTasksRequest = {
      ...askingFor(assignedUserId, 'assignedUserId'),
      ...options.request,
      completedTasks: 'NONE',
      includeTasksWithoutProjects: true,
    };
    this.#load = new TaskLoad(this, {
      entityManager,
      what: identifier,
      isOwn: assignedUserId === entityManager.user?.id,
      ask: (done) => entityManager.getAPI().getAllTasks(request, done),
    });
    this.#load.start();
    this.own(() => this.#search.cancel());
    this.listenTo(this.#group, 'event:updateTasksCount', () => this.requestRender());
    this.listenTo(this.#group, 'event:scrollToTask', ({ taskEl, columnGroupEl: { parentElement: body } }) => {
      if (body) scrollTaskIntoView(body, taskEl);
    });
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', () => this.requestRender());
    this.listenTo(drags, 'start', (drag) => (this.overlay.hidden = !this.isCoveredDuring(drag)));
    this.listenTo(drags, 'end', () => (this.overlay.hidden = true));
  }

  /** Says what will stand here. */
  protected abstract emptyText(): string;

  protected isCoveredDuring(drag: DragSession): boolean {
    const origin = originOf(drag);
    return origin !== undefined && origin !== this.#group;
  }

  /** Empty while all boards are shown. */
  protected get chosenProjectId(): string {
    return this.#choices.projectId;
  }

  override render(): this {
    this.#group.render();
    return super.render();
  }

  #choose(choices: Partial<SideChoices>): void {
    const next = { ...this.#choices, ...choices };
    if (JSON.stringify(next) === JSON.stringify(this.#choices)) return;
    Object.assign(this.#choices, next);
    this.#group.el.parentElement?.scrollTo(0, 0);
    this.#group.renderTasks({ forceReset: true });
    this.requestRender();
  }

  protected override template(): TemplateResult {
    const { hasTasks } = this.#load;
    const isEmpty = this.#group.getTasksCount() === 0;
    const search = i18n.getSingular('Search tasks');
    return html`<div class="side-column-tools">
        ${drawSearchField(search, searchAfterPause(this.#search), { type: 'search' })}
        ${this.#drawBoardChooser()}${this.options.hasOrderChooser ? this.#drawOrderChooser() : nothing}
      </div>
      ${this.#load.drawState()}
      <div class="column-body" ?hidden=${!hasTasks || isEmpty}>${this.slot('list')}</div>
      ${hasTasks && isEmpty ? this.#drawEmpty() : nothing}${this.overlay}`;
  }

  #drawBoardChooser(): unknown {
    const { entityManager } = this.options;
    const boards = entityManager.getCollection('PROJECT').getActiveProjects(signedInUser(entityManager)).models;
    if (!boards.length && !this.#choices.projectId) return nothing;
    const names = new Map([['', i18n.getSingular('All Task Boards')]]);
    for (const board of boards) names.set(board.id, board.getName());
    return drawChooser('task-board', names, this.#choices.projectId, (projectId) => this.#choose({ projectId }));
  }

  #drawOrderChooser(): TemplateResult {
    const names = new Map([
      ['recent', i18n.getSingular('Date created')],
      ['due-date', i18n.getSingular('Due date')],
    ] as const);
    return drawChooser('sort', names, this.#choices.sortBy, (sortBy) => this.#choose({ sortBy }));
  }

  #drawEmpty(): TemplateResult {
    const { projectId, searchText } = this.#choices;
    if (projectId || searchText) {
      return html`<div class="empty" role="status"><p>${i18n.getSingular('No tasks match.')}</p></div>`;
    }
    const here = siteLink(i18n.getSingular('here'), '/jump/web-app/assigning-tasks/');
    return html`<div class="empty" role="status">
      <span class="sign gone"><i class="icon-inbox"></i></span>
      <p>${this.emptyText()} ${singularMarkup('Learn more about assigning tasks in Zuvo {{here}}.', { here })}</p>
    </div>`;
  }
}

function drawChooser<K extends string>(
  icon: string,
  names: ReadonlyMap<K, string>,
  chosen: K,
  choose: (id: K) => void,
): TemplateResult {
  const entry = ([id, name]: [K, string]): MenuItem => {
    const label = clipPlain(name, 30);
    return { label, ...(label !== name && { title: name }), isActive: id === chosen, run: () => choose(id) };
  };
  return html`<button
    type="button"
    class="btn btn-quiet small"
    aria-haspopup="menu"
    @click=${({ currentTarget: button }: Event) => button instanceof HTMLElement && openMenu(button, [...names].map(entry))}
  >
    <i class="icon-${icon}"></i><bdi class="clip">${names.get(chosen)}</bdi><i class="icon-chevron-down"></i>
  </button>`;
}
