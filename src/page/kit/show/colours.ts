import { html, render } from 'lit-html';
import { specimen, specimens } from './specimen';

const roles =
  'desk surface sunken line control muted text ink accent accent-soft accent-line danger success warning news star'.split(
    ' ',
  );
const hues = 'Amber,Orange,Red,Light orange,Green,Teal,Purple,Magenta,Sky blue,Blue,Light grey,Dark grey'.split(',');
const swatch = 'height: 44px; margin-bottom: 6px; border-radius: 10px; box-shadow: inset 0 0 0 1px rgb(17 44 38 / 0.1)';

export function show(place: HTMLElement): void {
  render(
    specimens(
      specimen(
        'Colour roles',
        12,
        html`<div style="display: grid; grid-template-columns: repeat(8, 1fr); gap: 12px 10px">
          ${roles.map(
            (role) =>
              html`<div class="small muted">
                <div style="${swatch}; background: var(--${role})"></div>
                ${role}
              </div>`,
          )}
        </div>`,
      ),
      specimen(
        'Category hues',
        12,
        html`<div style="display: grid; grid-template-columns: repeat(6, 1fr); gap: 12px">
          ${hues.map(
            (name, index) =>
              html`<div
                class="hue-${index + 1}"
                style="display: grid; border-radius: 12px; overflow: hidden; font: var(--type-tiny); text-align: center"
              >
                ${[
                  ['soft', 'soft', 'text'],
                  ['line', 'line', 'text'],
                  [name, 'full', 'on'],
                ].map(
                  ([label, ground, text]) =>
                    html`<span style="padding: 10px 0; background: var(--hue-${ground}); color: var(--hue-${text})"
                      >${label}</span
                    >`,
                )}
              </div>`,
          )}
        </div>`,
        'One class, hue-N, on the outermost element; the rest follows from it.',
      ),
      specimen(
        'Interface',
        6,
        html`<div class="stack" style="gap: 8px">
          <p style="font: var(--type-display); letter-spacing: -0.02em">Display 28</p>
          <p style="font: var(--type-title); letter-spacing: -0.015em">Title 20</p>
          <p style="font: var(--type-heading)">Heading 16</p>
          <p>Body 14. Ask Noor about the permit.</p>
          <p style="font: var(--type-strong)">Strong 14. Reading corner</p>
          <p class="small muted">Small 12.5. Last opened 2 hours ago</p>
          <p class="label">Label 12.5. Due date</p>
        </div>`,
      ),
      specimen(
        'On maps and boards',
        6,
        html`<div class="stack" style="gap: 8px">
          ${[24, 18, 14].map(
            (size) => html`<p style="font: 400 ${size}px/${size + 6}px var(--font-canvas)">Canvas ${size}</p>`,
          )}
        </div>`,
      ),
    ),
    place,
  );
}
