/*
 * Draws a chip for each category of a template and lets a click put the board into it or take it
 * out. Nothing is kept here: the chosen ids are read from the board on each draw. A click hands
 * the complete new list to the form, which checks the right and marks the row.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { SettingsForm } from './form';

const categories = (): Record<string, string> => ({
  brainstorming: i18n.getSingular('Brainstorming'),
  planning: i18n.getSingular('Planning'),
  projects: i18n.getSingular('Projects'),
  meetings: i18n.getSingular('Meetings'),
  marketing: i18n.getSingular('Marketing'),
  education: i18n.getSingular('Education'),
  personal: i18n.getSingular('Personal'),
});

/** The shelves of the template gallery on which a template stands. One that is not ours is shown by its id. */
export function drawDocumentCategoryPicker(form: SettingsForm): TemplateResult {
  const name = 'documentCategoryIds';
  const chosen = form.board.getDocumentCategoryIds();
  // Later entries win in a Map, so our ids get their label and others keep the id: 'planning' and
  // 'x' are shown as 'Planning' and 'x'.
  const labels = new Map([...chosen.map((id) => [id, id] as const), ...Object.entries(categories())]);
  // Ours come first, in a fixed order, and a chosen one is not repeated.
  const ids = new Set([...Object.keys(categories()), ...chosen]);
  const toggle = (id: string): void =>
    form.set(name, chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
  const label = i18n.getSingular('Categories');
  return form.row(
    { name, label },
    html`<div class="document-categories" role="group" aria-label=${label}>
      ${[...ids].map(
        (id) =>
          html`<button
            type="button"
            class="chip filter ${chosen.includes(id) ? 'active' : ''}"
            aria-pressed=${chosen.includes(id)}
            ?disabled=${!form.may(name)}
            @click=${() => toggle(id)}
          >
            ${labels.get(id)}
          </button>`,
      )}
    </div>`,
  );
}
