import type { GestureHandler } from '../input/input';
import { Input } from '../input/input';
import { Matrix } from '../math/matrix';
import { type Point, Vector } from '../math/vector';
import type { Setting, SettingRule } from './settings';

/** Whatever can stand above an element: another one, or a view that draws into it. */
export interface TransformParent {
  getTransform(): Matrix;
  parent?: TransformParent | null;
}

const svgNamespace = 'http://www.w3.org/2000/svg';
const nowhere: Point = { x: 0, y: 0 };

/**
 * One node of a drawing. Its place is kept as data. At rest it stands in the coordinates of the shapes, since
 * thousands of nodes with a `transform` of their own cost several frames; a `transform` is for what moves, turns or is scaled.
 */
export abstract class Element implements TransformParent {
  readonly el: SVGElement;
  /** What was last set, whatever the node says. */
  readonly attributes: Record<string, unknown> = {};
  parent: TransformParent | null = null;
  /** Smaller moves are left out. */
  deltaLimit = 0.01;

  declare readonly id: Setting<string | null>;
  declare readonly class: Setting<string | null>;
  declare readonly fill: Setting<string | null>;
  declare readonly stroke: Setting<string | null>;
  declare readonly strokeWidth: Setting<number | string>;
  declare readonly strokeLinejoin: Setting<string>;
  declare readonly strokeLinecap: Setting<string>;
  declare readonly strokeDashArray: Setting<string | readonly number[] | null>;
  declare readonly strokeDashOffset: Setting<number | string>;
  declare readonly opacity: Setting<number | string>;
  declare readonly fillOpacity: Setting<number | string>;
  declare readonly strokeOpacity: Setting<number | string>;
  declare readonly markerStart: Setting<string | null>;
  declare readonly markerMiddle: Setting<string | null>;
  declare readonly markerEnd: Setting<string | null>;
  /** The id of a clip path that stands in the same group, after a number sign. */
  declare readonly clipPath: Setting<string>;
  declare readonly display: Setting<string>;
  declare readonly visibility: Setting<string>;
  declare readonly pointerEvents: Setting<string>;

  static {
    this.define({
      id: { initial: null },
      class: { initial: null },
      fill: { initial: null },
      stroke: { initial: null },
      strokeWidth: { attribute: 'stroke-width', initial: 0 },
      strokeLinejoin: { attribute: 'stroke-linejoin', initial: 'miter' },
      strokeLinecap: { attribute: 'stroke-linecap', initial: 'butt' },
      strokeDashArray: { attribute: 'stroke-dasharray', initial: null },
      strokeDashOffset: { attribute: 'stroke-dashoffset', initial: 0 },
      opacity: { initial: 1 },
      fillOpacity: { attribute: 'fill-opacity', initial: 1 },
      strokeOpacity: { attribute: 'stroke-opacity', initial: 1 },
      markerStart: { attribute: 'marker-start', initial: null },
      markerMiddle: { attribute: 'marker-mid', initial: null },
      markerEnd: { attribute: 'marker-end', initial: null },
      clipPath: {
        initial: '',
        write(element, reference) {
          element.setAttribute('clip-path', `url(${String(reference)})`).transform();
        },
      },
      display: { initial: 'block' },
      visibility: { initial: 'hidden' },
      pointerEvents: { attribute: 'pointer-events', initial: '' },
    });
  }

  /** Where the parent's own (0, 0) lies in the coordinates that the node is drawn in. */
  protected origin: Point = nowhere;
  /** Which part of the place stands in the coordinates of the shapes. */
  protected drawn: Point = nowhere;
  #position = new Vector();
  #scale = new Vector(1, 1);
  #rotation = 0;
  #cachedTransform: Matrix | undefined;
  #children: Set<Element> | undefined;
  #input: Input | undefined;

  constructor() {
    this.el = this.createElement();
  }

  /** Gives a class its settings. */
  protected static define(rules: Record<string, SettingRule<unknown>>): void {
    for (const [name, rule] of Object.entries(rules)) {
      const value = function (this: Element, given?: unknown): unknown {
        const isAsked = given === undefined || given === null || (rule.isAskedByEmpty && given === '');
        if (isAsked) return name in this.attributes ? this.attributes[name] : rule.initial;
        rule.check?.(given);
        this.attributes[name] = given;
        if (rule.write) rule.write(this, given);
        else this.setAttribute(rule.attribute ?? name, given);
        return this;
      };
      Object.defineProperty(this.prototype, name, { value, configurable: true, writable: true });
    }
  }

  /** The tag of the node. */
  get elementType(): string {
    return 'g';
  }

  createElement(): SVGElement {
    return document.createElementNS(svgNamespace, this.elementType);
  }

  getElement(): SVGElement {
    return this.el;
  }

  setAttribute(name: string, value: unknown): this {
    this.el.setAttribute(name, String(value));
    return this;
  }

  setAttributes(values: Readonly<Record<string, unknown>>): this {
    for (const [name, value] of Object.entries(values)) this.setAttribute(name, value);
    return this;
  }

  setStyle(name: string, value: string | number): this {
    this.el.style.setProperty(name, String(value));
    return this;
  }

  setStyles(values: Readonly<Record<string, string | number>>): this {
    for (const [name, value] of Object.entries(values)) this.setStyle(name, value);
    return this;
  }

  show(): this {
    return this.display('block').visibility('visible');
  }

  /** Shows the element at the opacity of what it stands in. */
  removeOpacityAttribute(): this {
    delete this.attributes['opacity'];
    this.el.removeAttribute('opacity');
    return this;
  }

  // Place

  position(): Vector;
  position(x: number, y: number): this;
  position(x?: number, y?: number): Vector | this {
    const at = this.#position;
    if (x === undefined || y === undefined) return at;
    const isSmall = Math.abs(x - at.x) < this.deltaLimit && Math.abs(y - at.y) < this.deltaLimit;
    return isSmall ? this : this.#moveTo(x, y);
  }

  move(dx: number, dy: number): this {
    return this.#moveTo(this.#position.x + dx, this.#position.y + dy);
  }

  scale(): Vector;
  scale(x: number, y?: number): this;
  scale(x?: number, y: number | undefined = x): Vector | this {
    if (x === undefined || y === undefined) return this.#scale;
    this.#scale = new Vector(x, y);
    return this.transform();
  }

  rotate(): number;
  rotate(degrees: number): this;
  rotate(degrees?: number): number | this {
    if (degrees === undefined) return this.#rotation;
    this.#rotation = degrees;
    return this.transform();
  }

  #moveTo(x: number, y: number): this {
    this.#position.setX(x).setY(y);
    this.noteMove();
    return this.transform();
  }

  /** Draws the element at its place. */
  transform(): this {
    this.#cachedTransform = undefined;
    const { x: sx, y: sy } = this.#scale;
    const isPlain = sx === 1 && sy === 1 && !this.#rotation;
    const x = this.origin.x + this.#position.x;
    const y = this.origin.y + this.#position.y;
    if (this.isBound()) this.#drawAt(this.origin);
    else if (!isPlain) this.#drawAt(nowhere);
    else if (this.canRest()) this.#drawAt({ x, y });
    const { drawn } = this;
    const parts = isPlain
      ? [translation(x - drawn.x, y - drawn.y)]
      : [
          translation(x, y),
          sx === 1 && sy === 1 ? '' : `scale(${sx}, ${sy})`,
          this.#rotation ? `rotate(${this.#rotation})` : '',
          translation(-drawn.x, -drawn.y),
        ];
    const text = parts.join('');
    if (text) this.el.setAttribute('transform', text);
    else this.el.removeAttribute('transform');
    return this;
  }

  #drawAt(at: Point): void {
    if (at.x === this.drawn.x && at.y === this.drawn.y) return;
    this.drawn = at;
    this.drawCoordinates(at);
    for (const child of this.#children ?? []) child.setOrigin(this.getChildOrigin());
  }

  setOrigin(origin: Point): void {
    if (origin.x === this.origin.x && origin.y === this.origin.y) return;
    this.origin = origin;
    this.transform();
  }

  /** Where the (0, 0) of what stands in this element is drawn. */
  protected getChildOrigin(): Point {
    return this.drawn;
  }

  /** Whether the place can be written into coordinates now. */
  protected canRest(): boolean {
    return false;
  }

  /** Whether the element is drawn with something beside it, such as the path of a text, and must share its coordinates. */
  protected isBound(): boolean {
    return this.clipPath() !== '';
  }

  /** Writes the coordinates of the shape, moved by this much. */
  protected drawCoordinates(_by: Point): void {
    // Groups have none of their own.
  }

  protected noteMove(): void {
    // Only groups wait with their coordinates until they rest.
  }

  get hasChildren(): boolean {
    return !!this.#children?.size;
  }

  getTransform(): Matrix {
    if (!this.#cachedTransform) {
      const { x, y } = this.#position;
      const { x: sx, y: sy } = this.#scale;
      this.#cachedTransform = new Matrix().translate(x, y).rotate(this.#rotation).scale(sx, sy);
    }
    return this.#cachedTransform;
  }

  /** From the space that this element stands in to that of the topmost parent. */
  getParentTransform(): Matrix {
    const chain: TransformParent[] = [];
    for (let { parent } = this as TransformParent; parent; { parent } = parent) chain.unshift(parent);
    return chain.reduce((all, each) => all.multiply(each.getTransform()), new Matrix());
  }

  getAbsoluteTransform(): Matrix {
    return this.getParentTransform().multiply(this.getTransform());
  }

  // Tree

  appendTo(parent: Element): this {
    parent.el.append(this.el);
    return this.#joinTo(parent);
  }

  prependTo(parent: Element): this {
    parent.el.prepend(this.el);
    return this.#joinTo(parent);
  }

  /** Moves the element, as it is, to the end of another parent. */
  switchTo(parent: Element): this {
    return this.appendTo(parent);
  }

  insertBefore(child: Element, reference: Element): this {
    this.el.insertBefore(child.el, reference.el);
    child.#joinTo(this);
    return this;
  }

  getParent(): TransformParent | null {
    return this.parent;
  }

  /** Takes the element out of the drawing. It can be put back. */
  remove(): this {
    this.#leaveParent();
    this.el.remove();
    return this;
  }

  #joinTo(parent: Element): this {
    this.#leaveParent();
    this.parent = parent;
    parent.#children ??= new Set();
    parent.#children.add(this);
    this.setOrigin(parent.getChildOrigin());
    return this;
  }

  #leaveParent(): void {
    if (this.parent instanceof Element) this.parent.#children?.delete(this);
  }

  /** A hint of the browser's own; an empty text shows none. */
  tooltip(text: string): this {
    this.el.querySelector(':scope > title')?.remove();
    if (!text) return this;
    const title = document.createElementNS(svgNamespace, 'title');
    title.textContent = text;
    this.el.prepend(title);
    return this;
  }

  // Gestures

  on(type: string, handler: GestureHandler): this {
    this.#input ??= new Input(this.el);
    this.#input.on(type, handler);
    return this;
  }

  off(type: string, handler: GestureHandler): this {
    this.#input?.off(type, handler);
    return this;
  }
}

const translation = (x: number, y: number): string => (x || y ? `translate(${x}, ${y})` : '');
