import { render, type TemplateResult } from 'lit-html';
import { isEqual } from '../../../shared/json';
import { View } from '../../base/halvoran/view';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { setTooltip } from '../../base/overlay/tooltip';
import { oncePerFrame } from '../../base/timing/throttle';
import { drawChart } from './chart_template';
import { type ChartEvents, type ChartOwner, pageGridWidth, type Preview, rowHeight } from './contracts';
import { followGestures } from './gestures';
import { isDeleteKey, takeKey } from './keys';
import { fitPage, join, Scale, type Span, widen } from './scale';
import { type GanttLink, type GanttRow, type RowNode, RowTree } from './tree';
import { Viewport } from './viewport';

const clockMs = 60_000;
/** A pinch on a touchpad is dozens of turns of the wheel. */
const zoomPauseMs = 160;

let charts = 0;

/** A grid of rows beside a timeline of their bars and links. Only what is in view is drawn. */
export class GanttChart<R extends GanttRow> extends View<ChartEvents<R>> {
  readonly viewport: Viewport;
  tree = new RowTree<R>();
  preview: Preview | undefined;
  readonly #closedIds = new Set<string>();
  readonly #idPrefix = `gantt-${++charts}-`;
  readonly #drawSoon = oncePerFrame(() => this.render());
  #links: readonly GanttLink[] = [];
  #version = 0;
  #selectedId: string | undefined;
  #selectedLinkId: string | undefined;
  #activeId: string | undefined;
  #revealedId: string | undefined;
  #zoomedAt = -Infinity;
  /** What can't be done before it stands in the page. */
  #whenSized: (() => void) | undefined;

  constructor(readonly owner: ChartOwner<R>) {
    super();
    const { el } = this;
    Object.assign(el, { className: 'gantt-chart', role: 'treegrid', ariaLabel: owner.label, tabIndex: 0 });
    this.viewport = new Viewport(el, owner.now(), () => this.render());
    const sizes = new ResizeObserver(() => this.#onResize());
    const clock = setInterval(this.#drawSoon, clockMs);
    sizes.observe(el);
    this.own(followGestures(this));
    this.own(() => {
      sizes.disconnect();
      clearInterval(clock);
      this.#drawSoon.cancel();
    });
    this.listenToDom(el, 'scroll', () => this.viewport.onScroll(), { passive: true });
    this.listenToDom(el, 'wheel', (event) => this.#onWheel(event), { passive: false });
    this.listenToDom(el, 'click', ({ target }) => target instanceof Element && this.#onClick(target));
    this.listenToDom(el, 'dblclick', ({ target }) => this.#onDoubleClick(target));
    this.listenToDom(el, 'pointerover', ({ target }) => this.#revealPlaceholder(target));
    this.listenToDom(el, 'pointerleave', () => this.#revealPlaceholder(null));
    this.listenToDom(el, 'keydown', (event) => this.#onKeyDown(event));
    this.listenToDom(el, 'keyup', (event) => this.#onKeyUp(event));
    this.listenToDom(document, 'pointerdown', ({ target }) => this.#selectLinkAt(target), { capture: true });
  }

  /** Rows of one parent show in the order given; the last row must be a spacer. */
  setData(rows: readonly R[], links: readonly GanttLink[]): void {
    this.tree = new RowTree(rows, this.#closedIds);
    this.#links = links;
    if (!this.viewport.width) this.viewport.measure();
    this.viewport.include(this.tree.extent && widen(this.tree.extent, 'month'));
  }

  /** The owner would draw its rows differently now. */
  redraw(): void {
    this.#version++;
    this.#drawSoon();
  }

  /** The first look: at the selected row when there is one, else at today. The range holds the span from then on. */
  begin(span: Span): void {
    this.#whenSized = () => {
      const { scale, width } = this.viewport;
      const range = join(scale.range, widen(span, 'month'));
      this.viewport.put(Math.floor(this.owner.now()), Math.min(220, width / 3), new Scale(scale.level, range));
      this.showRow(this.#selectedId, false);
    };
    this.#onResize();
  }

  select(id: string | undefined): void {
    this.#selectedId = id;
    this.#activeId = id ?? this.#activeId;
    this.#drawSoon();
  }

  /** Opens what it stands in and scrolls to it and its bar. */
  showRow(id: string | undefined, isAnimated = true): void {
    for (let { parent } = this.tree.find(id) ?? {}; parent; parent = parent.parent) this.setOpen(parent.row.id, true);
    const node = this.tree.find(id);
    if (node && !this.#whenSized) this.viewport.reveal(node.index, node.extent, isAnimated);
  }

  setOpen(id: string, isOpen: boolean): void {
    if (isOpen !== this.#closedIds.has(id)) return;
    if (isOpen) this.#closedIds.delete(id);
    else this.#closedIds.add(id);
    this.setData(this.tree.rows, this.#links);
  }

  zoom(step: 1 | -1, offset?: number): void {
    this.viewport.zoom(step, offset);
    this.trigger('zoom');
  }

  /** Answers whether any level can show it. */
  fit(span: Span): boolean {
    const isFitted = this.viewport.fit(span);
    this.trigger('zoom');
    return isFitted;
  }

  /** All rows that are open over a span, for a page of this width. The chart on screen stays as it is. */
  drawPage(span: Span, width: number): HTMLElement {
    const { owner, tree } = this;
    const scale = fitPage(span, width - pageGridWidth);
    const rows = { start: 0, end: tree.shown.length - 1 };
    const page = Object.assign(document.createElement('div'), { className: 'gantt-chart gantt-page' });
    const part = { rows, across: { start: 0, end: scale.width }, height: rows.end * rowHeight };
    render(
      drawChart({ owner, tree, links: this.#links, scale, gridWidth: pageGridWidth, idPrefix: 'page-', ...part }),
      page,
    );
    return page;
  }

  nodeAt(target: EventTarget | null): RowNode<R> | undefined {
    return this.tree.find(target instanceof Element ? target.closest<HTMLElement>('.gantt-row')?.dataset['id'] : null);
  }

  // For its gestures and keys

  get activeNode(): RowNode<R> | undefined {
    const node = this.tree.find(this.#activeId);
    return node && node.index >= 0 ? node : undefined;
  }

  activate(node: RowNode<R> | undefined): void {
    this.#activeId = node?.row.id;
    if (node) this.viewport.reveal(node.index, undefined, false);
    this.render();
  }

  showPreview(preview: Preview | undefined): void {
    if (isEqual(preview, this.preview)) return;
    this.preview = preview;
    this.render();
  }

  /** Drawn with the next frame, together with what the owner has made of the gesture: nothing jumps back in between. */
  endPreview(): void {
    this.preview = undefined;
    this.#drawSoon();
  }

  override render(): this {
    const { el, activeNode } = this;
    this.#drawSoon.cancel();
    el.ariaRowCount = String(this.tree.shown.length);
    el.dataset['gesture'] = this.preview?.kind ?? '';
    if (activeNode) el.setAttribute('aria-activedescendant', this.#idPrefix + activeNode.row.id);
    else el.removeAttribute('aria-activedescendant');
    return super.render();
  }

  protected override template(): TemplateResult {
    const { owner, tree, preview } = this;
    const { scale, gridWidth, rows, across, height } = this.viewport;
    const end = Math.min(rows.end, tree.shown.length);
    return drawChart({
      owner,
      tree,
      scale,
      gridWidth,
      across,
      preview,
      // Fewer rows may be left than the scroll place knows of yet.
      rows: { start: Math.max(0, end - (rows.end - rows.start)), end },
      height: Math.max(height, (tree.shown.length + 1) * rowHeight),
      links: this.#links,
      idPrefix: this.#idPrefix,
      version: this.#version,
      selectedId: this.#selectedId,
      selectedLinkId: this.#selectedLinkId,
      activeId: this.#activeId,
      revealedId: this.#revealedId,
      onBar: this.#giveTooltip,
    });
  }

  readonly #giveTooltip = (bar: Element | undefined): void => {
    const content = (): TemplateResult | string => {
      const node = this.nodeAt(bar ?? null);
      return node && !this.preview ? this.owner.tooltipOf(node.row) : '';
    };
    if (bar) setTooltip(bar, { content, className: 'gantt-tooltip', placement: 'bottom' });
  };

  #onResize(): void {
    const hasChanged = this.viewport.measure();
    const begin = this.#whenSized;
    if (begin && this.viewport.width) {
      this.#whenSized = undefined;
      begin();
    } else if (hasChanged) this.viewport.include(undefined);
  }

  #onWheel(event: WheelEvent): void {
    if (!event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    const { offset } = this.viewport.locate(event);
    if (offset < 0 || !event.deltaY || event.timeStamp - this.#zoomedAt < zoomPauseMs) return;
    this.#zoomedAt = event.timeStamp;
    this.zoom(event.deltaY < 0 ? -1 : 1, offset);
  }

  #onClick(target: Element): void {
    const node = this.nodeAt(target);
    if (!node || node.row.kind === 'spacer' || target.matches('.gantt-lane')) return;
    this.#activeId = node.row.id;
    this.#drawSoon();
    // A button in a row goes with its row: the keys must not go with it.
    this.el.focus({ preventScroll: true });
    if (target.closest('[data-toggle]')) this.setOpen(node.row.id, !node.isOpen);
    else this.trigger('row:click', node.row, target);
  }

  #placeholderAt(target: EventTarget | null): RowNode<R> | undefined {
    const node = target instanceof Element && target.closest('.gantt-cells') ? this.nodeAt(target) : undefined;
    const placeholder = node && this.tree.placeholderFor(node);
    return placeholder && placeholder.index >= 0 ? placeholder : undefined;
  }

  #onDoubleClick(target: EventTarget | null): void {
    const kind = this.nodeAt(target)?.row.kind;
    const placeholder = this.#placeholderAt(target);
    if (placeholder && (kind === 'placeholder' || kind === 'spacer')) this.trigger('row:add', placeholder.row);
  }

  #revealPlaceholder(target: EventTarget | null): void {
    const id = this.#placeholderAt(target)?.row.id;
    if (id === this.#revealedId) return;
    this.#revealedId = id;
    this.#drawSoon();
  }

  #selectLinkAt(target: EventTarget | null): void {
    const link =
      target instanceof Element && this.el.contains(target) ? target.closest<SVGElement>('[data-link-id]') : null;
    const id = link?.dataset['linkId'];
    // The question whether to delete it is answered in a dialog.
    if (id === this.#selectedLinkId || hasOpenDialogs()) return;
    this.#selectedLinkId = id;
    this.#drawSoon();
  }

  #linkToDelete(event: KeyboardEvent): GanttLink | undefined {
    if (event.target !== this.el || event.defaultPrevented || !isDeleteKey(event)) return undefined;
    return this.#links.find(({ id }) => id === this.#selectedLinkId);
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (event.target !== this.el || event.defaultPrevented) return;
    if (this.#linkToDelete(event) || takeKey(this, event)) event.preventDefault();
  }

  #onKeyUp(event: KeyboardEvent): void {
    const link = this.#linkToDelete(event);
    if (!link) return;
    // Nothing else may be deleted by the same key.
    event.preventDefault();
    this.trigger('link:delete', link);
  }
}
