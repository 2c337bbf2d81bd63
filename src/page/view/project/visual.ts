/*
 * Shows a board as a canvas and adds the tools, hint and tour that belong to it. The constructor
 * makes the parts and puts two of them into the sub-header when it is given slots; the first
 * render places the canvas and then draws it. Filters and selection are handed straight on to the
 * canvas. The hint for an empty board is judged anew at each render, which the canvas asks for
 * with 'arranged' and the board by changes to its members or archived state.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { LayoutMenu } from '../../canvas/scroller/layout_menu';
import type { FilterState } from '../../collection/filter_state';
import { GroupCanvas } from '../graphics/group_canvas';
import { CategoriesButton } from '../group/list';
import { BoardTour } from './board_tour';
import type { ModeOptions, ModeView } from './modes';

/** A task board as a canvas of circles, with its tools in the sub-header, its hint and its tour. */
export class Visual extends View implements ModeView {
  readonly canvas: GroupCanvas;
  readonly #tour: BoardTour;
  /**
   * Serves twice: it keeps the canvas from being rendered again, and it holds back the hint. The
   * template of the first render still sees false, so the hint can appear with the next render at
   * the earliest.
   */
  #hasDrawn = false;

  constructor(private readonly options: Pick<ModeOptions, 'entityManager' | 'model'> & Partial<ModeOptions>) {
    super();
    const { entityManager, model, slots } = options;
    this.el.className = 'board-visual';
    const canvas = (this.canvas = this.addView('canvas', new GroupCanvas(options)));
    const categories = this.addView('group-list', new CategoriesButton({ entityManager, model }));
    categories.on('action:pan-to-group', ({ groupId }) => canvas.focusOn(groupId));
    // Without slots the optional call skips its arguments as well: the categories button is then
    // not rendered, and the layout menu below is not even made.
    slots?.fill('visual-category-wrapper', categories.render(), this);
    slots?.fill('scroller-layout-wrapper', this.addView('layout-menu', new LayoutMenu(entityManager)).render(), this);
    this.#tour = new BoardTour(this, model, entityManager, {
      seenInfoMessageKey: 'WEBAPP_ONBOARDING_CANVAS',
      picture: 'onboardingCanvasIntro',
      createGroup: i18n.getSingular(
        'A category is a circle that holds tasks. Drag Category from the top onto the canvas.',
      ),
      createTask: i18n.getSingular('Double-click in a category, type a name and press Enter.'),
      getOrganized: i18n.getSingular('Drag a task into another category. Hold it over a task to link the two.'),
      end: i18n.getSingular('Click a task for its details. Drag the canvas to move around, and scroll to zoom.'),
      onQuit: () => Events.trigger('event:canvas-onboarding-finished'),
    });
    // These events leave the canvas as it is and redo the template, so that the hint comes, goes
    // or changes its words.
    const redraw = (): void => this.requestRender();
    canvas.on('arranged', redraw);
    this.listenTo(model, 'change:archived', redraw).listenTo(model, 'change:members', redraw);
  }

  override render(): this {
    // The canvas needs its size.
    super.render();
    // Comes after the template has placed the canvas element, and only once; later renders do not
    // draw the canvas again.
    if (!this.#hasDrawn) this.canvas.render();
    this.#hasDrawn = true;
    return this;
  }

  setFilters(filterState: FilterState): void {
    this.canvas.setFilter(filterState);
  }

  refreshWaypoints(): void {
    this.canvas.showSelected();
  }

  onGroupSelected(groupId: string | null): void {
    this.canvas.focusOn(groupId);
  }

  maybeRenderOnboarding(isReplay = false): void {
    this.#tour.start(isReplay);
  }

  protected override template(): TemplateResult {
    return html`${this.slot('canvas')}${this.#hasDrawn && this.#isEmpty() ? this.#drawHint() : nothing}`;
  }

  /** Whatever the filter hides. */
  #isEmpty(): boolean {
    const { entityManager, model } = this.options;
    // A single circle is enough to count as not empty, even without tasks, and an inbox never gets
    // the hint.
    if (this.canvas.circles.length || model.get('type') === 'INBOX') return false;
    const tasks = entityManager.getCollection('TASK').filterByProjectId(model.id);
    // Archived tasks and tasks in archived groups do not count: with one task of each sort and no
    // circle, none is left and the board is empty. The tasks come from the collection and not from
    // the canvas, so a filter cannot make a board look empty.
    return !tasks.filterByNotArchived().filterByNotInArchivedGroup(entityManager).length;
  }

  #drawHint(): unknown {
    const { entityManager, model } = this.options;
    // Somebody who is not a member, or has no user, gets no hint even on an empty board.
    if (!model.isUserMember(entityManager.user?.id)) return nothing;
    const role = model.getUserPermission(entityManager.user?.id);
    // Being archived is checked before the role, so on an archived board a member with full rights
    // is not invited to add tasks either. The invitation is left to roles other than READ_ONLY and
    // ASSIGNED_TASKS.
    const text = model.isArchived()
      ? html`<p>${i18n.getSingular('There are no tasks. This Task Board is archived.')}</p>`
      : role === 'READ_ONLY' || role === 'ASSIGNED_TASKS'
        ? html`<p>${i18n.getSingular('There are no tasks.')}</p>`
        : html`<h2>${i18n.getSingular('Drag new tasks and categories from the header')}</h2>
            <p>${i18n.getSingular('Quickly add tasks by double clicking on the Task Board canvas')}</p>`;
    return html`<div class="empty canvas-hint">
      <span class="sign gone"><i class="icon-canvas"></i></span>${text}
    </div>`;
  }
}
