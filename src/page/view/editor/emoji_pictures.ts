import type { Node } from 'prosemirror-model';
import { Plugin, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { locateEmoji, mostPictures } from '../../base/emoji/convert';
import { locatePieces } from '../../base/text/draw_html';

/** The arrow keys stop at each of the places: hardly anybody writes a paragraph that needs them. */
const longParagraph = 20_000;

/** Where the browser needs help to lay out a long paragraph, as in texts that are only shown. */
function piecesIn(block: Node, start: number): Decoration[] {
  const pieces: Decoration[] = [];
  block.forEach(({ text = '' }, offset) => {
    for (const { from, to, isTurning } of locatePieces(text)) {
      const [first, end] = [start + offset + from, start + offset + to];
      pieces.push(
        isTurning
          ? Decoration.inline(first, end, { class: 'piece' })
          : Decoration.widget(end, () => document.createElement('wbr'), { side: -1, key: 'wbr' }),
      );
    }
  });
  return pieces;
}

/** Those of the paragraphs that have a part in the range. */
function picturesIn(doc: Node, from: number, to: number): Decoration[] {
  const pictures: Decoration[] = [];
  doc.nodesBetween(from, to, (block, start) => {
    if (!block.isTextblock) return;
    const found: Decoration[] = [];
    block.forEach(({ text = '' }, offset) => {
      const at = start + 1 + offset;
      for (const { address, ...place } of locateEmoji(text)) {
        const looks = { class: 'emoji-picture', style: `background-image: url("${address}")` };
        found.push(Decoration.inline(at + place.from, at + place.to, looks));
      }
    });
    if (found.length <= mostPictures) pictures.push(...found);
    if (block.content.size > longParagraph) pictures.push(...piecesIn(block, start + 1));
  });
  return pictures;
}

/** Looks only at the paragraphs that have changed: the text may be a book. */
function followChange(held: DecorationSet, tr: Transaction): DecorationSet {
  const { doc, mapping } = tr;
  const changed = tr.changedRange();
  if (!changed) return held;
  const [$from, $to] = [doc.resolve(changed.from), doc.resolve(changed.to)];
  const from = $from.parent.isTextblock ? $from.start() : $from.pos;
  const to = $to.parent.isTextblock ? $to.end() : $to.pos;
  const kept = held.map(mapping, doc);
  return kept.remove(kept.find(from, to)).add(doc, picturesIn(doc, from, to));
}

/** Emoji stay characters of the text, and look as they do everywhere else: not every system has a font for them. */
export const emojiPictures: Plugin<DecorationSet> = new Plugin({
  state: {
    init: (_config, { doc }) => DecorationSet.create(doc, picturesIn(doc, 0, doc.content.size)),
    apply: (tr, held) => followChange(held, tr),
  },
  props: { decorations: (state) => emojiPictures.getState(state) },
});
