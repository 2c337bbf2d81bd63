import { html, render, type TemplateResult } from 'lit-html';
import { whileBusy } from '../busy';
import { specimen, specimens } from './specimen';

const states = ['', 'hover', 'pressed', 'focus'];
const kinds = [
  { name: 'primary', classes: 'btn-primary', label: 'New task', busy: 'Loading' },
  { name: 'plain', classes: '', label: 'Share', busy: 'Sharing' },
  { name: 'quiet', classes: 'btn-quiet', label: 'Cancel', busy: 'Saving' },
  { name: 'danger', classes: 'btn-primary btn-danger', label: 'Delete', busy: 'Deleting' },
];
const more = html`<i class="icon-more"></i>`;

const row = (name: string, classes: string, label: unknown, busy: unknown): TemplateResult => html`
  <span class="h">${name}</span>
  ${states.map((state) => html`<button class="btn ${classes} ${state}" aria-label=${name}>${label}</button>`)}
  <button class="btn ${classes}" disabled aria-label=${name}>${label}</button>
  <button class="btn ${classes} busy" aria-label=${name}>${busy}</button>
`;

const wait = ({ currentTarget }: Event): void => {
  if (currentTarget instanceof HTMLElement) {
    void whileBusy(currentTarget, new Promise((done) => setTimeout(done, 2000)));
  }
};

export function show(place: HTMLElement): void {
  render(
    specimens(
      specimen(
        'Buttons',
        12,
        html`<div class="states">
          <span></span>
          ${['rest', 'hover', 'pressed', 'focus', 'disabled', 'busy'].map((name) => html`<span class="h">${name}</span>`)}
          ${kinds.map(({ name, classes, label, busy }) => row(name, classes, label, busy))}
          ${row('icon', 'btn-quiet btn-icon', more, '')}
        </div>`,
        'One primary button for each screen or dialog.',
      ),
      specimen(
        'Sizes and kinds',
        12,
        html`<div class="line">
          <button class="btn small"><i class="icon-plus"></i>Small</button>
          <button class="btn"><i class="icon-plus"></i>With icon</button>
          <button class="btn btn-primary large">Large</button>
          <button class="btn btn-quiet active"><i class="icon-draw"></i>Switched on</button>
          <button class="btn btn-primary" style="--btn: #58c52b">Colour from a caller</button>
          <button class="btn btn-quiet btn-icon" title="More"><i class="icon-more"></i></button>
        </div>`,
      ),
      specimen(
        'Busy for two seconds',
        6,
        html`<div class="line">
          <button class="btn btn-primary" @click=${wait}>Save changes</button>
          <button class="btn" @click=${wait}><i class="icon-download"></i>Import</button>
        </div>`,
        'It keeps the focus and takes no second press.',
      ),
      specimen(
        'Trays',
        6,
        html`<div class="line">
          <div class="tray ink">
            <button class="btn btn-quiet">
              <span class="badge dot hue-9" style="background: var(--hue)"></span>Reading corner
            </button>
            <span class="divider"></span>
            <button class="btn btn-quiet btn-icon" title="Picture"><i class="icon-image"></i></button>
            <button class="btn btn-quiet btn-icon active" title="Attach"><i class="icon-attach"></i></button>
            <button class="btn btn-quiet btn-icon" title="Link" disabled><i class="icon-link"></i></button>
          </div>
          <div class="tray">
            <button class="btn btn-quiet btn-icon" title="Undo"><i class="icon-undo"></i></button>
            <button class="btn btn-quiet btn-icon" title="Redo" disabled><i class="icon-redo"></i></button>
            <span class="divider"></span>
            <button class="btn btn-quiet"><i class="icon-display"></i>Style</button>
          </div>
        </div>`,
        'Ink trays act on what is selected, white ones on the whole screen.',
      ),
    ),
    place,
  );
}
