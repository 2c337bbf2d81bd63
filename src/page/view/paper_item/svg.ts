/**
 * Makes SVG elements with their attributes and children, and turns a row of points into the text
 * of a path with straight lines.
 */
type Attributes = Readonly<Record<string, string | number | undefined>>;

/** What has no value is taken away. */
export function setAttributes(el: Element, attributes: Attributes): void {
  for (const name in attributes) {
    const value = attributes[name];
    if (value === undefined) el.removeAttribute(name);
    else el.setAttribute(name, String(value));
  }
}

export function svgElement<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attributes: Attributes = {},
  ...children: (Element | string)[]
): SVGElementTagNameMap[K] {
  const el = document.createElementNS('http://www.w3.org/2000/svg', tag);
  setAttributes(el, attributes);
  if (children.length) el.append(...children);
  return el;
}

const short = (value: number): number => Math.round(value * 10) / 10;

/** A point this close to the way between its neighbours is left out. */
const leastBend = 0.05;

/** Straight from point to point. */
export function pathThrough(points: readonly { x: number; y: number }[] = []): string {
  let path = '';
  let [last] = points;
  for (const [index, point] of points.entries()) {
    const next = points[index + 1];
    if (index && last && next) {
      const [dx, dy] = [next.x - last.x, next.y - last.y];
      // Divided by the length from last to next, this is the distance of the point from that line.
      // For (0,0), (5,0.04), (10,0) it is 5 * 0 - 0.04 * 10 = -0.4, and 0.4 is below 0.05 * 10 =
      // 0.5, so the point is left out.
      const off = (point.x - last.x) * dy - (point.y - last.y) * dx;
      // Where the path turns back on itself the distance is 0 too, but this product is negative,
      // so the tip stays.
      const isOnTheWay = (point.x - last.x) * (next.x - point.x) + (point.y - last.y) * (next.y - point.y) > 0;
      if (isOnTheWay && Math.abs(off) < leastBend * Math.hypot(dx, dy)) continue;
    }
    path += `${path ? 'L' : 'M'}${short(point.x)},${short(point.y)}`;
    last = point;
  }
  return path;
}
