/*
 * Mounts specimens of the croppers, the avatar and the growing text areas on an in-memory store,
 * and returns the function that removes their views. The views are made once and their elements
 * placed by `draw`, which runs at the start and again whenever a cropper closes. The croppers
 * share `cut`, so the first specimen describes the result of whichever closed last. The avatar and
 * the cropping dialog both write their picture to the same team model.
 */
import { html, render } from 'lit-html';
import { openDialog } from '../../base/overlay/dialog';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { AvatarCropper } from '../avatar/avatar_cropper';
import { EditableAvatar } from '../avatar/avatar_editable';
import { Cropper, type CropperOptions } from './cropper';
import { ElasticTextArea } from './elastic_textarea';

/** No service here: nothing is answered. */
const silent = { abort: () => {} };
const api = { getDownloadLocation: () => silent, getUploadLocation: () => silent };
const art = (name: string): string => new URL(`../../assets/art/${name}.svg`, import.meta.url).href;

export function show(place: HTMLElement): () => void {
  const store = Object.assign(new MemoryStore({}), { getAPI: () => api });
  const team = store.put('USER_GROUP', { name: 'Summer fair', avatarPalette: 'TEAL' });
  const views: { remove(): void }[] = [];
  let cut = '';

  const avatar = new EditableAvatar({ entityManager: store, model: team });
  // Brings three kinds of value to what the model stores: a Blob becomes an object URL, a string
  // passes unchanged, and undefined becomes null.
  avatar.on('event:avatar-changed', (picture) => {
    const avatarUrl = picture instanceof Blob ? URL.createObjectURL(picture) : (picture ?? null);
    team.set({ avatarUrl });
  });
  const field = new ElasticTextArea({ placeholder: 'Add Checklist Item' });
  const filled = new ElasticTextArea({ text: 'Ask the neighbours for tables\nand for chairs, too' });
  const disabled = new ElasticTextArea({ text: 'You may only read this' });
  disabled.disable();
  for (const { classList } of [field, filled, disabled].map((each) => each.getTextAreaElement())) {
    classList.add('input');
  }
  views.push(avatar, field, filled, disabled);

  // Renders the cropper once, here; the template below takes only its `el`, so a redraw does not
  // render it again as it does the avatar and the text areas.
  const crop = (options: Partial<CropperOptions>): Cropper => {
    // The spread comes last, so an option of the caller wins over the shared store and picture.
    const cropper = new Cropper({ entityManager: store, selectedImageURL: art('shed'), ...options });
    views.push(cropper);
    cropper.on('view:closed', () => {
      const { result } = cropper;
      cut = result ? `${result.blob.type}, ${result.imageProperties.width} × ${result.imageProperties.height}` : 'Back';
      // `draw` is declared further down, so this event may arrive only after that line has run;
      // earlier, reading it would throw a ReferenceError.
      draw();
    });
    return cropper.render();
  };
  const cover = crop({ isCoverImage: true, resizable: true });
  const round = crop({ circleCropper: true, submitButtonText: 'Set Image', hideBackButton: true });
  const waiting = crop({ selectedAttachmentId: 'unanswered', model: store.put('TASK', {}), hideBackButton: true });

  // The picture is fetched in full before the dialog opens. A dialog that ends without a result
  // leaves the avatar of the team as it was.
  const openCropper = async (): Promise<void> => {
    const image = await (await fetch(art('orchard'))).blob();
    const result = await openDialog(new AvatarCropper({ entityManager: store, image }));
    if (result) team.set({ avatarUrl: URL.createObjectURL(result.blob) });
  };

  const draw = (): unknown =>
    render(
      specimens(
        specimen('A cover', 6, html`<div class="modal" style="width: 100%">${cover.el}</div>`, cut || 'Any ratio.'),
        specimen(
          'An avatar',
          6,
          html`<div class="modal" style="width: 100%">${round.el}</div>`,
          'The square around it.',
        ),
        specimen('While the picture loads', 6, html`<div class="modal" style="width: 100%">${waiting.el}</div>`),
        specimen(
          'The picture of a team',
          6,
          html`<div class="line" style="gap: 24px">
            ${avatar.render().el} <button class="btn" @click=${() => void openCropper()}>Cut a picture</button>
          </div>`,
        ),
        specimen(
          'Text that grows',
          6,
          html`<div class="stack">${field.render().el} ${filled.render().el} ${disabled.render().el}</div>`,
        ),
      ),
      place,
    );
  draw();
  // Covers the croppers too, since `crop` adds each one to `views`.
  return () => {
    for (const view of views) view.remove();
  };
}
