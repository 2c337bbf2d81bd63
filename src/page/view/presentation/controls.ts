/*
 * Keeps the person's part in a live share of a board and draws the bar for it. The board's
 * presentation record leads: after each change #readRecord works out whether the person follows,
 * then #apply draws the bar, sets fullscreen and hands the record to the screen. A press on the
 * button goes the other way: setFollowingPresenter leads to #follow, which writes to the record
 * where that is allowed and applies the new part at once. showLiveShare makes the bar and puts it
 * into the board's frame.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Presentation } from '../../../shared/protocol/fields/entries';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { closePopupOf, openPopover, type Popup } from '../../kit/popover';
import type { ShellEntityManager } from '../app/contracts';
import { drawFace, followFaces } from '../avatar/face_template';
import type { AnyBoard } from '../board/kinds';
import { getPresenterMessage, mayFollow, maySwitchLiveShare, setFollowing, stopLiveShare } from '../board/live_share';
import { drawTool } from '../common/tool_button';
import { boardFrame } from '../component_kit/side_panel';
import { PresentationFollowers, splitMembers } from './followers';
import { setFullscreen } from './full_screen';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'presenter:following': [isFollowing: boolean];
  }
}

export interface ControlsOptions {
  model: AnyBoard;
  entityManager: ShellEntityManager;
  /** Shows what the presenter shows: when the person begins to follow, and after each change while they do. */
  updateFromPresenterOptions(presentation: Presentation): void;
  /** A share has begun or ended, or the person has begun or ceased to follow. */
  onRoleChange?(): void;
}

/**
 * Only a follow waits this long; a stop takes effect at once.
 */
const followAfterMs = 250;
const mostFaces = 4;

/** The bar over a board that is shared live. It lives as long as the board's screen, and shows itself while a share runs. */
export class PresentationControls extends View {
  readonly #options: ControlsOptions;
  /** Somebody without the right to be listed follows all the same. */
  #isFollowing = false;
  #isDismissed = false;
  #isFullscreen = false;
  /**
   * The presenter as last read, undefined while no share runs. Comparing it with the record tells
   * another share from a change within the same one.
   */
  #presenter: string | undefined;
  #isListed = false;
  /**
   * What was last handed to the screen, as text without the followers. It is undefined while the
   * person does not follow, so beginning to follow hands the record on again even if it is
   * unchanged.
   */
  #applied: string | undefined;
  #popup: Popup | undefined;
  #dropWait: (() => void) | undefined;

  constructor(options: ControlsOptions) {
    super();
    this.#options = options;
    const { model, entityManager } = options;
    this.el.className = 'tray ink presenter-bar';
    this.el.role = 'region';
    this.el.ariaLabel = i18n.getSingular('Live Share');
    this.el.dataset['keepsDetails'] = '';
    // Read before the listeners are set, so a share that already runs gives the person's part
    // without a call of onRoleChange.
    this.#readRecord();
    // Not in the middle of the change: following may write.
    this.listenTo(model, 'change:presentation', () => queueMicrotask(() => this.isRemoved || this.#onChange()));
    for (const name of ['change:members', 'change:permissions'] as const) {
      this.listenTo(model, name, () => this.requestRender());
    }
    followFaces(this, entityManager, () => this.#presenter && this.requestRender());
    this.listenTo(Events, 'people/sidebar/chat/open', () => this.#popup?.close());
    this.listenTo(Events, 'presentation:showControls', () => this.#setDismissed(false));
    this.own(() => this.#popup?.close());
    this.own(() => this.#setFullscreen(false));
  }

  isFollowingPresenter(): boolean {
    return this.#isFollowing;
  }

  isCurrentUserPresenting(): boolean {
    const presenter = this.#options.model.getPresentation()?.presenter;
    // Without the first test, no presenter and no user would both be undefined and would count as
    // presenting.
    return presenter !== undefined && presenter === this.#options.entityManager.user?.id;
  }

  setFollowingPresenter(isFollowing: boolean): void {
    Events.trigger('presenter:following', isFollowing);
    // Drops a follow that still waits. Otherwise Follow and then Stop within 250 ms would end in
    // following.
    this.#dropWait?.();
    if (isFollowing) this.#dropWait = this.after(followAfterMs, () => this.#follow(true));
    else this.#follow(false);
  }

  #follow(isFollowing: boolean): void {
    const { model, entityManager } = this.#options;
    // The share may have ended during the wait.
    if (!model.isPresentationActive()) return;
    // Set before the write, so that #readRecord finds the same value when the change of the record
    // arrives and does not report the role a second time.
    this.#isFollowing = isFollowing;
    // Writes only when the list says something else than what is wanted. Without the right to be
    // listed the part is kept here alone.
    if (mayFollow(model) && isFollowing !== this.#isListed) setFollowing(entityManager, model, isFollowing);
    this.#options.onRoleChange?.();
    this.#apply();
  }

  /** Answers whether the person's part in the share is another one now. */
  #readRecord(): boolean {
    const { model, entityManager } = this.#options;
    const { presenter, followers = [] } = model.getPresentation() ?? {};
    const isListed = Boolean(presenter) && followers.includes(entityManager.user?.id ?? '');
    const isOtherShare = presenter !== this.#presenter;
    const wasFollowing = this.#isFollowing;
    // The list decides only when it or the presenter has changed. Somebody who follows unlisted
    // has isListed false before and after, so #isFollowing stays true through the presenter's
    // other changes.
    if (isOtherShare || isListed !== this.#isListed) this.#isFollowing = isListed && !this.isCurrentUserPresenting();
    // A dismissal holds for one share; the next one shows the bar again.
    if (isOtherShare) this.#isDismissed = false;
    this.#presenter = presenter;
    this.#isListed = isListed;
    return isOtherShare || wasFollowing !== this.#isFollowing;
  }

  #onChange(): void {
    // The screen hears of the new part first and is handed the presenter's view after that.
    if (this.#readRecord()) this.#options.onRoleChange?.();
    this.#apply();
  }

  #apply(): void {
    // Null for those who do not follow, which below ends fullscreen and clears #applied.
    const presentation = this.#isFollowing ? this.#options.model.getPresentation() : null;
    this.render();
    this.#setFullscreen(presentation?.fullscreen === true);
    // That somebody else joins is no reason to move the screen.
    const shown = presentation ? JSON.stringify({ ...presentation, followers: undefined }) : undefined;
    // JSON leaves out a key that is undefined, so two records that differ only in their followers
    // give the same text.
    const isNew = shown !== this.#applied;
    this.#applied = shown;
    if (presentation && isNew) this.#options.updateFromPresenterOptions(presentation);
  }

  #setFullscreen(isOn: boolean): void {
    // Acts only on a difference, so a bar that never turned fullscreen on does not end one that
    // was begun elsewhere.
    if (isOn !== this.#isFullscreen) setFullscreen(isOn);
    this.#isFullscreen = isOn;
  }

  #setDismissed(isDismissed: boolean): void {
    this.#isDismissed = isDismissed;
    this.render();
  }

  override render(): this {
    // Without the header there would be no way back to it.
    this.el.hidden = !this.#presenter || (this.#isDismissed && !this.#isFullscreen);
    // With fewer than two members #drawCounter draws no button, and the popup would have nothing
    // to hang on.
    if (this.el.hidden || this.#options.model.getMemberUserIds().length < 2) this.#popup?.close();
    // The list stands in the popup and not in this template, so it has to be drawn along by hand.
    // There is none while the popup is closed.
    this.getView('followers')?.render();
    return super.render();
  }

  protected override template(): TemplateResult | typeof nothing {
    const { model, entityManager } = this.#options;
    if (!this.#presenter) return nothing;
    const isPresenting = this.isCurrentUserPresenting();
    const isFollowing = this.#isFollowing;
    return html`<span class="message" role="status">
        <i class="icon-live"></i><bdi class="clip">${getPresenterMessage(model, entityManager)}</bdi>
      </span>
      <span class="divider"></span>
      ${this.#drawCounter()}
      ${
        isPresenting
          ? nothing
          : html`<button
              type="button"
              class="btn btn-quiet main ${isFollowing ? 'stop-following' : 'follow'}"
              @click=${() => this.setFollowingPresenter(!isFollowing)}
            >
              ${isFollowing ? i18n.getSingular('Stop following') : i18n.getSingular('Follow')}
            </button>`
      }
      ${
        maySwitchLiveShare(model, entityManager.user?.id)
          ? html`<button
              type="button"
              class="btn btn-quiet main stop"
              @click=${() => stopLiveShare(entityManager, model)}
            >
              ${i18n.getSingular('Stop sharing')}
            </button>`
          : nothing
      }
      ${
        isPresenting || this.#isFullscreen
          ? nothing
          : drawTool('close', i18n.getSingular('Dismiss'), () => this.#setDismissed(true), { className: 'dismiss' })
      }`;
  }

  #drawCounter(): TemplateResult | typeof nothing {
    const { model, entityManager } = this.#options;
    const total = model.getMemberUserIds().length;
    if (total < 2) return nothing;
    // The presenter is added to the followers: 3 followers on a board of 8 members read as 4 / 8.
    const count = (model.getPresentation()?.followers.length ?? 0) + 1;
    const faces = splitMembers(model, entityManager).following.slice(0, mostFaces);
    return html`<button
      type="button"
      class="btn btn-quiet followers"
      aria-haspopup="dialog"
      aria-label=${i18n.getSingular('{{count}} / {{total}} members follow', { count, total })}
      @click=${this.#showFollowersPopup}
    >
      <span class="avatar-group">${faces.map((user) => drawFace(user, { size: 24, isDecorative: true }))}</span>
      <span class="numbers">${count} / ${total}</span>
    </button>`;
  }

  readonly #showFollowersPopup = ({ currentTarget: anchor }: Event): void => {
    // A second press on the button closes its popup and opens no new one.
    if (!(anchor instanceof Element) || closePopupOf(anchor)) return;
    // Kept under the name by which render() finds it, until the popup closes.
    const { el } = this.replaceView('followers', new PresentationFollowers(this.#options)).render();
    const onClose = (): void => this.removeView('followers');
    this.#popup = openPopover(el, { anchor, placement: 'top', label: i18n.getSingular('Who follows'), onClose });
  };
}

/** Gives a board's screen its live-share bar, for as long as the screen lives. */
export function showLiveShare(screen: Pick<View, 'replaceView'>, options: ControlsOptions): PresentationControls {
  const controls = screen.replaceView('presentation-controls', new PresentationControls(options)).render();
  const place = Object.assign(document.createElement('div'), { className: 'presenter-place' });
  place.append(controls.el);
  boardFrame().append(place);
  // The place was put into the frame by hand, so it has to be taken away when the bar goes.
  controls.own(() => place.remove());
  // The constructor triggers nothing, so listeners learn here whether the person follows from the
  // start.
  Events.trigger('presenter:following', controls.isFollowingPresenter());
  return controls;
}
