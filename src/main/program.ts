import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createDesktopConf, localRealtimeOrigin, localServiceOrigin, type DesktopConf } from '../shared/desktop_conf';
import { isRecord } from '../shared/json';
import { createBridgeScript } from './channels/bridge_script';
import { PageChannels } from './channels/page_channels';
import type { CommandLine } from './command_line';
import { DailyLog } from './daily_log';
import { LocalService } from './local_service';
import { closeMainWindow, createMainWindow } from './main_window';
import { MeetingWindow } from './meeting_window';
import { ChromiumPlatform } from './platform/chromium/chromium_platform';
import type { Platform, PlatformWindow } from './platform/platform';
import { createSignInProviders, signInWithWindow } from './sign_in_window';

const appFolder = join(import.meta.dirname, '../..');
const pageOrigin = 'http://halvoran.localhost';
/** Addresses of this scheme lead into the program. */
const scheme = 'com.zuvo';
/** Where the page may open an export of a converted diagram: a setting of the build. */
const diagramExportUrl = '';

/** The main process from its start to its end. */
export class Program {
  readonly #commandLine: CommandLine;
  readonly #platform: Platform;
  readonly #log: DailyLog;
  readonly #channels: PageChannels;
  readonly #service: LocalService | undefined;
  readonly #desktopConf: DesktopConf;
  #window: PlatformWindow | undefined;
  #isEnding = false;

  /** No answer: another instance runs, and has come forward. */
  static async create(commandLine: CommandLine, args: readonly string[]): Promise<Program | undefined> {
    const { serviceUrl, userDataFolder } = commandLine;
    const platform = await ChromiumPlatform.create({
      name: 'Zuvo',
      version: readVersion(),
      appFolder,
      userDataFolder,
      executable: process.env['CHROMIUM'] ?? 'chromium',
      pageOrigin,
      serviceOrigins: serviceUrl ? [new URL(serviceUrl).origin] : [localServiceOrigin, localRealtimeOrigin],
      isHeadless: commandLine.isHeadless,
      devtoolsPort: commandLine.devtoolsPort,
    });
    let program: Program | undefined;
    const isFirst = await platform.requestSingleInstanceLock(args, (given) => program?.receiveSecondInstance(given));
    if (!isFirst) {
      await platform.end();
      return undefined;
    }
    program = new Program(commandLine, platform);
    return program;
  }

  private constructor(commandLine: CommandLine, platform: Platform) {
    this.#commandLine = commandLine;
    this.#platform = platform;
    this.#desktopConf = createDesktopConf(commandLine);
    const log = new DailyLog(join(commandLine.userDataFolder, 'logs'));
    this.#log = log;
    this.#channels = new PageChannels({
      server: platform.pageServer,
      origin: platform.pageOrigin,
      reportError: (text) => log.error(text),
    });
    if (commandLine.serviceUrl === undefined && existsSync(join(appFolder, 'dist/service/main.js'))) {
      this.#service = new LocalService({
        program: join(appFolder, 'dist/service/main.js'),
        dataFolder: join(commandLine.userDataFolder, 'Service'),
        origin: platform.pageOrigin,
        log,
      });
    }
  }

  async run(): Promise<void> {
    this.#endWithSignals();
    const { userDataFolder, isUsualFolder } = this.#commandLine;
    this.#log.info(`Started ${this.#platform.getName()} ${this.#platform.getVersion()}`);
    const address = await this.#service?.start();
    if (address) {
      const hosts = [localServiceOrigin, localRealtimeOrigin].map((origin) => new URL(origin).host);
      this.#platform.mapHosts(Object.fromEntries(hosts.map((host) => [host, address])));
    }
    this.#registerHandlers();
    const window = await createMainWindow({
      platform: this.#platform,
      log: this.#log,
      boundsFile: join(userDataFolder, 'windowBounds.json'),
      preload: () => this.#createBridgeScript(),
      allowedPopups: ['about:blank', diagramExportUrl].filter((url) => url !== ''),
    });
    this.#window = window;
    window.on('close', () => this.#platform.markClosing());
    window.on('closed', () => void this.end());
    // A named folder is for trials and tests: the system's address handler would open the usual one.
    if (isUsualFolder) await this.#platform.setAsDefaultProtocolClient(scheme);
  }

  receiveSecondInstance(args: readonly string[]): void {
    const deepLink = args.find((arg) => arg.includes('google-oauth'));
    if (deepLink) this.#channels.send('handle-deep-link', deepLink);
    void this.#window?.focus();
  }

  async end(status = 0): Promise<void> {
    if (this.#isEnding) return;
    this.#isEnding = true;
    this.#platform.markClosing();
    this.#channels.close();
    await Promise.all([this.#platform.end(), this.#service?.stop()]);
    this.#log.info('Ended');
    this.#log.flush();
    process.exit(status);
  }

  #registerHandlers(): void {
    const channels = this.#channels;
    const platform = this.#platform;
    const log = this.#log;
    const getMainWindow = (): PlatformWindow | undefined => this.#window;
    const meeting = new MeetingWindow({
      platform,
      log,
      getMainWindow,
      translate: (text) => text,
      onClosedByUser: (videoMeetingId) => channels.send('jitsi-meeting-window-closed', videoMeetingId),
    });
    channels.onCommand('log', (text) => log.info(text));
    channels.onCommand('show-window', () => this.#window?.focus());
    channels.onCommand('toggle-dev-tools', () => this.#window?.toggleDevTools());
    channels.onCommand('open-external-url', async (url) => {
      if (!(await platform.openExternal(url))) log.error('Refused to open an address outside');
    });
    channels.onCommand('show-jitsi-meeting-window', (request) => meeting.open(request));
    channels.onCommand('close-jitsi-meeting-window', () => meeting.close());
    const providers = createSignInProviders(this.#desktopConf.services.home.url);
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
        'get-locale': 'en',
        'get-locales-data': {},
        'get-languages': [],
        'get-skip-user-language-check': false,
      },
    });
  }

  /** Like its user closes it: the page may finish its writes. A second signal doesn't wait. */
  #endWithSignals(): void {
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
      let isAsked = false;
      process.on(signal, () => {
        if (isAsked || !this.#window) void this.end();
        else closeMainWindow(this.#window);
        isAsked = true;
      });
    }
  }
}

function readVersion(): string {
  const description: unknown = JSON.parse(readFileSync(join(appFolder, 'package.json'), 'utf8'));
  return isRecord(description) ? String(description['version']) : '';
}
