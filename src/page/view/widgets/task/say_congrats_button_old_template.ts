// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';

const longestName = 30;

/** The older face of the button that congratulates. Its words were never translated. */
export function drawSayCongratsOld(icon: TemplateResult, completerNames: readonly string[]): TemplateResult {
  const [first = '', ...others] = completerNames;
  const letters = Array.from(first);
  const isClipped = letters.length > longestName;
  const name = isClipped ? `${letters.slice(0, longestName - 1).join('')}…` : first;
  const rest = html`and
    <span title=${others.join(', ')}>${others.length} ${others.length > 1 ? 'others' : 'other'}</span>`;
  return html`<div class="say-congrats">
    ${icon}
    <span
      >Say congrats to <bdi title=${isClipped ? first : nothing}>${name}</bdi> ${others.length ? rest : nothing}</span
    >
  </div>`;
}
