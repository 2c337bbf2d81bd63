import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { keyed } from 'lit-html/directives/keyed.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { isEmojiAddress } from '../../base/emoji/catalogue';
import type { View } from '../../base/halvoran/view';
import { presenceStatusOf, UserPresence } from '../../base/user/presence';
import type { EntityStore } from '../../collection/entities';
import { User } from '../../model/user';

export interface FaceOptions {
  /** In pixels; else `--avatar-size` of the screen around. */
  size?: number;
  /** With the dot that says whether they are there. */
  showPresence?: boolean;
  /** The name stands beside it already. */
  isDecorative?: boolean;
}

/** A person as plain markup, for rows: no view, no listeners, no timer. The host follows its faces by `followFaces`. */
export function drawFace(user: User, { size, showPresence, isDecorative }: FaceOptions = {}): TemplateResult {
  const { background, foreground } = user.getAvatarPalette();
  const isPending = user.isPendingUser();
  const name = isDecorative ? nothing : user.getDisplayName();
  return html`<span
    class=${classMap({ avatar: true, face: true, pending: isPending })}
    style=${styleMap({ '--avatar-size': size && `${size}px` })}
    data-id=${user.id}
    role=${isDecorative ? nothing : 'img'}
    aria-hidden=${isDecorative ? 'true' : nothing}
    aria-label=${name}
    title=${name}
    ><span
      class="initials"
      dir="auto"
      style=${styleMap({ color: foreground, background: isPending ? null : background })}
      >${User.GetInitials(user.get('fullname'))}</span
    >${drawFacePicture(user.get('avatarUrl'))}${showPresence && !isPending ? drawPresence(user) : nothing}</span
  >`;
}

/** It lies over the initials, which show when there is none or it can't be loaded. */
export const drawFacePicture = (url: string | null): unknown =>
  url
    ? keyed(
        url,
        html`<img class=${isEmojiAddress(url) ? 'whole' : ''} src=${url} alt="" loading="lazy" draggable="false" />`,
      )
    : nothing;

function drawPresence(user: User): TemplateResult {
  const status = presenceStatusOf(user);
  const background = status === 'OFFLINE' ? null : UserPresence.getStatusTypeColor(status);
  return html`<i
    class="presence"
    data-status=${background ? 'online' : 'offline'}
    style=${styleMap({ background })}
  ></i>`;
}

const clockMs = 30_000;
const followers = new Set<() => void>();
let clock: ReturnType<typeof setInterval> | undefined;
// Made inside `followFaces`, it would keep the first host for as long as the clock runs.
const tickAll = (): void => followers.forEach((each) => each());

type Host = Pick<View, 'listenTo'>;
type Store = Pick<EntityStore, 'getCollection'>;
const nameAndPicture = ['fullname', 'avatarUrl', 'avatarPalette', 'status'] as const;
const face = [...nameAndPicture, 'lastActiveAt', 'presenceStatusType'] as const;

function follow(
  host: Host,
  entityManager: Store,
  redraw: () => void,
  attributes: typeof nameAndPicture | typeof face,
  isShown: (userId: string) => boolean,
): void {
  host.listenTo(entityManager.getCollection('USER'), 'settled', (news) => {
    const hasChanged = (user: User): boolean => isShown(user.id) && news.hasChanged(user, ...attributes);
    if (news.added.some(({ id }) => isShown(id)) || news.changed.some(hasChanged)) redraw();
  });
}

/**
 * Tells a host when somebody whom it shows has another name or picture, or has become known here. Whatever names people comes from the
 * service together with them: nobody asks for one of them.
 */
export const followPeople = (
  host: Host,
  entityManager: Store,
  redraw: () => void,
  isShown: (userId: string) => boolean = () => true,
): void => follow(host, entityManager, redraw, nameAndPicture, isShown);

/** Tells a host when its faces may look different: a person has changed, or the one clock of all presence dots has ticked. */
export function followFaces(host: Host & Pick<View, 'own'>, entityManager: Store, redraw: () => void): void {
  follow(host, entityManager, redraw, face, () => true);
  const tick = (): void => redraw();
  followers.add(tick);
  clock ??= setInterval(tickAll, clockMs);
  host.own(() => {
    followers.delete(tick);
    if (followers.size) return;
    clearInterval(clock);
    clock = undefined;
  });
}
