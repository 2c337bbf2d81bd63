/*
 * Wires a pannable, zoomable board surface to its data: collection changes go into the scene, and
 * requests from the event bus become selections or moves of the view. The selection is the shared
 * state that the overlay, editing, the focus element and the sidebar are kept in step with, and it
 * changes through one method. Scroller values are turned into a transform on one sheet element,
 * while the overlay lies outside the sheet and is placed separately. start() has to run after the
 * element is in the page, because it measures the viewport, fills the scene and only then restores
 * the view.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { ProjectBoardSettings } from '../../../../shared/protocol/fields/user';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { onScreen } from '../../../base/on_screen';
import { cssFontFamily } from '../../../base/text/font_families';
import { debounce } from '../../../base/timing/debounce';
import { oncePerFrame } from '../../../base/timing/throttle';
import type { ScrollValues } from '../../../canvas/scroller/engine';
import { fitMargin } from '../../../canvas/scroller/fitting';
import { PaperScroller } from '../../../canvas/scroller/idea_scroller';
import { onPixels } from '../../../canvas/scroller/on_pixels';
import type { ProjectBoard } from '../../../model/project_board';
import type { ShellEntityManager } from '../../app/contracts';
import { followFaces } from '../../avatar/face_template';
import { ScrollerTools } from '../../paper/footer/scroller_tools';
import type { SelectionRequest } from '../bus_events';
import { BoardEdits } from '../edits';
import { type Item, kindOf, plainInk } from '../elements';
import { Actions } from './actions';
import { Clipboard } from './clipboard';
import { takeDrops } from './drops';
import { Editing } from './editing';
import { centreOf, type Point, type Rect } from './geometry';
import { Insertion } from './insertion';
import { takeKeys } from './keys';
import { Overlay } from './overlay';
import { Pictures } from './pictures';
import { takePointer } from './pointer';
import { Scene } from './scene';

/**
 * The start selection and scale matter only for the first view. A selectedProjectBoardItem that is
 * found outranks initialSelection, while initialScale applies with either.
 */
export interface CanvasOptions {
  projectBoard: ProjectBoard;
  entityManager: ShellEntityManager;
  /** The element that was asked for: the view begins at it. */
  selectedProjectBoardItem?: string | undefined;
  initialSelection?: readonly string[] | undefined;
  initialScale?: number | undefined;
  /** The answer comes as "deleteConfirmation:closed". */
  showDeleteItemConfirmation(question: { multi: boolean }): void;
}

/** What a press on the free board begins. */
export type Tool = 'hand' | 'marquee' | 'pen';

/**
 * How long the viewport must stand still, in milliseconds, before a pan or zoom counts as over.
 */
const restMs = 160;
/**
 * Puts the number of elements in front of the inherited controls. The count is read from the scene
 * at render time, so the canvas has to call render() again whenever elements come or go.
 */
class ZoomControls extends ScrollerTools {
  constructor(private readonly canvas: Canvas) {
    super(canvas.scroller);
    this.el.classList.add('project-board-zoom-controls');
  }

  protected override template(): TemplateResult {
    const count = i18n.getPlural('{{count}} element', '{{count}} elements', { count: this.canvas.scene.size });
    return html`<span class="project-board-elements-counter">${count}</span
      ><span class="divider"></span>${super.template()}`;
  }
}

/** The surface of a whiteboard: viewport, selection, and the modules that work on them. */
export class Canvas extends View<{ toolChanged: []; elementsChanged: [] }> {
  readonly board: ProjectBoard;
  readonly entityManager: ShellEntityManager;
  readonly edits: BoardEdits;
  readonly scroller: PaperScroller;
  /**
   * Field initialisers run before the constructor body, so board, edits and scroller are still
   * undefined while Scene, Actions, Insertion, Editing and Clipboard are constructed. Pictures and
   * Overlay are made in the body, after the scroller.
   */
  readonly scene = new Scene(this);
  readonly pictures: Pictures;
  readonly actions = new Actions(this);
  readonly insertion = new Insertion(this);
  readonly editing = new Editing(this);
  readonly clipboard = new Clipboard(this);
  readonly overlay: Overlay;
  /** Has the keys. It stands beside the elements: with letters for one of them it is a text to the browser. */
  readonly focusEl = document.createElement('div');
  /**
   * Holds the item objects, not their ids. It is replaced as a whole by select() and not changed
   * in place, so select() can compare the former set with the new one.
   */
  selection: ReadonlySet<Item> = new Set();
  tool: Tool = 'hand';
  /** Of the next line that is drawn. */
  ink = plainInk;
  /** Where the pointer is in the window, while it is over the board. */
  pointer: Point | undefined;
  /** The element that the sidebar shows. */
  sidebarItemId: string | undefined;
  showCreatorAvatars = false;
  /** Of boards that whoever draws an export doesn't see, by their ids. */
  linkedNames: Readonly<Record<string, string>> = {};
  /** Carries zoom and pan. */
  readonly #sheet = document.createElement('div');
  readonly #hint = document.createElement('div');
  /**
   * Read once from the user's setting in the constructor; after that only the autocenter event
   * changes it.
   */
  #centresSelected: boolean;

  constructor(readonly options: CanvasOptions) {
    super();
    const { projectBoard, entityManager } = options;
    this.board = projectBoard;
    this.entityManager = entityManager;
    this.edits = new BoardEdits(entityManager, projectBoard);
    this.scroller = this.addView(
      'scroller',
      new PaperScroller({
        entityManager,
        // The board has no edges.
        getBounds: () => undefined,
        getWholeBounds: () => this.scene.boundsOf() ?? { x: 0, y: 0, width: 0, height: 0 },
        mostFittedZoom: 1,
        // With something selected the keys don't pan the view.
        mayPanByKeys: () => !this.selection.size,
        surface: this.el,
      }),
    );
    // aria-owns on the focus element refers to this id.
    this.scroller.el.id = 'project-board-scroller';
    // Several pictures that become ready within one frame lead to one redraw.
    const redrawPictures = oncePerFrame(() => this.#redrawKind('image'));
    this.own(() => redrawPictures.cancel());
    this.pictures = new Pictures(this, entityManager, redrawPictures);
    this.overlay = this.addView('overlay', new Overlay(this));
    this.#centresSelected = entityManager.user?.getSetting('centreSelected') === true;
    this.el.className = 'whiteboard-canvas';
    this.el.dataset['selected'] = 'none';
    this.#sheet.className = 'sheet';
    this.#hint.className = 'first-steps';
  }

  /** Once, when its element stands in the page. */
  start(): void {
    const { scroller, scene, entityManager, board, focusEl } = this;
    Object.assign(focusEl, { className: 'board-focus', tabIndex: 0, role: 'application' });
    // The focus element is no ancestor of the board elements, and an active descendant has to be a
    // descendant or owned. This makes the scroller's content count as owned.
    focusEl.setAttribute('aria-owns', scroller.el.id);
    focusEl.ariaDescription = i18n.getSingular(
      'Press Enter to select an element, Tab for the next one, N for a new note and Escape to let go.',
    );
    this.#sheet.append(scene.root);
    scroller.el.append(this.#sheet);
    this.el.append(focusEl, scroller.el, this.#hint, this.overlay.render().el);
    scroller.reflow();
    // Fonts and the avatar flag are set before the scene gets its first items, so they are drawn
    // with them at once.
    this.#takeLooks();
    const items = entityManager.getCollection('PROJECT_BOARD_ITEM');
    scene.follow({ added: items.filterByProjectBoardId(board.id).models, changed: [], removed: [] });
    this.#followData();
    this.#followRequests();
    this.editing.start();
    this.clipboard.start();
    takePointer(this);
    takeKeys(this);
    takeDrops(this);
    // A renderer gets no zoom controls, which is why later calls go through getView('zoom')?.
    if (!entityManager.user?.isRenderer()) this.el.append(this.addView('zoom', new ZoomControls(this)).render().el);
    this.#showHint();
    // Needs the items in the scene to find ids and bounds. It comes before the viewport is
    // followed, so it shows the first position itself.
    this.#restoreView();
    this.#followViewport();
    this.initTooltips();
  }

  override remove(): void {
    try {
      // Editing ends while the scene and the views still stand. Should that throw, the finally
      // still takes the canvas down.
      this.editing.finish();
    } finally {
      super.remove();
    }
  }

  focus(): void {
    this.focusEl.focus({ preventScroll: true });
  }

  setTool(tool: Tool): void {
    const former = this.tool;
    // Choosing the current tool again does nothing, and the pen is refused unless the check for
    // creating passes. The former tool then stays, without an event.
    if (tool === former || (tool === 'pen' && !this.edits.check('create'))) return;
    this.tool = tool;
    this.el.dataset['tool'] = tool;
    if (tool === 'pen') this.select([]);
    if (former === 'marquee') Events.trigger('projectboard:multiSelectMode:exit');
    if (tool === 'marquee') Events.trigger('projectboard:multiSelectMode:enter');
    this.overlay.refresh();
    this.#showHint();
    this.trigger('toolChanged');
  }

  // Selection

  get selected(): Item[] {
    return [...this.selection];
  }

  /** The selected element, when there is exactly one. */
  get only(): Item | undefined {
    return this.selection.size === 1 ? this.selected[0] : undefined;
  }

  /** What typed letters are for. */
  get typedItem(): Item | undefined {
    const { only } = this;
    return only && !this.isPresenting && this.editing.mayEdit(only) ? only : undefined;
  }

  select(items: readonly Item[]): void {
    const { scene, selection: former } = this;
    // Items that the scene no longer holds under their id drop out. So select(this.selected) is
    // enough to clear away deleted elements.
    const selection = new Set(items.filter((item) => scene.find(item.id) === item));
    // Keeps what is in just one of the two sets. From {A, B} to {B, C} the joined list is B, C, A,
    // B, and C and A remain: C gains the class and A loses it. An equal set leaves nothing, and
    // then no event is sent.
    const changed = [...selection, ...former].filter((item) => selection.has(item) !== former.has(item));
    if (this.isRemoved || !changed.length) return;
    this.selection = selection;
    for (const item of changed) scene.elOf(item)?.classList.toggle('selected', selection.has(item));
    const { only } = this;
    this.el.dataset['selected'] = only ? 'one' : selection.size ? 'many' : 'none';
    // The new selection is already in place here, so whatever finishing sets off sees it and not
    // the former one.
    if (this.editing.item !== only) this.editing.finish();
    // The browser's focus stays on focusEl; this tells assistive technology which element is
    // meant. With none or several selected it is null.
    this.focusEl.ariaActiveDescendantElement = (only && scene.elOf(only)) ?? null;
    this.overlay.refresh();
    Events.trigger(
      'projectboard:selectionChange',
      Array.from(this.selection, ({ id }) => id),
    );
    // An open sidebar follows to another single element. An empty or multiple selection leaves it
    // as it is.
    if (only && this.sidebarItemId && only.id !== this.sidebarItemId) this.actions.showComments(only, false);
  }

  selectIds(ids: readonly string[]): void {
    // Unknown ids become empty arrays, which flatMap drops.
    this.select(ids.flatMap((id) => this.scene.find(id) ?? []));
  }

  // Viewport

  calculateDropPositionOnProjectBoard({ x, y }: Point): Point {
    return this.scroller.toMap({ clientX: x, clientY: y });
  }

  get middle(): Point {
    return centreOf(this.scroller.getVisibleRect());
  }

  /** Moves as little as it takes for the selection to show, or to its middle for those who like that. */
  reveal(animate = true): void {
    const bounds = (): Rect | undefined => this.scene.boundsOf(this.selected);
    if (this.#centresSelected) this.scroller.centreOnRect(bounds, animate);
    else this.scroller.bringIntoView(bounds, animate, { isLeast: true });
  }

  /** A click leaves the view where it is, unless the person has asked otherwise. */
  afterClick(): void {
    if (this.#centresSelected && this.only) this.reveal();
  }

  /** Fills the window with the rectangle, but enlarges it no further than to `mostZoom`. */
  frame(rect: Rect | undefined, { animate = true, mostZoom = 1, margin = fitMargin } = {}): void {
    this.scroller.reflow();
    const { width, height } = this.scroller.size;
    // The tighter side decides. A window of 1000 by 800 with margin 50 and a rectangle of 600 by
    // 350 gives 900 / 600 = 1.5 and 700 / 350 = 2, so 1.5, which the default mostZoom then lowers
    // to 1. A side of zero length gives Infinity and leaves the choice to the other side or to
    // mostZoom.
    const fit = rect ? Math.min((width - 2 * margin) / rect.width, (height - 2 * margin) / rect.height) : 1;
    this.#lookAt(rect, Math.min(mostZoom, fit), animate);
  }

  #lookAt(rect: Rect | undefined, wishedZoom: number, animate: boolean): void {
    const { scroller } = this;
    // Only the lower limit is applied here; callers keep the wished zoom within the upper one. A
    // window smaller than its margins gives a negative fit, which is also raised here.
    const zoom = Math.max(scroller.minZoom, wishedZoom);
    const { x, y } = rect ? centreOf(rect) : { x: 0, y: 0 };
    const { width, height } = scroller.size;
    // left and top are in window pixels at the new zoom. With centre (300, 200), zoom 2 and a
    // window of 800 by 600, left is 600 - 400 = 200 and top is 400 - 300 = 100. Without a
    // rectangle the board's origin comes to the middle.
    scroller.setScrollerValues({ left: x * zoom - width / 2, top: y * zoom - height / 2, zoom }, animate);
  }

  #restoreView(): void {
    const { selectedProjectBoardItem, initialSelection = [], initialScale } = this.options;
    const asked = this.scene.find(selectedProjectBoardItem);
    this.selectIds(asked ? [asked.id] : initialSelection);
    const all = this.scene.boundsOf();
    // Stays falsy on an empty board or without an initial scale. Then an element that was asked
    // for is shown at zoom 1, and otherwise the whole board is framed.
    const scale = all && initialScale && Math.min(this.scroller.maxZoom, initialScale);
    if (scale || asked) this.#lookAt(this.scene.boundsOf(this.selected) ?? all, scale || 1, false);
    else this.frame(all, { animate: false });
    this.#showViewport(this.scroller.getScrollerValues());
    this.scene.refine(true);
  }

  #followViewport(): void {
    const rest = debounce(() => {
      this.#sheet.classList.remove('is-panning');
      this.scene.refine(true);
    }, restMs);
    this.own(() => rest.cancel());
    let scale = this.scroller.zoom;
    this.listenTo(this.scroller, 'scroll-changed', (values) => {
      // An unchanged zoom means a pan: 1 to 1 is one, 1 to 1.2 is not. The scale is updated right
      // after, so each change is compared with the one before it.
      const isPan = values.zoom === scale;
      scale = values.zoom;
      // In a pan the browser moves the picture that it has. In a zoom, drawing anew is both sharper and faster than stretching it.
      this.#sheet.classList.toggle('is-panning', isPan);
      this.#showViewport(values);
      if (isPan) this.scene.refine();
      else Events.trigger('projectBoard:zoomChanged', { scale });
      // Each change starts the wait anew, so the full refinement comes once, after the last one.
      rest();
    });
  }

  #showViewport({ left, top, zoom }: ScrollValues): void {
    // The translation works on the scaled sheet, so left and top aren't multiplied by the zoom
    // again: board x 300 at zoom 2 and left 200 lands at 400.
    this.#sheet.style.transform = `matrix(${zoom}, 0, 0, ${zoom}, ${onPixels(-left)}, ${onPixels(-top)})`;
    this.overlay.place();
  }

  // Changes

  #followData(): void {
    const { entityManager, board, scene } = this;
    this.listenTo(entityManager.getCollection('PROJECT_BOARD_ITEM'), 'settled', (news) => {
      if (!scene.follow(news)) return;
      this.editing.follow();
      // Lets go of removed elements. If none was selected, select() returns early, hence the
      // separate overlay refresh.
      this.select(this.selected);
      this.overlay.refresh();
      this.getView('zoom')?.render();
      this.#showHint();
      this.trigger('elementsChanged');
    });
    for (const kind of ['PAPER', 'PROJECT', 'PROJECT_BOARD'] as const) {
      this.listenTo(entityManager.getCollection(kind), 'settled', ({ added, removed, changed }) => {
        // A change to this board alone doesn't redraw the elements of kind 'board'.
        const isOther = ({ id }: { id: string }): boolean => id !== board.id;
        if (added.length || removed.length || changed.some(isOther)) this.#redrawKind('board');
      });
    }
    const redraw = (): void => {
      this.#takeLooks();
      scene.redraw();
      this.overlay.refresh();
      this.#showHint();
    };
    for (const name of ['voting', 'permissions', 'boardFontFamily'] as const)
      this.listenTo(board, `change:${name}`, redraw);
    this.listenTo(board, 'change:name', () => this.#takeLooks());
    // How wide the text of shapes is set was measured in a font that stood in.
    const refit = (): void => void this.after(0, () => this.#redrawKind('shape'));
    document.fonts.addEventListener('loadingdone', refit);
    // The document outlives the canvas, so the listener has to go with it.
    this.own(() => document.fonts.removeEventListener('loadingdone', refit));
    const { user } = entityManager;
    if (!user) return;
    this.listenTo(user, 'change:settings', () => this.#takeLooks());
    // These settings hold more than the avatars, so everything is redrawn only when that flag
    // differs from the one last taken over.
    this.listenTo(
      user,
      'change:projectBoardSettings2',
      () => this.#showsCreators !== this.showCreatorAvatars && redraw(),
    );
    followFaces(this, entityManager, () => this.showCreatorAvatars && scene.redraw());
  }

  #followRequests(): void {
    this.listenTo(Events, 'presenter:requestSelection', (request) => 'ids' in request && this.#present(request));
    this.listenTo(Events, 'projectboard:autocenter:update', (isOn) => (this.#centresSelected = isOn));
    this.listenTo(
      Events,
      'projectBoardItem:select',
      ({ projectBoardItemId: id, lookAtProjectBoardItem, contentId }) => {
        // That is told whenever the board itself is opened: the remembered selection stays.
        if (!id && contentId) return;
        // Without an id the selection is cleared.
        this.selectIds(id ? [id] : []);
        if (lookAtProjectBoardItem) this.reveal();
      },
    );
    this.listenTo(Events, 'screen:changed', () => {
      const id = onScreen.sidebar?.entity.id;
      if (id === this.sidebarItemId) return;
      this.sidebarItemId = id;
      this.el.classList.toggle('has-sidebar', id !== undefined);
      // The sidebar class may change the room for the board, so the size is taken anew before the
      // element is revealed.
      this.scroller.reflow();
      this.overlay.refresh();
      if (id) this.reveal();
    });
  }

  #present({ ids, fit, animate = false }: SelectionRequest): void {
    this.selectIds(ids);
    // If none of the ids is on the board, the view stays where it is.
    if (!this.selection.size) return;
    if (fit) this.frame(this.scene.boundsOf(this.selected), { animate, mostZoom: this.scroller.maxZoom, margin: 72 });
    else this.reveal(animate);
  }

  get #settings(): ProjectBoardSettings {
    // Without a user, or without settings for this board, the flags read from here count as off.
    return this.entityManager.user?.getProjectBoardSettings2(this.board.id) ?? {};
  }

  get #showsCreators(): boolean {
    return this.#settings.showCreatorAvatars === true;
  }

  /** The person's slides are being shown. */
  get isPresenting(): boolean {
    return this.#settings.presenterActive === true;
  }

  #takeLooks(): void {
    const font = this.board.getBoardFont() ?? this.entityManager.user?.getSetting('defaultFontFamily');
    const { style } = this.scene.root;
    const before = style.fontFamily;
    style.fontFamily = font ? cssFontFamily(font) : '';
    // Both values are read back from the style, so they are compared in the browser's own
    // spelling. Only a real change of font redraws the shapes, whose text is measured.
    if (style.fontFamily !== before) this.#redrawKind('shape');
    this.focusEl.ariaLabel = this.board.getName() || i18n.getSingular('Whiteboard');
    this.showCreatorAvatars = this.#showsCreators;
  }

  #redrawKind(kind: 'image' | 'board' | 'shape'): void {
    this.scene.redraw(this.scene.items.filter((item) => kindOf(item.attributes) === kind));
  }

  #showHint(): void {
    // One element or the pen is enough to hide the hint. Its content is rendered only while it
    // shows, so the offer to create follows the rights at that time.
    this.#hint.hidden = this.scene.size > 0 || this.tool === 'pen';
    if (this.#hint.hidden) return;
    const steps = html`<p>
        ${i18n.getSingular('Double-click anywhere to write a note, or drop images and files here.')}
      </p>
      <button type="button" class="btn" @click=${() => this.insertion.addNote()}>
        <i class="icon-plus"></i>${i18n.getSingular('New Note')}
      </button>`;
    render(
      html`<div class="empty">
        <span class="sign gone"><i class="icon-whiteboard"></i></span>
        <h2>${i18n.getSingular('This whiteboard is empty')}</h2>
        ${this.edits.may('create') ? steps : ''}
      </div>`,
      this.#hint,
    );
  }
}
