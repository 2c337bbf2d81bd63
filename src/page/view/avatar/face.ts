import { isEmojiAddress } from '../../base/emoji/catalogue';
import { loadPicture } from '../common/picture';

/** The picture of a person or group: none until it has loaded, so that what stands in its place stays when it fails. */
export class Face {
  #url: string | null = null;
  #picture: HTMLImageElement | undefined;

  constructor(private readonly onLoad: () => void) {}

  /** Asked for with each drawing. Another address drops the former picture. */
  show(url: string | null): HTMLImageElement | undefined {
    if (url !== this.#url) {
      this.#url = url;
      this.#picture = undefined;
      if (url) this.#load(url);
    }
    return this.#picture;
  }

  #load(url: string): void {
    let isDrawing = true;
    loadPicture(url, (picture) => {
      if (url !== this.#url) return;
      picture.classList.toggle('whole', isEmojiAddress(url));
      this.#picture = picture;
      if (!isDrawing) this.onLoad();
    });
    isDrawing = false;
  }
}
