/*
 * Ties a board of nested circles to its records, to the user's settings and to the window. A
 * change event leads either to a requested render or to a mere redraw of the faces; render reads
 * the circles through the current filter, lays them out and shows them with their arrows. A
 * selection or a new record moves the window after a wait, and there is one such wait at a time,
 * so a later wish replaces an earlier one. The constructor takes the filter before it attaches the
 * modules and the listeners.
 */
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { rehearse } from '../../base/lazy';
import type { Bounds } from '../../canvas/bounds/box';
import { filteredAttributes, type FilterState, isFiltering } from '../../collection/filter_state';
import { currentDrag } from '../../kit/drag/drag';
import type { Group } from '../../model/group';
import type { Task } from '../../model/task';
import { getThemeConstantFromProjectId, onThemeChange } from '../../style/theme/themes';
import { followFaces } from '../avatar/face_template';
import { getSelection } from '../common/selection';
import { boundsOf, type Circle, collapsedIds, readBoard } from './board_tree';
import { Canvas, type CanvasOptions } from './canvas';
import { mayChangeDependencies } from './dependency/actions';
import { followDrags } from './drags';
import { reaches } from './faces';
import { followHover } from './hover';
import { followKeys } from './keys';
import { takeAttachments, takeMembers, takeNewOnes } from './outside_drops';
import { arrangeSample } from './rehearsal';
import { followTaps } from './taps';
import { TaskNode } from './task/task';
import { ViewLayout } from './view_layout';

/**
 * Each is called once with the canvas, in this order, before the canvas adds its own listeners for
 * records, settings and window.
 */
const modules = [followDrags, followTaps, followHover, followKeys, takeNewOnes, takeMembers, takeAttachments];

/** A change of anything else moves no circle. */
const placing = [
  'groupId',
  'projectId',
  'position',
  'status',
  'size',
  'tags',
  'startAt',
  'dueAt',
  'milestone',
  'createdAt',
] as const;

/**
 * How long #bringIntoView waits before the window moves. Another call within that time drops the
 * first and starts its own wait.
 */
const waitMs = { selected: 300, created: 500, focus: 250 };
/** Around a task that a presenter shows. */
const lookMargin = 160;

rehearse(arrangeSample);

/** A task board as nested circles. It keeps the drawing in step with the records, and the window on what matters. */
export class GroupCanvas extends Canvas {
  selectedTaskId = getSelection().taskId;
  readonly #wholeLayout = new ViewLayout();
  /** What a filter leaves is laid out by itself: when it ends, all circles are back where they were. */
  #layout = this.#wholeLayout;
  /**
   * Read at each render, and by the task listener, which watches more attributes while a filter is
   * on.
   */
  #filterState: FilterState = {};
  /**
   * False until the first render, which places the window without a glide.
   */
  #isDrawn = false;
  /**
   * The category the window stays with: own changes bring it into view again. It is dropped when a
   * shown task is selected, when all categories are collapsed, and when the person drags, pinches
   * or zooms.
   */
  #focusId: string | null = null;
  #dropTarget: Element | undefined;
  /**
   * Does nothing at first, so it can be called before any move has been scheduled.
   */
  #cancelMove = (): void => {};

  constructor(options: CanvasOptions & { filterState?: FilterState }) {
    super(options);
    this.#takeFilter(options.filterState ?? {});
    for (const module of modules) module(this);
    this.#followRecords();
    this.#followSettings();
    this.#followWindow();
  }

  /** Lays out what is there now, and lets the circles glide there. */
  override render(): this {
    const { entityManager: store, model: board } = this;
    // Kept before the flag is set, since both the pan and the glide below depend on it.
    const isFirst = !this.#isDrawn;
    this.#isDrawn = true;
    const circles = readBoard(store, board.id, this.#filterState);
    // This has to come before the pan, which takes the bounds of these same circles.
    this.#layout.update(circles, store.user?.getSetting('canvasAutoLayout') === true);
    if (isFirst) {
      this.panTo(boundsOf(circles), false);
      this.scroller.sharpen();
    }
    // Without a user there is no such setting, and the arrows are shown.
    const hasArrows = store.user?.getTaskDependencyFilter() !== 'HIDE_ALL';
    const links = hasArrows ? store.getCollection('DEPENDENCY').filterByProjectId(board.id).models : [];
    // Asked before show, which may bring the selected task's node. A task that appears only now
    // gets its class and is brought into view; one that was there already does not pull the window
    // back at each render.
    const wasSelectedShown = this.nodes.has(this.selectedTaskId ?? '');
    this.arrows.el.classList.toggle('interactive', mayChangeDependencies(board));
    this.show(circles, links, !isFirst);
    if (!wasSelectedShown) this.#select(this.selectedTaskId);
    return this;
  }

  setFilter(filterState: FilterState): void {
    this.#takeFilter(filterState);
    this.requestRender();
    this.#findContentSoon();
  }

  /**
   * Each filter gets a fresh layout, even when it replaces another filter, so no positions carry
   * over between the two.
   */
  #takeFilter(filterState: FilterState): void {
    this.#filterState = filterState;
    this.#layout = isFiltering(filterState) ? new ViewLayout() : this.#wholeLayout;
  }

  /** However many they are, it is one write. */
  setCollapsed(groupIds: readonly string[], isCollapsed: boolean): void {
    const { entityManager, model } = this;
    const stored = collapsedIds(entityManager, model.id);
    // The list can only grow in one case and only shrink in the other, so as long as no id is
    // stored twice, an equal length means that nothing changed and no write is needed. With a and
    // b stored, collapsing b and c gives a, b, c; expanding c leaves a and b, and the method
    // returns.
    const ids = isCollapsed ? [...new Set([...stored, ...groupIds])] : stored.filter((id) => !groupIds.includes(id));
    if (!entityManager.user || ids.length === stored.length) return;
    // This draws nothing by itself: the listener for projectSettings2 in #followSettings asks for
    // the render.
    const builder = new PatchBuilder().updateByKey('projectSettings2', model.id, 'groupsCollapsedInCanvas', ids);
    entityManager.updateEntity({ entity: entityManager.user, patches: builder.getPatches() });
  }

  /** Shows where what is dragged would land. */
  markDropTarget(circle: Circle | undefined): void {
    // Without a circle, or with one that has no node, this is undefined, and the mark is taken off
    // the last target.
    const el = this.nodes.get(circle?.id ?? '')?.el;
    if (el === this.#dropTarget) return;
    this.#dropTarget?.classList.remove('indicate-drop');
    el?.classList.add('indicate-drop');
    this.#dropTarget = el;
  }

  // Where the window is

  /** Fills the window with a box, but shows nothing larger than life. */
  panTo(box: Bounds, isAnimated = true): void {
    const { scroller } = this;
    // A pan asked for now wins over one that is still waiting.
    this.#cancelMove();
    // A box without width, as when there are no circles, gives nothing to fit.
    if (!box.centerX) return scroller.panToCenter(isAnimated);
    // centerX and centerY are half the width and height, counted from the left and top edges, so
    // this is the middle of the box.
    const [x, y] = [box.left + box.centerX, box.top + box.centerY];
    // Half the height to fit: 20 more than the box has, and at least half the window less 15. In a
    // window 800 high, a box with a centerY of 100 gets max(120, 385) = 385 and is fitted as if it
    // were 770 high, with its middle unmoved.
    const centerY = Math.max(box.centerY + 20, scroller.getHeight() / 2 - 15);
    scroller.panToBBox({ ...box, left: x - box.centerX, top: y - centerY, bottom: y + centerY, centerY }, isAnimated);
  }

  /** Pans to a category, or to the collapsed one that hides it, and keeps it in view until the person goes elsewhere. */
  focusOn(groupId: string | null): void {
    const groups = this.entityManager.getCollection('GROUP');
    const group = groups.get(groupId);
    // The search below runs from the end: first the category itself, then its parents, until one
    // has a node.
    const ids = group ? [...groups.getParentIds(group), group.id] : [];
    const circle = this.nodes.get(ids.findLast((id) => this.nodes.has(id)) ?? '')?.circle;
    // The id of the circle that was found, which may be a parent's. If none is found the focus is
    // cleared and the window stays.
    this.#focusId = circle?.id ?? null;
    if (circle) this.panTo(boundsOf([circle]));
  }

  /** Categories that have shrunk may leave the window empty. */
  #findContentSoon(): void {
    // Runs after the caller is done, and pans only if there are circles and none of them reaches
    // the visible area.
    this.after(0, () => {
      const area = this.visibleArea();
      if (this.circles.length && !this.circles.some((circle) => reaches(circle, area)))
        this.panTo(boundsOf(this.circles));
    });
  }

  showSelected(): void {
    if (this.selectedTaskId) this.#bringIntoView(this.selectedTaskId, 0);
  }

  /** The newest wish counts, and none takes the canvas from under a hand. */
  #bringIntoView(id: string, delayMs: number, isLookedAt = false): void {
    this.#cancelMove();
    this.#cancelMove = this.after(delayMs, () => {
      // Looked up when the wait is over, so a new record that had no node at the call can be found
      // once it is drawn. The hand is checked then too, since a drag may have begun meanwhile.
      const circle = this.nodes.get(id)?.circle;
      if (!circle || currentDrag() || this.scroller.getScroller().isTracking) return;
      // A task to be looked at is panned to with room around it; otherwise the scroller is only
      // asked to make sure that the circle is in view.
      if (isLookedAt) this.panTo(boundsOf([circle], lookMargin));
      else this.scroller.ensureBBoxFitsInView(boundsOf([circle]));
    });
  }

  #select(taskId: string | null, isLookedAt = false): void {
    this.nodes.get(this.selectedTaskId ?? '')?.el.classList.remove('selected');
    // Remembered even if the task has no node now: render calls this again when it was not shown
    // before.
    this.selectedTaskId = taskId;
    const node = this.nodes.get(taskId ?? '');
    if (!node) return;
    node.el.classList.add('selected');
    // The task takes over from the category. A selection that is not shown returns earlier and
    // leaves the focus as it is.
    this.#focusId = null;
    this.#bringIntoView(node.circle.id, waitMs.selected, isLookedAt);
  }

  #followWindow(): void {
    const { scroller } = this;
    // The observer also reports the first size after observe, not only later changes. The scroller
    // measures anew before the faces are drawn.
    const sizes = new ResizeObserver(() => {
      scroller.reflow();
      this.faces.draw();
    });
    sizes.observe(this.el);
    this.own(() => sizes.disconnect());
    // The person has moved the window, so neither a waiting move nor a later own change may take
    // it back.
    const leave = (): void => {
      this.#focusId = null;
      this.#cancelMove();
    };
    this.listenTo(scroller, 'drag:end', leave).listenTo(scroller, 'event:pinched', leave);
    for (const name of ['mouseWheelZoom', 'fitToView', 'zoomedIn', 'zoomedOut'] as const) {
      this.listenTo(scroller, `event:${name}`, leave);
    }
    this.listenTo(Events, 'task:select', ({ taskId, lookAtTask }) => this.#select(taskId, lookAtTask));
    this.listenTo(Events, 'event:group:pan-to', ({ groupId }) => this.focusOn(groupId));
  }

  // What the drawing follows

  #followRecords(): void {
    const { entityManager: store, model: board } = this;
    // The second test covers a record that has left the board or is gone but still has its circle
    // here.
    const isHere = (model: Task | Group): boolean => model.isOnWorkspace(board.id) || this.nodes.has(model.id);
    // One new record is shown by itself. With none or several, the focused category is brought
    // back instead, as the change may have shifted it.
    const showOwn = (added: readonly (Task | Group)[]): void => {
      const [only, second] = added.filter(isHere);
      if (only && !second) this.#bringIntoView(only.id, waitMs.created);
      else if (this.#focusId) this.#bringIntoView(this.#focusId, waitMs.focus);
    };
    const redrawFace = (id: string): void => {
      const node = this.nodes.get(id);
      if (node instanceof TaskNode) node.invalidate();
    };
    this.listenTo(store.getCollection('TASK'), 'settled', (news) => {
      // While a filter is on, a change of what it reads can make a task appear or vanish, so those
      // attributes call for a render too.
      const names = [...placing, ...(isFiltering(this.#filterState) ? filteredAttributes : [])];
      // A change of project counts even if isHere fails for the task.
      const moves = (task: Task): boolean =>
        news.hasChanged(task, 'projectId') || (isHere(task) && news.hasChanged(task, ...names));
      // Done in either case: the branches below only decide between a full render and a draw of
      // the faces.
      for (const { id } of news.changed) redrawFace(id);
      if (news.added.some(isHere) || news.removed.some(isHere) || news.changed.some(moves)) {
        // Changes from elsewhere are drawn but do not move the window.
        if (news.origin === 'own') showOwn(news.added);
        this.requestRender();
      } else if (news.changed.some(isHere)) this.faces.draw();
    });
    this.listenTo(store.getCollection('GROUP'), 'settled', ({ added, changed, removed, origin }) => {
      if (![...added, ...changed, ...removed].some(isHere)) return;
      if (origin === 'own') showOwn(added);
      this.requestRender();
    });
    this.listenTo(store.getCollection('DEPENDENCY'), 'settled', ({ added, changed, removed }) => {
      if ([...added, ...changed, ...removed].some((link) => link.get('projectId') === board.id)) this.requestRender();
    });
    this.listenTo(Events, 'dependantTasksUpdated', (ids) => {
      for (const id of ids) redrawFace(id);
      this.faces.draw();
    });
    this.listenTo(board, 'change:permissions', () => this.requestRender());
    this.listenTo(Events, 'day:changed', () => {
      this.faces.invalidateAll();
      this.requestRender();
    });
    // Its clock also turns a due time red once that has passed.
    followFaces(this, store, () => this.faces.invalidateAll());
    // Names were fitted in a font that stood in.
    const refit = (): void => {
      this.faces.invalidateAll();
      this.after(0, () => this.requestRender());
    };
    // The document outlives the canvas, so the listener has to be removed with it.
    document.fonts.addEventListener('loadingdone', refit);
    this.own(() => document.fonts.removeEventListener('loadingdone', refit));
  }

  #followSettings(): void {
    const { entityManager, model } = this;
    const { user } = entityManager;
    const board = { entityManager, projectId: model.id };
    const setAll = (isCollapsed: boolean): void => {
      const groups = entityManager.getCollection('GROUP').filterByProjectId(model.id);
      // Otherwise the next own change would bring the window back to that category.
      if (isCollapsed) this.#focusId = null;
      this.setCollapsed(groups.filterByNotArchived(entityManager).pluck('_id'), isCollapsed);
      this.#findContentSoon();
    };
    this.listenTo(Events, 'event:groups:collapse-all', () => setAll(true));
    this.listenTo(Events, 'event:groups:expand-all', () => setAll(false));
    // The colour chosen for the board counts only with the theme 'VEY'; with another theme, or
    // without a colour, the inline style is cleared.
    const setBackground = (): void => {
      const colour = user?.getProjectSettings2(model.id)?.backgroundColor;
      this.el.style.backgroundColor = (getThemeConstantFromProjectId(board) === 'VEY' && colour) || '';
    };
    setBackground();
    this.own(onThemeChange(board, () => this.applyTheme()));
    if (!user) return;
    for (const name of ['theme', 'projectSettings2', 'settings', 'task-dependency-filter'] as const) {
      this.listenTo(user, `change:${name}`, () => {
        setBackground();
        this.requestRender();
      });
    }
  }
}
