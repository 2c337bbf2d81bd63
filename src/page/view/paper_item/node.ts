/*
 * Keeps the element of one layout node in step with the layout and with the look the scene hands
 * over. `draw` compares place, revision and look with those of the last time, then moves the
 * element, redraws its content, or does neither. A redraw goes from the box to the bars or the
 * text and on to the hints; the bars live inside the SVG of the box, so the box has to come first.
 * Child elements are made and dropped by name through `part` and `removePart`.
 */
import { i18n } from '../../../shared/i18n/current';
import { mayHaveEmoji, textWithPictures } from '../../base/emoji/convert';
import { cssFont } from '../../base/measure/text_width';
import { isCutOff } from '../../tvl/layout/box_size';
import { fontOf, type Label } from '../../tvl/layout/label';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';
import { BoxPathGenerator } from '../../tvl/view/utils/box_path_generator';
import { boxColours, type ItemHost, selectionStroke, textColourOf } from './colours';
import { morphOutlines } from './outline_morph';
import { isSameLook, type ItemLook } from './state';
import { setAttributes, svgElement } from './svg';
import { barHeight, linesInBox } from './words';

const dropTargetColour = '#d1d1d1';
/**
 * What isn't listed here is drawn centred. `undefined` is in the type only so that `includes`
 * accepts a missing alignment.
 */
const alignments: readonly (string | undefined)[] = ['left', 'center', 'justify', 'right'];

/**
 * The box and text of one central idea, branch or floating idea; of an organic branch, whose line bears its text, only the marks.
 * It listens to nothing and makes its parts when they are first needed: the scene draws it.
 */
export class NodeView {
  readonly el = document.createElement('div');
  #look: ItemLook | undefined;
  /**
   * Stays at -1 until the first `draw` and returns to it in `drawMark`, which makes the next
   * `draw` see a difference and redraw.
   */
  #revision = -1;
  #place = '';
  #svg: SVGSVGElement | undefined;
  #shape: string | undefined;
  /**
   * What the text container now shows. It must be cleared whenever the container is removed:
   * otherwise `#drawText` would take a new, empty container for a finished one and return early.
   */
  #label: { label: Label; colours: string } | undefined;
  #parts: Map<string, HTMLElement> | undefined;

  constructor(
    readonly node: LayoutTreeNode,
    readonly host: ItemHost,
  ) {
    this.el.id = `node-${node.id}`;
    this.el.className = node.parent ? 'node' : 'node mainidea';
    this.el.dataset['itemId'] = node.id;
    this.el.dataset['keepsDetails'] = '';
  }

  /** As last drawn. */
  get look(): ItemLook {
    if (!this.#look) throw new Error(`The view of ${this.node.id} has not been drawn`);
    return this.#look;
  }

  /** The row of indicators. */
  get marks(): HTMLElement {
    return this.part('indicators');
  }

  /** The element of this class in the view, made on first use. */
  part(name: string, tag: keyof HTMLElementTagNameMap = 'div', parent: HTMLElement = this.el): HTMLElement {
    // Found by name alone: `tag` and `parent` count only when the part is made. Since the map and
    // not the class is searched, `#drawText` may add classes to its container without losing it.
    this.#parts ??= new Map();
    let part = this.#parts.get(name);
    if (!part) {
      this.#parts.set(name, (part = document.createElement(tag)));
      part.className = name;
      parent.append(part);
    }
    return part;
  }

  removePart(name: string): void {
    this.#parts?.get(name)?.remove();
    this.#parts?.delete(name);
  }

  /** Touches only what may differ. Answers whether more than its place did. */
  draw(look: ItemLook): boolean {
    const { node, el } = this;
    const [left, top] = [node.left + node.shiftX, node.top + node.shiftY];
    // `dy` isn't styled here, but belongs to the place: when it changes, the drop target on the
    // branch line has to be placed again.
    const place = `${left} ${top} ${node.right} ${node.dy}`;
    const hasMoved = place !== this.#place;
    const isChanged = node.revision !== this.#revision || !isSameLook(this.#look, look);
    this.#place = place;
    this.#revision = node.revision;
    this.#look = look;
    if (hasMoved) {
      el.style.left = `${left}px`;
      el.style.top = `${top}px`;
      el.classList.toggle('is-left', node.parent !== undefined && !node.right);
    }
    if (isChanged) {
      // A mark left by `drawMark` goes as soon as the item is drawn properly.
      this.removePart('unshown-mark');
      this.#drawAll(look);
    }
    // The drop target is positioned relative to this element, so it has to follow when either the
    // element or the look changes.
    if (hasMoved || isChanged) this.#placeParentDrop(look);
    return isChanged;
  }

  /** In place of an item that can't be drawn. */
  drawMark(text: string): void {
    const { node, el } = this;
    el.style.left = `${node.left + node.shiftX}px`;
    el.style.top = `${node.top + node.shiftY}px`;
    el.style.width = `${node.width}px`;
    el.style.height = `${node.height}px`;
    this.#say('unshown-mark', text);
    // It is tried again at the next change.
    this.#revision = -1;
  }

  #drawAll(look: ItemLook): void {
    const { node, el, host } = this;
    const { model, organic } = node;
    const { state } = look;
    const isConcealed = !model.canViewInCaptureMode(host.entityManager);
    const dimmed = look.isDimmed ? (node.parent ? 0.5 : 0.8) : 1;
    // The first that applies wins; they aren't multiplied. A branch both cut and dimmed stands at
    // 0.5, not 0.25, and an opacity in the state overrides both.
    const opacity = state.opacity ?? (model.marks.cut ? 0.5 : dimmed);
    const rotation = Number(model.getRotation());
    el.style.width = `${node.width}px`;
    el.style.height = `${node.height}px`;
    el.style.opacity = opacity === 1 ? '' : String(opacity);
    // Zero and a rotation that isn't a number both clear the style.
    el.style.rotate = rotation ? `${rotation}deg` : '';
    el.classList.toggle('is-organic', organic);
    el.classList.toggle('selected', look.isSelected);
    el.classList.toggle('is-editing', state.isEditing === true);
    el.classList.toggle('is-cut', model.marks.cut === true);
    el.classList.toggle('disabled-for-capture-mode', isConcealed);
    this.#drawBox(look);
    // Text is left to others on organic branches, and not shown where it is concealed or the name
    // is hidden. Otherwise `isWritten` decides between real text and bars, so that the two never
    // stand together.
    const hasText = !organic && !isConcealed && !model.isNameHidden();
    this.#drawBars(hasText && !look.isWritten);
    if (hasText && look.isWritten) this.#drawText();
    else {
      this.removePart('header-text-container');
      this.#label = undefined;
    }
    this.#say('header-text-concealer', isConcealed && !organic ? i18n.getSingular('Text Hidden') : undefined);
    this.#say('node-add-child-branch-hint', state.hint);
  }

  /**
   * An empty string removes the part just as `undefined` does.
   */
  #say(part: string, text: string | undefined): void {
    if (text) this.part(part).textContent = text;
    else this.removePart(part);
  }

  #drawBox({ state, isSelected, isHovered }: ItemLook): void {
    const { node, host } = this;
    const { model, width, height } = node;
    if (node.organic) {
      // The bars go along with the SVG. Should the node get a box again, the new path has no
      // outline yet, and so nothing to flow from.
      this.#svg?.remove();
      this.#svg = undefined;
      return;
    }
    const svg = (this.#svg ??= svgElement(
      'svg',
      { class: 'node-svg' },
      svgElement('path', { class: 'node-svg-shape' }),
    ));
    if (!svg.parentNode) this.el.prepend(svg);
    const outline = svg.querySelector('.node-svg-shape');
    if (!outline) return;
    // Only plain corners leave room for a list of tasks.
    const shape = (node.room.list === undefined && model.getBoxShape()) || 'rounded';
    const pathOf = (name: string): string | undefined => BoxPathGenerator.getBoxPath(name, width, height, model.seed);
    // A box without a shape still needs an outline for its ring, so "none" borrows that of "box".
    // A name for which there is no path falls back to "rounded".
    const d = pathOf(shape === 'none' ? 'box' : shape) ?? pathOf('rounded');
    const grey = { fillStart: dropTargetColour, fillEnd: dropTargetColour, stroke: dropTargetColour };
    const { fillStart, fillEnd, stroke } = state.isDropTarget
      ? grey
      : boxColours(model, host.model, host.entityManager);
    // Ring and gradient are made anew at each redraw, while the shape and the bars are kept and
    // only get new attributes.
    for (const extra of svg.querySelectorAll('.node-svg-selection, .node-gradient')) extra.remove();
    // `url(#…)` is looked up in the whole document, hence the node's id in the name. Equal colours
    // need no gradient.
    const gradientId = fillStart === fillEnd ? undefined : `node-gradient-${node.id}`;
    if (gradientId) {
      const stops = [fillStart, fillEnd].map((colour, offset) => svgElement('stop', { offset, 'stop-color': colour }));
      // With `y1` at 1 and `y2` at 0 it runs upwards: `fillStart` is at the bottom, `fillEnd` at
      // the top.
      svg.append(
        svgElement('linearGradient', { id: gradientId, class: 'node-gradient', x2: 0, y1: 1, y2: 0 }, ...stops),
      );
    }
    // The old outline is read before it is overwritten below. A box that only changes its size
    // keeps its shape and gets `false` here; a first drawing gets `null`. Neither is animated.
    const before = this.#shape !== shape && outline.getAttribute('d');
    this.#shape = shape;
    // By then the ring of a selected box is there too.
    if (before && d)
      queueMicrotask(() =>
        morphOutlines(svg.querySelectorAll<SVGPathElement>('.node-svg-shape, .node-svg-selection'), before, d),
      );
    setAttributes(outline, { d, fill: gradientId ? `url("#${gradientId}")` : fillStart, stroke });

    // Selection lights the box in any case; hovering and highlighting do so only where the item
    // can be edited in capture mode.
    const isLit = isSelected || ((isHovered || state.isHighlighted) && model.canEditInCaptureMode(host.entityManager));
    const isInCategory = !isLit && !model.getCategoryModels(host.entityManager).isEmpty();
    if (!isLit && !isInCategory) return;
    // A box in a category, when not lit, gets a ring in the colour of the background, which sets
    // it apart from what surrounds it.
    const ring = isLit ? selectionStroke(model, host.model) : host.backgroundColour;
    const kind = isInCategory ? 'is-apart' : isSelected || state.isHighlighted ? 'is-strong' : '';
    // Prepended, so that it is painted before the shape and lies beneath it.
    svg.prepend(svgElement('path', { class: `node-svg-selection ${kind}`, d, stroke: ring }));
  }

  /** One path takes the browser a fraction of the time of a text. */
  #drawBars(isShown: boolean): void {
    const { node, host } = this;
    // Size and colour of the first span stand for the whole text. A label without lines gives size
    // 0, which removes the bars.
    const { size = 0, color = '' } = node.label.lines[0]?.spans[0] ?? {};
    let bars = this.#svg?.querySelector('.node-svg-words');
    if (!isShown || !size) return bars?.remove();
    bars ??= this.#svg?.appendChild(svgElement('path', { class: 'node-svg-words' }));
    if (!bars) return;
    const d = linesInBox(node).map(({ line, left, middle }) => `M${left},${middle}h${line.width}`);
    setAttributes(bars, {
      d: d.join(''),
      stroke: textColourOf(node, color, host),
      'stroke-width': size * barHeight,
    });
  }

  #drawText(): void {
    const { node, host } = this;
    const { model, label, room } = node;
    const container = this.part('header-text-container');
    const align = model.getFontAlign();
    const cover = model.isCoverImageAligned() ? null : model.get('coverImage');
    const colour = textColourOf(node, '', host);
    // Only text over a picture that isn't aligned to a side gets an outline: the chosen one, or
    // else black around white text and white around any other colour.
    const outline = cover && (cover.textOutline ?? (colour.toUpperCase() === '#FFFFFF' ? 'black' : 'white'));
    // This assignment wipes the classes of the last drawing, so `fade` and the outline have to be
    // added after it.
    container.className = `header-text-container ${alignments.includes(align) ? align : 'center'}`;
    container.classList.toggle('fade', isCutOff(node));
    if (outline === 'white' || outline === 'black') container.classList.add(`${outline}-outline`);
    container.style.inset = `${room.top}px ${room.right}px ${room.bottom}px ${room.left}px`;

    const colours = label.lines.map(({ spans }) => spans.map((span) => textColourOf(node, span.color, host)));
    // Labels are compared by identity, colours by value. Alignment, outline and inset are set
    // above this line because they can change while the lines stay as they are.
    if (this.#label?.label === label && this.#label.colours === colours.join()) return;
    this.#label = { label, colours: colours.join() };
    const lines = label.lines.map(({ spans, height }, row) => {
      const line = document.createElement('div');
      line.style.height = `${height}px`;
      for (const [index, span] of spans.entries()) {
        // A line of one span bears the style itself, which saves an element.
        const run = spans.length > 1 ? line.appendChild(document.createElement('span')) : line;
        run.style.font = cssFont(fontOf(span), span.size);
        run.style.color = colours[row]?.[index] ?? colour;
        if (span.decor !== 'none') run.style.textDecoration = span.decor;
        if (mayHaveEmoji(span.text)) run.innerHTML = textWithPictures(span.text);
        else run.textContent = span.text;
      }
      // Has to come after the fonts: the `font` shorthand resets the line height, and with a
      // single span it is set on this very element.
      line.style.lineHeight = `${height}px`;
      return line;
    });
    container.replaceChildren(...lines);
  }

  /** On the line that leads to it. */
  #placeParentDrop({ state }: ItemLook): void {
    const { node } = this;
    const centre = state.showsParentDrop ? node.branchShape?.getCenter() : undefined;
    if (!centre) return this.removePart('node-parent-drop');
    const target = this.part('node-parent-drop');
    target.dataset['label'] = i18n.getSingular('Drop to insert');
    // The centre is given in the coordinates of the layout, the style counts from this element. A
    // centre at 340 for a node at 400 with a shift of 20 gives -80px.
    target.style.left = `${centre.x - node.left - node.shiftX}px`;
    target.style.top = `${centre.y - node.top - node.shiftY}px`;
  }
}
