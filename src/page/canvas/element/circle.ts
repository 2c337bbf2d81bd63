// In no screen of the program.
import type { Point } from '../math/vector';
import { Element } from './element';
import { notNegative, type Setting } from './settings';

export class Circle extends Element {
  declare readonly radius: Setting<number>;

  static {
    this.define({ radius: { attribute: 'r', initial: 0, check: notNegative('Circle', 'radius') } });
  }

  override get elementType(): string {
    return 'circle';
  }

  protected override canRest(): boolean {
    return true;
  }

  protected override drawCoordinates({ x, y }: Point): void {
    this.setAttribute('cx', x).setAttribute('cy', y);
  }
}
