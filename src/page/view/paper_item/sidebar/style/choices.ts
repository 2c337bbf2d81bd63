import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type StyleInfo, styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../../shared/i18n/current';
import type { ArrowStyle, BoxShape, EdgeStyle } from '../../../../../shared/protocol/fields/paper_item';
import { moveAcross } from '../../../../kit/tabs';
import type { ArrowStyleChoice } from '../../../../tvl/styles/swatches';
import { BoxPathGenerator } from '../../../../tvl/view/utils/box_path_generator';

export interface Sample {
  label: string;
  content?: unknown;
  style?: StyleInfo;
  choose: () => void;
}

/** A grid of which one is chosen, or none. `last` stands behind them and is no part of the choice. */
export function drawSamples(
  className: string,
  label: string,
  samples: readonly Sample[],
  chosen: number,
  last: unknown = nothing,
): TemplateResult {
  const stop = samples[chosen] ? chosen : 0;
  const isOfColours = className.includes('swatches');
  const drawOne = (sample: Sample, index: number): TemplateResult =>
    html`<button
      type="button"
      role="radio"
      class=${index === chosen ? 'selected' : ''}
      style=${styleMap(sample.style ?? {})}
      title=${isOfColours ? nothing : sample.label}
      aria-label=${sample.label}
      aria-checked=${index === chosen}
      tabindex=${index === stop ? 0 : -1}
      @click=${sample.choose}
    >
      ${sample.content ?? nothing}
    </button>`;
  return html`<div class="style-samples ${className} ${isOfColours ? 'own-colours' : ''}">
    <div role="radiogroup" aria-label=${label} @keydown=${moveAcross}>${samples.map(drawOne)}</div>
    ${last}
  </div>`;
}

export const drawSection = (title: string, content: unknown): TemplateResult =>
  html`<section class="style-section">
    <h3>${title}</h3>
    ${content}
  </section>`;

export const drawProperty = (name: string, control: unknown): TemplateResult =>
  html`<div class="style-property"><span>${name}</span>${control}</div>`;

export const colourLabel = (index: number): string => i18n.getSingular('Color {{number}}', { number: index + 1 });

export const fillOf = (start: string, end: string, angle = 0): string =>
  start === 'transparent'
    ? 'repeating-conic-gradient(rgb(80 80 80 / 0.1) 0% 25%, transparent 0% 50%) 50% / 10px 10px'
    : `linear-gradient(${angle}deg, ${start}, ${end})`;

export interface ColourPickerOptions {
  colour: string | undefined;
  /** While a colour is dragged; without one when the picker has closed. */
  onPreview: (colour: string | undefined) => void;
  onColourSelect: (colour: string) => void;
}

/** The swatch that opens the choice of any colour. It stays open when it is drawn anew. */
export function drawColourPicker({ colour = '', onPreview, onColourSelect }: ColourPickerOptions): TemplateResult {
  const start = /^#[\da-f]{6}$/i.test(colour) ? colour.toLowerCase() : '#ffffff';
  const colourIn = ({ target }: Event): string => (target instanceof HTMLInputElement ? target.value : start);
  const label = i18n.getSingular('Another color');
  return html`<label class="own-colour" title=${label}>
    <i class="icon-plus"></i>
    <input
      type="color"
      aria-label=${label}
      .value=${live(start)}
      @input=${(event: Event) => onPreview(colourIn(event) === start ? undefined : colourIn(event).toUpperCase())}
      @change=${(event: Event) => onColourSelect(colourIn(event).toUpperCase())}
      @blur=${() => onPreview(undefined)}
    />
  </label>`;
}

// Shapes

export const shapeNames = (): Record<BoxShape, string> => ({
  none: i18n.getSingular('None'),
  rounded: i18n.getSingular('Rounded'),
  box: i18n.getSingular('Rectangle'),
  speech: i18n.getSingular('Speech bubble'),
  oval: i18n.getSingular('Oval'),
  cloud: i18n.getSingular('Cloud'),
  stadium: i18n.getSingular('Pill'),
  bulge: i18n.getSingular('Cushion'),
  disc: i18n.getSingular('Drum'),
  tilted: i18n.getSingular('Tilted'),
  brackets: i18n.getSingular('Round brackets'),
  curlyBrackets: i18n.getSingular('Curly brackets'),
  mathBrackets: i18n.getSingular('Angle brackets'),
});

export const drawShape = (shape: BoxShape): unknown =>
  shape === 'none'
    ? shapeNames().none
    : html`<svg viewBox="-22 -18 204 136" width="38" height="26" aria-hidden="true">
        <path d=${BoxPathGenerator.getBoxPath(shape, 160, 96, 123456) ?? ''} />
      </svg>`;

// Lines

export const lineNames = (): Record<EdgeStyle, string> => ({
  solid: i18n.getSingular('Solid'),
  dashed: i18n.getSingular('Dashed'),
  dotted: i18n.getSingular('Dotted'),
});

export const headNames = (): Record<ArrowStyle, string> => ({
  dot: i18n.getSingular('Dot'),
  straight: i18n.getSingular('Straight'),
  arrow: i18n.getSingular('Arrow'),
  none: i18n.getSingular('None'),
});

export function lineLabel({ start, middle, end, shape }: ArrowStyleChoice): string {
  const names = {
    tapered: i18n.getSingular('Tapered'),
    wave: i18n.getSingular('Wave'),
    zigzag: i18n.getSingular('Zigzag'),
    curve: lineNames()[middle],
  };
  const heads = [start, end].filter((head) => head === 'dot' || head === 'arrow').map((head) => headNames()[head]);
  return [names[shape], ...heads].join(', ');
}

const paths = {
  tapered: 'M3 11C18 11 20 3.5 46 4Q47 5 46 5.5C26 6 22 17 3 17Z',
  curve: 'M4 15C24 15 22 5 44 5',
  wave: 'M3 10q5-8 10.5 0t10.5 0t10.5 0t10.5 0',
  zigzag: 'M3 13l7-7 7 7 7-7 7 7 7-7 7 7',
  level: 'M4 10H44',
};
const dashes = { solid: 'none', dashed: '5 4.5', dotted: '0.1 4' };

function drawHead(style: ArrowStyle | undefined, x: number, y: number, back: number): unknown {
  if (style === 'dot') return svg`<circle class="solid" cx=${x} cy=${y} r="3" />`;
  return style === 'arrow' ? svg`<path d="M${x + back} ${y - 4}L${x} ${y}L${x + back} ${y + 4}" />` : nothing;
}

/** Of a relationship; a branch has none. */
const drawBar = (style: ArrowStyle | undefined, x: number): unknown =>
  style === 'straight' ? svg`<path d="M${x} 6V14" />` : nothing;

/** Without a shape it is level, as of a relationship. */
export function drawLine({ start, middle = 'solid', end, shape }: Partial<ArrowStyleChoice>): TemplateResult {
  return html`<svg class="line-sample" viewBox="0 0 48 20" width="40" height="17" aria-hidden="true">
    <path class=${shape === 'tapered' ? 'solid' : ''} d=${paths[shape ?? 'level']} stroke-dasharray=${dashes[middle]} />
    ${drawHead(start, 4, shape ? 15 : 10, 5)}${drawHead(end, 44, shape ? 5 : 10, -5)}
    ${shape ? nothing : [drawBar(start, 4), drawBar(end, 44)]}
  </svg>`;
}
