import { html, render } from 'lit-html';
import { keepBeside, pointAnchor } from '../overlay/float';
import { attachTo } from '../overlay/layers';
import { colonsOf, emojiAddress, searchEmoji, withTone } from './catalogue';

interface Suggestion {
  native: string;
  colons: string;
}

const mostSuggestions = 8;
const tones = [1, 2, 3, 4, 5];

/** What is offered for ":wav": the best emoji, the first one also in its skin tones. */
export function suggest(typed: string): Suggestion[] {
  return searchEmoji(typed)
    .slice(0, mostSuggestions)
    .flatMap((emoji, index) =>
      (index === 0 && emoji.hasTones ? [0, ...tones] : [0]).map((tone) => ({
        native: withTone(emoji, tone),
        colons: colonsOf(emoji, tone),
      })),
    );
}

/** The list that opens while a short name is typed. The text tells by "textComplete:show" and "textComplete:hide". */
export class Completion {
  readonly #editor: HTMLElement;
  readonly #parent: Element | undefined;
  readonly #insert: (native: string) => void;
  readonly #list = document.createElement('div');
  #suggestions: readonly Suggestion[] = [];
  #active = 0;
  #stopPlacing: (() => void) | undefined;

  constructor(editor: HTMLElement, parent: Element | undefined, insert: (native: string) => void) {
    this.#editor = editor;
    this.#parent = parent;
    this.#insert = insert;
    this.#list.className = 'dropdown-menu emoji-completion';
    this.#list.role = 'listbox';
    attachTo(editor, this.#list);
    // A press must not take the focus out of the text.
    this.#list.addEventListener('mousedown', (event) => event.preventDefault());
    this.#list.addEventListener('click', (event) => {
      const row = event.target instanceof Element ? event.target.closest('[data-index]') : null;
      if (row) this.#choose(Number(row.getAttribute('data-index')));
    });
  }

  get isShown(): boolean {
    return this.#stopPlacing !== undefined;
  }

  /** After each change of the text. */
  update(): void {
    const typed = this.#typed();
    this.#suggestions = typed ? suggest(typed.data) : [];
    this.#active = 0;
    if (!typed || !this.#suggestions.length) {
      this.hide();
      return;
    }
    this.#draw();
    if (this.isShown) return;
    (this.#parent ?? document.body).append(this.#list);
    const { left, bottom } = typed.range.getBoundingClientRect();
    this.#stopPlacing = keepBeside(pointAnchor(left, bottom), this.#list, { placement: 'bottom-start', gap: 4 });
    this.#editor.dispatchEvent(new CustomEvent('textComplete:show'));
  }

  /** Answers whether the key was meant for the list. */
  take(event: KeyboardEvent): boolean {
    if (!this.isShown || event.isComposing || event.ctrlKey || event.metaKey) return false;
    const count = this.#suggestions.length;
    if (event.key === 'ArrowDown') this.#active = (this.#active + 1) % count;
    else if (event.key === 'ArrowUp') this.#active = (this.#active + count - 1) % count;
    else if (event.key === 'Enter' || event.key === 'Tab') this.#choose(this.#active);
    else if (event.key === 'Escape') this.hide();
    else return false;
    event.preventDefault();
    event.stopPropagation();
    if (this.isShown) this.#draw();
    return true;
  }

  hide(): void {
    if (!this.#stopPlacing) return;
    this.#stopPlacing();
    this.#stopPlacing = undefined;
    this.#list.remove();
    this.#editor.dispatchEvent(new CustomEvent('textComplete:hide'));
  }

  #draw(): void {
    render(
      this.#suggestions.map(
        ({ native, colons }, index) =>
          html`<div
            class="menu-item ${index === this.#active ? 'active' : ''}"
            role="option"
            aria-selected=${index === this.#active}
            data-index=${index}
          >
            <img class="emoji" src=${emojiAddress(native)} alt=${native} />${colons}
          </div>`,
      ),
      this.#list,
    );
    this.#list.children[this.#active]?.scrollIntoView({ block: 'nearest' });
  }

  #choose(index: number): void {
    const chosen = this.#suggestions[index];
    const typed = this.#typed();
    this.hide();
    if (!chosen || !typed) return;
    const selection = document.getSelection();
    selection?.removeAllRanges();
    selection?.addRange(typed.range);
    this.#insert(chosen.native);
  }

  /** The colon and the letters before the caret; a colon inside a word, as in a time, begins no name. */
  #typed(): { data: string; range: Range } | undefined {
    const selection = document.getSelection();
    const node = selection?.focusNode;
    if (!selection?.isCollapsed || !(node instanceof Text) || !this.#editor.contains(node)) return undefined;
    const [found, data = ''] = /(?<![\p{L}\p{N}]):([\w+-]{2,})$/u.exec(node.data.slice(0, selection.focusOffset)) ?? [];
    if (!found) return undefined;
    const range = document.createRange();
    range.setStart(node, selection.focusOffset - found.length);
    range.setEnd(node, selection.focusOffset);
    return { data, range };
  }
}
