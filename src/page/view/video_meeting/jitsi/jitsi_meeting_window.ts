/*
 * Holds a running meeting in a frame over the page, which can be dragged, minimized, shown full
 * screen or moved to a browser window. While that other window has the meeting, the frame here is
 * left out and a timer watches for the window to close. There are two ways out: #leave() just
 * closes this view, and #end() also ends the meeting if the person is its host. Both finish with
 * 'view:closed', on which the owner is to remove the view.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { conf } from '../../../base/conf';
import { View } from '../../../base/halvoran/view';
import type { VideoMeeting } from '../../../model/video_meeting';
import type { ShellEntityManager } from '../../app/contracts';
import { drawTool } from '../../common/tool_button';
import { closeQuestion } from '../meeting_template';

const popoutPollMs = 200;

/** A meeting over the page, for browsers: the desktop has a window of its own for it. The style sheet sizes it and keeps it in sight. */
export class JitsiMeetingWindow extends View {
  readonly #isHost: boolean;
  #isMinimized = false;
  /**
   * Keeps later draws, such as minimizing, from joining again. restoreWindow() resets it after a
   * popout.
   */
  #hasJoined = false;
  /**
   * Set while the meeting is in its own window. Calling it stops the watch and closes that window,
   * and its presence keeps the frame out of template().
   */
  #endPopout: (() => void) | undefined;

  constructor(private readonly options: { entityManager: ShellEntityManager; model: VideoMeeting }) {
    super();
    const { entityManager, model } = options;
    this.#isHost = model.isHost(entityManager.user?.id);
    // The label is also where template() reads the meeting's name from.
    Object.assign(this.el, {
      className: 'video-meeting-window',
      role: 'dialog',
      ariaLabel: model.getEntityName(entityManager),
    });
    // Finished or removed from the collection, there is nothing left to end, so the view is just
    // left.
    this.listenTo(model, 'change:status', () => model.isStatusFinished() && this.#leave());
    this.listenTo(entityManager.getCollection('VIDEO_MEETING'), 'remove', (gone) => gone === model && this.#leave());
    this.listenToDom(window, 'resize', () => this.#keepInSight());
    this.own(() => model.setVideoPopupOpen(false));
  }

  override render(): this {
    const { entityManager, model } = this.options;
    if (!this.#hasJoined) {
      this.#hasJoined = true;
      model.setVideoPopupOpen(true);
      model.joinMeeting(entityManager);
    }
    this.el.classList.toggle('minimized', this.#isMinimized);
    return super.render();
  }

  /**
   * The password is one segment of the path and has to be encoded: "a/b" becomes "a%2Fb". Its
   * address has no query, so #popOut() can append one.
   */
  getIFrameUrl(): string {
    const { model } = this.options;
    const password = encodeURIComponent(model.get('videoServiceData').password ?? '');
    return `${conf.services.webapp.url}/zuvo-video-meeting/${model.id}/${password}`;
  }

  protected override template(): TemplateResult {
    const name = this.el.ariaLabel ?? '';
    const closeTitle = this.#isHost ? i18n.getSingular('End Meeting') : i18n.getSingular('Leave Meeting');
    const askToEnd = (): void =>
      Alert.confirm(closeQuestion(this.#isHost), (isConfirmed) => isConfirmed && this.#end());
    return html`<header
        class="video-meeting-window-header"
        @pointerdown=${(event: PointerEvent) => this.#follow(event)}
      >
        <strong class="clip"><bdi>${name}</bdi></strong>
        ${
          this.#isMinimized
            ? drawTool('chevron-up', i18n.getSingular('Restore'), () => this.restoreWindow())
            : html`${drawTool('external', i18n.getSingular('Open in its own window'), () => this.#popOut())}
              ${drawTool('minus', i18n.getSingular('Minimize'), () => this.minimizeWindow())}`
        }
        ${drawTool('fit', i18n.getSingular('Full screen'), () => this.#fillScreen())}${drawTool('close', closeTitle, askToEnd)}
      </header>
      ${this.#endPopout ? nothing : html`<iframe class="video-meeting-window-sdk-iframe" title=${name} src=${this.getIFrameUrl()} allow="camera; microphone; display-capture"></iframe>`}`;
  }

  /** The meeting goes on behind the bar. */
  minimizeWindow(): void {
    this.#isMinimized = true;
    this.render();
  }

  /**
   * Everything has to be reset before render(): without #endPopout the frame is drawn again, and
   * with #hasJoined false the meeting is joined anew. The position is corrected last, when the
   * window has its full size back.
   */
  restoreWindow(): void {
    if (this.#endPopout) this.#hasJoined = false;
    this.#endPopout?.();
    this.#endPopout = undefined;
    this.#isMinimized = false;
    this.render();
    this.#keepInSight();
  }

  #fillScreen(): void {
    if (document.fullscreenElement) return;
    // Brings the meeting back from its own window or from behind the bar first, or there would be
    // no frame to fill the screen with.
    this.restoreWindow();
    this.el.requestFullscreen().catch(() => Alert.warn(i18n.getSingular('Full screen is not available here.')));
  }

  #popOut(): void {
    // Measured before minimizing, so the new window gets the size the meeting had here.
    const { width, height } = this.el.getBoundingClientRect();
    const url = `${this.getIFrameUrl()}?closeWillEndMeetingMessageType=${this.#isHost ? 'host' : 'participant'}`;
    const opened = window.open(url, i18n.getSingular('Zuvo Video'), `resizable,width=${width},height=${height}`);
    // Nothing has changed yet at this point, so the frame simply keeps running.
    if (!opened) return Alert.warn(i18n.getSingular('Your browser has blocked the window. The meeting goes on here.'));
    // The window being closed by the person counts as leaving, and for a host as ending. It is
    // noticed within about 200 ms.
    const poll = setInterval(() => opened.closed && this.#end(), popoutPollMs);
    // The watch ends first: closing the window from here never ends the meeting.
    const end = this.own(() => {
      clearInterval(poll);
      opened.close();
    });
    // Has to be set before minimizeWindow(), whose draw then drops the frame. Otherwise the
    // meeting would run in both places.
    this.#endPopout = end;
    this.minimizeWindow();
  }

  #follow(press: PointerEvent): void {
    const { currentTarget: bar, target } = press;
    if (!(bar instanceof Element) || this.#isMinimized || (target instanceof Element && target.closest('button')))
      return;
    // Moves are reckoned from where the press began. With the window at 100 and the press at 150,
    // a pointer at 180 puts it at 130.
    const { left, top } = this.el.getBoundingClientRect();
    // Captured, or the frame would take the pointer.
    bar.setPointerCapture(press.pointerId);
    const end = this.listenToDom(bar, 'pointermove', ({ clientX, clientY }) =>
      this.#moveTo(left + clientX - press.clientX, top + clientY - press.clientY),
    );
    // Capture is lost on release and on cancel alike, so the drag ends in both cases.
    bar.addEventListener('lostpointercapture', end, { once: true });
  }

  #keepInSight(): void {
    const { left, top } = this.el.getBoundingClientRect();
    if (!this.#isMinimized && !document.fullscreenElement) this.#moveTo(left, top);
  }

  /**
   * Kept within the page: 400 wide in a page of 1000, a left of 700 becomes 600 and -20 becomes 0.
   * If the window is wider than the page, the limit is negative and the outer maximum pins it to
   * 0.
   */
  #moveTo(left: number, top: number): void {
    const { style, offsetWidth, offsetHeight } = this.el;
    style.setProperty('--left', `${Math.max(0, Math.min(left, innerWidth - offsetWidth))}px`);
    style.setProperty('--top', `${Math.max(0, Math.min(top, innerHeight - offsetHeight))}px`);
  }

  /** Without its host a meeting is over. */
  #end(): void {
    const { entityManager, model } = this.options;
    if (this.isRemoved) return;
    // Leaving stops the listeners first, so the status change from endMeeting() does not lead to
    // leaving a second time.
    this.#leave();
    if (this.#isHost && model.isStatusInProgress()) model.endMeeting(entityManager, entityManager.getAPI());
  }

  #leave(): void {
    const { entityManager } = this.options;
    // Ends the watch as well, so closing that window does not come back as #end().
    this.#endPopout?.();
    this.stopListening();
    entityManager.user?.clearPresenceStatus(entityManager);
    this.trigger('view:closed');
  }
}
