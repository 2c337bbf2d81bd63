import { updatePatch } from '../../../../shared/derive/change';
import { increment, track } from '../../../base/tracking/tracking';
import type { User } from '../../../model/user';
import { EditableAvatar, type EditableAvatarOptions } from '../../avatar/avatar_editable';
import { drawFace } from '../../avatar/face_template';

export interface ChatAvatarOptions extends EditableAvatarOptions {
  /** The other one, while it is a chat of two. */
  getPerson: () => User | undefined;
}

/** The picture of a chat. A stored chat gets a new one at once; a new chat keeps the choice until it is made. */
export class ChatAvatar extends EditableAvatar {
  #chosen: { url: string; file?: Blob } | undefined;

  constructor(private readonly options: ChatAvatarOptions) {
    super(options);
    this.on('event:avatar-changed', (picture) => (this.isNewGroup ? this.#keep(picture) : void this.#store(picture)));
    this.own(() => this.#keep(undefined));
  }

  /** The address of what was chosen for a new chat; nothing when it could not be stored, which has been told. */
  async storeChosen(): Promise<string | null | undefined> {
    const chosen = this.#chosen;
    const url = chosen?.file ? await this.#upload(chosen.file) : (chosen?.url ?? null);
    return this.#chosen === chosen ? url : this.storeChosen();
  }

  protected override canEdit(): boolean {
    return !this.options.getPerson();
  }

  protected override pictureUrl(): string | null {
    return this.#chosen?.url ?? super.pictureUrl();
  }

  protected override renderExtra(): unknown {
    const person = this.options.getPerson();
    return person ? drawFace(person, { isDecorative: true }) : super.renderExtra();
  }

  #keep(picture: string | Blob | undefined): void {
    if (this.#chosen?.file) URL.revokeObjectURL(this.#chosen.url);
    this.#chosen =
      picture instanceof Blob
        ? { url: URL.createObjectURL(picture), file: picture }
        : picture
          ? { url: picture }
          : undefined;
    this.requestRender();
  }

  #upload(file: Blob): Promise<string | undefined> {
    return new Promise((done) => this.uploadAvatar(file, done, () => done(undefined)));
  }

  async #store(picture: string | Blob | undefined): Promise<void> {
    const url = picture instanceof Blob ? await this.#upload(picture) : (picture ?? null);
    if (url === undefined || this.model.isDeleted()) return;
    this.entityManager.updateEntity({ entity: this.model, patches: [updatePatch('avatarUrl', url)] });
    track('discussion avatar uploaded');
    increment('#discussion avatars uploaded');
  }
}
