import { baseKeymap, splitBlock } from 'prosemirror-commands';
import { history, isHistoryTransaction, redo, undo } from 'prosemirror-history';
import { keydownHandler, keymap } from 'prosemirror-keymap';
import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import {
  AllSelection,
  type Command,
  EditorState,
  type Plugin,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { type EditorProps, EditorView } from 'prosemirror-view';
import { boundedHtml } from '../../../shared/bounded_html';
import { type Difference, differencesOf } from '../../../shared/differences';
import { isRightToLeft } from '../../../shared/direction';
import { withoutSurplusSigns, withSignsWritten } from '../../../shared/joining_signs';
import { limits } from '../../../shared/protocol/limits';
import { pastedFiles } from '../../base/clipboard/util';
import { onOneLine } from '../../base/text/util';
import { PointerHold } from '../../kit/drag/pointer_hold';
import { mostInField, tellFull } from '../../kit/text_limits';
import { emojiPictures } from './emoji_pictures';
import { caretAt } from './gaps';

export interface EditorOptions {
  /** Shown while there is no text. */
  placeholder?: string | undefined;
  /** Names the text for those who can't see it; the placeholder when not given. */
  label?: string | undefined;
  isReadOnly?: boolean | undefined;
  /** Of a longer text only the beginning comes in; the person is told. Without one it is that of a field. */
  maxLength?: number | undefined;
  /** After each change by the person or by a command. */
  onChange?: (() => void) | undefined;
  /** After each change of the text, the caret or the looks of what is typed next: tool bars follow it. */
  onSelect?: (() => void) | undefined;
  onFocus?: (() => void) | undefined;
  onBlur?: ((event: FocusEvent) => void) | undefined;
  /** Asked before the editor's own keys. True takes the key: nobody else hears of it. */
  onKeyDown?: ((event: KeyboardEvent) => boolean) | undefined;
  onPasteFiles?: ((files: File[]) => void) | undefined;
}

/** What makes the editor one for a certain stored form. */
export interface EditorForm {
  doc: Node;
  className: string;
  plugins?: readonly Plugin[];
  props?: EditorProps;
  /** Of what is pasted from elsewhere only the text comes in. */
  isPlain?: boolean;
  /** The same of what comes from another text of the program. */
  isOnlyText?: boolean;
  isSingleLine?: boolean;
  /** Its stored form, where that is longer than the text. */
  write?: (doc: Node) => string;
  /** Is asked about keys before anybody else, as an open list of suggestions must be. */
  takeKey?: (event: KeyboardEvent) => boolean;
}

/** As text where that is all there is at both ends: what is typed over it keeps its looks. */
const selectAll: Command = ({ doc, tr }, dispatch) => {
  const text = TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size));
  const isAll = text.from === 1 && text.to === doc.content.size - 1;
  dispatch?.(tr.setSelection(isAll ? text : new AllSelection(doc)));
  return true;
};

/** The view takes no keys for a text that can only be read, and the program lets the browser select nothing but fields. */
const selectToRead = keydownHandler({
  'Mod-a': (_state, _dispatch, view) => {
    if (view) getSelection()?.selectAllChildren(view.dom);
    return true;
  },
});

/** Its letters and line ends, at once. What stands in lists and tables counts a little more. */
const lengthOf = ({ content, childCount }: Node): number => content.size - childCount - 1;

/** With `dir="auto"` the browser would look through a whole book with each of its paragraphs. */
const directionOf = (doc: Node): string =>
  isRightToLeft(doc.textBetween(0, Math.min(doc.content.size, 1000), ' ')) ? 'rtl' : 'ltr';

/** Files are for the drop zone around the editor. */
const isOfFiles = (_view: EditorView, event: DragEvent): boolean =>
  event.dataTransfer?.types.includes('Files') ?? false;

/**
 * The editable text that inputs, labels and notes have in common. Its owner puts `el` into the page and ends it by `destroy`. Screens
 * mount `view/input` or `RichNotes`: only this folder knows ProseMirror.
 */
export class TextEditor {
  readonly el: HTMLElement;
  protected readonly view: EditorView;
  readonly #options: EditorOptions;
  readonly #form: EditorForm;
  #first: Node;

  constructor(form: EditorForm, options: EditorOptions) {
    this.#form = form;
    this.#options = { ...options };
    this.#first = form.doc;
    const cleaned = (markup: string): string => withoutSurplusSigns(withSignsWritten(boundedHtml(markup)));
    this.view = new EditorView(null, {
      transformPastedHTML: cleaned,
      ...form.props,
      transformPastedText: withoutSurplusSigns,
      state: this.#stateOf(form.doc),
      editable: () => !this.#options.isReadOnly,
      attributes: (state) => this.#attributes(state),
      dispatchTransaction: (transaction) => this.#apply(transaction),
      clipboardTextSerializer: ({ content }) => content.textBetween(0, content.size, '\n'),
      handleDOMEvents: {
        keydown: (_view, event) => this.#onKeyDown(event),
        paste: (_view, event) => this.#onPaste(event),
        focus: () => {
          // Whoever gives the focus back knows no caret, and the browser would put it before the first letter.
          this.view.focus();
          this.#options.onFocus?.();
        },
        blur: (_view, event) => this.#options.onBlur?.(event),
        dragenter: isOfFiles,
        dragover: isOfFiles,
        drop: isOfFiles,
      },
    });
    this.el = this.view.dom;
    // Undo, for one, must not also take back a step of the board behind the text.
    this.el.addEventListener('keydown', (event) => event.defaultPrevented && event.stopPropagation());
    // The view reads the word in a microtask of its own.
    this.el.addEventListener('compositionend', ({ data }) => queueMicrotask(() => this.#cutComposed(data)));
  }

  /** Nothing but white space. */
  get isEmpty(): boolean {
    let isEmpty = true;
    this.view.state.doc.descendants((node) => {
      const isShown = node.type.spec.isolating === true || (node.isLeaf && !isBreak(node));
      if (node.isText ? node.textContent.replaceAll('\u200B', '').trim() : isShown) isEmpty = false;
      return isEmpty;
    });
    return isEmpty;
  }

  /** Whether it differs from what it was given or was saved last, in text or looks. */
  get isChanged(): boolean {
    return !this.view.state.doc.eq(this.#first);
  }

  noteSaved(): void {
    this.#first = this.view.state.doc;
  }

  get hasFocus(): boolean {
    return this.view.hasFocus();
  }

  /** Line by line, without looks. */
  getText(): string {
    const { doc } = this.view.state;
    return doc.textBetween(0, doc.content.size, '\n');
  }

  /** Without a place the caret stays where it was. */
  focus(place?: 'end' | 'all'): void {
    const { doc, tr } = this.view.state;
    if (place === 'all') this.run(selectAll);
    if (place === 'end') this.view.dispatch(tr.setSelection(caretAt(doc, doc.content.size)));
    this.view.focus();
  }

  /** A press beside the text counts as one on the nearest letter, and selects from there. */
  selectFrom(press: PointerEvent): void {
    const place = ({ clientX, clientY }: PointerEvent): ResolvedPos => {
      const { left, right, top, bottom } = this.el.getBoundingClientRect();
      const within = (at: number, start: number, end: number): number => Math.max(start + 1, Math.min(end - 1, at));
      const found = this.view.posAtCoords({ left: within(clientX, left, right), top: within(clientY, top, bottom) });
      return this.view.state.doc.resolve(found?.pos ?? 0);
    };
    const { doc, selection } = this.view.state;
    const anchor = press.shiftKey ? selection.anchor : place(press).pos;
    const selectTo = (event: PointerEvent): void => {
      const { state, isDestroyed } = this.view;
      // What others write moves the letters.
      if (isDestroyed || state.doc !== doc) return hold.end();
      this.view.dispatch(state.tr.setSelection(TextSelection.between(doc.resolve(anchor), place(event))));
    };
    const hold = new PointerHold({
      isOurs: (pointerId) => pointerId === press.pointerId,
      isDragging: () => false,
      onMove: selectTo,
      onRelease: () => hold.end(),
      onCancel: () => hold.end(),
    });
    selectTo(press);
    this.view.focus();
  }

  /** Over the selection, in the looks of the text there. */
  insertText(text: string): void {
    const { state } = this.view;
    const { $from, $to, empty } = state.selection;
    const written = this.#form.isSingleLine ? onOneLine(text) : text.replace(/\r\n?/g, '\n');
    const room = Math.max(this.#most, lengthOf(state.doc)) - lengthOf(state.tr.deleteSelection().doc);
    const fitting = beginningOf(written, room);
    if (fitting !== written) tellFull(this.#most);
    const lines = fitting.split('\n');
    const marks = state.storedMarks ?? (empty ? $from.marks() : $from.marksAcross($to));
    const block = $from.parent.isTextblock ? $from.parent.type : state.doc.type.contentMatch.defaultType;
    if (!block) return;
    const blocks = lines.map((line) => block.create(null, line ? state.schema.text(line, marks) : null));
    this.view.dispatch(state.tr.replaceSelection(new Slice(Fragment.from(blocks), 1, 1)).scrollIntoView());
  }

  setPlaceholder(placeholder: string): void {
    this.#configure({ placeholder });
  }

  setReadOnly(isReadOnly: boolean): void {
    this.#configure({ isReadOnly });
  }

  destroy(): void {
    this.view.destroy();
    this.el.remove();
  }

  protected run(command: Command): boolean {
    return command(this.view.state, (transaction) => this.view.dispatch(transaction), this.view);
  }

  /** Begins anew with another text: no change is told, and undo does not lead back. */
  protected reset(doc: Node): void {
    this.#first = doc;
    this.view.updateState(this.#stateOf(doc, this.hasFocus ? this.view.state.selection.head : undefined));
  }

  /** Takes in what somebody else has written. Where the text is the same, the caret, the undo steps and held places stay. */
  protected takeIn(doc: Node): void {
    const { state } = this.view;
    const from = state.doc.content.findDiffStart(doc.content);
    const ends = state.doc.content.findDiffEnd(doc.content);
    this.#first = doc;
    if (from === null || !ends) return;
    // Of two equal letters side by side either can be the new one.
    const overlap = Math.max(0, from - Math.min(ends.a, ends.b));
    const { tr, selection } = state;
    tr.replace(from, ends.a + overlap, doc.slice(from, ends.b + overlap)).setMeta('addToHistory', false);
    if (!tr.doc.eq(doc)) return this.reset(doc);
    const differences = differencesOf(lettersOf(state.doc), lettersOf(doc));
    const resolved = (place: number): ResolvedPos => tr.doc.resolve(placeAfter(differences, place));
    if (selection instanceof TextSelection)
      tr.setSelection(TextSelection.between(resolved(selection.anchor), resolved(selection.head)));
    else if (selection.empty) tr.setSelection(caretAt(tr.doc, placeAfter(differences, selection.head)));
    this.view.updateState(state.apply(tr));
  }

  /** Where the caret is, for an editor of the same text that takes the place of this one. */
  get caret(): number {
    return this.view.state.selection.head;
  }

  /** Below the line of this place. No change is told: nothing has been written yet. */
  protected beginLine(place: number): void {
    const { doc } = this.view.state;
    const state = this.#stateOf(doc, caretAt(doc, place).$head.end());
    splitBlock(state, (tr) => this.view.updateState(state.apply(tr.setMeta('addToHistory', false))));
  }

  /** While a word is being put together, the text may not change under it. */
  get isComposing(): boolean {
    return this.view.composing;
  }

  #configure(options: EditorOptions): void {
    Object.assign(this.#options, options);
    this.view.setProps({});
  }

  #stateOf(doc: Node, caret = doc.content.size): EditorState {
    const keys = { 'Mod-z': undo, 'Shift-Mod-z': redo, 'Mod-y': redo, 'Mod-a': selectAll };
    return EditorState.create({
      doc,
      selection: caretAt(doc, caret),
      plugins: [...(this.#form.plugins ?? []), emojiPictures, history(), keymap({ ...baseKeymap, ...keys })],
    });
  }

  #attributes({ doc }: EditorState): Record<string, string> {
    const { placeholder = '', label = placeholder, isReadOnly = false } = this.#options;
    const isBlank = doc.childCount === 1 && doc.content.size === 2;
    return {
      class: `text-editor ${this.#form.className}${isBlank ? ' is-blank' : ''}`,
      role: 'textbox',
      dir: directionOf(doc),
      tabindex: '0',
      'aria-multiline': String(!this.#form.isSingleLine),
      'aria-readonly': String(isReadOnly),
      'aria-label': label,
      'data-placeholder': placeholder,
    };
  }

  get #most(): number {
    return this.#options.maxLength ?? mostInField;
  }

  #isTooLong(doc: Node, before: Node): boolean {
    const [length, former] = [lengthOf(doc), lengthOf(before)];
    if (length > Math.max(this.#most, former)) return true;
    // Not to be written out for each letter.
    const isMuch = length > former + 1000;
    return isMuch && (this.#form.write?.(doc).length ?? 0) > limits.text;
  }

  #apply(transaction: Transaction): void {
    const { onChange, onSelect } = this.#options;
    const before = this.view.state;
    const state = before.apply(transaction);
    const isChanged = state.doc !== before.doc;
    // The letters of a word that is being put together may be more than it has in the end.
    const isFree = isHistoryTransaction(transaction) || transaction.getMeta('composition') !== undefined;
    if (isChanged && !isFree && this.#isTooLong(state.doc, before.doc)) {
      tellFull(this.#most);
      return;
    }
    this.view.updateState(state);
    onSelect?.();
    if (isChanged) onChange?.();
  }

  /** Of the word that was put together last, only what fits stays. */
  #cutComposed(word: string): void {
    const { doc, selection, tr } = this.view.state;
    const excess = lengthOf(doc) - this.#most;
    if (excess <= 0 || !word) return;
    const lost = word.length - beginningOf(word, word.length - excess).length;
    this.view.dispatch(tr.delete(selection.head - lost, selection.head));
    tellFull(this.#most);
  }

  /** True keeps the key from the editor's own handling. */
  #onKeyDown(event: KeyboardEvent): boolean {
    if (event.isComposing) return false;
    const isForReader = !this.view.editable && selectToRead(this.view, event);
    if (isForReader || this.#form.takeKey?.(event) || this.#options.onKeyDown?.(event)) {
      event.preventDefault();
      return true;
    }
    if (event.key === 'Enter' && this.#form.isSingleLine) event.preventDefault();
    // Escape would be swallowed, and the dialog around the text never hear of it.
    return event.defaultPrevented || event.key === 'Escape';
  }

  /** Before the view reads what is pasted: that takes seconds if it is much. */
  #onPaste(event: ClipboardEvent): boolean {
    const isTaken = this.view.editable && !this.isComposing && this.#takePasted(event);
    if (isTaken) event.preventDefault();
    return isTaken;
  }

  #takePasted({ clipboardData }: ClipboardEvent): boolean {
    const text = clipboardData?.getData('text/plain') ?? '';
    const markup = clipboardData?.getData('text/html') ?? '';
    const files = pastedFiles(clipboardData);
    if (files.length) {
      this.#options.onPasteFiles?.(files);
      return true;
    }
    const { isPlain, isOnlyText, isSingleLine } = this.#form;
    const isOwn = markup.includes('data-pm-slice') && !isOnlyText && !(isSingleLine && /[\r\n]/.test(text));
    if (isPlain && !isOwn) {
      if (text) this.insertText(text);
      return true;
    }
    if (text.length <= this.#most) return false;
    tellFull(this.#most);
    return true;
  }
}

const beginningOf = (text: string, length: number): string =>
  text.slice(0, Math.max(0, length)).replace(/[\uD800-\uDBFF]$/, '');

/** One for each place of the text: a letter, or a sign for whatever else stands there. */
function lettersOf(doc: Node): string[] {
  const letters = Array.from({ length: doc.content.size }, () => '\uFFFC');
  doc.descendants(({ text = '' }, place) => void letters.splice(place, text.length, ...text.split('')));
  return letters;
}

/** What came in right at the place stands behind it: one goes on writing where one was. */
function placeAfter(differences: readonly Difference[], place: number): number {
  const last = differences.findLast(({ from }) => from < place);
  if (!last) return place;
  return last.to <= place ? place - last.to + last.end : Math.min(last.start + place - last.from, last.end);
}

const isBreak = (node: Node): boolean => node.type === node.type.schema.linebreakReplacement;
