/*
 * Draws the looks of form fields side by side: a grid of labelled controls in their various
 * states, a text area, and a list of messages. Each labelled control goes through one helper, and
 * all of it is drawn in a single `render`. No listener is set up here, so `show` has nothing to
 * hand back for cleaning up.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { specimen, specimens } from './specimen';

/**
 * The label encloses its control, which ties the two together without an id: a click on the text
 * focuses the control. A label belongs to the first control inside it, so `content` should hold
 * just one.
 */
const field = (label: string, content: TemplateResult): TemplateResult =>
  html`<label class="field"><span class="label">${label}</span>${content}</label>`;

export function show(place: HTMLElement): void {
  // Hover and focus are shown by classes, so both can be seen at once without a pointer or a
  // caret. The text area gets its text as a property, as it has no `value` attribute. `live`
  // compares with what the field holds now, not with what was drawn last, so drawing again
  // restores the text after somebody has typed.
  render(
    specimens(
      specimen(
        'Fields',
        12,
        html`<div class="stack" style="grid-template-columns: repeat(auto-fill, minmax(240px, 1fr)); gap: 18px 20px">
          ${field('Board name', html`<input class="input" value="Garden library" />`)}
          ${field('Empty', html`<input class="input" placeholder="Name your board" />`)}
          ${field('Hover', html`<input class="input hover" value="Garden library" />`)}
          ${field('Focus', html`<input class="input focus" value="Garden library" />`)}
          ${field(
            'Error',
            html`<input class="input" aria-invalid="true" value="maya@" />
              <span class="error"><i class="icon-error"></i>This is no e-mail address</span>`,
          )}
          ${field(
            'Disabled',
            html`<input class="input" disabled value="Garden library" />
              <span class="hint">Only the owner can change it</span>`,
          )}
          ${field(
            'Category',
            html`<select class="input select">
              <option>Reading corner</option>
              <option>Shelves</option>
            </select>`,
          )}
          ${field(
            'Search',
            html`<span class="search-field"
              ><i class="icon-search"></i><input class="input" placeholder="Search" /><kbd>/</kbd></span
            >`,
          )}
          ${field('Large', html`<input class="input large" placeholder="Your e-mail address" />`)}
        </div>`,
      ),
      specimen(
        'Text that grows',
        6,
        html`<textarea
          class="input"
          aria-label="Notes"
          .value=${live('The shed needs a new roof before the shelves go in. It grows with its text.')}
        ></textarea>`,
      ),
      specimen(
        'What a form has to say',
        6,
        html`<ul class="messages error">
          <li><i class="icon-warning"></i>Please enter your email and password</li>
        </ul>`,
      ),
    ),
    place,
  );
}
