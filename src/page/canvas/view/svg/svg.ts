// In no screen of the program.
import { v4 } from 'uuid';
import type { EventsOf } from '../../../base/halvoran/emitter';
import type { Element } from '../../element/element';
import { Group } from '../../element/group';
import type { Matrix } from '../../math/matrix';
import type { Point, Vector } from '../../math/vector';
import { Module } from '../../module/module';

export interface SvgEvents {
  'change:position': [at: Point];
  'change:style': [style: unknown];
}

export interface SvgOptions<M = unknown, C = unknown> {
  id?: string;
  width?: number;
  height?: number;
  model?: M;
  collection?: C;
  tooltipText?: string;
}

/** Draws an entity into one group of a drawing. It has events like a view of the page, but no element of its own in it. */
// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
export class SVG<M = unknown, C = unknown, X extends EventsOf<X> = {}> extends Module<SvgEvents & X> {
  el: Group | null = new Group();
  readonly model: M | null;
  readonly collection: C | null;
  readonly tooltipText: string;
  readonly attributes: { id: string; width: number; height: number };

  constructor(options: SvgOptions<M, C> = {}) {
    super();
    const { id = v4(), width = 0, height = 0, model = null, collection = null, tooltipText = '' } = options;
    this.attributes = { id, width, height };
    this.model = model;
    this.collection = collection;
    this.tooltipText = tooltipText;
    this.getElement().id(id).tooltip(tooltipText);
  }

  getElement(): Group {
    if (!this.el) throw new Error(`HV: the drawing ${this.attributes.id} has been removed`);
    return this.el;
  }

  appendTo(parent: Element): this {
    this.getElement().appendTo(parent);
    return this;
  }

  prependTo(parent: Element): this {
    this.getElement().prependTo(parent);
    return this;
  }

  getTransform(): Matrix {
    return this.getElement().getTransform();
  }

  position(): Vector;
  position(at: Point): this;
  position(at?: Point): Vector | this {
    const group = this.getElement();
    if (!at) return group.position();
    group.position(at.x, at.y);
    this.#tell('change:position', at);
    return this;
  }

  /** The events of this class are among those of every subclass, which the compiler can't see. */
  #tell(event: keyof SvgEvents, value: unknown): void {
    this.raise(event, [value]);
  }

  tooltip(text: string): this {
    this.getElement().tooltip(text);
    return this;
  }

  remove(): this {
    this.stopListening();
    this.el?.remove();
    this.el = null;
    return this;
  }
}
