/*
 * Reads a spreadsheet's file and lets one column of addresses be chosen from it. A file, picked or
 * dropped, goes through read to a worker of its own; judge turns the worker's table into the next
 * State, and the template draws whatever state stands. Clicks in the preview change only the
 * column of that state. Users go out when the button is pressed, as 'event:addContacts' followed
 * by 'view:closed'.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { extensionOf } from '../../../shared/file_names';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';
import { clipPlain } from '../../base/text/clip';
import { chooseFiles, makeDropZone } from '../../kit/drop_zone';
import type { User } from '../../model/user';
import { addressUser } from '../members/invites';
import type { CsvTable } from './csv_table';

const MAX_NUMBER_COLUMNS_IN_CSV = 100;
/**
 * Cuts only what the preview shows; the addresses are taken from the table's own lists.
 */
const MAX_CELL_LENGTH = 40;

/**
 * The column counts from 0, while the labels show it from 1. A column picked by hand may hold no
 * address.
 */
type State =
  | { kind: 'empty' | 'reading' }
  | { kind: 'refused'; notice: string }
  | { kind: 'read'; table: CsvTable; column: number };

/** The column with the most addresses is chosen, the first one of equals. */
function judge(table: CsvTable | undefined): State {
  const refuse = (notice: string): State => ({ kind: 'refused', notice });
  if (!table) {
    return refuse(
      i18n.getSingular(
        'Something went wrong while processing the uploaded file. Please try again or try another file.',
      ),
    );
  }
  // The map is ordered by where an address was first met, not by column, hence the second
  // comparison: with 5 addresses each in columns 3 and 0, column 0 wins.
  const [best] = [...table.addresses].toSorted(([a, first], [b, second]) => second.length - first.length || a - b);
  if (!best) {
    return refuse(
      i18n.getSingular('There were no email addresses found in the uploaded file, please try another file.'),
    );
  }
  const [column, { length: numEmails }] = best;
  // Checking the fullest column is enough: no other one has more, so whichever is picked later
  // stays within the limit too. Exactly the limit is allowed.
  if (numEmails > conf.MAX_ALLOWED_INVITES) {
    return refuse(
      i18n.getSingular(
        'You cannot invite more than {{maxInvites}} emails. You are trying to add {{numEmails}} emails. Please remove some emails and try again.',
        { maxInvites: conf.MAX_ALLOWED_INVITES, numEmails },
      ),
    );
  }
  // Judges by the first row alone; where a later row is longer, the preview cuts it at the same
  // number.
  if ((table.firstRows[0]?.length ?? 0) > MAX_NUMBER_COLUMNS_IN_CSV) {
    return refuse(
      i18n.getSingular(
        'There are too many columns in the file. Please reduce the number of columns to {{maxColumns}}.',
        {
          maxColumns: MAX_NUMBER_COLUMNS_IN_CSV,
        },
      ),
    );
  }
  return { kind: 'read', table, column };
}

/** Takes the addresses from one column of a spreadsheet's file. */
export class InviteCSVUpload extends View<{ 'event:addContacts': [contacts: readonly User[]] }> {
  #state: State = { kind: 'empty' };
  #hovered: number | undefined;
  /**
   * Ends the latest reading, and also tells by its identity which reading that is.
   */
  #stopReading: (() => void) | undefined;

  constructor(private readonly options: { csvUploadText?: string | undefined } = {}) {
    super();
    this.el.className = 'invite-csv';
    this.own(makeDropZone(this.el, { onFiles: ([file]) => this.read(file) }));
  }

  /** The file that was chosen last counts. */
  read(file: File | undefined): void {
    if (!file || this.isRemoved) return;
    // Comes before the check of the name, so that a refused file also ends the reading of the one
    // before, whose table would otherwise replace the notice.
    this.#stopReading?.();
    if (!['csv', 'tsv'].includes(extensionOf(file.name))) {
      const notice = i18n.getSingular(
        "The file you have uploaded doesn't appear to be a CSV or TSV file. Only CSV or TSV files are supported.",
      );
      return this.#show({ kind: 'refused', notice });
    }
    const worker = new Worker(new URL('./csv_worker.ts', import.meta.url), { type: 'module' });
    const stop = (this.#stopReading = this.own(() => worker.terminate()));
    const finish = (table?: CsvTable): void => {
      // A reading that was overtaken is dropped: when b.csv is chosen while a.csv is still being
      // read, #stopReading belongs to b.csv and the answer for a.csv changes nothing.
      if (this.#stopReading !== stop) return;
      stop();
      this.#show(judge(table));
    };
    worker.addEventListener('message', ({ data }: MessageEvent<CsvTable | undefined>) => finish(data));
    // The worker answers with undefined when it can't read a file. This covers its failing
    // altogether, and both end in the same notice.
    worker.addEventListener('error', () => finish());
    worker.postMessage(file, []);
    // No answer can come in before this method has returned, so this state never covers up a
    // result.
    this.#show({ kind: 'reading' });
  }

  #show(state: State): void {
    this.#state = state;
    this.render();
  }

  #add(addresses: readonly string[]): void {
    // The people go first, since 'view:closed' makes the window around this view close.
    this.trigger('event:addContacts', addresses.map(addressUser));
    this.trigger('view:closed');
  }

  async #choose(): Promise<void> {
    // Without a file read returns at once, and what was shown before stays.
    const [file] = await chooseFiles({ accept: '.csv,.tsv', isMultiple: false });
    this.read(file);
  }

  protected override template(): TemplateResult {
    const state = this.#state;
    // Empty in all states but 'read', and for a column without addresses; the button is then
    // disabled and its label names no column.
    const addresses = (state.kind === 'read' && state.table.addresses.get(state.column)) || [];
    const label =
      state.kind === 'read' && addresses.length
        ? i18n.getPlural('Add 1 Email from Column {{column}}', 'Add {{count}} Emails from Column {{column}}', {
            count: addresses.length,
            column: state.column + 1,
          })
        : i18n.getSingular('Invite Emails');
    const description =
      this.options.csvUploadText ??
      i18n.getSingular(
        "Upload a CSV file containing a column of emails to quickly add large groups of people. Don't worry if your CSV file contains other columns, you'll be able to select the email column before any invites are sent out.",
      );
    return html`<p class="muted">${description}</p>
      <div class="drop-zone">
        <span>${i18n.getSingular('Drop a CSV or TSV file here')}</span>
        <button type="button" class="btn ${state.kind === 'reading' ? 'busy' : ''}" @click=${() => void this.#choose()}>
          <i class="icon-upload"></i>${i18n.getSingular('Choose a file')}
        </button>
      </div>
      ${state.kind === 'refused' ? html`<p class="messages error file-upload-notice" role="alert">${state.notice}</p>` : nothing}
      ${state.kind === 'read' ? this.#drawPreview(state.table, state.column) : nothing}
      <footer>
        <button type="button" class="btn btn-quiet" @click=${() => this.trigger('view:closed')}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button
          type="button"
          class="btn btn-primary invite-csv-upload-add"
          ?disabled=${!addresses.length}
          @click=${() => this.#add(addresses)}
        >
          ${label}
        </button>
      </footer>`;
  }

  #drawPreview(table: CsvTable, chosen: number): TemplateResult {
    const { firstRows, rowCount } = table;
    // With 100 rows of which 8 are held this is 92; at 0 the footer is hidden.
    const count = rowCount - firstRows.length;
    // A title above the table makes the first row the shortest.
    const width = Math.min(MAX_NUMBER_COLUMNS_IN_CSV, Math.max(...firstRows.map(({ length }) => length)));
    const columns = Array.from({ length: width }, (_, column) => column);
    const looks = (column: number): unknown =>
      classMap({ 'cell-selected': column === chosen, 'cell-hovered': column === this.#hovered });
    // A click on the footer or between cells gives undefined, which keeps the chosen column.
    // Clicks on the header's buttons bubble up to the table, so the buttons need no handler of
    // their own.
    const columnOf = ({ target }: Event): number | undefined =>
      target instanceof Element ? target.closest<HTMLTableCellElement>('tbody td, th')?.cellIndex : undefined;
    const hover = (column?: number): void => {
      this.#hovered = column;
      this.render();
    };
    return html`<div class="invite-csv-preview">
      <table
        @click=${(event: Event) => this.#show({ kind: 'read', table, column: columnOf(event) ?? chosen })}
        @pointerover=${(event: Event) => hover(columnOf(event))}
        @pointerleave=${() => hover()}
      >
        <thead>
          <tr>
            ${columns.map(
              (column) =>
                html`<th class=${looks(column)}>
                  <button type="button" aria-pressed=${column === chosen}>
                    ${i18n.getSingular('Column {{index}}', { index: column + 1 })}
                  </button>
                </th>`,
            )}
          </tr>
        </thead>
        <tbody>
          ${firstRows.map(
            (row) =>
              html`<tr>
                ${columns.map(
                  (column) =>
                    html`<td class=${looks(column)} dir="auto">${clipPlain(row[column] ?? '', MAX_CELL_LENGTH)}</td>`,
                )}
              </tr>`,
          )}
        </tbody>
        <tfoot ?hidden=${!count}>
          <tr>
            <td colspan=${width}>
              ${i18n.getPlural('plus 1 additional row not shown', 'plus {{count}} additional rows not shown', { count })}
            </td>
          </tr>
        </tfoot>
      </table>
    </div>`;
  }
}
