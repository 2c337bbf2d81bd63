/*
 * Draws a search input and keeps one dropdown of results beneath it in step with the text. Typing
 * leads to #showResults after a short pause, a click or an arrow key at once; it opens the panel,
 * feeds the open one, or closes it when the text is blank. `#open` holds the popup and its panel
 * together and is emptied by the popup's own close handler, so every way of closing ends in the
 * same state. Keys from the field and from the panel go through the same #onKey.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { debounce } from '../../base/timing/debounce';
import type { EntityStore } from '../../collection/entities';
import { nextIndex } from '../../kit/menu';
import { openPopover, type Popup } from '../../kit/popover';
import { HomeSearchPanel } from '../home/home2_search_panel';

const placeholders: Readonly<Record<string, () => string>> = {
  all: () => i18n.getSingular('Search folders and boards'),
  folders: () => i18n.getSingular('Search folders and boards'),
  templates: () => i18n.getSingular('Search templates'),
  archive: () => i18n.getSingular('Search archived boards'),
};

/** Finds folders and boards by name; the results drop down while there is a text. */
export class SearchField extends View {
  readonly #search = debounce(() => this.#showResults(), 100);
  #open: { popup: Popup; panel: HomeSearchPanel } | undefined;

  constructor(private readonly options: { entityManager: EntityStore; contentType: string }) {
    super();
    this.el.className = 'search-field home-search';
    this.el.role = 'search';
    // A search still waiting would otherwise open a dropdown for a view that is gone.
    this.own(() => {
      this.#search.cancel();
      this.#open?.popup.close();
    });
  }

  get #field(): HTMLInputElement | null {
    return this.el.querySelector('input');
  }

  protected override template(): TemplateResult {
    const placeholder = placeholders[this.options.contentType]?.() ?? i18n.getSingular('Search boards');
    return html`<i class="icon-search"></i
      ><input
        class="input"
        autocomplete="off"
        placeholder=${placeholder}
        aria-label=${placeholder}
        @input=${() => this.#search()}
        @click=${() => this.#showResults()}
        @keydown=${(event: KeyboardEvent) => this.#onKey(event)}
      />`;
  }

  #showResults(): void {
    // A direct call makes the waiting one needless; left alone, it would run the same search
    // again.
    this.#search.cancel();
    const text = this.#field?.value.trim();
    if (!text) return this.#open?.popup.close();
    if (this.#open) return this.#open.panel.onSearchChanged(text);
    const panel = new HomeSearchPanel(this.options);
    panel.onSearchChanged(text);
    const popup = openPopover(panel.el, {
      anchor: this.el,
      placement: 'bottom-end',
      gap: 6,
      hasArrow: false,
      leavesFocus: true,
      className: 'home-search-results',
      label: i18n.getSingular('Search results'),
      onClose: () => {
        this.#open = undefined;
        // The body has the focus when the focused element has vanished, so the field takes it
        // back. A focus that went elsewhere on purpose is left there.
        if (document.activeElement === document.body) this.#field?.focus();
        panel.remove();
      },
    });
    // Without a popup the close handler has nothing to clean up, so the panel is removed here.
    if (!popup) return panel.remove();
    this.#open = { popup, panel };
    panel.on('view:closed', popup.close);
    panel.listenToDom(panel.el, 'keydown', (event) => this.#onKey(event));
  }

  #onKey(event: KeyboardEvent): void {
    const { key, target } = event;
    const field = this.#field;
    // While an input method is composing, Enter and the arrows belong to it.
    if (!field || event.isComposing) return;
    if (key === 'Tab') {
      // The focus returns to the field first and the default is not prevented, so the browser's
      // Tab moves on from the field rather than from a result about to disappear.
      field.focus();
      return this.#open?.popup.close();
    }
    const isInField = target === field;
    if (key !== 'ArrowDown' && key !== 'ArrowUp' && !(key === 'Enter' && isInField)) return;
    event.preventDefault();
    if (isInField) this.#showResults();
    // Collected after #showResults, so a panel opened by this very key is included.
    const stops = [field, ...(this.#open?.panel.el.querySelectorAll<HTMLElement>('.tab.active, .search-result') ?? [])];
    // Stop 0 is the field, 1 the active tab and 2 the first result, as long as one active tab
    // stands before the results.
    if (key === 'Enter') stops[2]?.click();
    else
      stops[
        nextIndex(
          key,
          stops.findIndex((stop) => stop === target),
          stops.length,
        ) ?? 0
      ]?.focus();
  }
}
