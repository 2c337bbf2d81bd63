/*
 * Draws the row of tools over a task board: the way back, creating, switching views, sharing and
 * options. The constructor makes the child views and two fixed containers once; a render places
 * them again and sets what is enabled by permission and mode. A click in the switcher reaches this
 * view as an event on the model and is passed on as 'view/project/load'. The marked mode changes
 * only through updateProjectView.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { Project } from '../../model/project';
import type { ShellEntityManager, SubHeaderEvents, SubHeaderView } from '../app/contracts';
import { isFilling, whenFilled } from '../board/filling';
import { SubHeaderSlots } from '../common/sub_header_slots';
import { drawBackToBoard, type PreviousBoard } from '../component_kit/back_to_board';
import { BoardOptions } from '../component_kit/board_options';
import { keepHalvesFitting } from '../component_kit/compact_halves';
import { ShareOptions } from '../component_kit/share_options';
import { HeaderCreateGroup } from '../header/create_group';
import { HeaderCreateTask } from '../header/create_task';
import { ProjectDisplayOptions } from './display_options';
import { moreOptions } from './header/more_options';
import { InviteTour } from './invite_tour';
import { type ModeId, resolveMode } from './modes';
import { ProjectViewSwitcher } from './view_switcher';

/** The tools over a task board. */
export class SubHeader extends View<SubHeaderEvents> implements SubHeaderView {
  /** "create-entity-dropdown-wrapper" at the left; "visual-category-wrapper" and "scroller-layout-wrapper" at the right. */
  readonly slots = new SubHeaderSlots(this.el);
  readonly #createTask: HeaderCreateTask;
  readonly #createGroup: HeaderCreateGroup;
  /**
   * Made once outside the template, so the component rendered into it by the constructor stays
   * intact when the template places the same element again.
   */
  readonly #share = Object.assign(document.createElement('div'), { id: 'component-share-options' });
  readonly #boardOptions = Object.assign(document.createElement('div'), { id: 'component-board-options' });
  readonly #shareOptions: ShareOptions;
  readonly #previous: PreviousBoard;
  readonly #tour: InviteTour;
  /**
   * Undefined until the first updateProjectView; until then the switcher marks no button.
   */
  #mode: ModeId | undefined;
  /**
   * Set by a timer after construction, so a call of updateProjectView before that skips the
   * fitting.
   */
  #fit: (() => void) | undefined;

  constructor(
    private readonly model: Project,
    entityManager: ShellEntityManager,
    previous: PreviousBoard = {},
  ) {
    super();
    this.el.className = 'sub-header project-sub-header';
    const mapId = model.get('parentBoardId');
    // A previous board that was passed in wins. Without one, a board that has a parent leads back
    // to that parent, and with neither there is no id to go back to.
    this.#previous = !previous.prevBoardId && mapId ? { prevBoardId: mapId, prevBoardType: 'PAPER' } : previous;
    const createTask = new HeaderCreateTask({ project: model, showSections: { group: true, dates: true } });
    this.#createTask = this.addView('create-task', createTask).render();
    this.#createGroup = this.addView('create-group', new HeaderCreateGroup({ entityManager, project: model })).render();
    this.addView('display-options', new ProjectDisplayOptions(model, entityManager));
    const props = { entity: model, entityManager };
    this.#shareOptions = this.renderComponent({ container: this.#share, component: ShareOptions, props });
    this.renderComponent({
      container: this.#boardOptions,
      component: BoardOptions,
      props: { ...props, moreEntries: () => moreOptions(props.entityManager, props.entity) },
    });
    this.#tour = new InviteTour(this, model, entityManager);
    this.listenTo(model, 'change:permissions', () => this.requestRender());
    // The create tools are inert while the contents come in, and nothing else here would lift
    // that, so a second render follows when they are there.
    if (isFilling(model)) void whenFilled(model).then(() => this.requestRender());
    this.listenTo(model, 'projectDisplayOptions:projectViewChange', (mode) => {
      // Choosing the view that is already shown does nothing. For another one #mode is left alone
      // here, so the old button stays marked until updateProjectView is called.
      if (mode === this.#mode) return;
      Events.trigger('project:view:changed');
      this.trigger('view/project/load', mode, true);
    });
    // Put off until the running code has finished, because the constructor has not yet rendered
    // the row at this point.
    this.after(0, () => (this.#fit = keepHalvesFitting(this)));
    this.initTooltips();
  }

  updateProjectView(asked: string): void {
    // The asked name may be an arbitrary string; from here on the resolved mode is used for the
    // event, the switcher and the rules for the tools.
    this.#mode = resolveMode(asked);
    Events.trigger('update:projectView', this.#mode);
    this.#fit?.();
    this.render();
  }

  updateViewType(viewType: 'canvas' | 'column'): void {
    // Both tools have to agree on the kind of view, so they are set together. The members bar may
    // be absent, and it knows the canvas under the name 'visual'.
    this.#createTask.viewType = this.#createGroup.viewType = viewType;
    this.#shareOptions.membersBar?.updateViewType(viewType === 'canvas' ? 'visual' : 'column');
  }

  maybeRenderOnboarding(isReplay = false): void {
    this.#tour.start(isReplay);
  }

  /** Each view has its own tools to create with. They share one place, so that the switch behind them stays where it is. */
  protected override template(): TemplateResult {
    const { model } = this;
    // Checked at each render, and a change of permissions asks for one, so the tools follow a
    // right that is given or taken away while the board is open.
    this.#createTask.setEnabled(model.checkPermission('project/task/create'));
    this.#createGroup.setEnabled(model.checkPermission('project/group/create'));
    const mode = this.#mode;
    // What is made before the contents are there would not be seen.
    const hasNoTask = mode === 'gantt' || isFilling(model);
    // On the gantt both tools are inert, in the list only the one for groups, and in the other
    // modes neither, unless the board is still filling. Inert tools stay in the layout and keep
    // their width.
    const hasNoGroup = hasNoTask || mode === 'list';
    return html`<div class="sub-header-left-section">
        ${drawBackToBoard(this.#previous)}
        <div class="create-tools">
          <div>
            <span ?inert=${hasNoTask}>${this.slot('create-task')}</span>
            <span ?inert=${hasNoGroup}>${this.slot('create-group')}</span>
          </div>
          <div id="create-entity-dropdown-wrapper" hidden></div>
        </div>
        <span class="sub-header-divider" ?inert=${hasNoGroup}></span>${ProjectViewSwitcher(model, mode)}
      </div>
      <div class="sub-header-right-section" data-mode=${mode ?? nothing}>
        <div id="visual-category-wrapper" hidden></div>
        <div id="scroller-layout-wrapper" hidden></div>
        ${this.#share}${this.slot('display-options')}${this.#boardOptions}
      </div>`;
  }
}
