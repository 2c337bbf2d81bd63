import { searchable } from '../../shared/search_text';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { Emitter } from '../base/halvoran/emitter';
import { i18n } from '../../shared/i18n/current';
import { EndMark } from './end_mark';
import { nextIndex } from './menu';
import { openPopup, type Popup } from './popover';
import { findMatches, type Match, splitPasted, type TokenOption } from './token_matches';

export type { TokenOption } from './token_matches';

export interface TokenInputOptions<T extends TokenOption> {
  options: readonly T[];
  /** The ids chosen at the beginning. */
  selected?: readonly string[];
  /** Headings of the list in their order; options name theirs by `group`. */
  groups?: readonly { id: string; label: string }[];
  placeholder?: string;
  label?: string;
  /** What the typed text is looked for in, in place of the name. */
  searchText?: (option: T) => string;
  /** How an option looks in the list, and how one that is chosen looks in the field. */
  row?: (option: T) => TemplateResult | Element | string;
  token?: (option: T) => TemplateResult | Element | string;
  /** Turns typed text into an option of its own. */
  create?: {
    /** Answers nothing where the text makes no option. */
    make: (text: string) => T | undefined;
    row?: (text: string) => TemplateResult | string;
    /** Also when the focus leaves the field. */
    isOnBlur?: boolean;
    /** It stands before the matches, so that Enter takes what was typed. */
    isFirst?: boolean;
    /** Names that differ only in case stand for different things. */
    matchesCase?: boolean;
  };
  /** Where pasted text is cut into several; without one it is typed text. */
  separator?: RegExp;
  /** Chosen options are told and not kept in the field. */
  keepsNone?: boolean;
  /** The list stays open after a choice. */
  staysOpen?: boolean;
  /** The list does not float: it always stands in this element. */
  listPlace?: HTMLElement;
  /** Said when the list is empty. */
  nothingText?: (typed: string) => string;
  /** Once something is typed, Tab chooses as Enter does. */
  choosesOnTab?: boolean;
  isDisabled?: boolean;
}

export interface TokenInputEvents<T> {
  add: [id: string, option: T];
  remove: [id: string];
  /** Pasted texts that make no option. */
  refused: [texts: readonly string[]];
  type: [text: string];
  focus: [];
  /** The focus has left the field and its list. */
  blur: [];
}

/** So many are drawn, and as many more whenever their end comes near. */
const rowsAtOnce = 100;
let lastId = 0;

/** A field that holds several chosen things as chips and offers more while one types. */
export class TokenInput<T extends TokenOption = TokenOption> extends Emitter<TokenInputEvents<T>> {
  readonly el = document.createElement('div');
  readonly #options: TokenInputOptions<T>;
  readonly #known = new Map<string, T>();
  readonly #chosen = new Map<string, T>();
  readonly #list = document.createElement('div');
  readonly #listId = `token-list-${++lastId}`;
  #popup: Popup | undefined;
  #matches: readonly Match<T>[] = [];
  #active = 0;
  #reach = rowsAtOnce;
  readonly #end = new EndMark(undefined, () => {
    this.#reach += rowsAtOnce;
    this.#draw();
  });

  constructor(options: TokenInputOptions<T>) {
    super();
    this.#options = { ...options };
    for (const option of options.options) this.#known.set(option.id, option);
    this.el.className = 'token-input';
    this.#list.className = options.listPlace ? 'token-list' : 'dropdown-menu token-list';
    options.listPlace?.append(this.#list);
    this.#list.id = this.#listId;
    // The whole field belongs to its text: a press on a chip is no leaving.
    this.el.addEventListener('mousedown', (event) => {
      if (event.target === this.input) return;
      event.preventDefault();
      // A cross must not scroll away before it is pressed.
      if (!(event.target instanceof Element && event.target.closest('.remove'))) this.input.focus();
    });
    // A press in the list must not take the focus out of the field.
    this.#list.addEventListener('pointerdown', (event) => event.preventDefault());
    this.#list.addEventListener('mousedown', (event) => event.preventDefault());
    this.setItems(options.selected ?? []);
  }

  get input(): HTMLInputElement {
    const input = this.el.querySelector('input');
    if (!input) throw new Error('The tokenising input has no field');
    return input;
  }

  get items(): readonly string[] {
    return [...this.#chosen.keys()];
  }

  get isOpen(): boolean {
    return this.#popup?.isOpen ?? this.#options.listPlace !== undefined;
  }

  /** Replaces what is chosen and tells nobody. */
  setItems(ids: readonly string[]): void {
    const former = new Map(this.#chosen);
    this.#chosen.clear();
    for (const id of ids) {
      const option = this.#known.get(id) ?? former.get(id);
      if (option) this.#chosen.set(id, option);
    }
    this.#draw();
  }

  /** Replaces what is offered; what is chosen stays, and the keys stay on their option. */
  setOptions(options: readonly T[]): void {
    const at = this.isOpen ? this.#matches[this.#active] : undefined;
    this.#known.clear();
    for (const option of options) this.#known.set(option.id, option);
    this.#draw();
    if (at?.kind !== 'option') return;
    const index = this.#matches.findIndex((match) => match.kind === 'option' && match.option.id === at.option.id);
    if (index >= 0) this.#activate(index);
  }

  setDisabled(isDisabled: boolean): void {
    this.#options.isDisabled = isDisabled;
    if (isDisabled) this.close();
    this.#draw();
  }

  focus(): void {
    this.input.focus();
    this.open();
  }

  /** An empty list would only lie over what stands below. */
  get #hasNothing(): boolean {
    const isAllChosen = [...this.#known.keys()].every((id) => this.#chosen.has(id));
    return isAllChosen && !this.#options.nothingText && !this.input.value.trim();
  }

  open(): void {
    if (this.isOpen || this.#options.isDisabled || !this.el.isConnected || this.#hasNothing) return;
    this.#active = 0;
    this.#reach = rowsAtOnce;
    this.#popup = openPopup(this.#list, {
      anchor: this.el,
      placement: 'bottom-start',
      gap: 4,
      hasAnchorWidth: true,
      leavesFocus: true,
      onClose: () => {
        this.#end.watch(false);
        this.#draw();
      },
    });
    this.#draw();
  }

  close(): void {
    this.#popup?.close();
  }

  destroy(): void {
    this.close();
    this.#end.watch(false);
    this.off();
    this.el.remove();
  }

  /** What a typed text stands for: what has this name already, else something new. */
  #read(text: string): Match<T> | undefined {
    const { create } = this.#options;
    const made = create?.make(text);
    const all = [...this.#known.values(), ...this.#chosen.values()];
    const option = create?.matchesCase
      ? (all.find(({ name }) => name === text) ?? all.find(({ id }) => id === made?.id))
      : all.find(({ name }) => searchable(name) === searchable(text));
    if (option) return { kind: 'option', option };
    return made && { kind: 'create', text };
  }

  #choose(match: Match<T>): void {
    const option = match.kind === 'option' ? match.option : this.#options.create?.make(match.text);
    if (!option) return;
    this.input.value = '';
    const isNew = !this.#chosen.has(option.id);
    if (!this.#options.keepsNone) this.#chosen.set(option.id, option);
    if (!this.#options.staysOpen) this.close();
    this.#draw();
    if (isNew) this.trigger('add', option.id, option);
    else this.trigger('type', '');
  }

  #remove(id: string): void {
    if (this.#options.isDisabled || !this.#chosen.delete(id)) return;
    this.#draw();
    this.input.focus({ preventScroll: true });
    this.trigger('remove', id);
  }

  #draw(): void {
    const { placeholder = '', label = placeholder, isDisabled = false, token = ({ name }: T) => name } = this.#options;
    this.el.classList.toggle('disabled', isDisabled);
    const chips = repeat(
      this.#chosen,
      ([id]) => id,
      ([id, option]) =>
        html`<span class="chip"
          >${token(option)}<button
            type="button"
            class="remove"
            data-removes=${this.#listId}
            tabindex="-1"
            aria-label=${i18n.getSingular('Remove {{name}}', { name: option.name })}
            @click=${() => this.#remove(id)}
          >
            <i class="icon-close"></i></button
        ></span>`,
    );
    render(
      html`${chips}<input
          role="combobox"
          autocomplete="off"
          dir="auto"
          aria-autocomplete="list"
          aria-label=${label}
          aria-controls=${this.#listId}
          aria-expanded=${this.isOpen}
          placeholder=${this.#chosen.size ? '' : placeholder}
          ?disabled=${isDisabled}
          @input=${this.#onInput}
          @keydown=${this.#onKey}
          @paste=${this.#onPaste}
          @click=${() => this.open()}
          @focus=${() => this.#onFocus()}
          @blur=${() => this.#onBlur()}
        />`,
      this.el,
    );
    if (this.isOpen) this.#drawList();
    const hasOptions = this.isOpen && this.#matches.length > 0;
    this.#list.role = hasOptions ? 'listbox' : 'status';
    this.#list.ariaLabel = label;
    if (hasOptions) this.input.setAttribute('aria-activedescendant', `${this.#listId}-${this.#active}`);
    else this.input.removeAttribute('aria-activedescendant');
  }

  #drawList(): void {
    const { groups = [], searchText = ({ name }: T) => name, create, row = ({ name }: T) => name } = this.#options;
    const text = this.input.value.trim();
    const offered = [...this.#known.values()].filter(({ id }) => !this.#chosen.has(id));
    this.#matches = findMatches(offered, { text, searchText, groups: groups.map(({ id }) => id) });
    const typed = text ? this.#read(text) : undefined;
    // What is chosen already is still taken out of the field by Enter.
    if (typed && (typed.kind === 'create' || this.#chosen.has(typed.option.id)))
      this.#matches = create?.isFirst ? [typed, ...this.#matches] : [...this.#matches, typed];
    this.#active = Math.min(this.#active, Math.max(0, this.#matches.length - 1));

    let group: string | undefined;
    // Before the first one comes the last.
    while (this.#active >= this.#reach) this.#reach += rowsAtOnce;
    const rows = this.#matches.slice(0, this.#reach).map((match, index) => {
      const isNewGroup = match.kind === 'option' && match.option.group !== undefined && match.option.group !== group;
      if (match.kind === 'option') group = match.option.group;
      const heading = isNewGroup ? groups.find(({ id }) => id === group)?.label : undefined;
      return html`${heading ? html`<p class="menu-title" role="presentation">${heading}</p>` : nothing}
        <div
          class="menu-item ${index === this.#active ? 'hover' : ''} ${match.kind === 'create' ? 'create' : ''}"
          id="${this.#listId}-${index}"
          role="option"
          aria-selected=${index === this.#active}
          aria-setsize=${this.#matches.length}
          aria-posinset=${index + 1}
          @pointermove=${() => this.#activate(index)}
          @click=${() => this.#choose(match)}
        >
          ${
            match.kind === 'option'
              ? row(match.option)
              : (create?.row?.(match.text) ?? i18n.getSingular('Add {{name}}', { name: match.text }))
          }
        </div>`;
    });
    const nothingText = this.#options.nothingText?.(text) ?? i18n.getSingular('Nothing found');
    const hasMore = rows.length < this.#matches.length;
    const content = rows.length ? rows : html`<p class="muted nothing">${nothingText}</p>`;
    render(html`${content}${hasMore ? this.#end.el : nothing}`, this.#list);
    this.#end.watch(hasMore);
  }

  #activate(index: number): void {
    if (index === this.#active) return;
    this.#active = index;
    this.#draw();
    this.#list.querySelector('.menu-item.hover')?.scrollIntoView({ block: 'nearest' });
  }

  readonly #onInput = (): void => {
    this.#active = 0;
    this.#reach = rowsAtOnce;
    if (this.#hasNothing) this.close();
    else this.open();
    this.#draw();
    this.trigger('type', this.input.value);
  };

  readonly #onKey = (event: KeyboardEvent): void => {
    if (event.isComposing || event.defaultPrevented) return;
    const last = this.items.at(-1);
    const isChoosingTab =
      event.key === 'Tab' && !event.shiftKey && this.#options.choosesOnTab && this.input.value && this.#matches.length;
    if (event.key === 'Backspace' && !this.input.value && last !== undefined) {
      // One that is held has erased the text.
      if (!event.repeat) this.#remove(last);
    } else if ((event.key === 'Enter' || isChoosingTab) && this.isOpen) {
      const match = this.#matches[this.#active];
      if (match) this.#choose(match);
      event.preventDefault();
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      if (!this.isOpen) this.open();
      else this.#activate(nextIndex(event.key, this.#active, this.#matches.length) ?? 0);
    }
  };

  readonly #onPaste = (event: ClipboardEvent): void => {
    const texts = splitPasted(event.clipboardData?.getData('text') ?? '', this.#options.separator);
    if (texts.length < 2) return;
    event.preventDefault();
    const refused = texts.filter((text) => {
      const match = this.#read(text);
      if (match) this.#choose(match);
      return !match;
    });
    if (refused.length) this.trigger('refused', refused);
  };

  #onFocus(): void {
    this.el.classList.add('focus');
    this.trigger('focus');
  }

  #onBlur(): void {
    this.el.classList.remove('focus');
    // Another window is in front: what is typed stays.
    if (!document.hasFocus()) return;
    const text = this.input.value.trim();
    const match = text && this.#options.create?.isOnBlur ? this.#read(text) : undefined;
    if (match) this.#choose(match);
    this.close();
    this.trigger('blur');
  }
}
