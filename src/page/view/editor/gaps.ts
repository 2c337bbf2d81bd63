import { chainCommands, selectNodeBackward, selectNodeForward } from 'prosemirror-commands';
import { GapCursor, gapCursor } from 'prosemirror-gapcursor';
import { keymap } from 'prosemirror-keymap';
import type { Node, NodeType, ResolvedPos } from 'prosemirror-model';
import {
  AllSelection,
  type Command,
  type EditorState,
  NodeSelection,
  Plugin,
  type Selection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/** In the text there, or else in the gap beside a block that has none on that side, such as a table or a rule. */
export const caretAt = (doc: Node, place: number): Selection =>
  new GapCursor(doc.resolve(Math.min(place, doc.content.size))).getBookmark().resolve(doc);

export const isInGap = (selection: Selection): boolean => selection instanceof GapCursor;

/** Browsers lead a click between the blocks, or below them, into the nearest line. */
function enterGap(view: EditorView, _place: number, { clientY }: MouseEvent): boolean {
  const { doc, tr } = view.state;
  let place = 0;
  for (const { nodeSize } of doc.children) {
    const block = view.nodeDOM(place);
    const { top, bottom } = block instanceof Element ? block.getBoundingClientRect() : { top: 0, bottom: 0 };
    if (clientY >= top && clientY <= bottom) return false;
    if (clientY < top) break;
    place += nodeSize;
  }
  const caret = caretAt(doc, place);
  if (!view.editable || !isInGap(caret)) return false;
  view.dispatch(tr.setSelection(caret));
  return true;
}

/** What has just got the focus doesn't scroll: one may be reading. */
function showCaret(view: EditorView, { selection: former }: EditorState): void {
  const { selection } = view.state;
  if (!isInGap(selection) || selection.eq(former) || !view.hasFocus()) return;
  view.dom.querySelector('.ProseMirror-gapcursor')?.scrollIntoView({ block: 'nearest' });
}

/** With the keys, too, one can select all from a gap on: the text alone would leave the table. */
function selectBetween({ state: { doc } }: EditorView, $anchor: ResolvedPos, $head: ResolvedPos): Selection | null {
  const [from, to] = [$anchor.min($head), $anchor.max($head)];
  const isAll = from.pos <= 1 && to.pos >= doc.content.size - 1 && !(from.depth && to.depth);
  return isAll && from.pos < to.pos ? new AllSelection(doc) : null;
}

/** Of the tables around a place, from the outermost on. */
const depthsOf = (table: NodeType, $place: ResolvedPos): number[] =>
  Array.from({ length: $place.depth + 1 }, (_, depth) => depth).filter((depth) => $place.node(depth).type === table);

/** The next press deletes it. Otherwise the caret would go into its nearest cell, and could take away no more than that one's text. */
const selectTable =
  (table: NodeType, select: Command): Command =>
  (state, dispatch, view) => {
    let found: Transaction | undefined;
    select(state, (transaction) => (found = transaction), view);
    if (!(found?.selection instanceof NodeSelection) || found.selection.node.type !== table) return false;
    dispatch?.(found);
    return true;
  };

/** Whoever has deleted all its text wants to be rid of the frame, too. */
const deleteEmptyTable =
  (table: NodeType): Command =>
  ({ selection: { $head }, tr }, dispatch) => {
    const depth = depthsOf(table, $head).at(-1);
    const node = $head.node(depth ?? 0);
    if (!depth || node.textBetween(0, node.content.size, '', '-')) return false;
    dispatch?.(tr.delete($head.before(depth), $head.after(depth)).scrollIntoView());
    return true;
  };

/** Leads the caret beside tables, rules and code, where there is no text. What is typed there becomes a paragraph. */
export const gaps = (table: NodeType): Plugin[] => [
  keymap({
    Backspace: chainCommands(selectTable(table, selectNodeBackward), deleteEmptyTable(table)),
    Delete: selectTable(table, selectNodeForward),
  }),
  new Plugin({
    props: { handleClick: enterGap, createSelectionBetween: selectBetween },
    // Who has pasted a table goes on below it, not in its last cell.
    appendTransaction: (transactions, { selection: former }, { doc, selection: { $head }, tr }) => {
      if (!transactions.some((transaction) => transaction.getMeta('paste'))) return null;
      const pasted = depthsOf(table, $head)[depthsOf(table, former.$from).length];
      return pasted ? tr.setSelection(caretAt(doc, $head.after(pasted))) : null;
    },
    view: () => ({ update: showCaret }),
  }),
  gapCursor(),
];
