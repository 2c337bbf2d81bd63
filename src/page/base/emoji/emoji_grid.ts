import { html, nothing, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import {
  colonsOf,
  type Emoji,
  emojiAddress,
  emojiPlace,
  type EmojiGroup,
  emojiGroups,
  emojiOfGroup,
  findEmojiByName,
  type PickedEmoji,
  searchEmoji,
} from './catalogue';

const titles: Readonly<Record<EmojiGroup, readonly [title: string, sign: string]>> = {
  'smileys-emotion': ['Smileys and emotion', '😀'],
  'people-body': ['People and body', '👋'],
  'animals-nature': ['Animals and nature', '🐻'],
  'food-drink': ['Food and drink', '🍎'],
  'travel-places': ['Travel and places', '🚗'],
  activities: ['Activities', '⚽'],
  objects: ['Objects', '💡'],
  symbols: ['Symbols', '💜'],
  flags: ['Flags', '🏁'],
};

/** Emoji to a row, as in the style sheet. */
const columns = 9;
/** Somewhat more than is in sight at once. */
const drawnAtOnce = 9 * columns;
/** Whoever sees so many goes on typing. */
const mostFound = 12 * columns;

const picture = (native: string): TemplateResult =>
  html`<img class="emoji" src=${emojiAddress(native)} alt=${native} draggable="false" />`;

/** As text, which comes into the page several times quicker than a template for each cell. */
const cells = (all: readonly Emoji[]): string =>
  all
    .map((emoji) => {
      const { label, names } = emoji;
      const image = `<svg class="emoji" aria-hidden="true"><use href="${escapeHtml(emojiPlace(emoji))}"/></svg>`;
      return `<button type="button" tabindex="-1" title="${escapeHtml(label)}" data-emoji="${names[0]}">${image}</button>`;
    })
    .join('');

/** Its cells come in when it is scrolled near; their room is kept until then. */
const emptyGroup = (group: EmojiGroup): string => {
  const title = escapeHtml(i18n.getSingular(titles[group][0]));
  const count = emojiOfGroup(group).length;
  const parts = Array.from({ length: Math.ceil(count / drawnAtOnce) }, (_, part) => {
    const from = part * drawnAtOnce;
    const rows = Math.ceil(Math.min(count - from, drawnAtOnce) / columns);
    return `<div class="emoji-cells" data-from="${from}" style="--rows: ${rows}"></div>`;
  });
  return `<section data-group="${group}" aria-label="${title}"><h3>${title}</h3>${parts.join('')}</section>`;
};

const fill = (part: HTMLElement): void => {
  const group = emojiGroups.find((name) => part.closest(`[data-group="${name}"]`));
  if (!group || part.childElementCount) return;
  const from = Number(part.dataset['from']);
  part.innerHTML = cells(emojiOfGroup(group).slice(from, from + drawnAtOnce));
};

/** All emoji by group, with a search. It calls `onPick` and leaves it to its owner to close. */
export class EmojiGrid {
  readonly el = document.createElement('div');
  readonly #onPick: (emoji: PickedEmoji) => void;
  readonly #all = document.createElement('div');
  readonly #found = document.createElement('div');
  #query = '';
  #group: EmojiGroup = 'smileys-emotion';

  constructor(onPick: (emoji: PickedEmoji) => void) {
    this.#onPick = onPick;
    this.el.className = 'emoji-grid';
    this.el.addEventListener('click', (event) => this.#onClick(event));
    this.el.addEventListener('keydown', (event) => this.#onKeyDown(event));
    this.#all.innerHTML = emojiGroups.map(emptyGroup).join('');
    this.#draw();
    void this.#fillParts();
  }

  /** Begins anew, with all emoji and the caret in the search. */
  start(): void {
    this.#search('');
    this.#field?.focus({ preventScroll: true });
  }

  get #field(): HTMLInputElement | null {
    return this.el.querySelector('input');
  }

  get #list(): HTMLElement | null {
    return this.el.querySelector('.emoji-list');
  }

  #draw(): void {
    const isSearching = this.#query.trim() !== '';
    // It takes no room, but is still laid out when it comes back.
    this.#all.style.contentVisibility = isSearching ? 'hidden' : '';
    render(
      html`
        <label class="search-field">
          <i class="icon-search"></i>
          <input
            class="input"
            role="searchbox"
            .value=${live(this.#query)}
            placeholder=${i18n.getSingular('Search emoji')}
            aria-label=${i18n.getSingular('Search emoji')}
            autocomplete="off"
            spellcheck="false"
            @input=${(event: Event) => event.target instanceof HTMLInputElement && this.#search(event.target.value)}
          />
        </label>
        <nav class="emoji-groups" aria-label=${i18n.getSingular('Emoji groups')} ?hidden=${isSearching}>
          ${emojiGroups.map((group) => this.#drawTab(group))}
        </nav>
        <div class="emoji-list" @scroll=${() => this.#onScroll()}>
          ${this.#all}${isSearching ? this.#found : nothing}
        </div>
      `,
      this.el,
    );
  }

  #drawTab(group: EmojiGroup): TemplateResult {
    const [title, sign] = titles[group];
    return html`<button
      type="button"
      class=${group === this.#group ? 'active' : ''}
      title=${i18n.getSingular(title)}
      data-placement="bottom"
      aria-current=${group === this.#group}
      data-show-group=${group}
    >
      ${picture(sign)}
    </button>`;
  }

  /** What is in sight comes at once, the first of the other groups in pauses: a search shows emoji of each. */
  async #fillParts(): Promise<void> {
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (!isIntersecting || !(target instanceof HTMLElement)) continue;
          observer.unobserve(target);
          fill(target);
        }
      },
      { root: this.#list, rootMargin: '400px' },
    );
    for (const part of this.#all.querySelectorAll('.emoji-cells')) observer.observe(part);
    for (const part of this.#all.querySelectorAll<HTMLElement>('[data-from="0"]')) {
      fill(part);
      await new Promise((resolve) => requestIdleCallback(resolve));
    }
  }

  #search(query: string): void {
    this.#query = query;
    const found = query.trim() ? searchEmoji(query).slice(0, mostFound) : [];
    this.#found.innerHTML = found.length
      ? `<div class="emoji-cells">${cells(found)}</div>`
      : `<p class="muted">${escapeHtml(i18n.getSingular('No emoji found'))}</p>`;
    this.#draw();
    this.#list?.scrollTo(0, 0);
  }

  #onScroll(): void {
    const list = this.#list;
    if (!list || this.#query.trim()) return;
    const top = list.getBoundingClientRect().top + 40;
    const shown = emojiGroups.findLast(
      (group) => (this.#section(group)?.getBoundingClientRect().top ?? top + 1) <= top,
    );
    if (!shown || shown === this.#group) return;
    this.#group = shown;
    this.#draw();
  }

  #section(group: EmojiGroup): Element | null {
    return this.el.querySelector(`section[data-group="${group}"]`);
  }

  #onClick(event: Event): void {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    if (!button) return;
    const group = emojiGroups.find((name) => name === button.dataset['showGroup']);
    if (group) this.#section(group)?.scrollIntoView({ block: 'start' });
    else this.#pick(button);
  }

  #pick(button: HTMLElement): void {
    const emoji = findEmojiByName(button.dataset['emoji'] ?? '');
    if (emoji) this.#onPick({ native: emoji.native, colons: colonsOf(emoji) });
  }

  /** The arrows walk through the grid from the search on; Enter takes the first that was found. */
  #onKeyDown(event: KeyboardEvent): void {
    const { target, key } = event;
    if (event.isComposing || !(target instanceof HTMLElement)) return;
    const rows = this.#rowsNear(target);
    const isSearch = target === this.#field;
    const first = rows[0]?.[0];
    if (isSearch && key === 'Enter' && this.#query.trim() && first) this.#pick(first);
    else {
      const isFirstRow = rows[0]?.includes(target);
      const next = isSearch
        ? key === 'ArrowDown' && first
        : isFirstRow && key === 'ArrowUp'
          ? this.#field
          : stepFrom(rows, target, key);
      if (!next) return;
      next.focus();
    }
    event.preventDefault();
    event.stopPropagation();
  }

  /** Those of the part that has the focus and of its neighbours, or the first. A key that is held down comes before the pictures. */
  #rowsNear(focused: HTMLElement): HTMLElement[][] {
    const shown = this.#query.trim() ? this.#found : this.#all;
    const parts = [...shown.querySelectorAll<HTMLElement>('.emoji-cells')];
    const index = parts.findIndex((part) => part.contains(focused));
    return parts.slice(Math.max(index - 1, 0), index + 2).flatMap((part) => {
      fill(part);
      const cells = [...part.querySelectorAll('button')];
      return Array.from({ length: Math.ceil(cells.length / columns) }, (_, row) =>
        cells.slice(row * columns, (row + 1) * columns),
      );
    });
  }
}

/** Where an arrow key leads; nowhere for other keys. The last row of a group may be short. */
function stepFrom(rows: readonly (readonly HTMLElement[])[], from: HTMLElement, key: string): HTMLElement | undefined {
  const row = rows.findIndex((cells) => cells.includes(from));
  const column = rows[row]?.indexOf(from) ?? -1;
  if (column < 0) return undefined;
  const inRow = (cells: readonly HTMLElement[] = []): HTMLElement | undefined => cells[column] ?? cells.at(-1);
  switch (key) {
    case 'ArrowRight':
      return rows[row]?.[column + 1] ?? rows[row + 1]?.[0];
    case 'ArrowLeft':
      return column > 0 ? rows[row]?.[column - 1] : rows[row - 1]?.at(-1);
    case 'ArrowDown':
      return inRow(rows[row + 1]);
    case 'ArrowUp':
      return inRow(rows[row - 1]);
    default:
      return undefined;
  }
}
