// In no screen of the program.
import { i18n } from '../../../shared/i18n/current';
import { Emitter } from '../halvoran/emitter';
import { keepBeside, type Placement } from '../overlay/float';
import { addLayer, attachTo, contains } from '../overlay/layers';
import { setEndOfContenteditable } from '../text/util';
import type { PickedEmoji } from './catalogue';
import { Completion } from './completion';
import { textWithPictures } from './convert';
import { EmojiGrid } from './emoji_grid';

/** Where the picker opens; "hidden" leaves out its button. */
export type PickerPosition = 'top' | 'bottom' | 'left' | 'right' | 'hidden';

export interface EmojiInputEvents {
  '@keydown': [event: KeyboardEvent];
  '@keyup': [event: KeyboardEvent];
  '@emojibtn.click': [event: MouseEvent];
  '@paste': [event: ClipboardEvent];
  '@paste.finish': [];
  '@resize': [];
  /** The focus has left the text and its picker. */
  '@blur': [event: FocusEvent];
  '@emoji': [emoji: PickedEmoji];
}

export interface EmojiInputOptions {
  position: PickerPosition;
  /** What the picker is attached to, in place of the body. */
  container?: Element | undefined;
  completionParent?: Element | undefined;
  /** Only the button and its picker; there is nothing to type into. */
  isStandalone?: boolean;
}

/** An editable text whose emoji show as pictures, in the place of a field. Emoji are kept as characters. */
export class EmojiInputArea extends Emitter<EmojiInputEvents> {
  readonly el = document.createElement('div');
  readonly editor = document.createElement('div');
  readonly button = document.createElement('button');
  readonly picker = document.createElement('div');
  readonly #field: HTMLElement;
  readonly #options: EmojiInputOptions;
  readonly #ending = new AbortController();
  readonly #completion: Completion | undefined;
  /** Where the caret was when the focus went into the picker. */
  #caret: Range | undefined;
  #grid: EmojiGrid | undefined;
  #closePicker: (() => void) | undefined;

  constructor(field: HTMLElement, options: EmojiInputOptions) {
    super();
    this.#field = field;
    this.#options = options;
    this.#build();
    this.setText(
      field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement ? field.value : field.innerText,
    );
    if (!options.isStandalone) {
      this.#completion = new Completion(this.editor, options.completionParent, (native) => this.#insert(native));
    }
    this.#listen();
    field.hidden = true;
    field.after(this.el);
  }

  #build(): void {
    const { position, isStandalone } = this.#options;
    this.el.className = 'emoji-area';
    this.editor.className = 'emoji-area-editor';
    this.editor.hidden = isStandalone === true;
    this.editor.dir = 'auto';
    this.editor.role = 'textbox';
    this.editor.ariaMultiLine = 'true';
    this.editor.ariaLabel = this.#field.ariaLabel ?? this.#field.getAttribute('placeholder');
    this.editor.dataset['placeholder'] = this.#field.getAttribute('placeholder') ?? '';
    this.button.type = 'button';
    this.button.className = 'btn btn-quiet btn-icon emoji-area-button';
    this.button.title = i18n.getSingular('Use the : (colon) key to insert emoji faster');
    this.button.hidden = position === 'hidden';
    this.button.ariaHasPopup = 'dialog';
    const icon = document.createElement('i');
    icon.className = 'icon-smile';
    this.button.append(icon);
    this.picker.className = 'popover emoji-popover';
    this.picker.role = 'dialog';
    this.el.append(this.editor, this.button);
    this.enable();
  }

  #listen(): void {
    const { signal } = this.#ending;
    const { editor, button } = this;
    editor.addEventListener('keydown', (event) => this.#completion?.take(event) || this.trigger('@keydown', event), {
      signal,
    });
    editor.addEventListener('keyup', (event) => this.trigger('@keyup', event), { signal });
    editor.addEventListener('input', () => this.#onInput(), { signal });
    editor.addEventListener('beforeinput', (event) => this.#onBeforeInput(event), { signal });
    editor.addEventListener('paste', (event) => this.#onPaste(event), { signal });
    for (const part of [this.el, this.picker])
      part.addEventListener('focusout', (event) => this.#onBlur(event), { signal });
    button.addEventListener(
      'click',
      (event) => {
        this.trigger('@emojibtn.click', event);
        if (this.#closePicker) this.#closePicker();
        else this.showPicker();
      },
      { signal },
    );
    const observer = new ResizeObserver(() => this.trigger('@resize'));
    observer.observe(editor);
    signal.addEventListener('abort', () => observer.disconnect());
  }

  enable(): void {
    this.editor.contentEditable = 'true';
    this.editor.ariaDisabled = 'false';
    this.button.disabled = false;
  }

  disable(): void {
    this.editor.contentEditable = 'false';
    this.editor.ariaDisabled = 'true';
    this.button.disabled = true;
    this.#closePicker?.();
  }

  /** Plain text, line by line, with its emoji as characters. */
  getText(): string {
    return textOf(this.editor)
      .replace(/\u00A0/g, ' ')
      .replace(/\n$/, '');
  }

  setText(text: string): void {
    this.editor.innerHTML = htmlOf(text);
    this.#caret = undefined;
    this.#writeField();
  }

  showPicker(): void {
    if (this.#closePicker) return;
    this.#grid ??= new EmojiGrid((emoji) => this.#onPick(emoji));
    this.picker.replaceChildren(this.#grid.el);
    attachTo(this.button, this.picker);
    (this.#options.container ?? document.body).append(this.picker);
    const { position } = this.#options;
    const placement: Placement = position === 'hidden' ? 'top' : position;
    const anchor = this.button.hidden ? this.el : this.button;
    const close = (): void => this.#closePicker?.();
    const ends = [
      keepBeside(anchor, this.picker, { placement, gap: 10, onLost: close }),
      addLayer({ el: this.picker, dismiss: () => this.#focusText() }),
    ];
    this.#closePicker = () => {
      this.#closePicker = undefined;
      for (const end of ends) end();
      this.picker.remove();
    };
    this.#grid.start();
  }

  destroy(): void {
    this.#closePicker?.();
    this.#completion?.hide();
    this.#ending.abort();
    this.el.remove();
    this.#field.hidden = false;
  }

  #onPick(emoji: PickedEmoji): void {
    this.#focusText();
    if (this.#options.isStandalone) this.setText(emoji.native);
    else this.#insert(emoji.native);
    this.trigger('@emoji', emoji);
  }

  /** Back to where the caret was. The picker goes last: losing the focused element would count as leaving. */
  #focusText(): void {
    if (this.#options.isStandalone) this.button.focus();
    else {
      const caret = this.#caret;
      this.editor.focus({ preventScroll: true });
      if (caret)
        document
          .getSelection()
          ?.setBaseAndExtent(caret.startContainer, caret.startOffset, caret.endContainer, caret.endOffset);
      else setEndOfContenteditable(this.editor);
    }
    this.#closePicker?.();
  }

  /** Over the selection and as an edit of the browser, so that its undo takes it back. */
  #insert(text: string): void {
    document.execCommand('insertHTML', false, htmlOf(text));
  }

  #onInput(): void {
    this.#writeField();
    this.#completion?.update();
  }

  /** Whoever reads the field itself finds the same text there. */
  #writeField(): void {
    const field = this.#field;
    const text = this.getText();
    if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) field.value = text;
    this.editor.classList.toggle('empty', text === '');
  }

  #onBeforeInput(event: InputEvent): void {
    if (event.inputType !== 'insertParagraph') return;
    event.preventDefault();
    document.execCommand('insertLineBreak');
  }

  /** Only the text of what is pasted comes in. */
  #onPaste(event: ClipboardEvent): void {
    this.trigger('@paste', event);
    const text = event.clipboardData?.getData('text/plain');
    if (!event.defaultPrevented && text) this.#insert(text.replace(/\r\n?/g, '\n'));
    event.preventDefault();
    this.trigger('@paste.finish');
  }

  #onBlur(event: FocusEvent): void {
    const { relatedTarget } = event;
    if (event.target === this.editor) {
      const selection = document.getSelection();
      this.#caret =
        selection?.rangeCount && this.editor.contains(selection.anchorNode) ? selection.getRangeAt(0) : undefined;
    }
    if (relatedTarget instanceof Element && (this.el.contains(relatedTarget) || contains(this.picker, relatedTarget)))
      return;
    // Another window in front is no reason to close.
    if (!document.hasFocus()) return;
    this.#completion?.hide();
    this.#closePicker?.();
    this.trigger('@blur', event);
  }
}

const htmlOf = (text: string): string =>
  text
    .split('\n')
    .map((line) => textWithPictures(line))
    .join('<br>');

function textOf(node: Node): string {
  let text = '';
  for (const child of node.childNodes) {
    if (child instanceof Text) text += child.data;
    else if (child instanceof HTMLImageElement) text += child.alt;
    else if (child instanceof HTMLBRElement) text += '\n';
    else {
      if (child instanceof HTMLDivElement && text && !text.endsWith('\n')) text += '\n';
      text += textOf(child);
    }
  }
  return text;
}
