import { html, type TemplateResult } from 'lit-html';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import type { Figure } from './stage';

/** More would be one grey blot. */
const mostFigures = 400;

/** Small pictures of a board, in each of which the things of one slide are lit. */
export class Thumbnails {
  readonly #figures: ReadonlyMap<string, Figure>;
  readonly #viewBox: string;
  readonly #all: string;

  constructor(figures: readonly Figure[] = []) {
    this.#figures = new Map(figures.map((figure) => [figure.id, figure]));
    const whole = new Rectangle();
    for (const { bounds } of figures) whole.add(new Rectangle(bounds.x, bounds.y, bounds.width, bounds.height));
    const margin = Math.max(whole.width, whole.height) * 0.08;
    this.#viewBox = figures.length
      ? [whole.x - margin, whole.y - margin, whole.width + 2 * margin, whole.height + 2 * margin].join(' ')
      : '0 0 1 1';
    this.#all = figures.slice(0, mostFigures).map(pathOf).join('');
  }

  draw(ids: readonly string[]): TemplateResult {
    const lit = ids.flatMap((id) => this.#figures.get(id) ?? []).slice(0, mostFigures);
    return html`<svg viewBox=${this.#viewBox} aria-hidden="true">
      <path d=${this.#all}></path>
      <path class="lit" d=${lit.map(pathOf).join('')}></path>
    </svg>`;
  }
}

function pathOf({ bounds: { x, y, width, height }, from }: Figure): string {
  if (!from) return `M${x} ${y}h${width}v${height}h${-width}z`;
  const isRight = x + width / 2 >= from.x + from.width / 2;
  const [startX, startY] = [isRight ? from.x + from.width : from.x, from.y + from.height / 2];
  const [endX, endY] = [isRight ? x + width : x, y + height / 2];
  const bend = startX + (endX - startX) * 0.35;
  return `M${startX} ${startY}C${bend} ${startY} ${bend} ${endY} ${endX} ${endY}`;
}
