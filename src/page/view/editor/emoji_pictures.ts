import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { locateEmoji } from '../../base/emoji/convert';

function picturesIn(doc: Node): DecorationSet {
  const pictures: Decoration[] = [];
  doc.descendants(({ text = '' }, start) => {
    for (const { from, to, address } of locateEmoji(text)) {
      const looks = { class: 'emoji-picture', style: `background-image: url("${address}")` };
      pictures.push(Decoration.inline(start + from, start + to, looks));
    }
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
