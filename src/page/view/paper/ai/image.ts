// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Dialog, openDialog } from '../../../base/overlay/dialog';
import { UploadAttachments } from '../../../sync/upload/attachments';
import { drawCancelButton, drawCloseButton, onSubmit, typedIn } from '../../common/dialog_parts';
import type { PicturePlace } from '../contracts';
import { createFloatingEntity } from '../edit/adding';
import type { PaperView } from '../paper';
import { showGenerating } from './generating_indicator';

/** Makes a picture from a description. */
export type PictureMaker = (description: string) => Promise<Blob>;

/**
 * Width and height of a new floating idea, in the units of the map.
 */
const floatingSize = 250;

/** Asks what the picture is to show, and closes with the finished file. */
export class CreateAiImageModal extends Dialog<{ file: Blob }> {
  /**
   * Kept without outer spaces: a description of blanks is empty and leaves the button disabled.
   */
  #description = '';
  #state: 'asking' | 'busy' | 'failed' = 'asking';

  constructor(private readonly make: PictureMaker) {
    super();
  }

  async #generate(): Promise<void> {
    // The button is not disabled while busy, so a second Enter still submits the form and has to
    // be stopped here.
    if (!this.#description || this.#state === 'busy') return;
    this.#state = 'busy';
    this.render();
    try {
      // Closing waits for the picture. If the maker rejects, the dialog stays open with the typed
      // text, and the state "failed" lets the user submit again.
      this.close({ file: await this.make(this.#description) });
    } catch {
      this.#state = 'failed';
      this.requestRender();
    }
  }

  protected override template(): TemplateResult {
    const describe = (event: Event): void => {
      this.#description = typedIn(event).trim();
      this.render();
    };
    const failure = i18n.getSingular('An unexpected error occurred. Please try again later.');
    return html`<form class="modal" @submit=${onSubmit(() => this.#generate())}>
      <header>
        <h2>${i18n.getSingular('Generate an image')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <div class="field">
          <label for="ai-image-description">${i18n.getSingular('What should it show?')}</label>
          <input id="ai-image-description" class="input large" autocomplete="off" dir="auto" @input=${describe} />
          ${this.#state === 'failed' ? html`<p class="error" role="alert">${failure}</p>` : nothing}
        </div>
      </div>
      <footer>
        ${drawCancelButton()}
        <button class="btn btn-primary ${this.#state === 'busy' ? 'busy' : ''}" ?disabled=${!this.#description}>
          ${i18n.getSingular('Generate')}
        </button>
      </footer>
    </form>`;
  }
}

/** Puts the entry into the menus of a map. It waits for a service that makes pictures. */
export function offerAiImages(map: PaperView, make: PictureMaker): void {
  const ask = async (place: PicturePlace): Promise<void> => {
    const result = await openDialog(map.replaceView('create-ai-image', new CreateAiImageModal(make)));
    // The dialog gives no result when it is dismissed, and the map may have gone while it was
    // open.
    if (result && !map.isRemoved) placeImage(map, place, result.file);
  };
  map.provide({ generateImage: (place) => void ask(place) });
}

function placeImage(map: PaperView, { item, at }: PicturePlace, picture: Blob): void {
  const { entityManager } = map;
  // Without an item the picture gets a floating idea of its own, made before the upload so that
  // the callback has a target.
  const target = item ?? createFloatingEntity(map, { at, width: floatingSize, height: floatingSize });
  // A blob has no name, so a random one is given; a blob without a type has an empty string there,
  // which falls back to the general binary type.
  const file = new File([picture], crypto.randomUUID(), { type: picture.type || 'application/octet-stream' });
  const end = showGenerating(map);
  const uploads = new UploadAttachments({ entityManager, showProgress: () => {} });
  uploads.upload({ file, publicUpload: true, onProgress: () => {} }, (_error, stored) => {
    // Runs first, so that the indicator goes away after a failed upload too.
    end();
    // The target may have been deleted during the upload; then the stored file is not attached.
    if (!stored || target.isDeleted()) return;
    // A floating idea is filled by its picture. On a branch the sign of the depth decides: -2 lies
    // on the left and gives "right", 1 gives "left". The centre, at 0, and an item without a depth
    // also get "left".
    const standing =
      target.getType() === 'floatingidea'
        ? ({ imageAlign: 'cover', imageStyle: 'stretch' } as const)
        : ({ imageAlign: (target.marks.depth ?? 0) < 0 ? 'right' : 'left', imageStyle: null } as const);
    const cover = { largeUrl: stored.url, smallUrl: null, hideText: false, imageSize: 'giant' } as const;
    target.setCoverImage(entityManager, { ...cover, ...standing });
    // Goes on to editing for an item that was there before, not for a new floating idea.
    if (item) map.commands.editImage?.(item);
  });
}
