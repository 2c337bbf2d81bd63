/*
 * Holds the circles a layout works on and measures them once they are placed. A subclass moves the
 * centres in calculateLayout; the box, the enclosing circle and the fit into the radius are read
 * from those centres, so they must be asked for after it has run. Setters answer the layout
 * itself, so calls can be chained.
 */
import { Box, type Bounds } from '../bounds/box';
import { type EnclosingCircle, MEC } from '../bounds/mec';
import { Matrix } from '../math/matrix';
import { type Point, Vector } from '../math/vector';
import type { LayoutNode } from './mixin/node_layout';

/** Something that stands between circles, such as an arrow. */
export interface Preview {
  updatePosition(): void;
}

/** Places circles. */
export abstract class Layout {
  nodes: readonly LayoutNode[] = [];
  previews: readonly Preview[] = [];
  /** What all circles are fitted into. */
  radius: number;

  constructor({ radius = 0 }: { radius?: number } = {}) {
    this.radius = radius;
  }

  abstract calculateLayout(): this;

  setNodes(nodes: readonly LayoutNode[]): this {
    this.nodes = nodes;
    return this;
  }

  setRadius(radius: number): this {
    this.radius = radius;
    return this;
  }

  setPreviews(previews: readonly Preview[]): this {
    this.previews = previews;
    return this;
  }

  getLayoutPoints(): Point[] {
    return this.nodes.flatMap((node) => node.getPointsOnCircumference(16));
  }

  calculateBBox(): Bounds {
    return new Box(this.getLayoutPoints()).calculate();
  }

  calculateMEC(): EnclosingCircle {
    return new MEC(this.getLayoutPoints()).calculate();
  }

  /** What brings all circles into the radius around (0, 0). */
  panAndZoom(): { scale: Vector; position: Vector } {
    const { cx, cy, radius } = this.calculateMEC();
    // Without a radius to fit into, or with nothing to enclose, the scale stays 1. A radius of 300
    // for circles that reach 600 gives 0.5.
    const scale = this.radius > 0 && radius > 0 ? this.radius / radius : 1;
    const matrix = new Matrix().scale(scale).translate(-cx, -cy);
    return {
      scale: new Vector(matrix.getScaleX(), matrix.getScaleY()),
      position: new Vector(matrix.getTranslationX(), matrix.getTranslationY()),
    };
  }
}
