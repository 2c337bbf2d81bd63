/** Any record with a place will do where points are only read. */
export interface Place {
  readonly x: number;
  readonly y: number;
}

/** A place in map units: x grows to the right, y downwards. */
export class Point {
  constructor(
    public x: number,
    public y: number,
  ) {}

  getX(): number {
    return this.x;
  }

  getY(): number {
    return this.y;
  }
}

/** The plain root: `Math.hypot` takes ten times as long, and whole maps are measured with it. */
export function wayBetween(a: Place, b: Place): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  return Math.sqrt(dx * dx + dy * dy);
}
