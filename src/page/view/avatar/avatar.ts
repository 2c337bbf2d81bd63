import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { View } from '../../base/halvoran/view';
import { UserPresence } from '../../base/user/presence';
import { Draggable } from '../../canvas/ui/draggable';
import type { EntityStore } from '../../collection/entities';
import { getPermissionReason, hasPermission } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import { User } from '../../model/user';
import { AvatarColumnDrag, type AvatarDrag, type AvatarDragEvent, avatarDragEvents } from './avatar_drag';
import { drawArrow, drawUserTooltip, setUserTooltip } from './avatar_tooltip';
import { Face } from './face';

/** The kinds of screen that an avatar stands on. */
export type AvatarViewType = 'column' | 'list' | 'visual' | 'discussion' | 'feed' | 'completed';

const assignPath = 'project/task/update/assigned';

/** Whether people can be dropped on the tasks of a board. */
export const mayAssign = (project: Project | undefined): boolean =>
  hasPermission(assignPath, project?.get('permissions'));

export interface AvatarOptions {
  model: User;
  entityManager: Pick<EntityStore, 'user'>;
  /** On boards: the avatar may be tapped, and dragged onto tasks. */
  draggable?: boolean | undefined;
  /** The task board whose rights rule the drag. */
  project?: Project | undefined;
  viewType?: AvatarViewType | undefined;
  /** Makes the tooltip's title of the plain name, as in "Seen by ...". */
  tooltipTitleCallback?: ((name: string) => string) | undefined;
  showPresence?: boolean | undefined;
  showArrow?: boolean | undefined;
  showPendingState?: boolean | undefined;
  showEarlyAdopter?: boolean | undefined;
  showSpeechBubble?: boolean | undefined;
  faded?: boolean | undefined;
}

type RelayedEvents = Record<AvatarDragEvent | 'drag:cancel', [avatar: Avatar, event: unknown]>;
export interface AvatarEvents extends RelayedEvents {
  render: [user: User, avatar: Avatar];
}

/** One person: their picture or initials, and whether they are there. Its size is `--avatar-size`, set by the screen around. */
export class Avatar extends View<AvatarEvents> {
  readonly model: User;
  readonly entityManager: Pick<EntityStore, 'user'>;
  readonly #options: AvatarOptions;
  readonly #face = new Face(() => this.requestRender());
  /** Listens for the presence alone, which may end before the avatar. */
  #presenceListener: View | undefined;
  #presence: UserPresence | undefined;
  #hasTooltip = false;
  #drag: AvatarDrag | undefined;

  constructor(options: AvatarOptions) {
    super();
    if (!options.entityManager) throw new Error('entityManager is required');
    this.#options = options;
    this.model = options.model;
    this.entityManager = options.entityManager;
    this.el.classList.add('avatar-view');

    for (const name of ['fullname', 'avatarPalette', 'avatarUrl', 'status'] as const) {
      this.listenTo(this.model, `change:${name}`, () => this.requestRender());
    }
    this.listenTo(this.model, 'change:lastActiveAt', () => this.#presence && this.requestRender());
    const { user } = this.entityManager;
    if (user) this.listenTo(user, 'change:contacts', () => this.onChangeContacts());
    if (options.draggable && options.project) {
      this.listenTo(options.project, 'change:permissions', () => this.updateForPermissions());
    }
    this.own(() => this.#endPresence());
    this.own(() => this.removeDrag());
  }

  override render(): this {
    this.#followPresence();
    super.render();
    if (!this.#hasTooltip) {
      this.#hasTooltip = true;
      const avatar = this.el.querySelector('.avatar');
      if (avatar) this.own(setUserTooltip(avatar, () => this.renderTooltipTitle()));
      this.setupDrag();
    }
    return this.trigger('render', this.model, this);
  }

  protected override template(): TemplateResult {
    const { model } = this;
    const { draggable, showArrow, showPendingState = true, showEarlyAdopter, showSpeechBubble, faded } = this.#options;
    const isPending = showPendingState && model.isPendingUser();
    const picture = this.#face.show(model.get('avatarUrl'));
    const { background, foreground } = model.getAvatarPalette();
    const classes = { avatar: true, 'member-draggable': Boolean(draggable), faded: Boolean(faded), pending: isPending };
    const canTap = this.#canTap();
    return html`${drawArrow(Boolean(showArrow), this.assetUrl)}
      <span class="avatar-wrapper">
        <span
          class=${classMap(classes)}
          data-id=${model.id}
          dir="auto"
          role=${canTap ? 'button' : 'img'}
          tabindex=${canTap ? 0 : nothing}
          aria-label=${model.getDisplayName()}
          @click=${(event: Event) => this.onAvatarClick(event)}
          @keydown=${(event: KeyboardEvent) => this.#onKeydown(event)}
        >
          ${picture ?? this.#drawInitials(isPending ? nothing : background, foreground)} ${this.#drawPresence()}
          ${showEarlyAdopter ? this.#drawEarlyAdopter() : nothing}
        </span>
        ${
          showSpeechBubble
            ? html`<img class="avatar-speech" src=${this.assetUrl('/images/icons/speech-bubble.svg')} alt="" />`
            : nothing
        }
      </span>`;
  }

  #drawInitials(background: string | typeof nothing, foreground: string): TemplateResult {
    return html`<span class="initials" dir="auto" style="color: ${foreground}; background: ${background}"
      >${User.GetInitials(this.model.get('fullname'))}</span
    >`;
  }

  #drawPresence(): TemplateResult | typeof nothing {
    const presence = this.#presence;
    if (!presence) return nothing;
    const isOnline = presence.isOnline();
    return html`<i
      class="presence"
      data-status=${isOnline ? 'online' : 'offline'}
      style=${isOnline ? `background: ${presence.getStatusColor()}` : ''}
    ></i>`;
  }

  #drawEarlyAdopter(): TemplateResult {
    const address = this.assetUrl('/images/icons/early-adopter.png');
    return html`<img class="early-adopter" src=${address} alt="Early Adopter" title="Early Adopter" />`;
  }

  renderTooltipTitle(): string | TemplateResult {
    const name = this.model.getDisplayName();
    return drawUserTooltip(this.#options.tooltipTitleCallback?.(name) ?? name, this.#presence);
  }

  // Presence

  /** Of oneself and of visible contacts; of nobody else. */
  #followPresence(): void {
    const { entityManager, model } = this;
    const { showPresence = true } = this.#options;
    const { user } = entityManager;
    const isKnown =
      user?.id === model.id || (user?.isCurrentContact(model.id) === true && !user.getContact(model.id)?.hidden);
    if (!showPresence || !isKnown) {
      this.#endPresence();
      return;
    }
    if (this.#presence) return;
    const node = new View(this.el);
    this.#presenceListener = node;
    const onStatusChange = (): void => this.requestRender();
    this.#presence = new UserPresence({ entityManager, node, user: model, onStatusChange });
  }

  #endPresence(): void {
    this.#presenceListener?.stopListening();
    this.#presence?.destroy();
    this.#presence = undefined;
  }

  /** Of the signed-in user, who may have got to know this person. */
  onChangeContacts(): void {
    const { user } = this.entityManager;
    const former = user?.previous('contacts').find(({ userId }) => userId === this.model.id)?.status;
    if (user?.isCurrentContact(this.model.id) && former !== 'CURRENT') this.requestRender();
  }

  // Taps and drags

  #canTap(): boolean {
    const { draggable, project, viewType } = this.#options;
    return Boolean(draggable && project && viewType);
  }

  onAvatarClick(event: Event): void {
    this.closeTooltip(event);
    // A drag knows which clicks only end it.
    if (this.#canTap() && !this.#drag) this.trigger('tap', this, event);
  }

  #onKeydown(event: KeyboardEvent): void {
    if (!this.#canTap() || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    this.trigger('tap', this, event);
  }

  setupDrag(): void {
    const avatar = this.el.querySelector<HTMLElement>('.avatar');
    const drag = avatar && this.#canTap() ? makeDrag(avatar, this.#options.viewType) : undefined;
    if (!drag) return;
    this.#drag = drag;
    for (const name of avatarDragEvents) {
      drag.on(name, (event) => {
        const isRefused = name === 'drag:start' && this.maybeCancelDrag();
        this.trigger(name, this, event);
        // Canvases hear only that it began.
        if (isRefused && this.#options.viewType !== 'visual') this.trigger('drag:cancel', this, event);
      });
    }
  }

  removeDrag(): void {
    this.#drag?.remove();
    this.#drag = undefined;
  }

  /** Without the right to assign people nothing can be dropped. Answers whether that is so. */
  maybeCancelDrag(): boolean {
    const { project } = this.#options;
    if (mayAssign(project)) return false;
    if (getPermissionReason(assignPath, project?.get('permissions')) === 'PROJECT_ARCHIVED') {
      Alert.warn(i18n.getSingular("This Task Board is read only and tasks can't be edited"));
    }
    this.#drag?.cancel();
    return true;
  }

  revert(isAnimated = true): void {
    this.#drag?.revert(isAnimated);
  }

  updateForPermissions(): void {
    this.removeDrag();
    this.setupDrag();
  }
}

/** On all other screens an avatar is only tapped. */
function makeDrag(el: HTMLElement, viewType: AvatarViewType | undefined): AvatarDrag | undefined {
  if (viewType === 'visual') return new Draggable(el);
  return viewType === 'column' || viewType === 'list' ? new AvatarColumnDrag(el) : undefined;
}
