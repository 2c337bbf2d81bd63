/*
 * Draws a search field over a list of rows and keeps one row marked for the keyboard. A host hands
 * in rows through setRows, which filters them by the typed words, works out the marked index and
 * renders; typing takes the same path with the rows kept from last time. Arrows and pointer moves
 * only shift the mark. Enter or a click announces "view:closed" and then runs the row, so closing
 * is left to whoever listens.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { View } from '../../base/halvoran/view';
import { plainLetters } from '../../base/text/util';
import { nextIndex } from '../../kit/menu';
import { drawSpinner } from '../common/states';

export interface EntityRow {
  /** Of the board that it opens. */
  boardId?: string;
  name: string;
  /** Stands before the name. */
  mark: unknown;
  heading?: string | undefined;
  /** It stands further down as well: a search finds it there. */
  isRepeated?: boolean;
  isChosen: boolean;
  /** It is no find: it stays during a search, and Enter passes it by. */
  isAlwaysShown?: boolean;
  isDisabled?: boolean;
  run: () => void;
}

let lastId = 0;

/** A search field over rows. The focus stays in the field; the arrows and Enter work the rows. */
export class EntityList extends View {
  readonly #id = `entity-list-${++lastId}`;
  #rows: readonly EntityRow[] = [];
  #shown: readonly EntityRow[] = [];
  #words: readonly string[] = [];
  /**
   * An index into #shown, not into #rows. Undefined asks setRows to pick the mark afresh; after
   * setRows it is a number, 0 even when no row is shown.
   */
  #active: number | undefined;
  #isComing = false;

  constructor(
    private readonly placeholder: string,
    private readonly nothingFound: string,
  ) {
    super();
    this.el.className = 'popover entity-picker-list';
    this.el.role = 'dialog';
    this.el.ariaLabel = placeholder;
  }

  /** While more rows are on their way, it says so. */
  setRows(rows: readonly EntityRow[], isComing = false): void {
    const wasComing = this.#isComing;
    // Must be read before #shown is replaced below, since the index belongs to the old list.
    const former = this.#active === undefined ? undefined : this.#shown[this.#active];
    this.#rows = rows;
    this.#isComing = isComing;
    const isFound = ({ name, isRepeated, isAlwaysShown }: EntityRow): boolean =>
      isAlwaysShown || (!isRepeated && this.#words.every((word) => plainLetters(name).includes(word)));
    this.#shown = this.#words.length ? rows.filter(isFound) : rows;
    const first = (row: EntityRow): boolean => (this.#words.length ? !row.isAlwaysShown : row.isChosen);
    // The marked row is sought by name and choice, not by identity, as a host may build new row
    // objects each time. Without a former row, the first find or the chosen row is taken. A row
    // that is gone gives -1, which the clamp turns into 0: with 4 rows, max(0, min(-1, 3)) is 0.
    const held =
      former && this.#shown.findIndex(({ name, isChosen }) => name === former.name && isChosen === former.isChosen);
    const active = held ?? this.#shown.findIndex(first);
    this.#active = Math.max(0, Math.min(active, this.#shown.length - 1));
    this.render();
    if (wasComing) this.showActive();
  }

  showActive(): void {
    this.el.querySelector('.menu-item.hover')?.scrollIntoView({ block: 'nearest' });
  }

  protected override template(): TemplateResult {
    // Cancelling mousedown on the rows keeps the focus in the input, so the marked row is told
    // through aria-activedescendant. That is left out for an empty list, where index 0 has no
    // element.
    return html`<div class="search-field">
        <i class="icon-search"></i>
        <input
          class="input"
          role="combobox"
          dir="auto"
          autocomplete="off"
          placeholder=${this.placeholder}
          aria-label=${this.placeholder}
          aria-expanded="true"
          aria-controls=${this.#id}
          aria-activedescendant=${this.#shown.length ? `${this.#id}-${this.#active}` : nothing}
          @input=${this.#onInput}
          @keydown=${this.#onKey}
        />
      </div>
      <div
        class="rows"
        role="listbox"
        id=${this.#id}
        aria-label=${this.placeholder}
        @mousedown=${(event: Event) => event.preventDefault()}
      >
        ${this.#shown.map((row, index) => this.#drawRow(row, index))}
      </div>
      ${this.#drawState()}`;
  }

  #drawState(): unknown {
    // Rows that are always shown don't count as finds, so the text can stand below them.
    const isEmpty = !this.#shown.some((row) => !row.isAlwaysShown);
    if (!this.#isComing && !isEmpty) return nothing;
    return html`<p class="muted nothing" role="status">
      ${this.#isComing ? drawSpinner('small') : this.nothingFound}
    </p>`;
  }

  #drawRow(row: EntityRow, index: number): TemplateResult {
    const { heading, isChosen, isDisabled = false } = row;
    // A heading is drawn where it differs from that of the row before: rows under A, A, B get one
    // at 0 and one at 2. A search mixes what is left, so it drops them.
    const hasHeading = heading && heading !== this.#shown[index - 1]?.heading && !this.#words.length;
    return html`${hasHeading ? html`<p class="menu-title" role="presentation">${heading}</p>` : nothing}
      <div
        class=${classMap({ 'menu-item': true, hover: index === this.#active, chosen: isChosen, refused: isDisabled })}
        id="${this.#id}-${index}"
        data-id=${row.boardId ?? nothing}
        role="option"
        aria-selected=${isChosen}
        aria-disabled=${isDisabled || nothing}
        @pointermove=${() => this.#activate(index)}
        @click=${() => this.#choose(row)}
      >
        ${row.mark}<span class="clip" dir="auto">${row.name}</span
        >${isChosen ? html`<i class="icon-check end"></i>` : nothing}
      </div>`;
  }

  #activate(index: number | undefined): void {
    // Spares a render for each pointermove within the row that is marked already.
    if (index === undefined || index === this.#active) return;
    this.#active = index;
    this.render();
  }

  #choose(row: EntityRow | undefined): void {
    if (!row) return;
    this.trigger('view:closed');
    row.run();
  }

  readonly #onInput = ({ target }: Event): void => {
    if (!(target instanceof HTMLInputElement)) return;
    // So the field stays where it is while the words narrow the list.
    if (!this.#words.length) this.el.style.setProperty('--least-height', `${this.el.offsetHeight}px`);
    // Each word must occur somewhere in the name, in any order: "plan new" finds "New plan", as
    // long as plainLetters evens out the case in both.
    this.#words = plainLetters(target.value).split(/\s+/).filter(Boolean);
    // Forgets the mark, so that setRows goes to the first find instead of holding on to the former
    // row.
    this.#active = undefined;
    this.setRows(this.#rows, this.#isComing);
    this.showActive();
  };

  readonly #onKey = (event: KeyboardEvent): void => {
    // While an input method is composing, Enter and the arrows belong to it and must not choose a
    // row.
    if (event.isComposing || !['Enter', 'ArrowDown', 'ArrowUp'].includes(event.key)) return;
    event.preventDefault();
    const active = this.#active ?? 0;
    if (event.key === 'Enter') return this.#choose(this.#shown[active]);
    this.#activate(nextIndex(event.key, active, this.#shown.length));
    this.showActive();
  };
}
