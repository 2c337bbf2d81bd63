import { html, nothing } from 'lit-html';
import { escapeHtml } from '../../../../../shared/html_text';
import type { TaskCoverImage } from '../../../../../shared/protocol/fields/task';
import { PatchBuilder } from '../../../../../shared/protocol/patch_builder';
import { isEmojiAddress } from '../../../../base/emoji/catalogue';
import { toImage } from '../../../../base/emoji/convert';
import type { View } from '../../../../base/halvoran/view';
import { openEmojiPicker } from '../../../emoji/emoji_picker';
import { drawThumbnail } from '../../../entity/attachments/list_item';
import { Picker, type PickerOptions } from '../../../entity/cover_image/picker';
import { outdateCoverUpload } from '../../../entity/cover_image/upload';
import { openSketch } from '../../../sketch/sketch';
import type { StockPhoto } from '../../../widgets/image_chooser/stock_photo';
import type { TaskContext } from '../../context';

type Source = Pick<
  PickerOptions,
  'image' | 'imageURL' | 'hideBackButton' | 'resizable' | 'textHidden' | 'circleCropper' | 'onImageEnd'
>;
type Owner = Pick<View, 'el' | 'replaceView' | 'removeView' | 'requestRender'>;

const right = 'task/update/coverImage';

/** All ways to change a task's cover. Each asks the right; pickers and sketches are sub-views of the owner. */
export class CoverActions {
  /** Of the running upload, from 0 to 100. */
  progress: number | undefined;

  constructor(
    private readonly owner: Owner,
    private readonly context: TaskContext,
    private readonly onNewCover?: () => void,
  ) {}

  get canEdit(): boolean {
    return this.context.can(right);
  }

  pick(source: Source = {}): Picker | undefined {
    const { context, owner } = this;
    if (!context.ask(right)) return undefined;
    const show = (progress?: number): void => {
      this.progress = progress;
      owner.requestRender();
    };
    const picker = new Picker({
      ...source,
      entityManager: context.entityManager,
      model: context.task,
      onUploadStarted: () => show(0),
      onUploadProgress: ({ progress }) => show(progress),
      onUploadError: () => show(),
      onUploadFinished: (attachmentId) => {
        show();
        this.#finish(attachmentId ? 'From Image Attachment' : 'From Image Upload');
      },
    });
    return owner
      .replaceView('cover-image-picker', picker)
      .render()
      .on('view:closed', () => picker.remove());
  }

  cropAgain(): void {
    const { task } = this.context;
    const imageURL = task.getCoverImageLargeUrl() || task.getCoverImageSmallUrl() || undefined;
    this.pick({ imageURL, hideBackButton: true, textHidden: task.isNameHidden() });
  }

  /** On an empty sheet, or over a picture. */
  sketch(backgroundImage?: string): void {
    if (!this.context.ask(right)) return;
    openSketch(
      this.owner,
      (image, onImageEnd) =>
        this.pick({ image, onImageEnd, resizable: true, hideBackButton: !backgroundImage }) ?? onImageEnd(false),
      backgroundImage,
    );
  }

  pickEmoji(anchor: HTMLElement): void {
    if (!this.context.ask(right)) return;
    openEmojiPicker(anchor, (text) => {
      const shown = new DOMParser().parseFromString(toImage(escapeHtml(text), false), 'text/html');
      const largeUrl = shown.querySelector('img')?.getAttribute('src');
      if (largeUrl && this.#write({ largeUrl, smallUrl: null, hideTaskName: false })) this.#finish('From Image Upload');
    });
  }

  setPhoto({ id, urls }: StockPhoto): void {
    const { task, entityManager } = this.context;
    const held = task.get('attachments').find(({ type, filename }) => type === 'UNSPLASH' && filename === id);
    const cover = {
      largeUrl: urls.regular,
      smallUrl: urls.thumb,
      ...(held && { attachmentId: held._id }),
      hideTaskName: false,
    };
    // The photo library wants to know which photos are used.
    if (this.#write(cover)) entityManager.getAPI().unsplashDownload({ unsplashImageId: id });
  }

  toggleName(): void {
    const { task, entityManager } = this.context;
    if (this.context.ask(right)) task.updateHideTaskName(entityManager, !task.isNameHidden());
  }

  remove(): void {
    if (this.#write(null)) this.context.report('Remove Cover Image');
  }

  #write(cover: TaskCoverImage | null): boolean {
    if (!this.context.ask(right)) return false;
    outdateCoverUpload(this.context.task);
    this.context.edit(new PatchBuilder().update('coverImage', cover));
    return true;
  }

  #finish(label: string): void {
    this.context.report('Set Cover Image', label);
    this.onNewCover?.();
  }
}

/** The task's cover with something on top of it; nothing without one. */
export function drawCover({ task }: TaskContext, onTop: unknown = nothing): unknown {
  const url = task.getCoverImageLargeUrl() || task.getCoverImageSmallUrl();
  if (!url) return nothing;
  return html`<figure class="task-cover ${isEmojiAddress(url) ? 'whole' : ''}">${drawThumbnail(url)}${onTop}</figure>`;
}
