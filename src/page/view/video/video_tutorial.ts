/*
 * Draws a prompt with a thumbnail and a title, either of which plays the video in a popup.
 * Dismissing it does not hide it directly: the key is marked as seen on the user, and the change
 * of seenInfoMessages hides the element. That way a dismissal on another device has the same
 * effect here.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { getVideo, getVideoTitle, type VideoKey } from '../../base/video/util';
import type { EntityStore } from '../../collection/entities';
import { markAsSeen } from '../common/seen';
import { playVideo } from './popup';

export interface VideoTutorialOptions {
  entityManager: EntityStore;
  /** Its owner makes sure that there is such a video. */
  videoIndex: VideoKey;
  /** Remembered once the prompt is dismissed. Without one it always shows. */
  videoKey?: string | undefined;
  /** Says "Watch" before the title. */
  showWatch?: boolean;
  /**
   * Takes the video's smallThumbUrl in place of thumbUrl. If the chosen one is missing, no
   * thumbnail is drawn.
   */
  smallThumb?: boolean;
  /**
   * Shown unless this is explicitly false, as with showWatch.
   */
  showPlayIcon?: boolean;
  /**
   * Removes just the button. With a videoKey the prompt still hides once that key is seen.
   */
  hideDismissBtn?: boolean;
}

/** Invites to watch a help video, until somebody has dismissed it on any of their devices. */
export class VideoTutorial extends View {
  readonly #options: VideoTutorialOptions;

  constructor(options: VideoTutorialOptions) {
    super();
    const { entityManager, videoKey } = options;
    if (!entityManager) throw new Error('entityManager is required');
    this.#options = options;
    this.el.className = 'video-wrapper';
    const { user } = entityManager;
    // With nobody to remember it for, or no key to remember, the prompt stays visible and nothing
    // is listened to.
    if (!user || !videoKey) return;
    this.el.hidden = user.hasSeenInfoMessage(videoKey);
    this.listenTo(user, 'change:seenInfoMessages', (_user, seen) => {
      // Compared with the value before the change. For the key "a", going from ["a"] to ["a", "b"]
      // is no change and leaves the element alone; going from [] to ["a"] hides it.
      const isSeen = seen.includes(videoKey);
      // Other keys leave alone what its owner has shown or hidden.
      if (isSeen !== user.previous('seenInfoMessages').includes(videoKey)) this.el.hidden = isSeen;
    });
  }

  override render(): this {
    // Tooltips are set up after each draw, when the titled buttons exist.
    super.render().initTooltips();
    return this;
  }

  protected override template(): TemplateResult {
    const { videoIndex, videoKey, showWatch = true, smallThumb, showPlayIcon = true, hideDismissBtn } = this.#options;
    const title = getVideoTitle(videoIndex, showWatch) ?? '';
    const video = getVideo(videoIndex);
    const thumbnail = smallThumb ? video?.smallThumbUrl : video?.thumbUrl;
    // Both buttons do the same. The thumbnail is therefore kept out of the tab order and hidden
    // from screen readers, which meet the titled button alone.
    const watch = (): void => this.#watch();
    return html`${
        thumbnail
          ? html`<button
              class="video-thumbnail-wrapper"
              tabindex="-1"
              aria-hidden="true"
              title=${title}
              @click=${watch}
            >
              <img class="video-thumbnail" src=${this.assetUrl(thumbnail)} alt="" />
            </button>`
          : nothing
      }
      <div class="watch-video">
        <button class="watch-video-text" title=${title} @click=${watch}>
          ${
            showPlayIcon ? html`<img src=${this.assetUrl('/images/icons/video-play-icon.svg')} alt="" />` : nothing
          }<span class="clip">${title}</span>
        </button>
        ${
          videoKey && !hideDismissBtn
            ? html`<button
                class="btn btn-quiet btn-icon small close-video-wrapper"
                title=${i18n.getSingular('Remove')}
                @click=${() => markAsSeen(this.#options.entityManager, videoKey)}
              >
                <i class="icon-close"></i>
              </button>`
            : nothing
        }
      </div>`;
  }

  /**
   * The popup belongs to this view and goes with it.
   */
  #watch(): void {
    playVideo(this, this.#options.videoIndex);
  }

  /**
   * A class on the root element; template() draws just what is inside it.
   */
  minimize(): void {
    this.el.classList.add('minimize');
  }

  maximize(): void {
    this.el.classList.remove('minimize');
  }
}
