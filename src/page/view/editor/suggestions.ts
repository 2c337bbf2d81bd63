/*
 * Offers completions while a name is typed in a ProseMirror editor and puts the chosen one in its
 * place. After each change of the document the plugin matches the text before the caret against
 * the sources in turn, and the first with results opens the list or refills it. The editor has to
 * pass its keys to takeKey, since the focus stays in the text. #open holds what belongs to the
 * open list and is undefined while it is closed.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { Fragment, type Node, type Schema } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { i18n } from '../../../shared/i18n/current';
import { emojiAddress } from '../../base/emoji/catalogue';
import { suggest } from '../../base/emoji/completion';
import { keepBeside } from '../../base/overlay/float';
import { attachTo } from '../../base/overlay/layers';
import { EndMark } from '../../kit/end_mark';

export interface Suggestion {
  draw(): TemplateResult;
  /** What takes the place of the sign and the letters behind it. */
  make(schema: Schema): Node | Node[];
}

/**
 * The length of the whole match decides how much is replaced. The pattern must not have the g
 * flag, or exec would remember its position from one call to the next.
 */
export interface SuggestionSource {
  /** Ends at the caret; its first group is what was typed behind the sign. */
  pattern: RegExp;
  /**
   * An empty answer lets the next source try.
   */
  find(typed: string): Suggestion[];
}

/** A colon inside a word, as in a time, begins no name. */
export const emojiSuggestions: SuggestionSource = {
  pattern: /(?<![\p{L}\p{N}:]):([\w+-]{2,})$/u,
  find: (typed) =>
    suggest(typed).map(({ native, colons }) => ({
      draw: () => html`<img class="emoji" src=${emojiAddress(native)} alt="" />${colons}`,
      make: (schema) => schema.text(native),
    })),
};

/**
 * Characters before the caret that are searched; the sign and the letters behind it must fit in.
 */
const lookBack = 60;
/** So many are drawn, and as many more whenever their end comes near. */
const rowsAtOnce = 50;
/**
 * Gives each list an id of its own, which the aria attributes of its editor refer to.
 */
let lists = 0;

/** The list that opens at the caret while a name is typed behind "@" or ":". */
export class Suggestions {
  readonly plugin = new Plugin({
    view: () => ({
      update: (view, before) => {
        // Typing searches again, but a caret that merely moves closes the list. Updates that
        // change neither leave it open.
        if (view.state.doc !== before.doc) this.#update(view);
        else if (!view.state.selection.eq(before.selection)) this.#hide();
      },
      destroy: () => this.#hide(),
    }),
    props: { handleDOMEvents: { blur: () => this.#hide() } },
  });
  readonly #list = document.createElement('div');
  /**
   * "from" is the document position of the sign.
   */
  #open: { view: EditorView; from: number; found: Suggestion[]; stop: () => void } | undefined;
  #active = 0;
  /**
   * How many rows may be drawn at present.
   */
  #reach = 0;
  readonly #end = new EndMark(undefined, () => {
    this.#reach += rowsAtOnce;
    this.#draw();
  });

  constructor(private readonly sources: readonly SuggestionSource[]) {
    this.#list.className = 'dropdown-menu editor-suggestions';
    this.#list.id = `editor-suggestions-${++lists}`;
    this.#list.role = 'listbox';
    this.#list.ariaLabel = i18n.getSingular('Suggestions');
    // A press must not take the focus out of the text.
    this.#list.addEventListener('mousedown', (event) => event.preventDefault());
  }

  /** Answers whether the key was meant for the list. */
  readonly takeKey = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean => {
    // Keys with a modifier stay with the editor, so Shift+Enter does not choose.
    if (!this.#open || ctrlKey || metaKey || shiftKey) return false;
    const count = this.#open.found.length;
    // Wraps at both ends: of 5 rows, down from 4 gives 5 % 5 = 0, and up from 0 gives 4 % 5 = 4.
    // The count is not zero, as #update shows no empty list.
    if (key === 'ArrowDown') this.#activate((this.#active + 1) % count);
    else if (key === 'ArrowUp') this.#activate((this.#active + count - 1) % count);
    else if (key === 'Enter' || key === 'Tab') this.#choose(this.#active);
    else if (key === 'Escape') this.#hide();
    else return false;
    return true;
  };

  #update(view: EditorView): void {
    const { $from, empty } = view.state.selection;
    if (!empty || !view.hasFocus()) return this.#hide();
    const text = $from.parent.textBetween(Math.max(0, $from.parentOffset - lookBack), $from.parentOffset, '', '\uFFFC');
    for (const source of this.sources) {
      // For "Hi :smi" the whole is ":smi" and the typed part "smi", so the list belongs to the
      // caret position minus 4.
      const [whole, typed = ''] = source.pattern.exec(text) ?? [];
      const found = whole ? source.find(typed) : [];
      if (whole && found.length) return this.#show(view, $from.pos - whole.length, found);
    }
    this.#hide();
  }

  #show(view: EditorView, from: number, found: Suggestion[]): void {
    // Further letters behind the same sign keep the list in its place and exchange its rows.
    if (this.#open?.from === from) this.#open.found = found;
    else {
      this.#hide();
      const { left, top, bottom } = view.coordsAtPos(from);
      const anchor = { getBoundingClientRect: () => new DOMRect(left, top, 0, bottom - top), contextElement: view.dom };
      attachTo(view.dom, this.#list);
      document.body.append(this.#list);
      this.#open = { view, from, found, stop: keepBeside(anchor, this.#list, { placement: 'top-start', gap: 10 }) };
      view.dom.setAttribute('aria-controls', this.#list.id);
    }
    this.#reach = rowsAtOnce;
    this.#activate(0);
  }

  /**
   * Rows are drawn up to the active one before it is scrolled to. With 120 found, going up from 0
   * leads to 119, and the reach grows from 50 to 150.
   */
  #activate(active: number): void {
    if (!this.#open) return;
    this.#active = active;
    // Before the first one comes the last.
    while (active >= this.#reach) this.#reach += rowsAtOnce;
    this.#draw();
    this.#open.view.dom.setAttribute('aria-activedescendant', `${this.#list.id}-${active}`);
    this.#list.children[active]?.scrollIntoView({ block: 'nearest' });
  }

  #draw(): void {
    const found = this.#open?.found ?? [];
    // The ids count from 0, as aria-activedescendant expects, and the set size names all that were
    // found, drawn or not.
    const rows = found
      .slice(0, this.#reach)
      .map(
        (suggestion, index) =>
          html`<div
            id="${this.#list.id}-${index}"
            class="menu-item ${index === this.#active ? 'active' : ''}"
            role="option"
            aria-selected=${index === this.#active}
            aria-setsize=${found.length}
            aria-posinset=${index + 1}
            @click=${() => this.#choose(index)}
          >
            ${suggestion.draw()}
          </div>`,
      );
    const hasMore = this.#reach < found.length;
    render(html`${rows}${hasMore ? this.#end.el : nothing}`, this.#list);
    this.#end.watch(hasMore);
  }

  #choose(index: number): void {
    if (!this.#open) return;
    const { view, from, found } = this.#open;
    const { schema, selection, tr } = view.state;
    // The state was read out above because this clears #open.
    this.#hide();
    const made = Fragment.from(found[index]?.make(schema));
    // The marks at the caret pass to what is put in, so an emoji within bold text is bold too.
    const marks = selection.$from.marks();
    const inLooks = made.content.map((node) => node.mark(marks));
    view.dispatch(tr.replaceWith(from, selection.from, inLooks).scrollIntoView());
  }

  #hide(): void {
    if (!this.#open) return;
    this.#open.stop();
    this.#end.watch(false);
    for (const name of ['aria-controls', 'aria-activedescendant']) this.#open.view.dom.removeAttribute(name);
    this.#open = undefined;
    this.#list.remove();
  }
}
