import { html, nothing, type TemplateResult } from 'lit-html';

/** One thing that the development page shows, over so many of twelve columns. */
export function specimen(title: string, columns: number, content: unknown, note?: string): TemplateResult {
  return html`<section class="specimen" style="grid-column: span ${columns}">
    <h3>${title}</h3>
    ${note ? html`<p class="note">${note}</p>` : nothing}${content}
  </section>`;
}

export const specimens = (...all: TemplateResult[]): TemplateResult => html`<div class="specimens">${all}</div>`;
