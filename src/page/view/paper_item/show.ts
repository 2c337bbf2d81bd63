/*
 * Shows attachment previews in two states, with a picture and without one, outside any map. A
 * `View` owns both previews, so the function that is returned can remove them together when the
 * page is left.
 */
import { render } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { stickerPath } from '../../tvl/view/utils/stickers';
import { AttachmentPreview } from '../paper/node/attachment_preview';

/** What a map item can show and no screen asks for yet. */
export function show(place: HTMLElement): () => void {
  const owner = new View();
  const model = new MemoryStore({ _id: 'ann' }).put('PAPER_ITEM', { type: 'node', paperId: 'map' });
  // Stands in for the real entity manager. The request it hands out can be aborted but brings no
  // answer, so the preview without a thumbnail address stays in its waiting state.
  const entityManager = { getAPI: () => ({ getDownloadLocation: () => ({ abort: () => {} }) }) };
  const file = { _id: 'sign', addedBy: 'ann', addedAt: '', filename: 'Sign.svg', url: '', filesize: 0, type: 'UPLOAD' };
  const preview = (title: string, thumbnailUrl: string | null) => {
    // The two previews share one file and differ only in `thumbnailUrl`, where null means that the
    // address has yet to be asked for.
    const view = new AttachmentPreview({ entityManager, model, attachment: { ...file, thumbnailUrl } });
    return specimen(title, 4, owner.addView(title, view).render().el);
  };
  render(
    specimens(
      preview('A file with its picture', owner.assetUrl(stickerPath(0))),
      preview('While its picture is asked for', null),
    ),
    place,
  );
  return () => owner.remove();
}
