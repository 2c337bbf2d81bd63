import { html, svg, type TemplateResult } from 'lit-html';
import type { StyleId } from '../../../../shared/protocol/map_styles';

/** Where the four branches of the small map end, and their hues. */
const ends = [
  [98, 16, 8],
  [98, 48, 5],
  [22, 16, 1],
  [22, 48, 3],
] as const;

const box = (x: number, y: number, kind = ''): TemplateResult =>
  svg`<rect class=${kind} x=${x - 14} y=${y - 6} width="28" height="12" rx="4" />`;

function drawBranch(styleId: string, x: number, y: number, index: number): TemplateResult {
  const side = x > 60 ? 1 : -1;
  const [from, to] = [60 + side * 12, x - side * 14];
  const curve = `M${from} 32C${from + side * 8} 32 ${to - side * 8} ${y} ${to} ${y}`;
  switch (styleId) {
    case 'organic':
      return svg`<path class="full" d="M${from - side * 4} 28Q${to - side * 4} ${y - 3} ${x + side * 14} ${y}Q${to} ${y + 1} ${from - side * 4} 36Z" />`;
    case 'radial':
      return svg`<circle class="ring" cx="60" cy="32" r="20" pathLength="40" stroke-dasharray="9.3 30.7" stroke-dashoffset=${index * 10} />`;
    case 'capture':
      return svg`<path d="M46 32C58 32 58 ${11 + index * 14} 72 ${11 + index * 14}" />${box(86, 11 + index * 14, 'soft')}`;
    case 'line':
      return svg`<path d="${curve}h${side * 28}" /><path class="words" d="M${x - 9} ${y - 5}h18" />`;
    case 'direction':
      return svg`<path d="M${from} 32L${to - side * 2} ${y}m${-side * 5} ${y > 32 ? -2 : 2}l${side * 5} ${y > 32 ? 2 : -2}v${y > 32 ? -5 : 5}" />${box(x, y)}`;
    default:
      return svg`<path d=${curve} />${box(x, y, styleId === 'descendingColour' ? 'full' : '')}`;
  }
}

/** A small map in a style. */
export const drawStyleArt = (styleId: StyleId): TemplateResult =>
  html`<svg class="style-art" viewBox="0 0 120 64" aria-hidden="true">
    ${ends.map(([x, y, hue], index) => svg`<g class="hue-${hue}">${drawBranch(styleId, x, y, index)}</g>`)}
    ${styleId === 'radial' ? svg`<circle class="centre" cx="60" cy="32" r="11" />` : box(styleId === 'capture' ? 32 : 60, 32, 'centre')}
  </svg>`;
