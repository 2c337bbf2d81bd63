import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';

/** The picture of nobody as plain markup, beside a text that says so. */
export const drawUnassignedFace = ({ size }: { size?: number } = {}): TemplateResult =>
  html`<span class="avatar face nobody" style=${styleMap({ '--avatar-size': size && `${size}px` })} aria-hidden="true"
    ><i class="icon-user"></i
  ></span>`;
