/*
 * Draws the band over one level of a map and lets its width be changed by pointer or arrow keys. A
 * drag goes from the press through moves that snap to a class and merely preview it, and the
 * release writes that class to the model; a cancelled drag writes nothing. The preview lives in
 * one field, which the placing, the template and the release all read. Geometry comes from the
 * layout in map units and is multiplied by the zoom for the screen.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { type LevelWidth, LevelWidths } from '../../../../shared/protocol/fields/paper';
import { View } from '../../../base/halvoran/view';
import { PointerHold } from '../../../kit/drag/pointer_hold';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { drawTool } from '../../common/tool_button';
import type { MindMap } from '../mindmap';

/**
 * How far below its width a class already catches, in map units: a class of 200 would take 185,
 * but not 184.
 */
const SNAP_TOLERANCE = 15;
/**
 * Must run from narrow to wide: snapping takes the last class that fits, and the arrow keys and
 * the slider's value use the index.
 */
const classes = ['SMALL', 'MEDIUM', 'LARGE'] as const;
/** A narrower band has no room for its number, in pixels. */
const leastWidth = 36;
const numberWidth = 24;

/** The class for a width in map units. */
export const snapWidth = (width: number): LevelWidth =>
  classes.findLast((name) => width >= LevelWidths[name] - SNAP_TOLERANCE) ?? 'SMALL';

/** The band over one level of a tree: its number, the handle for its width, and the buttons that fold all of it. */
export class Column extends View {
  /** While the handle is held: the class that a release would write. */
  #resize: { hold: PointerHold; snapped?: LevelWidth } | undefined;
  /**
   * True while the pointer or the focus is inside; the buttons for the level are drawn only then.
   */
  #isPointedAt = false;

  /** Depths count from the central idea, negative on its left. */
  constructor(
    private readonly map: MindMap,
    readonly depth: number,
  ) {
    super();
    this.el.className = `map-column ${depth > 0 ? 'right' : 'left'}`;
    Object.assign(this.el.dataset, { depth: String(depth), keepsDetails: '' });
    for (const type of ['pointerenter', 'pointerleave', 'focusin', 'focusout'] as const) {
      this.listenToDom(this.el, type, ({ relatedTarget }) => {
        // Tab leads from the handle to the buttons, which must still be there.
        const staysInside = relatedTarget instanceof Node && this.el.contains(relatedTarget);
        // When the focus leaves, the pointer may still be over the band, hence the look at :hover.
        this.#isPointedAt = type === 'pointerenter' || type === 'focusin' || staysInside || this.el.matches(':hover');
        this.requestRender();
      });
    }
    // Keeps a press from moving the focus or starting a text selection.
    this.listenToDom(this.el, 'mousedown', (event) => event.preventDefault());
    // A band removed in the middle of a drag lets go of the pointer and writes nothing.
    this.own(() => this.#resize?.hold.end());
  }

  get #class(): LevelWidth {
    // The width stored for this depth goes before that of the style. Left and right have entries
    // of their own, since the depth keeps its sign.
    const { model, styleManager } = this.map;
    return model.getLevelWidths()[this.depth] ?? styleManager.getLevelWidthForStyle(this.depth);
  }

  /** Its inner edge stays while the outer one is dragged. */
  place(): void {
    const column = this.map.layout.columns.get(this.depth);
    if (!column) return;
    const { left, zoom } = this.map.getScrollerValues();
    const snapped = this.#resize?.snapped;
    const width = snapped ? LevelWidths[snapped] : column.right - column.left;
    // On the left the inner edge is the right one. A column from -300 to -100 that snaps to 250
    // starts at -350 and still ends at -100.
    const x = this.depth > 0 ? column.left : column.right - width;
    this.el.style.left = `${x * zoom - left}px`;
    this.el.style.width = `${width * zoom}px`;
    // A band 60 wide has 30 pixels at zoom 0.5 and is hidden. During a snapped drag it stays, or
    // the handle would vanish under the pointer.
    this.el.hidden = !snapped && width * zoom < leastWidth;
  }

  /** Its number is not to be read over one of these. */
  giveWay(under: readonly LayoutTreeNode[]): void {
    const column = this.map.layout.columns.get(this.depth);
    if (!column) return;
    const middle = (column.left + column.right) / 2;
    // Half the number's width, turned into map units: at zoom 0.5 its 12 pixels cover 24 units on
    // either side of the middle.
    const reach = numberWidth / 2 / this.map.scroller.zoom;
    const isCovering = under.some(({ left, width }) => left < middle + reach && left + width > middle - reach);
    this.el.classList.toggle('gives-way', isCovering);
  }

  protected override template(): TemplateResult {
    const { map, depth } = this;
    const level = Math.abs(depth);
    const mayResize = map.may('update/levelWidths');
    const names = [i18n.getSingular('Small'), i18n.getSingular('Medium'), i18n.getSingular('Large')];
    // During a drag the slider reports the previewed class, otherwise the one in force.
    const at = classes.indexOf(this.#resize?.snapped ?? this.#class);
    const markerAt = (name: LevelWidth): TemplateResult =>
      html`<i class="snap-marker" style=${styleMap({ '--at': `${LevelWidths[name] * map.scroller.zoom}px` })}></i>`;
    return html`<div class="depth-indicator">
        <span class="numbers">${level}</span>
        ${
          mayResize
            ? html`<span
                class="resize-handle"
                data-map-control
                role="slider"
                tabindex="0"
                title=${i18n.getSingular('Width of level {{level}}', { level })}
                data-placement="bottom"
                aria-label=${i18n.getSingular('Width of level {{level}}', { level })}
                aria-valuemin="0"
                aria-valuemax="2"
                aria-valuenow=${at}
                aria-valuetext=${names[at] ?? ''}
                @pointerdown=${(event: PointerEvent) => this.#startResize(event)}
                @keydown=${(event: KeyboardEvent) => this.#stepWidth(event)}
                ><i class="icon-resize-across"></i
              ></span>`
            : nothing
        }
        ${this.#isPointedAt && !this.#resize ? this.#drawLevelButtons() : nothing}
      </div>
      ${this.#resize ? classes.map(markerAt) : nothing}`;
  }

  #drawLevelButtons(): TemplateResult | typeof nothing {
    const { map, depth } = this;
    // Compares the depth with its sign, so the other side of the map is left alone. Nodes without
    // children have nothing to fold.
    const parents = map.layout.visibleNodes.filter((node) => node.depth === depth && node.allChildren.length > 0);
    if (!parents.length) return nothing;
    return html`<div class="tray goes-along level-buttons" data-map-control>
      ${drawTool('fold', i18n.getSingular('Collapse level'), () => map.folds.collapseLevel(depth), {
        className: 'collapse-level',
        isDisabled: parents.every(({ isFolded }) => isFolded),
      })}
      ${drawTool('unfold', i18n.getSingular('Expand level'), () => map.folds.expandLevel(depth), {
        className: 'expand-level',
        isDisabled: !parents.some(({ isFolded }) => isFolded),
      })}
    </div>`;
  }

  #write(width: LevelWidth | undefined): void {
    const { model, entityManager } = this.map;
    // The width is undefined after a cancelled drag, a press without a move or a step past either
    // end. The right is asked for again because it may have gone since the handle was drawn.
    if (width && width !== this.#class && this.map.may('update/levelWidths'))
      model.setLevelWidth(entityManager, this.depth, width);
  }

  #stepWidth(event: KeyboardEvent): void {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    event.preventDefault();
    event.stopPropagation();
    // Outwards means wider: on the left, at depth -2, ArrowLeft gives -1 times -1, a step up.
    const step = (event.key === 'ArrowRight' ? 1 : -1) * Math.sign(this.depth);
    // Past the ends the index is -1 or 3, which yields undefined, and nothing is written.
    this.#write(classes[classes.indexOf(this.#class) + step]);
  }

  #startResize(press: PointerEvent): void {
    // Takes the main button only, and no second press while one is held.
    if (press.button !== 0 || this.#resize) return;
    const { map } = this;
    map.commands.stopEditing?.();
    map.scroller.stopScrolling();
    const startWidth = LevelWidths[this.#class];
    const show = (): void => {
      this.el.classList.toggle('dragging', this.#resize !== undefined);
      this.render().place();
    };
    // The preview is cleared before the last drawing, so that the band falls back to the width of
    // the layout.
    const end = (width?: LevelWidth): void => {
      hold.end();
      this.#resize = undefined;
      this.#write(width);
      show();
    };
    const hold = new PointerHold({
      isOurs: (pointerId) => pointerId === press.pointerId,
      isDragging: () => true,
      onMove: ({ clientX }) => {
        // Measured from the press, not from the last move, so snapping adds up no error. At zoom 2
        // and depth -1, a move from 300 to 200 gives 50 units wider.
        const outwards = ((clientX - press.clientX) / map.scroller.zoom) * Math.sign(this.depth);
        this.#resize = { hold, snapped: snapWidth(startWidth + outwards) };
        show();
      },
      onRelease: () => end(this.#resize?.snapped),
      onCancel: () => end(),
    });
    // Set before any move, so that the markers for the classes appear at the press; without a
    // snapped class a release changes nothing.
    this.#resize = { hold };
    show();
  }
}
