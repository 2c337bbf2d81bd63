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

/** Straight from point to point. */
export function pathThrough(points: readonly { x: number; y: number }[] = []): string {
  let path = '';
  for (const { x, y } of points) path += `${path ? 'L' : 'M'}${short(x)},${short(y)}`;
  return path;
}
