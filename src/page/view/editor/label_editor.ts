import { splitBlockKeepMarks } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import type { Mark } from 'prosemirror-model';
import { type Command, type EditorState, Plugin } from 'prosemirror-state';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { setStyle } from '../../base/text/rich_text_html';
import { type ReadableTextColours, TextUtils } from '../../tvl/renderer/shape/core/text_utils';
import { type EditorOptions, TextEditor } from './core';
import { labelSchema, readLabel, styleMark, styleNames, writeLabel } from './label_document';
import { emojiSuggestions, Suggestions } from './suggestions';

export type Emphasis = 'BOLD' | 'ITALIC' | 'UNDERLINE';
export type Alignment = 'left' | 'center' | 'right' | 'justify';

export interface LabelEditorOptions extends EditorOptions {
  /** A stored label, or plain text. */
  content?: RichTextDocument | string | null | undefined;
  /** The looks of what is typed into an empty label, such as "fontsize-18". */
  styles?: readonly string[] | undefined;
  alignment?: Alignment | undefined;
  /** The text colour that would vanish on what lies behind the label. */
  readableColours?: ReadableTextColours;
  isSingleLine?: boolean | undefined;
}

/** What all of the selection has in common; at a caret, what is typed next. */
export interface LabelLooks {
  isBold: boolean;
  isItalic: boolean;
  isUnderlined: boolean;
  fontSize: number | undefined;
  fontFamily: string | undefined;
  colour: string | undefined;
}

const emphases: readonly string[] = ['BOLD', 'ITALIC', 'UNDERLINE'];
export const labelColours = Object.keys(TextUtils.stateToHTMLOptionsStatic()).filter(
  (name) => !emphases.includes(name),
);

type Kind = (name: string) => boolean;
const isSize: Kind = (name) => /^(?:fontsize-|(?:small|medium|large|verylarge)$)/.test(name);
const isFamily: Kind = (name) => name.startsWith('fontfamily-');
const isColour: Kind = (name) => labelColours.includes(name);

const marksAtCaret = ({ storedMarks, selection }: EditorState): readonly Mark[] =>
  storedMarks ?? selection.$from.marks();

function sharedStyles(state: EditorState): string[] {
  let shared: string[] | undefined;
  const { from, to, empty } = state.selection;
  state.doc.nodesBetween(from, to, ({ isText, marks }) => {
    if (empty || !isText) return;
    const names = styleNames(marks);
    shared = shared?.filter((name) => names.includes(name)) ?? names;
  });
  return shared ?? styleNames(marksAtCaret(state));
}

/** Takes away all styles of a kind and gives the named one: to the selection, else to what is typed next or to the whole label. */
const restyle =
  (isOfKind: Kind, name: string | undefined, atCaret: 'next' | 'whole'): Command =>
  (state, dispatch) => {
    const { tr, selection, doc } = state;
    const isReplaced = ({ attrs }: Mark): boolean => isOfKind(attrs['name']);
    const { from, to } = selection.empty && atCaret === 'whole' ? { from: 0, to: doc.content.size } : selection;
    if (from < to) {
      doc.nodesBetween(from, to, ({ marks }) =>
        marks.filter(isReplaced).forEach((mark) => tr.removeMark(from, to, mark)),
      );
      if (name) tr.addMark(from, to, styleMark(name));
    }
    if (selection.empty) {
      tr.setStoredMarks([
        ...marksAtCaret(state).filter((mark) => !isReplaced(mark)),
        ...(name ? [styleMark(name)] : []),
      ]);
    }
    dispatch?.(tr);
    return true;
  };

const toggle =
  (emphasis: Emphasis): Command =>
  (state, dispatch) => {
    const isOn = sharedStyles(state).includes(emphasis);
    return restyle((name) => name === emphasis, isOn ? undefined : emphasis, 'next')(state, dispatch);
  };

/** An empty line has no text to hold looks: it goes on in those that were used last. */
const keepLooks = (first: readonly Mark[]): Plugin => {
  const plugin: Plugin<readonly Mark[]> = new Plugin({
    state: {
      init: () => first,
      apply: (_tr, last, before, state) => {
        if (state.storedMarks || state.selection.$from.parent.content.size) return marksAtCaret(state);
        return before.selection.$from.parent.content.size ? marksAtCaret(before) : last;
      },
    },
    appendTransaction: (_transactions, _before, state) => {
      const marks = plugin.getState(state);
      const isBare = !state.storedMarks && !state.selection.$from.parent.content.size;
      return isBare && marks?.length ? state.tr.setStoredMarks(marks) : null;
    },
  });
  return plugin;
};

const readContent = (content: LabelEditorOptions['content'], styles: readonly string[]): RichTextDocument => {
  if (content && typeof content !== 'string') return content;
  const blocks = (content ?? '').split(/\r\n?|\n/).map((text) => ({
    text,
    inlineStyleRanges: styles.map((style) => ({ offset: 0, length: text.length, style })),
  }));
  return { blocks };
};

/** Draws each style as the finished label does. */
function drawStyle({ attrs }: Mark, readableColours: ReadableTextColours): { dom: HTMLElement } {
  const { element, style } = TextUtils.stateToHTMLOptions(readableColours).inlineStyleFn([attrs['name']]);
  const dom = document.createElement(element);
  for (const [name, value] of Object.entries(style)) setStyle(dom.style, name, value);
  return { dom };
}

/** The text of a branch or of a whiteboard element. Size, colour and font of unstyled text are those of the element around it. */
export class LabelEditor extends TextEditor {
  constructor(options: LabelEditorOptions = {}) {
    const { content, styles = [], readableColours, isSingleLine = false } = options;
    const { plugin, takeKey } = new Suggestions([emojiSuggestions]);
    const keys = keymap({
      'Mod-b': toggle('BOLD'),
      'Mod-i': toggle('ITALIC'),
      'Mod-u': toggle('UNDERLINE'),
      Enter: splitBlockKeepMarks,
      'Shift-Enter': splitBlockKeepMarks,
    });
    super(
      {
        doc: readLabel(readContent(content, styles)),
        className: 'label-editor',
        plugins: [plugin, keys, keepLooks(styles.map(styleMark))],
        props: { markViews: { [labelSchema.marks.style.name]: (mark) => drawStyle(mark, readableColours) } },
        takeKey,
        isPlain: true,
        isSingleLine,
      },
      options,
    );
    // Lets an empty label take on its first looks, before the owner can be told of anything.
    this.view.updateState(this.view.state.apply(this.view.state.tr));
    if (options.alignment) this.setAlignment(options.alignment);
  }

  getDocument(): Required<RichTextDocument> {
    return writeLabel(this.view.state.doc);
  }

  setContent(content: LabelEditorOptions['content']): void {
    this.takeIn(readLabel(readContent(content, [])));
  }

  getLooks(): LabelLooks {
    const styles = sharedStyles(this.view.state);
    return {
      isBold: styles.includes('BOLD'),
      isItalic: styles.includes('ITALIC'),
      isUnderlined: styles.includes('UNDERLINE'),
      fontSize: Number.parseFloat(styles.findLast(isSize)?.slice('fontsize-'.length) ?? '') || undefined,
      fontFamily: styles.findLast(isFamily)?.slice('fontfamily-'.length),
      colour: styles.findLast(isColour),
    };
  }

  toggle(emphasis: Emphasis): void {
    this.run(toggle(emphasis));
  }

  /** This and the next two change the selection, or the whole label when nothing is selected. No value takes the style away. */
  setFontSize(pixels: number | undefined): void {
    this.run(restyle(isSize, pixels ? `fontsize-${pixels}` : undefined, 'whole'));
  }

  setFontFamily(family: string | undefined): void {
    this.run(restyle(isFamily, family && `fontfamily-${family}`, 'whole'));
  }

  /** One of `labelColours`. */
  setColour(name: string | undefined): void {
    this.run(restyle(isColour, name, 'whole'));
  }

  /** Only shown: the alignment is stored with the item, not in its label. */
  setAlignment(alignment: Alignment): void {
    this.el.style.textAlign = alignment;
  }
}
