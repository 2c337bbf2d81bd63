import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { locateEmoji, mostPictures } from '../../base/emoji/convert';

function picturesIn(doc: Node): DecorationSet {
  const pictures: Decoration[] = [];
  doc.descendants((block, start) => {
    if (!block.isTextblock) return;
    const found: Decoration[] = [];
    block.forEach(({ text = '' }, offset) => {
      const at = start + 1 + offset;
      for (const { from, to, address } of locateEmoji(text)) {
        const looks = { class: 'emoji-picture', style: `background-image: url("${address}")` };
        found.push(Decoration.inline(at + from, at + to, looks));
      }
    });
    if (found.length <= mostPictures) pictures.push(...found);
  });
  return DecorationSet.create(doc, pictures);
}

/** Emoji stay characters of the text, and look as they do everywhere else: not every system has a font for them. */
export const emojiPictures: Plugin<DecorationSet> = new Plugin({
  state: {
    init: (_config, { doc }) => picturesIn(doc),
    apply: ({ docChanged, doc }, held) => (docChanged ? picturesIn(doc) : held),
  },
  props: { decorations: (state) => emojiPictures.getState(state) },
});
