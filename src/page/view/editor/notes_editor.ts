/*
 * Turns the notes schema into an editor for rich text on top of ProseMirror. HTML comes in through
 * `readNotes` and goes out through `writeNotes`; in between, tools, keys and typed shortcuts
 * change the document by transactions. A picture that is still on its way is not part of the
 * document: a spinner in the state of the `places` plugin marks its spot, moves with the text, and
 * goes when its FillPlace is called. Pictures within pasted HTML are taken out into such places at
 * once, and wait there until `takePasted` hands them over as files.
 */
import {
  chainCommands,
  createParagraphNear,
  exitCode,
  lift,
  setBlockType,
  toggleMark,
  wrapIn,
} from 'prosemirror-commands';
import {
  InputRule,
  inputRules,
  textblockTypeInputRule,
  undoInputRule,
  wrappingInputRule,
} from 'prosemirror-inputrules';
import { keymap } from 'prosemirror-keymap';
import type { Node, NodeType } from 'prosemirror-model';
import { liftListItem, sinkListItem, splitListItem, wrapRangeInList } from 'prosemirror-schema-list';
import { type Command, type EditorState, Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { i18n } from '../../../shared/i18n/current';
import { isPictureWithin, readPictureWithin } from '../../../shared/pictures';
import { limits } from '../../../shared/protocol/limits';
import { webAddressOf } from '../../base/text/web_address';
import { type EditorOptions, TextEditor } from './core';
import { gaps, isInGap } from './gaps';
import { cleanPasted, notesSchema, readNotes, writeNotes } from './notes_document';
import { emojiSuggestions, Suggestions } from './suggestions';

const { nodes, marks } = notesSchema;

/**
 * Tools bear the names of their marks or nodes in the schema, and `isActive` looks them up by
 * these.
 */
const markTools = ['bold', 'italic', 'underline', 'strike'] as const;
export type NotesTool = (typeof markTools)[number] | 'heading' | 'bullets' | 'numbers' | 'quote';

const isMarkTool = (tool: NotesTool): tool is (typeof markTools)[number] => markTools.some((name) => name === tool);

/** How deep the nearest block of one of these types around the caret stands; 0 without one. */
function depthOf({ selection: { $from } }: EditorState, ...types: NodeType[]): number {
  // The document itself has depth 0, so 0 can mean that none was found. In a paragraph (3) of an
  // item (2) of bullets (1), a search for bullets gives 1.
  let { depth } = $from;
  while (depth > 0 && !types.includes($from.node(depth).type)) depth--;
  return depth;
}

/**
 * Outside a list it wraps the selection, in a list of the same type it lifts the item out, and in
 * one of the other type it changes that list where it stands. Of nested lists only the innermost
 * counts.
 */
const toggleList =
  (type: NodeType): Command =>
  (state, dispatch) => {
    const depth = depthOf(state, nodes.bullets, nodes.numbers);
    const { $from } = state.selection;
    if (!depth) {
      // An item of a list begins with a paragraph: a heading becomes one.
      const tr = state.tr.setBlockType($from.pos, state.selection.to, nodes.paragraph);
      // Taken from the transaction, since its document already has paragraphs where the state
      // still has headings. If no list fits here, nothing has been dispatched yet.
      const range = tr.selection.$from.blockRange(tr.selection.$to);
      if (!range || !wrapRangeInList(tr, range, type)) return false;
      dispatch?.(tr.scrollIntoView());
      return true;
    }
    if ($from.node(depth).type === type) return liftListItem(nodes.item)(state, dispatch);
    // Both types hold `item+`, so the items can stay as they are.
    dispatch?.(state.tr.setNodeMarkup($from.before(depth), type));
    return true;
  };

const commands: Record<NotesTool, Command> = {
  bold: toggleMark(marks.bold),
  italic: toggleMark(marks.italic),
  underline: toggleMark(marks.underline),
  strike: toggleMark(marks.strike),
  // Without attributes a new heading gets the first tag of its schema entry, `h2`.
  heading: (state, dispatch) =>
    setBlockType(depthOf(state, nodes.heading) ? nodes.paragraph : nodes.heading)(state, dispatch),
  bullets: toggleList(nodes.bullets),
  numbers: toggleList(nodes.numbers),
  quote: (state, dispatch) => (depthOf(state, nodes.quote) ? lift : wrapIn(nodes.quote))(state, dispatch),
};

/**
 * What is selected gives way to the break. In a code block this is not reached from the keyboard,
 * as `exitCode` comes first in the chain.
 */
const breakLine: Command = (state, dispatch) => {
  dispatch?.(state.tr.replaceSelectionWith(nodes.break.create()).scrollIntoView());
  return true;
};

/**
 * A command that does not apply returns false and leaves the key to the next handler: Enter
 * outside a list still splits the paragraph. Backspace right after a shortcut brings back the
 * typed characters.
 */
const keys = {
  'Mod-b': commands.bold,
  'Mod-i': commands.italic,
  'Mod-u': commands.underline,
  Enter: splitListItem(nodes.item),
  'Shift-Enter': chainCommands(exitCode, breakLine),
  Tab: sinkListItem(nodes.item),
  'Shift-Tab': liftListItem(nodes.item),
  Backspace: undoInputRule,
};

const linkTypedAddress = new InputRule(
  /(?<!\S)((?:https?:\/\/|www\.)\S*[^\s.,;:!?)])[.,;:!?)]*\s$/,
  (state, match, start, end) => {
    const [typed, address = ''] = match;
    const href = webAddressOf(address);
    if (!href) return null;
    // The blank that set this off is not in the document yet, so it is inserted here. It goes in
    // behind the address, and `start` still holds.
    return state.tr
      .insertText(typed.slice(-1), end)
      .addMark(start, start + address.length, marks.link.create({ href }));
  },
);

/**
 * `^` binds the first four to the beginning of a block. Only 1 starts a numbered list; `3. ` stays
 * text.
 */
const rules = [
  wrappingInputRule(/^[-*]\s$/, nodes.bullets),
  wrappingInputRule(/^1\.\s$/, nodes.numbers),
  wrappingInputRule(/^>\s$/, nodes.quote),
  textblockTypeInputRule(/^#\s$/, nodes.heading),
  linkTypedAddress,
];

/** Where pictures that are on their way will stand; the places move with the text. */
const places: Plugin<DecorationSet> = new Plugin({
  state: {
    init: () => DecorationSet.empty,
    apply: (tr, held): DecorationSet => {
      const { add = [], remove = [] }: { add?: Decoration[]; remove?: Decoration[] } = tr.getMeta(places) ?? {};
      // The order matters: `remove` holds places as they stood before the transaction, `add`
      // counts in the document after it.
      return held.remove(remove).map(tr.mapping, tr.doc).add(tr.doc, add);
    },
  },
  props: { decorations: (state) => places.getState(state) },
});

const picturesWithin = (doc: Node): { at: number; node: Node }[] => {
  const found: { at: number; node: Node }[] = [];
  doc.descendants((node, at) => {
    if (node.type === nodes.picture && isPictureWithin(node.attrs['src'])) found.push({ at, node });
  });
  return found;
};

/** Pictures that are pasted with their contents give way to places: they come back as files. Those of older notes stay. */
const pastedPictures = new Plugin({
  appendTransaction: (transactions, before, { doc, tr }) => {
    if (!transactions.some((one) => one.getMeta('uiEvent') === 'paste' || one.getMeta('uiEvent') === 'drop'))
      return null;
    // Also keeps an older picture in the document when it is dragged to another spot, which counts
    // as a drop.
    const known = new Set(picturesWithin(before.doc).map(({ node }) => node.attrs['src']));
    const add = picturesWithin(doc)
      .filter(({ node }) => !known.has(node.attrs['src']))
      .map(({ at, node }) => {
        // Each deletion moves what follows. With pictures of size 1 at 5 and 9, the second is
        // deleted at 8. Later deletions lie behind, so the places noted earlier stay right.
        const from = tr.mapping.map(at);
        tr.delete(from, from + node.nodeSize);
        return { from, address: node.attrs['src'] };
      });
    return add.length ? tr.setMeta(places, { add: add.map(({ from, address }) => placeAt(from, address)) }) : null;
  },
});

/**
 * The spinner is also the identity of the place, as its position changes. With side -1 it stays in
 * front of what is typed at the same spot. Only pasted pictures have an address.
 */
const placeAt = (from: number, address?: string): Decoration => {
  const spinner = Object.assign(document.createElement('span'), { className: 'spinner small' });
  return Decoration.widget(from, spinner, { spinner, address, side: -1 });
};

function fileOf(address: string): File | undefined {
  const { type, base64 } = readPictureWithin(address);
  try {
    // `atob` gives one letter for each byte, and throws when the text is not base64.
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    return new File([bytes], `image.${type.slice('image/'.length)}`, { type });
  } catch {
    return undefined;
  }
}

/** One that nobody has checked yet shows its words only. */
function drawPicture({ attrs: { src, alt, width } }: Node): { dom: HTMLElement } {
  const dom = document.createElement('img');
  dom.alt = alt ?? '';
  if (width !== null) dom.setAttribute('width', width);
  // `src` stays unset, so the browser draws nothing; the words stand in, or a general one if there
  // are none.
  if (isPictureWithin(src)) dom.alt ||= i18n.getSingular('Image');
  else dom.src = src;
  return { dom };
}

/** Puts a picture at a place that is held for it; without one the place is given up. */
export type FillPlace = (picture?: { src: string; alt: string }) => void;

/** A click opens a link here as elsewhere, unless it ended a selection. */
function openLink(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest('a') : null;
  if (!link) return;
  event.preventDefault();
  if (getSelection()?.isCollapsed !== false) window.open(link.href, '_blank', 'noopener');
}

/** Rich notes: HTML with headings, lists, links and pictures. */
export class NotesEditor extends TextEditor {
  /**
   * Spinners of the places that `takePasted` has handed out. They stay visible until they are
   * filled, and must not be handed out again.
   */
  readonly #taken = new Set<unknown>();

  constructor(options: EditorOptions & { html: string }) {
    const { plugin, takeKey } = new Suggestions([emojiSuggestions]);
    const plugins = [plugin, places, pastedPictures, inputRules({ rules }), keymap(keys), ...gaps(nodes.table)];
    const props = { transformPastedHTML: cleanPasted, nodeViews: { picture: drawPicture } };
    super(
      { doc: readNotes(options.html), className: 'notes-editor', plugins, props, takeKey, write: writeNotes },
      { ...options, maxLength: limits.text },
    );
    this.el.addEventListener('click', openLink);
  }

  /** The empty text when there is nothing to see. */
  getHtml(): string {
    // The schema wants at least one block, so even an empty document would be written as a
    // paragraph.
    return this.isEmpty ? '' : writeNotes(this.view.state.doc);
  }

  setHtml(html: string): void {
    this.takeIn(readNotes(html));
  }

  use(tool: NotesTool): void {
    // Beside a table the caret may stand in no text block, so the tool first gets a paragraph to
    // work on.
    if (isInGap(this.view.state.selection)) this.run(createParagraphNear);
    this.run(commands[tool]);
  }

  isActive(tool: NotesTool): boolean {
    const { state } = this.view;
    if (!isMarkTool(tool)) return depthOf(state, nodes[tool]) > 0;
    const { from, to, empty, $from } = state.selection;
    // True as soon as a part of the selection has the mark. Without a selection, marks that were
    // switched on for the next letter come first.
    if (!empty) return state.doc.rangeHasMark(from, to, marks[tool]);
    return marks[tool].isInSet(state.storedMarks ?? $from.marks()) !== undefined;
  }

  /** The address of the link at the caret, or at the beginning of the selection. */
  getLink(): string | undefined {
    return this.#linkAtCaret()?.href;
  }

  /** Makes a link of the selection, changes the one at the caret, or writes the address out. Without one the link goes. */
  setLink(href: string | undefined): void {
    const { tr, selection } = this.view.state;
    const { from, to } = (selection.empty && this.#linkAtCaret()) || selection;
    // Also takes away links that lie only partly in the selection, before the new one is set.
    if (from < to) tr.removeMark(from, to, marks.link);
    if (href && from === to) tr.insertText(href);
    const end = from < to ? to : tr.selection.to;
    // With nothing selected the address has just been inserted, and its beginning is counted back
    // from the caret: 18 letters written at 5 end at 23, so 5 to 23 becomes the link.
    if (href) tr.addMark(from < to ? from : end - href.length, end, marks.link.create({ href }));
    this.view.dispatch(tr);
  }

  /** Marks the caret's place for a picture. */
  holdPlace(): FillPlace {
    const place = placeAt(this.view.state.selection.from);
    this.view.dispatch(this.view.state.tr.setMeta(places, { add: [place] }));
    return (picture) => this.#fill(place.spec['spinner'], picture);
  }

  /** The pictures that came with pasted text since the last time, each with its place. One that can't be read has no file. */
  takePasted(): { file: File | undefined; fill: FillPlace }[] {
    const isNew = ({ address, spinner }: Record<string, unknown>): boolean =>
      address !== undefined && !this.#taken.has(spinner);
    const found = places.getState(this.view.state)?.find(undefined, undefined, isNew) ?? [];
    return found.map(({ spec: { address, spinner } }) => {
      this.#taken.add(spinner);
      return { file: fileOf(address), fill: (picture) => this.#fill(spinner, picture) };
    });
  }

  #fill(spinner: unknown, picture: Parameters<FillPlace>[0]): void {
    const { state } = this.view;
    const remove = places.getState(state)?.find(undefined, undefined, (spec) => spec['spinner'] === spinner) ?? [];
    // Looked up only now, since the text may have moved. If the place was deleted with the text
    // around it, the picture goes to where the selection begins.
    const at = remove[0]?.from ?? state.selection.from;
    const tr = state.tr.setMeta(places, { remove });
    this.view.dispatch(picture ? tr.replaceRangeWith(at, at, nodes.picture.create(picture)) : tr);
  }

  #linkAtCaret(): { from: number; to: number; href: string } | undefined {
    const { $from } = this.view.state.selection;
    let found: { from: number; to: number; href: string } | undefined;
    $from.parent.forEach((node, offset) => {
      const href: string | undefined = marks.link.isInSet(node.marks)?.attrs['href'];
      const from = $from.start() + offset;
      const to = from + node.nodeSize;
      // A link that is partly bold consists of several nodes; neighbours with the same address are
      // joined. With pieces at 1 to 3 and 3 to 4 and the caret at 2, the result is 1 to 4.
      if (found?.to === from && found.href === href) found.to = to;
      else if (href && from <= $from.pos) found = { from, to, href };
    });
    // The end of a link still belongs to it.
    return found && $from.pos <= found.to ? found : undefined;
  }
}
