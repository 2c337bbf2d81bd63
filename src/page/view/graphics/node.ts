import type { Point } from '../../canvas/math/vector';
import type { Circle } from './board_tree';
import { makeSvg } from './drawing';

export interface Disc extends Point {
  r: number;
}

/** A circle on the canvas: a light object without listeners. All of them stand in the coordinates of the canvas. */
export abstract class Node<C extends Circle = Circle> implements Disc {
  readonly el: SVGGElement;
  /** As it is drawn now; `circle` says where it belongs. */
  x: number;
  y: number;
  r = 0;
  /** How far a hand has carried it from there. */
  carried: Point | undefined;

  constructor(
    public circle: C,
    className: string,
  ) {
    this.el = makeSvg('g', className);
    this.el.dataset['id'] = circle.id;
    this.x = circle.x;
    this.y = circle.y;
  }

  /** Where its arrows meet it. */
  get shown(): Disc {
    return { x: this.x + (this.carried?.x ?? 0), y: this.y + (this.carried?.y ?? 0), r: this.r };
  }

  moveTo({ x, y, r }: Disc): void {
    this.x = x;
    this.y = y;
    this.r = r;
    this.place();
  }

  protected abstract place(): void;
}
