import type { Point } from '../../../shared/protocol/fields/entries';
import type { PaperSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { RightOn, RightTo } from '../../../shared/protocol/rights';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { isLight } from '../../base/luminance/util';
import type { ScrollValues, Size } from '../../canvas/scroller/engine';
import { PaperScroller, type Rect } from '../../canvas/scroller/idea_scroller';
import type { CollectionPaperItem } from '../../collection/paper_item';
import { closePopups } from '../../kit/popover';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';
import { hasPaperItemPermission, hasPermission } from '../../model/permissions/permissions';
import { DARK_BACKGROUND_COLOUR } from '../../style/map_background';
import { type SelectionChange, SelectionHandler } from '../../tvl/handler/selection_handler';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import { StyleManager } from '../../tvl/styles/style_manager';
import type { ShellEntityManager } from '../app/contracts';
import { isFilling } from '../board/filling';
import { showUpdatePaperItemAlert } from '../common/permission_alerts';
import { Loading } from '../loading/loading';
import type { Border, MapCommands, MapEvents } from './contracts';
import type { LabelHost } from './edit/label_editing';
import type { BranchPlace, MovedBranch, Placed } from './edit/step';
import { type ExportOptions, pageFor, shapeForExport } from './export_shape';
import { loadMap } from './loading';
import { sharedModules } from './modules';
import { firstSelection, restoreView } from './remembered_view';

/** So many items are more than one turn of the page can lay out and draw. */
export const largeMap = 500;

export interface PaperViewOptions {
  model: Paper;
  entityManager: ShellEntityManager;
  /** The item to begin with. */
  paperItemId?: string | undefined;
  /** The view of another style that this one takes the place of. What was selected there stays selected, and nothing else is. */
  former?: PaperView | undefined;
  /** It is the screen that the person works in: tours and hints are offered. */
  isGuided?: boolean;
}

/**
 * What the tree, radial and capture views of a mind map share: loading, selection, viewport and the modules around them. A kind of
 * view adds the drawing.
 */
export abstract class PaperView extends View<MapEvents> {
  readonly model: Paper;
  readonly entityManager: ShellEntityManager;
  readonly paperItems: CollectionPaperItem;
  readonly styleManager: StyleManager;
  readonly selectionHandler: SelectionHandler;
  readonly scroller: PaperScroller;
  readonly commands: Partial<MapCommands> = {};
  /** Whoever draws labels says here where they are edited. */
  readonly labelHosts: LabelHost[] = [];
  /** The one stop for Tab on the map. */
  readonly focusEl = document.createElement('div');
  /** The map has been drawn. */
  modelLoaded = false;
  readonly isGuided: boolean;
  readonly #presented = new Set<'slides' | 'bookmarks'>();
  /** Whose label is being written on the map. */
  edited: PaperItem | undefined;
  multiSelectMode = false;
  autoCollapse = false;
  /** What was asked for before the map could show it. */
  #idToSelect: string | undefined;
  readonly #kept: readonly PaperItem[] | undefined;
  #isStarted = false;

  constructor(options: PaperViewOptions, Selection = SelectionHandler) {
    super();
    const { model, entityManager } = options;
    this.model = model;
    this.entityManager = entityManager;
    this.paperItems = entityManager.getCollection('PAPER_ITEM');
    this.styleManager = new StyleManager(entityManager, model.id);
    this.selectionHandler = new Selection({ entityManager, paperId: model.id });
    this.scroller = this.addView(
      'scroller',
      new PaperScroller({
        entityManager,
        getBounds: () => this.getMapBounds(),
        getWholeBounds: () => this.getWholeBounds(),
        mayPanByKeys: () => !this.selectionHandler.getSelectedCount(),
      }),
    );
    this.isGuided = options.isGuided === true;
    const { former } = options;
    if (former) this.#kept = former.modelLoaded ? former.getSelectionModels() : former.#kept;
    this.#idToSelect = former ? this.#kept?.[0]?.id : options.paperItemId;
    this.el.className = 'map-view own-colours';
    this.focusEl.className = 'map-focus';
    this.focusEl.tabIndex = 0;
    // Whoever has just pressed on the map with the mouse knows where the keys go.
    const showFocus = (isShown: boolean): unknown => this.focusEl.classList.toggle('by-mouse', !isShown);
    this.listenToDom(this.el, 'pointerdown', () => showFocus(false), { capture: true });
    this.listenToDom(document, 'keydown', () => showFocus(true), { capture: true });
    this.own(() => this.selectionHandler.cleanup());
    this.listenTo(Events, 'paperItem:select', ({ paperItemId }) => {
      if (!this.modelLoaded && typeof paperItemId === 'string') this.#idToSelect = paperItemId;
    });
  }

  // What a kind of view supplies

  /** Sets up its own modules and draws for the first time. The items and the fonts are there. */
  protected abstract start(): void;
  /** Anything may have changed. */
  protected abstract redrawAll(): void;
  /** Marks the selected items, before anybody else hears of them. */
  protected abstract showSelection(change: SelectionChange, options: SelectionOptions): void;
  /** In map units; none for what is not shown. */
  abstract getBoundsForModel(item: PaperItem): Rect | undefined;
  abstract getMapBounds(): Rect | undefined;
  /** Draws these items and no others, or all, in full and wherever the window is. The first one stands above the others. */
  abstract drawForExport(items: readonly PaperItem[] | undefined): void;

  /** The item whose drawing holds the target. */
  getPaperItemForEvent({ target }: Event): PaperItem | undefined {
    const drawn = target instanceof Element ? target.closest('[data-item-id]') : null;
    return this.paperItems.get(drawn?.getAttribute('data-item-id'));
  }

  /** From its parent, as the person sees it: whoever puts something beside it must count from there. */
  placeOf(item: PaperItem): Point {
    return { x: item.getX(), y: item.getY() };
  }

  /** Where on the map the line of an organic branch begins. */
  startOf(_item: PaperItem): Point | undefined {
    return undefined;
  }

  /** Where other branches are to be stored, so that all stays as it is seen around those that a step has placed. */
  placesAround(_placed: readonly Placed[]): readonly MovedBranch[] {
    return [];
  }

  /** Until the next call, nothing moves around a new branch that waits for its text at this place. */
  holdAround(_place?: BranchPlace): void {}

  /** Opens what hides these items. */
  reveal(_items: readonly PaperItem[]): void {}

  /** The first selection, and the place of the window. */
  protected showFirst(asked: PaperItem | undefined): void {
    restoreView(this, asked);
  }

  // Its life

  override render(): this {
    if (this.#isStarted) return this;
    this.#isStarted = true;
    this.el.append(this.focusEl, this.scroller.el);
    this.#showBackground();
    this.#showLoading(true);
    const ready = (): void => this.#inTurn(() => this.#start());
    loadMap(this, { ready, waiting: (isWaiting) => this.#showLoading(isWaiting) });
    return this;
  }

  /** A small map is there with the click that opens it. A large one takes several turns: the page may have an input to answer. */
  #inTurn(run: () => void): void {
    const show = (): void => {
      try {
        run();
      } catch (error) {
        this.trigger('failed');
        throw error;
      }
    };
    if (this.paperItems.filterByPaperId(this.model.id).length < largeMap) show();
    // Ahead of the next frame, which would show nothing yet.
    else void scheduler.postTask(() => this.isRemoved || show(), { priority: 'user-blocking' });
  }

  #start(): void {
    const { model, selectionHandler } = this;
    this.scroller.reflow();
    for (const name of ['dark', 'backgroundColor', 'themeId'] as const) {
      this.listenTo(model, `change:${name}`, () => this.#showBackground());
    }
    this.listenTo(selectionHandler, 'selectionChanged', (change, options) => {
      this.showSelection(change, options);
      this.trigger('selectionChanged', change, options);
    });
    this.start();
    this.listenTo(this.paperItems, 'settled', () => {
      selectionHandler.removeModels((item) => this.paperItems.get(item.id) !== item || item.getPaperId() !== model.id);
    });
    this.listenTo(model, 'change:captureMode', () => {
      selectionHandler.deselectWhere((item) => !item.canEditInCaptureMode(this.entityManager));
    });
    for (const install of sharedModules) install(this);
    this.#inTurn(() => this.#begin());
  }

  #begin(): void {
    this.#showLoading(false);
    this.modelLoaded = true;
    this.showFirst(this.paperItems.get(this.#idToSelect));
    const kept = this.#kept?.filter((item) => this.paperItems.get(item.id) === item && this.getBoundsForModel(item));
    if (kept) this.selectionHandler.selectModels(kept, firstSelection);
    this.focusOnceSeen(() => this.focus());
    this.trigger('paperViewLoaded');
    Events.trigger('paper:viewLoaded');
  }

  override remove(): void {
    if (this.isRemoved) return;
    try {
      this.commands.stopEditing?.();
    } finally {
      super.remove();
    }
  }

  #showLoading(isLoading: boolean): void {
    this.el.ariaBusy = isLoading ? 'true' : null;
    if (isLoading)
      this.el.append(this.replaceView('loading', new Loading({ isFilling: isFilling(this.model) })).render().el);
    else this.removeView('loading');
  }

  get backgroundColour(): string {
    const { model } = this;
    if (model.getDarkMode()) return DARK_BACKGROUND_COLOUR;
    return model.get('backgroundColor') || this.styleManager.getBackgroundColourForStyle(model.getThemeId());
  }

  #showBackground(): void {
    this.el.style.setProperty('--map-background', this.backgroundColour);
    this.el.classList.toggle('is-dark', !isLight(this.backgroundColour));
  }

  // For modules

  provide(commands: Partial<MapCommands>): void {
    Object.assign(this.commands, commands);
  }

  /** What the person has chosen for this map. */
  get settings(): PaperSettings {
    return this.entityManager.user?.getPaperSettings2(this.model.id) ?? {};
  }

  updateSettings<K extends keyof PaperSettings>(key: K, value: Required<PaperSettings>[K]): void {
    const { user } = this.entityManager;
    if (!user || user.isRenderer()) return;
    const patches = new PatchBuilder().updateByKey('paperSettings2', this.model.id, key, value).getPatches();
    this.entityManager.updateEntity({ entity: user, patches });
  }

  /** `path` lies below the map's own, such as "paperItem/create". Some rights hold for the creator of an item only. */
  may(path: RightOn<'PAPER'>, item?: PaperItem): boolean {
    if (item) return hasPaperItemPermission(path, item, this.model, this.entityManager.user?.id);
    return hasPermission(`paper/${path}`, this.model.get('permissions'));
  }

  /** For all that changes what somebody has written: in Brainstorm Solo mode that is not for everybody. */
  mayChange(item: PaperItem, path: RightTo<'PAPER_ITEM'> = 'paperItem/update'): boolean {
    return this.may(path, item) && item.canEditInCaptureMode(this.entityManager);
  }

  /** As `may`, but says why when it is refused. */
  updatePermissionCheck(permissionName: RightTo<'PAPER_ITEM'>, item?: PaperItem): boolean {
    const isAllowed = this.may(permissionName, item);
    if (!isAllowed) showUpdatePaperItemAlert({ paper: this.model, permissionName });
    return isAllowed;
  }

  movePermissionCheck(item: PaperItem): boolean {
    return this.updatePermissionCheck('paperItem/update/relative', item);
  }

  /** Slides or bookmarks are being presented: no key edits then. */
  get presentingBookmarks(): boolean {
    return this.#presented.size > 0;
  }

  /** What typed letters are for: the only item that is selected, and none while the map is presented. */
  get typedItem(): PaperItem | undefined {
    const isOne = this.selectionHandler.getSelectedCount() === 1;
    return isOne && !this.presentingBookmarks ? this.getSelectedModel() : undefined;
  }

  setPresenting(what: 'slides' | 'bookmarks', isPresenting: boolean): void {
    this.#presented[isPresenting ? 'add' : 'delete'](what);
    if (this.modelLoaded) this.redrawAll();
  }

  setMultiSelectMode(isOn: boolean): void {
    if (isOn === this.multiSelectMode) return;
    this.multiSelectMode = isOn;
    this.el.classList.toggle('is-multi-selecting', isOn);
    this.trigger('multiSelectModeChanged', isOn);
  }

  focus(): void {
    this.focusEl.focus({ preventScroll: true });
  }

  /** Without the ring that tells where keys go: what has it already would keep it. */
  focusByPointer(): void {
    if (this.focusEl.matches(':focus-visible')) this.focusEl.blur();
    this.focusEl.focus({ preventScroll: true, focusVisible: false });
  }

  hidePopovers(): void {
    closePopups();
  }

  getCentralIdea(): PaperItem | undefined {
    return this.paperItems.filterByPaperIdAndType(this.model.id, 'mainidea').first();
  }

  // Selection

  getSelectedModel(): PaperItem | undefined {
    return this.selectionHandler.getSelectedModel();
  }

  getSelectionModels(): PaperItem[] {
    return this.selectionHandler.getSelectionModels();
  }

  getSelectionIds(): string[] {
    return this.getSelectionModels().map(({ id }) => id);
  }

  deselectAllModels(): void {
    this.selectionHandler.deselectAllModels();
  }

  // For the renderer of exports

  getDimensionsForWebappRendererExport(options: ExportOptions, done: (page: Size) => void): void {
    done(pageFor(this, options));
  }

  prepareForWebappRendererExport(options: ExportOptions, onPrepared: () => void): void {
    void shapeForExport(this, options).then(onPrepared);
  }

  // Viewport

  getScrollerValues(): ScrollValues {
    return this.scroller.getScrollerValues();
  }

  setScrollerValues(values: ScrollValues, animate = false): void {
    this.scroller.setScrollerValues(values, animate);
  }

  /** Where the item stands in the window. */
  getClientRect(item: PaperItem): DOMRect | undefined {
    const bounds = this.getBoundsForModel(item);
    return bounds && this.toClientRect(bounds);
  }

  toClientRect(bounds: Rect): DOMRect {
    const { x, y } = this.scroller.toClient(bounds);
    return new DOMRect(x, y, bounds.width * this.scroller.zoom, bounds.height * this.scroller.zoom);
  }

  centreOnNode(item: PaperItem, animated = true): void {
    this.scroller.centreOnRect(() => this.getBoundsForModel(item), animated);
  }

  /** In the middle of the wider room beside what lies over the map. */
  centreBeside(panel: Element, item: PaperItem): void {
    const { scroller } = this;
    const [whole, { left, right }] = [scroller.el.getBoundingClientRect(), panel.getBoundingClientRect()];
    const isLeft = left - whole.left > whole.right - right;
    const aside = (isLeft ? left - whole.right : right - whole.left) / 2;
    scroller.centreOnRect(() => {
      const bounds = this.getBoundsForModel(item);
      return bounds && { ...bounds, x: bounds.x - aside / scroller.zoom };
    });
  }

  /** With `isLeast` only as far as the edge of the window, else into its middle half. Several are shown together. */
  bringIntoView(items: PaperItem | readonly PaperItem[], animated = true, isLeast = false): void {
    this.scroller.bringIntoView(() => this.#boundsAround([items].flat()), animated, { isLeast });
  }

  #boundsAround(items: readonly PaperItem[]): Rectangle | undefined {
    const all = new Rectangle();
    for (const item of items) {
      const bounds = this.getBoundsForModel(item);
      if (bounds) all.add(new Rectangle(bounds.x, bounds.y, bounds.width, bounds.height));
    }
    return all.isEmpty() ? undefined : all;
  }

  /** After a panel has taken a part of the map's window. */
  keepSelectionInSight(): void {
    const item = this.getSelectedModel();
    this.scroller.reflow();
    if (item) this.bringIntoView(item, true, true);
  }

  /** Zooms out when they don't fit, and with `fit` also in. */
  bringNodesIntoView(items: readonly PaperItem[], animated = true, fit = false, border?: Border): void {
    const all = this.#boundsAround(items);
    if (!all) return;
    const { left = 0, right = 0, top = 0, bottom = 0 } = border ?? {};
    const rect = new Rectangle(all.x - left, all.y - top, all.width + left + right, all.height + top + bottom);
    const hasZoomed = this.scroller.panToRect(rect, animated, false, border ? 0 : 150, !fit);
    if (!hasZoomed) this.scroller.bringIntoView(rect, animated);
  }

  /** With the relationships and categories, which may reach far beyond their branches. */
  getWholeBounds(ofBranches: readonly Rect[] = [this.getMapBounds() ?? []].flat()): Rectangle | undefined {
    const others = (['relationship', 'category'] as const)
      .flatMap((type) => this.paperItems.filterByPaperIdAndType(this.model.id, type).models)
      .flatMap((item) => this.getBoundsForModel(item) ?? []);
    const all = new Rectangle();
    for (const { x, y, width, height } of [...ofBranches, ...others]) all.add(new Rectangle(x, y, width, height));
    return all.isEmpty() ? undefined : all;
  }
}
