import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isEqual, isRecord } from '../../../shared/json';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Dialog } from '../../base/overlay/dialog';
import { drawCancelButton, drawCloseButton, onSubmit, typedIn } from '../common/dialog_parts';
import { editItem, mayUpdate } from '../entity/item';
import type { ItemContext } from '../paper_item/context';

export interface Citation {
  title: string;
  /** With semicolons between them. */
  authors: string;
  year: string;
  address: string;
}

const recordOf = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export function readCitation(data: unknown): Citation {
  const { title, author, issued, URL: address } = recordOf(recordOf(data)['csl']);
  const names = listOf(author)
    .map(recordOf)
    .map(({ literal, family, given }) => textOf(literal) || [family, given].map(textOf).filter(Boolean).join(', '));
  const [year] = listOf(listOf(recordOf(issued)['date-parts'])[0]);
  return { title: textOf(title), authors: names.join('; '), year: textOf(year), address: textOf(address) };
}

/** What the form does not show, or shows unchanged, stays as it is stored. */
export function writeCitation(data: unknown, citation: Citation): Record<string, unknown> {
  const { title, authors, year, address } = citation;
  const [stored, before] = [recordOf(data), readCitation(data)];
  const author = authors.split(';').flatMap((name) => {
    const [family = '', given] = name.split(',').map((part) => part.trim());
    return family ? { family, ...(given && { given }) } : [];
  });
  const csl = {
    ...recordOf(stored['csl']),
    title,
    URL: address,
    ...(authors !== before.authors && { author }),
    ...(year !== before.year && { issued: { 'date-parts': year ? [[Number(year)]] : [] } }),
  };
  const type = textOf(stored['type']) || 'apa';
  const lead = [authors, year && `(${year})`].filter(Boolean).join(' ');
  const full = [lead, title, address].filter(Boolean).join('. ');
  return { ...stored, csl, references: { [type]: { full } }, type };
}

/** The form of one citation that is attached to an item. */
export class EditCitation extends Dialog {
  readonly #citation: Citation;

  constructor(
    private readonly context: ItemContext,
    private readonly attachmentId: string,
  ) {
    super();
    this.#citation = readCitation(context.model.getAttachment(attachmentId)?.data);
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.context;
    const mayEdit = mayUpdate(entityManager, model, 'attachments/update');
    const field = (name: keyof Citation, label: string, placeholder = '', pattern = '.*'): TemplateResult =>
      html`<label class="field">
        <span class="label">${label}</span>
        <input
          class="input"
          name=${name}
          autocomplete="off"
          placeholder=${placeholder}
          pattern=${pattern}
          ?required=${name === 'title'}
          ?readonly=${!mayEdit}
          value=${this.#citation[name]}
          @input=${(event: Event) => (this.#citation[name] = typedIn(event).trim())}
        />
      </label>`;
    return html`<form class="modal edit-citation" @submit=${onSubmit(() => mayEdit && this.#save())}>
      <header>
        <h2>${i18n.getSingular('Citation')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        ${field('title', i18n.getSingular('Title'))}
        ${field('authors', i18n.getSingular('Authors'), i18n.getSingular('Surname, First name; Surname, First name'))}
        ${field('year', i18n.getSingular('Year'), '', '\\d{1,4}')} ${field('address', i18n.getSingular('Web address'))}
      </div>
      <footer>
        ${drawCancelButton()}<button class="btn btn-primary" ?disabled=${!mayEdit}>${i18n.getSingular('Save')}</button>
      </footer>
    </form>`;
  }

  #save(): void {
    const { entityManager, model } = this.context;
    const entry = model.getAttachment(this.attachmentId);
    if (entry && !model.isDeleted() && !isEqual(readCitation(entry.data), this.#citation)) {
      const data = writeCitation(entry.data, this.#citation);
      editItem(
        entityManager,
        model,
        new PatchBuilder().updateByObject('attachments', { _id: entry._id }, 'data', data),
      );
    }
    this.close();
  }
}
