import type { MeetingRequest } from '../shared/bridge/values';
import type { Log } from './daily_log';
import type { MediaKind, Platform, PlatformWindow } from './platform/platform';

export interface MeetingWindowOptions {
  platform: Platform;
  log: Log;
  getMainWindow: () => PlatformWindow | undefined;
  translate: (text: string) => string;
  /** The user closed the window and confirmed; also when it has crashed or could not be opened. */
  onClosedByUser: (videoMeetingId: string) => void;
}

/** The one window of a running video meeting. */
export class MeetingWindow {
  readonly #options: MeetingWindowOptions;
  #state: { kind: 'none' } | { kind: 'opening'; isCancelled: boolean } | { kind: 'open'; window: PlatformWindow } = {
    kind: 'none',
  };

  constructor(options: MeetingWindowOptions) {
    this.#options = options;
  }

  /** Ignored while a meeting window is open or being opened. */
  async open(request: MeetingRequest): Promise<void> {
    const { platform, log, getMainWindow } = this.#options;
    if (!getMainWindow() || this.#state.kind !== 'none') return;
    if (!/^https?:$/.test(new URL(request.url).protocol)) throw new Error('A meeting needs an http or https address');
    const opening = { kind: 'opening' as const, isCancelled: false };
    this.#state = opening;
    try {
      await askForMediaAccess(platform, log);
      const parent = getMainWindow();
      // The question may have stood open for long: the meeting can have ended meanwhile.
      if (opening.isCancelled || !parent) return;
      const window = await platform.createWindow({
        url: request.url,
        parent,
        size: { width: 600, height: 600 },
        asksBeforeClose: true,
      });
      if (opening.isCancelled) void window.destroy();
      else this.#watch(window, request);
    } catch (error) {
      // The page has joined already.
      this.#options.onClosedByUser(request.videoMeetingId);
      throw error;
    } finally {
      if (this.#state === opening) this.#state = { kind: 'none' };
    }
  }

  /** Without a question and without telling the page. */
  close(): void {
    if (this.#state.kind === 'opening') this.#state.isCancelled = true;
    else if (this.#state.kind === 'open') void this.#state.window.destroy();
  }

  #watch(window: PlatformWindow, request: MeetingRequest): void {
    const { platform, translate, onClosedByUser } = this.#options;
    this.#state = { kind: 'open', window };
    let isAsking = false;
    window.on('close', () => {
      if (isAsking || window.isDestroyed) return;
      isAsking = true;
      const buttons = [translate('Cancel'), translate('Ok')];
      void platform
        .showMessageBox(window, { message: request.confirmCloseMessage, buttons, defaultId: 1 })
        .then(async (answer) => {
          isAsking = false;
          if (answer !== 1 || window.isDestroyed) return;
          await window.destroy();
          onClosedByUser(request.videoMeetingId);
        });
    });
    // Nobody can be asked in it any more, and the person must not stay in the meeting.
    window.on('crashed', () => void window.destroy().then(() => onClosedByUser(request.videoMeetingId)));
    window.on('closed', () => (this.#state = { kind: 'none' }));
  }
}

const mediaKinds: readonly MediaKind[] = ['camera', 'microphone'];

/** One flag for each kind, true where access is granted. The meeting opens whatever they are. */
export function askForMediaAccess({ mediaAccess }: Pick<Platform, 'mediaAccess'>, log: Log): Promise<boolean[]> {
  return Promise.all(
    mediaKinds.map(async (kind) => {
      if (!mediaAccess) return true;
      try {
        const status = await mediaAccess.getStatus(kind);
        return status === 'not-determined' ? await mediaAccess.ask(kind) : status === 'granted';
      } catch (error) {
        log.info(`Could not get ${kind} permission: ${error instanceof Error ? error.message : String(error)}`);
        return false;
      }
    }),
  );
}
