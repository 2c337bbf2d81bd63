export interface Point {
  x: number;
  y: number;
}

/** What follows the pointer. It stands in the body, above all else, and can be neither hit nor focused. */
export class Picture {
  #at: Point | undefined;
  #place: Element | undefined;

  constructor(
    readonly el: HTMLElement,
    private readonly scale: number,
  ) {
    el.classList.add('drag-picture', 'drag');
    el.inert = true;
    document.body.append(el);
  }

  moveTo(at: Point): void {
    if (at.x === this.#at?.x && at.y === this.#at.y) return;
    this.#at = at;
    this.el.style.transform = this.#transform(at);
  }

  /** Slides to where an element stands, and goes. A row that was shown as an empty field stays one until then. */
  async slideTo(findPlace: () => Element | undefined, durationMs: number, isHidden: boolean): Promise<void> {
    // By then the screen has drawn what the drop has changed.
    await new Promise(requestAnimationFrame);
    const place = findPlace();
    const { left = 0, top = 0, width = 0 } = place?.getBoundingClientRect() ?? {};
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    // Without a width it has gone or is hidden.
    if (place && width && !isCalm && this.el.isConnected) {
      if (isHidden) {
        this.#place = place;
        place.classList.add('landing');
      }
      const end = { transform: this.#transform({ x: left, y: top }) };
      const slide = this.el.animate([end], { duration: durationMs, easing: 'ease-out', fill: 'forwards' });
      await slide.finished.catch(() => undefined);
    }
    this.remove();
  }

  remove(): void {
    this.el.remove();
    this.#place?.classList.remove('landing');
    this.#place = undefined;
  }

  #transform({ x, y }: Point): string {
    return `translate(${x}px, ${y}px) scale(${this.scale})`;
  }
}

/** How much larger an element is seen than it was laid out, inside a zoomed layer. */
export function zoomOf(el: HTMLElement): number {
  return el.offsetWidth ? el.getBoundingClientRect().width / el.offsetWidth : 1;
}

/** Looks like the element, though the body lacks the styles that it inherits in its place. */
export function copyOf(el: HTMLElement): HTMLElement {
  const copy = el.cloneNode(true);
  if (!(copy instanceof HTMLElement)) throw new Error('A copy is of the same kind');
  copy.removeAttribute('id');
  const inherited = getComputedStyle(el);
  for (const name of ['color', 'font', 'letter-spacing', 'line-height', 'text-align', 'direction', 'list-style']) {
    copy.style.setProperty(name, inherited.getPropertyValue(name));
  }
  const ofBody = getComputedStyle(document.body);
  // Only the map lists variables in Chromium, and only the style in Firefox, which has no map.
  for (const name of 'computedStyleMap' in el ? el.computedStyleMap().keys() : inherited) {
    const value = name.startsWith('--') && inherited.getPropertyValue(name);
    if (value && ofBody.getPropertyValue(name) !== value) copy.style.setProperty(name, value);
  }
  copy.style.width = `${el.offsetWidth}px`;
  copy.style.height = `${el.offsetHeight}px`;
  return copy;
}
