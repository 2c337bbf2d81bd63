import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { clipPlain } from '../../base/text/clip';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { segmented, tabs } from '../../kit/tabs';
import type { ShellEntityManager } from '../app/contracts';
import type { HeaderPanelEvents } from '../header/panels';
import { type SearchKind, SearchResults } from './results';

export interface SearchOptions {
  entityManager: ShellEntityManager;
  /** Without tabs and scope. */
  taskResultsOnly?: boolean | undefined;
  /** The host answers clicks on the cards. */
  noClick?: boolean | undefined;
  ignoreList?: readonly string[] | undefined;
  placeholder?: string | undefined;
}

const inTasks = (area: string): string => i18n.getSingular('Search for tasks in {{area}}', { area });

/** What can be on screen, and what is searched within it. */
const places = {
  PLANNER: { kind: 'TASK', placeholder: inTasks },
  PROJECT: { kind: 'TASK', placeholder: inTasks },
  PAPER: {
    kind: 'PAPER_ITEM',
    placeholder: (area: string) => i18n.getSingular('Search for branches in {{area}}', { area }),
  },
  PROJECT_BOARD: {
    kind: 'PROJECT_BOARD_ITEM',
    placeholder: (area: string) => i18n.getSingular('Search for objects in in {{area}}', { area }),
  },
} as const;
interface OpenPlace {
  type: keyof typeof places;
  id: string | undefined;
}
const isPlace = (type: string | undefined): type is OpenPlace['type'] =>
  type !== undefined && Object.hasOwn(places, type);

const tabChoices = (): { id: SearchKind; label: string }[] => [
  { id: 'TASK', label: i18n.getSingular('Tasks') },
  { id: 'PAPER_ITEM', label: i18n.getSingular('Branches') },
  { id: 'PROJECT_BOARD_ITEM', label: i18n.getSingular('Whiteboards') },
];

const restMs = 300;

/** Finds tasks, branches and whiteboard elements while one types. */
export class Search extends View<HeaderPanelEvents & { 'view:change': [] }> {
  readonly #input = document.createElement('input');
  readonly #lists: ReadonlyMap<SearchKind, SearchResults>;
  #kind: SearchKind = 'TASK';
  #open: OpenPlace | undefined;
  /** None while it searches everywhere. */
  #scope: OpenPlace | undefined;
  #text = '';
  #hasSearched = false;
  #dropPending: (() => void) | undefined;

  constructor(private readonly options: SearchOptions) {
    super();
    this.el.className = 'search-panel';
    this.el.role = 'search';
    this.el.ariaLabel = i18n.getSingular('Search');
    Object.assign(this.#input, { className: 'input large search-form-input', autocomplete: 'off', spellcheck: false });
    const kinds: SearchKind[] = options.taskResultsOnly ? ['TASK'] : ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM'];
    const drawOthers = (): unknown => (this.#hasTabs ? this.#drawOthers() : nothing);
    this.#lists = new Map(
      kinds.map((type) => [type, this.addView(type, new SearchResults({ ...options, type, drawOthers }))]),
    );
    for (const list of this.#lists.values()) this.listenTo(list, 'view:change', () => this.trigger('view:change'));
    this.listenToDom(this.#input, 'input', () => this.#onInput());
    this.listenToDom(this.el, 'keydown', (event) => this.#onKeydown(event));
    this.listenToDom(this.el, 'click', ({ target }) => {
      if (options.noClick || !(target instanceof Element) || !target.closest('.search-result')) return;
      // The hit has opened what it shows: the panel would lie over that.
      this.trigger('event:hide');
    });
    this.initTooltips();
  }

  /** What stands in the box, trimmed. */
  get text(): string {
    return this.#text;
  }

  setOpenEntity(type?: string, id?: string): void {
    if (type === this.#open?.type && id === this.#open?.id) return;
    this.#open = isPlace(type) && !this.options.taskResultsOnly ? { type, id } : undefined;
    if (this.#scope) this.#setScope(this.#open);
    this.requestRender();
  }

  show(): void {
    this.#input.focus();
  }

  /** Tab and scope stay for the next time. */
  hide(): void {
    this.#input.value = '';
    this.#onInput();
  }

  clearSearch(): void {
    this.hide();
    this.#input.focus();
  }

  #onInput(): void {
    const text = this.#input.value.trim();
    this.requestRender();
    if (text === this.#text) return;
    this.#text = text;
    this.#dropPending?.();
    this.#dropPending = text ? this.after(restMs, () => this.#search()) : undefined;
    if (text) return;
    this.#hasSearched = false;
    for (const list of this.#lists.values()) list.clearResults();
  }

  #search(): void {
    this.#dropPending?.();
    this.#dropPending = undefined;
    this.requestRender();
    if (!this.#text) return;
    sendWebEvent('Search', 'Searched');
    this.#hasSearched = true;
    for (const [kind, list] of this.#lists) {
      if (kind === this.#kind) list.search(this.#text, this.#scope);
      else list.maybeClearResults(this.#text);
    }
  }

  #setScope(scope: OpenPlace | undefined): void {
    this.#scope = scope;
    for (const list of this.#lists.values()) list.clearResults();
    this.#openTab(scope ? places[scope.type].kind : this.#kind);
  }

  #openTab(kind: SearchKind): void {
    this.#kind = kind;
    this.#search();
    this.trigger('view:change');
  }

  /** The arrows lead from the box through the hits and back. Escape empties the box before it closes the panel. */
  #onKeydown(event: KeyboardEvent): void {
    const { key, target } = event;
    if (event.isComposing || event.altKey) return;
    const stops = [this.#input, ...this.el.querySelectorAll<HTMLElement>('.search-result')];
    const at = stops.findIndex((stop) => stop === target);
    if (key === 'Escape' && this.#input.value) this.clearSearch();
    else if (key === 'Enter' && at === 0) this.#search();
    else if (key === 'ArrowDown' && at >= 0) stops[at + 1]?.focus();
    else if (key === 'ArrowUp' && at > 0) stops[at - 1]?.focus();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  #nameOf({ type, id }: OpenPlace): string {
    if (type === 'PLANNER') return i18n.getSingular('My Planner');
    return this.options.entityManager.getCollection(type).get(id)?.getName() || i18n.getSingular('Current View');
  }

  protected override template(): TemplateResult {
    const scope = this.#scope;
    const placeholder = scope
      ? places[scope.type].placeholder(this.#nameOf(scope))
      : (this.options.placeholder ?? i18n.getSingular('Search your boards'));
    Object.assign(this.#input, { placeholder, ariaLabel: placeholder });
    return html`<div class="search-header">
        <div class="search-field">
          <i class="icon-search"></i>${this.#input}
          <button
            type="button"
            class="btn btn-quiet btn-icon small"
            aria-label=${i18n.getSingular('Clear')}
            ?hidden=${!this.#input.value}
            @click=${() => this.clearSearch()}
          >
            <i class="icon-close"></i>
          </button>
        </div>
        ${this.#open ? this.#drawScopes(this.#open) : nothing}
      </div>
      ${this.#hasTabs ? this.#drawTabs() : nothing} ${this.#hasSearched ? this.slot(this.#kind) : nothing}`;
  }

  #drawScopes(open: OpenPlace): TemplateResult {
    const title = this.#nameOf(open);
    const choices = [
      { id: 'everywhere', label: i18n.getSingular('Everywhere') },
      { id: 'entity', label: clipPlain(title, 40), title },
    ];
    const choose = (id: string): void => this.#setScope(id === 'entity' ? open : undefined);
    return segmented(choices, this.#scope ? 'entity' : 'everywhere', choose, i18n.getSingular('Where to search'));
  }

  get #hasTabs(): boolean {
    return !this.#scope && !this.options.taskResultsOnly;
  }

  #drawTabs(): TemplateResult {
    return tabs(tabChoices(), this.#kind, (kind) => this.#openTab(kind), i18n.getSingular('What to search'));
  }

  /** Only the open tab searches: what one looks for may stand under another. */
  #drawOthers(): TemplateResult {
    const open = (kind: SearchKind) => (): void => {
      this.#openTab(kind);
      this.#input.focus();
    };
    const others = tabChoices().filter(({ id }) => id !== this.#kind);
    return html`<p class="other-tabs">
      ${others.map(
        ({ id, label }) =>
          html`<button type="button" class="link" @click=${open(id)}>
            ${i18n.getSingular('Search in {{area}}', { area: label })}
          </button>`,
      )}
    </p>`;
  }
}
