/*
 * Shows an embedded help video in a popup and reports that it was viewed. playVideo() looks the
 * video up and ties the popup to the view that asked, so it goes when that view removes it.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { getVideo, type TutorialVideo, type VideoKey } from '../../base/video/util';
import { Popup } from '../widgets/popups/popup';

export type VideoPopupOptions = Pick<TutorialVideo, 'embedUrl'> &
  Partial<Pick<TutorialVideo, 'caption' | 'tracking' | 'productAnalyticsEvent'>>;

/** Plays a help video. */
export class VideoPopup extends Popup {
  readonly #video: VideoPopupOptions;

  /**
   * An empty address is refused here, before there is a popup with nothing to play.
   */
  constructor(video: VideoPopupOptions) {
    super({ isStatic: true });
    if (!video.embedUrl) throw new Error('embedUrl is required');
    this.#video = video;
  }

  /**
   * Reported on opening, not on construction or redraw. Both reports are optional and independent
   * of each other.
   */
  protected override onOpen(): void {
    const { tracking, productAnalyticsEvent } = this.#video;
    if (tracking) sendWebEvent('Marketing', 'Tutorial Video - Viewed', tracking);
    if (productAnalyticsEvent?.event) track(productAnalyticsEvent.event, productAnalyticsEvent.opts);
  }

  protected override template(): TemplateResult {
    const { embedUrl, caption } = this.#video;
    return html`<div class="modal video-popup" aria-label=${caption ?? i18n.getSingular('Video')}>
      <iframe
        src=${embedUrl}
        aria-label=${caption ?? i18n.getSingular('Video')}
        allow="autoplay; fullscreen; picture-in-picture"
      ></iframe>
      <button class="btn btn-icon close-button" title=${i18n.getSingular('Close')}><i class="icon-close"></i></button>
    </div>`;
  }
}

/** Plays the video, if there is one, until it is closed or its owner goes. */
export function playVideo(owner: Pick<View, 'replaceView' | 'removeView'>, key: VideoKey): void {
  // A key without a video does nothing, so callers need not check first.
  const video = getVideo(key);
  if (!video) return;
  // One name per owner: playing another video replaces the open popup instead of stacking a second
  // one.
  const popup = owner.replaceView('video-popup', new VideoPopup(video));
  popup.on('view:closed', () => owner.removeView('video-popup'));
  popup.render();
}
