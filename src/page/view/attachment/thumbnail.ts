// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import { loadPicture } from '../common/picture';

/** The preview of an attachment. The row around it (`attachment-thumb`) is marked once there is something to see. */
export class Thumbnail extends View {
  readonly thumbnailUrl: string | undefined;
  #picture: HTMLImageElement | undefined;
  #isAsked = false;

  constructor({ thumbnailUrl }: { thumbnailUrl?: string | undefined } = {}) {
    super();
    this.el.className = 'thumbnail';
    this.thumbnailUrl = thumbnailUrl;
  }

  override render(): this {
    super.render();
    if (this.#isAsked || !this.thumbnailUrl) return this;
    this.#isAsked = true;
    loadPicture(this.thumbnailUrl, (picture) => {
      if (this.isRemoved) return;
      this.#picture = picture;
      super.render();
      this.#markRow();
    });
    return this;
  }

  protected override template(): TemplateResult {
    return html`<div class="thumb">${this.#picture ?? nothing}</div>`;
  }

  #markRow(): void {
    const row = this.el.closest('.attachment-thumb');
    if (row) row.classList.add('has-thumb');
    // A picture that was there at once shows before its owner has put it into the row.
    else this.after(0, () => this.el.closest('.attachment-thumb')?.classList.add('has-thumb'));
  }
}
