import type { Log } from '../daily_log';
import type { Translator } from '../locale/locale';
import type { AutoUpdater, MessageBoxOptions } from '../platform/platform';

const latestText = 'You have the latest version of Zuvo installed.';
const stillCheckingText =
  "We're still checking to see whether you have the latest version of Zuvo installed. You'll see a pop-up once the check is complete.";
const notPossibleText =
  'It is not possible to check for new updates right now. Please check you are connected to the internet and try again.';
const restartText =
  'A new version of Zuvo ({{version}}) is available. Restarting Zuvo will allow you to use the latest update.';

export interface UpdatesOptions {
  platformId: string;
  version: string;
  /** The shell's updater, which installs signed files only. */
  updater: AutoUpdater | undefined;
  /** The update service; without one the program never looks for updates. */
  serviceUrl: string | undefined;
  log: Log;
  /** Answers the index of the button, later: nothing else waits for it. */
  showMessageBox: (options: MessageBoxOptions) => Promise<number>;
}

export interface UpdateCheck {
  i18n: Translator;
  /** A check that the person asked for tells every outcome. */
  checkType?: 'manual';
}

export function platformSupportsUpdates(platformId: string): boolean {
  return platformId === 'win32' || platformId === 'darwin';
}

/** None where the program doesn't update itself; the address must be a secure one. */
export function getUpdateUrlForPlatform(
  platformId: string,
  version: string,
  serviceUrl: string | undefined,
): string | undefined {
  if (!serviceUrl?.startsWith('https://')) return undefined;
  if (platformId === 'darwin') return `${serviceUrl}/check/mac-desktop?version=${encodeURIComponent(version)}`;
  if (platformId === 'win32') return `${serviceUrl}/check/windows-desktop`;
  return undefined;
}

/** Keeps the program up to date: looks once at the start, and when the person asks. */
export class Updates {
  readonly #options: UpdatesOptions;
  readonly #updater: AutoUpdater | undefined;
  #check: UpdateCheck | undefined;
  #isInProgress = false;
  #isDownloaded = false;

  constructor(options: UpdatesOptions) {
    this.#options = options;
    const feedUrl = getUpdateUrlForPlatform(options.platformId, options.version, options.serviceUrl);
    if (feedUrl === undefined || options.updater === undefined) return;
    this.#updater = options.updater;
    this.#listen(options.updater);
    options.updater.setFeedUrl(feedUrl);
  }

  get isSupported(): boolean {
    return this.#updater !== undefined;
  }

  checkForUpdates(check: UpdateCheck): void {
    if (this.#updater === undefined) return;
    this.#check = check;
    if (this.#isInProgress) {
      // The running check now tells its outcome as this one would.
      if (check.checkType === 'manual') this.#tell(check.i18n.getSingular(stillCheckingText));
      return;
    }
    this.#isInProgress = true;
    this.#updater.checkForUpdates();
  }

  #listen(updater: AutoUpdater): void {
    const { log } = this.#options;
    updater.on('checking-for-update', () => log.info('Checking for an update'));
    updater.on('update-available', () => log.info('An update is available'));
    updater.on('update-not-available', () => {
      log.info('No update is available');
      this.#isInProgress = false;
      if (this.#check?.checkType !== 'manual') return;
      const { i18n } = this.#check;
      if (this.#isDownloaded) void this.#offerRestart(updater, i18n);
      else {
        const { version } = this.#options;
        this.#tell(i18n.getSingular(latestText), i18n.getSingular('Version {{version}}', { version }));
      }
    });
    updater.on('update-downloaded', ({ releaseName, releaseNotes }) => {
      log.info('An update is downloaded');
      this.#isInProgress = false;
      this.#isDownloaded = true;
      if (this.#check) void this.#offerRestart(updater, this.#check.i18n, releaseName, releaseNotes);
    });
    updater.on('error', (error) => {
      log.error(`The check for updates failed: ${error.message}`);
      this.#isInProgress = false;
      if (this.#check?.checkType === 'manual') this.#tell(this.#check.i18n.getSingular(notPossibleText));
    });
  }

  #tell(message: string, detail?: string): void {
    void this.#options.showMessageBox({ message, ...(detail === undefined ? {} : { detail }) });
  }

  async #offerRestart(updater: AutoUpdater, i18n: Translator, releaseName = '', releaseNotes = ''): Promise<void> {
    const answer = await this.#options.showMessageBox({
      title: i18n.getSingular('Zuvo Update Available'),
      message: i18n.getSingular(restartText, { version: releaseName || i18n.getSingular('Latest') }),
      detail: describeNotes(i18n, releaseNotes),
      buttons: [i18n.getSingular('Restart Zuvo'), i18n.getSingular('Not Now')],
      defaultId: 0,
      cancelId: 1,
    });
    if (answer === 0) setTimeout(() => updater.quitAndInstall(), 1);
  }
}

function describeNotes(i18n: Translator, releaseNotes: string): string {
  if (releaseNotes === '') return '';
  const lines = releaseNotes.split(/\r?\n/).map((line) => `${line}\n\n`);
  return `\n\n${i18n.getSingular('Release notes:')}\n${lines.join('')}`;
}
