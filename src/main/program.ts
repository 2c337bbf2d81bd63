import { join } from 'node:path';
import { createDesktopConf, type DesktopConf } from '../shared/desktop_conf';
import { createBridgeScript } from './channels/bridge_script';
import { PageChannels } from './channels/page_channels';
import { registerSecretChannels, registerStoreChannels } from './channels/register_stores';
import { type CommandLine, linkScheme } from './command_line';
import type { DailyLog } from './daily_log';
import { updateDockState } from './dock';
import { describeServiceFault } from './fault_notice';
import { endSignals, type Launched } from './launch';
import { Locale } from './locale/locale';
import { closeMainWindow, Closing, createMainWindow } from './main_window';
import { MeetingWindow } from './meeting_window';
import { Menu } from './menu/menu';
import { migrateDatabase } from './migration/migration';
import type { Platform, PlatformWindow } from './platform/platform';
import { createSignInProviders, signInWithWindow } from './sign_in_window';
import { DocStore } from './stores/doc_store';
import { Updates } from './updates/updates';

/** Where the page may open an export of a converted diagram: a setting of the build. */
const diagramExportUrl = '';

/** The main process from its start to its end. */
export class Program {
  readonly #commandLine: CommandLine;
  readonly #platform: Platform;
  readonly #log: DailyLog;
  readonly #channels: PageChannels;
  readonly #launched: Launched;
  readonly #desktopConf: DesktopConf;
  readonly #stores: DocStore;
  readonly #locale: Locale;
  readonly #updates: Updates;
  readonly #menu: Menu;
  #window: PlatformWindow | undefined;
  readonly #closing: Closing;
  /** Those that the page has said nothing after. */
  readonly #signals = new Set<NodeJS.Signals>();
  #isEnding = false;

  constructor(commandLine: CommandLine, launched: Launched) {
    const { platform, log, publicUrl } = launched;
    this.#commandLine = commandLine;
    this.#launched = launched;
    this.#platform = platform;
    this.#closing = new Closing(platform);
    this.#desktopConf = createDesktopConf({
      env: commandLine.env,
      // Several on this machine, or behind tunnels, differ in their ports only.
      ...(commandLine.serviceUrl !== undefined && { signInAddress: publicUrl }),
      // Links that are handed on must open without the window's own names.
      publicUrl,
    });
    this.#log = log;
    this.#channels = new PageChannels({
      server: platform.pageServer,
      origin: platform.pageOrigin,
      reportError: (text) => log.error(text),
    });
    this.#stores = new DocStore(join(commandLine.userDataFolder, 'Local'));
    this.#locale = new Locale({
      catalogueFolder: join(platform.getPath('app'), 'locale'),
      chosenLocaleFile: join(commandLine.userDataFolder, 'locale'),
      systemLanguages: platform.getPreferredSystemLanguages(),
      reportError: (text) => log.error(text),
    });
    this.#updates = new Updates({
      platformId: platform.id,
      version: platform.getVersion(),
      updater: platform.autoUpdater,
      serviceUrl: this.#desktopConf.services.updates?.url,
      log,
      showMessageBox: (options) => platform.showMessageBox(this.#window, options),
    });
    this.#menu = new Menu(platform, {
      name: platform.getName(),
      isProduction: this.#desktopConf.env === 'production',
      checkForUpdates: this.#updates.isSupported
        ? () => this.#updates.checkForUpdates({ i18n: this.#locale, checkType: 'manual' })
        : undefined,
    });
  }

  async run(): Promise<void> {
    this.#endWithSignals();
    // One failed command must not take the window and its unfinished writes along.
    for (const event of ['uncaughtException', 'unhandledRejection']) {
      process.on(event, (error) => this.#log.error(error instanceof Error ? `${error.stack}` : String(error)));
    }
    this.#log.info(`Started ${this.#platform.getName()} ${this.#platform.getVersion()}`);
    await migrateDatabase({
      platformId: this.#platform.id,
      appDataFolder: this.#platform.getPath('appData'),
      stores: this.#stores,
      log: this.#log,
    });
    this.#updates.checkForUpdates({ i18n: this.#locale });
    this.#menu.init(this.#locale);
    this.#registerHandlers();
    // While the browser starts.
    void this.#stores.readAhead();
    await this.#openWindow();
    let isOver = new AbortController();
    this.#launched.service?.onFault((fault) => {
      isOver.abort();
      isOver = new AbortController();
      if (!fault) return;
      void this.#platform.showMessageBox(this.#window, describeServiceFault(fault, this.#locale), isOver.signal);
    });
    this.#launched.service?.onUpgrade((state) => this.#channels.send('service-upgrade', state));
    // A named folder is for trials and tests: the system's address handler would open the usual one.
    if (!this.#commandLine.isUsualFolder) return;
    try {
      await this.#platform.setAsDefaultProtocolClient(linkScheme);
    } catch (error) {
      this.#log.info(`Failed to register protocol: ${linkScheme} (${String(error)})`);
    }
  }

  async #openWindow(): Promise<void> {
    const window = await createMainWindow({
      platform: this.#platform,
      log: this.#log,
      boundsFile: this.#launched.boundsFile,
      preload: () => this.#createBridgeScript(),
      allowedPopups: ['about:blank', diagramExportUrl].filter((url) => url !== ''),
      closing: this.#closing,
    });
    this.#window = window;
    window.on('closed', () => void this.end());
  }

  receiveSecondInstance(args: readonly string[]): void {
    const deepLink = args.find((arg) => arg.includes('google-oauth'));
    if (deepLink) this.#channels.send('handle-deep-link', deepLink);
    void this.#window?.focus();
  }

  async end(): Promise<void> {
    if (this.#isEnding) return;
    await this.close();
    process.exit(0);
  }

  /** Ends all that was started; the process goes on. */
  async close(): Promise<void> {
    this.#isEnding = true;
    this.#platform.markClosing(true);
    await this.#channels.close();
    this.#stores.close();
    await Promise.all([this.#platform.end(), this.#launched.service?.stop()]);
    this.#log.info('Ended');
    this.#log.flush();
  }

  #registerHandlers(): void {
    const channels = this.#channels;
    const platform = this.#platform;
    const log = this.#log;
    const getMainWindow = (): PlatformWindow | undefined => this.#window;
    registerStoreChannels(channels, this.#stores);
    registerSecretChannels(channels, platform.safeStorage, log);
    channels.onCommand('set-locale', async (locale) => {
      this.#locale.switchLocale(locale);
      this.#menu.init(this.#locale);
      // What kept it ends with the page.
      this.#closing.keep(false);
      await this.#window?.loadUrl(`${platform.pageOrigin}/index.html`);
    });
    const meeting = new MeetingWindow({
      platform,
      log,
      getMainWindow,
      translate: (text) => this.#locale.getSingular(text),
      onClosedByUser: (videoMeetingId) => channels.send('jitsi-meeting-window-closed', videoMeetingId),
    });
    channels.onCommand('log', (text) => log.info(text));
    channels.onCommand('show-window', () => this.#window?.focus());
    channels.onCommand('keep-window', (isKept) => {
      this.#closing.keep(isKept);
      // The page is alive: the next signal asks it anew.
      this.#signals.clear();
    });
    channels.onCommand('toggle-dev-tools', () => this.#window?.toggleDevTools());
    channels.onCommand('open-external-url', async (url) => {
      if (!(await platform.openExternal(url))) log.error('Refused to open an address outside');
    });
    channels.onCommand('update-badge', (total, isBouncing) => {
      updateDockState(platform.dock, log, total, isBouncing);
    });
    channels.onCommand('show-jitsi-meeting-window', (request) => meeting.open(request));
    channels.onCommand('close-jitsi-meeting-window', () => meeting.close());
    const providers = createSignInProviders(this.#desktopConf);
    channels.onRequest('do-social-authentication', async (request) => {
      const parent = this.#window;
      return parent && signInWithWindow(platform, parent, providers, request);
    });
  }

  #createBridgeScript(): string {
    return createBridgeScript({
      address: this.#channels.address,
      desktopConf: this.#desktopConf,
      getters: {
        'get-app-version': this.#platform.getVersion(),
        'get-os-data': { platform: this.#platform.id, assetPath: '' },
        ...this.#locale.getPageValues(),
      },
    });
  }

  /** Like its user closes it: the page may finish its writes. A second signal doesn't wait. */
  #endWithSignals(): void {
    for (const signal of endSignals) {
      process.on(signal, () => {
        if (this.#signals.has(signal) || !this.#window) void this.end();
        else closeMainWindow(this.#window, this.#closing);
        this.#signals.add(signal);
      });
    }
  }
}
