import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { UploadLocation } from '../../../shared/protocol/routes';
import { Alert } from '../../base/alert/alert';
import { emojiAddress, findEmoji, isEmojiAddress, type PickedEmoji } from '../../base/emoji/catalogue';
import { getFileContentType, isFileImage } from '../../base/file/util';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import type { EntityStore } from '../../collection/entities';
import { chooseFiles } from '../../kit/drop_zone';
import { type MenuItem, openMenu } from '../../kit/menu';
import type { Discussion } from '../../model/discussion';
import type { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import type { API } from '../../sync/api/api';
import { whileOnTheWay } from '../../sync/upload/on_the_way';
import { UploadFailure, uploadFileToS3, wordFailure } from '../../sync/upload/util';
import { EmojiPicker } from '../component_kit/emoji_picker';
import { Avatar } from './avatar';
import { AvatarCropper } from './avatar_cropper';

export interface EditableAvatarOptions {
  entityManager: EntityStore & { getAPI(): Pick<API, 'getDownloadLocation' | 'getUploadLocation'> };
  model: UserGroup | Discussion;
  /** It is being made and not stored yet. */
  isNewGroup?: boolean;
  /** Shows how much has been sent; holds a `progress-bar`. */
  avatarUploadProgressEl?: HTMLElement | undefined;
}

interface EditableAvatarEvents {
  /** The address of an emoji's picture and true, a cropped picture and false, or nothing: then the picture goes. */
  'event:avatar-changed': [picture?: string | Blob, isEmoji?: boolean];
}

/** By team or chat, also over the end of an editor: only the latest choice counts, however long an earlier picture takes to go up. */
const choices = new WeakMap<UserGroup | Discussion, number>();

/** The avatar of a team or group chat that people may change. The editor around it stores what they choose. */
export class EditableAvatar extends View<EditableAvatarEvents> {
  readonly entityManager: EditableAvatarOptions['entityManager'];
  readonly model: UserGroup | Discussion;
  readonly isNewGroup: boolean;
  readonly #progressEl: HTMLElement | undefined;
  readonly #pickerPlace = document.createElement('div');
  #picker: EmojiPicker | undefined;

  constructor({ entityManager, model, isNewGroup = false, avatarUploadProgressEl }: EditableAvatarOptions) {
    super();
    this.entityManager = entityManager;
    this.model = model;
    this.isNewGroup = isNewGroup;
    this.#progressEl = avatarUploadProgressEl;
    this.el.className = 'avatar-editable';
    this.listenTo(model, 'change:avatarUrl', () => this.requestRender());
    this.on('event:avatar-changed', () => {
      // Whoever makes a new one waits for its upload.
      if (isNewGroup) return;
      this.#choose();
      this.#showProgress(undefined);
    });
    this.own(() => this.#showProgress(undefined));
  }

  /** Answers whether it is still the latest choice. */
  #choose(): () => boolean {
    const { model } = this;
    const choice = (choices.get(model) ?? 0) + 1;
    choices.set(model, choice);
    return () => choices.get(model) === choice;
  }

  /** A chat of two people shows the other one. */
  protected canEdit(): boolean {
    return true;
  }

  /** What is shown now: an editor that has not stored the choice yet gives that. */
  protected pictureUrl(): string | null {
    return this.isNewGroup ? null : this.model.attributes.avatarUrl;
  }

  /** The picture, or what stands for it. */
  protected renderExtra(): unknown {
    const url = this.pictureUrl();
    return url
      ? html`<img class=${isEmojiAddress(url) ? 'whole' : ''} src=${url} alt="" />`
      : html`<span class="avatar-placeholder"><i class="icon-picture"></i></span>`;
  }

  /** Shows a person in place of the picture; for `renderExtra`. */
  protected renderUserAvatar(model: User): unknown {
    const { entityManager } = this;
    this.replaceView('user-avatar', new Avatar({ model, entityManager, showPresence: false })).render();
    return this.slot('user-avatar');
  }

  override render(): this {
    super.render();
    this.#picker = this.renderComponent({
      container: this.#pickerPlace,
      component: EmojiPicker,
      props: { i18n, appendPopperToBody: true, onEmojiSelect: (emoji: PickedEmoji) => this.onSelectEmoji(emoji) },
    });
    return this;
  }

  protected override template(): TemplateResult {
    const canEdit = this.canEdit();
    this.el.classList.toggle('can-edit', canEdit);
    const edit = (event: Event): void => this.onClickEditAvatar(event);
    return html`<div class="avatar" @click=${edit}>${this.renderExtra()}</div>
      ${
        canEdit
          ? html`<button
              type="button"
              class="btn btn-icon small avatar-edit"
              title=${i18n.getSingular('Change the image')}
              aria-haspopup="menu"
              @click=${edit}
            >
              <i class="icon-edit"></i>
            </button>`
          : nothing
      }
      ${this.#pickerPlace}`;
  }

  onClickEditAvatar(event: Event): void {
    if (!this.canEdit()) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.currentTarget instanceof Element) this.renderOptionsPopover(event.currentTarget);
  }

  renderOptionsPopover(targetEl: Element): void {
    const entries: MenuItem[] = [
      {
        label: i18n.getSingular('Upload an image'),
        icon: 'picture',
        className: 'edit-avatar',
        run: () => void this.#choosePicture(),
      },
      {
        label: i18n.getSingular('Choose an emoji'),
        icon: 'smile',
        className: 'edit-emoji',
        run: () => this.#picker?.showEmojiPicker(),
      },
    ];
    if (this.pictureUrl()) {
      entries.push({
        label: i18n.getSingular('Remove the image'),
        icon: 'delete',
        className: 'delete-avatar',
        run: () => this.trigger('event:avatar-changed'),
      });
    }
    const onClose = this.listenToDom(window, 'resize', () => menu?.close());
    const menu = openMenu(targetEl, entries, { placement: 'bottom', gap: 10, onClose });
    if (!menu) onClose();
  }

  onSelectEmoji({ native }: PickedEmoji): void {
    if (findEmoji(native)) this.trigger('event:avatar-changed', emojiAddress(native), true);
  }

  // Pictures

  async #choosePicture(): Promise<void> {
    const [file] = await chooseFiles({ accept: 'image/*', isMultiple: false });
    if (!this.isRemoved) this.maybeShowAvatarCropper(file);
  }

  maybeShowAvatarCropper(file: File | undefined): void {
    if (!file) return;
    if (isFileImage(file)) void this.showAvatarCropper(file);
    else Alert.warn(i18n.getSingular('Please select an image to continue'));
  }

  async showAvatarCropper(image: File): Promise<void> {
    const dialog = new AvatarCropper({ entityManager: this.entityManager, image });
    const release = this.own(() => dialog.remove());
    const result = await openDialog(dialog);
    release();
    if (result && !this.isRemoved) this.trigger('event:avatar-changed', result.blob, false);
  }

  /** Stores a picture where everyone may see it; `done` gets its address. */
  uploadAvatar(file: Blob, done: (url: string) => void, failed?: () => void): void {
    const isLatest = this.#choose();
    const request = {
      filename: crypto.randomUUID(),
      filesize: file.size,
      contentType: getFileContentType(file),
      public: true,
      useV2Upload: true,
    };
    this.entityManager.getAPI().getUploadLocation(request, (answer) => {
      const { status, body } = answer;
      if (!isLatest() || !this.entityManager.user) return;
      if (status === 200 && body?.url && body.form) {
        void this.uploadAvatarToS3(file, { url: body.url, form: body.form }, done, failed);
        return;
      }
      // It may still show the upload that this one has overtaken.
      this.#showProgress(undefined);
      this.#tellFailure(new UploadFailure(answer, false), failed);
    });
  }

  /** An upload that a newer one has overtaken tells nothing any more. */
  async uploadAvatarToS3(
    file: Blob,
    { url, form }: UploadLocation,
    done: (url: string) => void,
    failed?: () => void,
  ): Promise<void> {
    const isLatest = this.#choose();
    this.#showProgress(0);
    const progressCallback = ({ lengthComputable, loaded, total }: ProgressEvent): void => {
      if (lengthComputable && isLatest()) this.#showProgress(loaded / total);
    };
    const failure: unknown = await whileOnTheWay((signal) =>
      uploadFileToS3({ file, form, progressCallback, signal }),
    ).catch((error: unknown) => error);
    if (failure) console.error('VIEW:AVATAR_EDITABLE:error', failure);
    if (!isLatest()) return;
    this.#showProgress(undefined);
    if (failure) this.#tellFailure(failure, failed);
    else done(url);
  }

  #tellFailure(failure: unknown, failed: (() => void) | undefined): void {
    failed?.();
    Alert.error(wordFailure(failure, i18n.getSingular('The image could not be uploaded. Please try again.')));
  }

  #showProgress(share: number | undefined): void {
    if (!this.#progressEl || (this.isRemoved && share !== undefined)) return;
    this.#progressEl.hidden = share === undefined;
    const bar = this.#progressEl.querySelector<HTMLElement>('.progress-bar');
    if (bar) bar.style.width = `${Math.round((share ?? 0) * 100)}%`;
  }
}
