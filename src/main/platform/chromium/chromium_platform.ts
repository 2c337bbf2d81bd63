import { readFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { dirname, join } from 'node:path';
import { readKeyFile } from '../key_file';
import type { MenuItemTemplate } from '../menu_item_template';
import { openExternal } from '../open_external';
import { startPageServer } from '../page_server';
import type { Display, MessageBoxOptions, Platform, PlatformWindow, Rectangle, WindowOptions } from '../platform';
import { registerScheme } from '../register_scheme';
import { createSafeStorage, keyFileStore, systemKeyStore } from '../safe_storage';
import { requestSingleInstanceLock, type InstanceLock } from '../single_instance';
import { launchBrowser, type AttachedTarget, type Browser } from './browser';
import { ChromiumWindow } from './chromium_window';
import { forgetOldFiles, profileFolderFor } from './profile';
import type { Connection } from '../../../shared/devtools/connection';

export interface ChromiumPlatformOptions {
  name: string;
  version: string;
  /** The application folder, with the built programs in `dist`. */
  appFolder: string;
  userDataFolder: string;
  executable: string;
  pageOrigin: string;
  /** Origins that the page may load from and connect to. */
  serviceOrigins: readonly string[];
  isHeadless: boolean;
  devtoolsPort: number | undefined;
}

/** What the program's own page may do without the browser asking: it is no site among others. */
const pagePermissions = ['notifications', 'clipboard-read', 'clipboard-write'];

/** A window that this program has asked for and the browser hasn't shown yet. */
interface ExpectedWindow {
  openerId: string | undefined;
  url: string;
  options: WindowOptions;
  resolve: (window: ChromiumWindow) => void;
}

/**
 * The desktop shell made of an installed Chromium, whose windows come without tabs and address field. None of them can stay on top of
 * others.
 */
export class ChromiumPlatform implements Platform {
  readonly id = process.platform;
  readonly pageServer: Server;
  readonly pageOrigin: string;
  readonly profileFolder: string;
  readonly safeStorage;
  /** An installed browser brings none of these, and lets the page ask for camera and microphone by itself. */
  readonly autoUpdater = undefined;
  readonly dock = undefined;
  readonly mediaAccess = undefined;

  readonly #options: ChromiumPlatformOptions;
  readonly #shellSource: string;
  readonly #releasePage: () => void;
  readonly #windows = new Map<string, ChromiumWindow>();
  #expected: ExpectedWindow[] = [];
  #hosts: Record<string, string> = {};
  #outside = '';
  #menu: readonly MenuItemTemplate[] = [];
  #browser: Browser | undefined;
  #isLaunched: Promise<void> | undefined;
  #onWindowAsked = (): void => undefined;
  readonly #isWindowAsked = new Promise<void>((resolve) => (this.#onWindowAsked = resolve));
  #lock: InstanceLock | undefined;

  static async create(options: ChromiumPlatformOptions): Promise<ChromiumPlatform> {
    let releasePage = (): void => undefined;
    const isWindowReady = new Promise<void>((resolve) => (releasePage = resolve));
    const [shellSource, pageServer] = await Promise.all([
      readFile(join(options.appFolder, 'dist/shell/shell.js'), 'utf8'),
      startPageServer({
        folder: join(options.appFolder, 'dist/page'),
        origin: options.pageOrigin,
        serviceOrigins: options.serviceOrigins,
        isWindowReady,
      }),
    ]);
    return new ChromiumPlatform(options, shellSource, pageServer, releasePage);
  }

  private constructor(
    options: ChromiumPlatformOptions,
    shellSource: string,
    pageServer: Server,
    releasePage: () => void,
  ) {
    this.#options = options;
    this.#shellSource = shellSource;
    this.#releasePage = releasePage;
    this.pageServer = pageServer;
    this.pageOrigin = options.pageOrigin;
    const folder = options.userDataFolder;
    this.profileFolder = profileFolderFor(options.executable, folder);
    this.safeStorage = createSafeStorage({
      system: systemKeyStore(folder),
      file: keyFileStore(join(folder, 'storage.key')),
    });
  }

  getName(): string {
    return this.#options.name;
  }

  getVersion(): string {
    return this.#options.version;
  }

  getPath(name: 'userData' | 'appData' | 'app'): string {
    const { appFolder, userDataFolder } = this.#options;
    return { userData: userDataFolder, appData: dirname(userDataFolder), app: appFolder }[name];
  }

  getPreferredSystemLanguages(): string[] {
    const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = process.env;
    const named = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || ''].map(toLanguageTag);
    const known = named.filter((name) => name !== '');
    return known.length > 0 ? known : [Intl.DateTimeFormat().resolvedOptions().locale];
  }

  async requestSingleInstanceLock(
    args: readonly string[],
    onSecondInstance: (args: string[]) => void,
  ): Promise<boolean> {
    const folder = this.#options.userDataFolder;
    const secret = (await readKeyFile(join(folder, 'instance.key'))).toString('hex');
    this.#lock = await requestSingleInstanceLock(folder, secret, args, onSecondInstance);
    return this.#lock !== undefined;
  }

  mapHosts(hosts: Record<string, string>, outside: string): void {
    this.#hosts = hosts;
    this.#outside = outside;
  }

  prepareFirstWindow(options: Pick<WindowOptions, 'url' | 'bounds'>): void {
    this.#isLaunched ??= this.#launch(options);
    // `createWindow` tells of a failure.
    this.#isLaunched.catch(() => undefined);
  }

  async createWindow(options: WindowOptions): Promise<PlatformWindow> {
    const opener = options.parent ? this.#windows.get(options.parent.id) : undefined;
    if (options.parent && !opener) throw new Error('The parent window has gone');
    const created = new Promise<ChromiumWindow>((resolve) => {
      this.#expected.push({ openerId: opener?.id, url: new URL(options.url).href, options, resolve });
    });
    if (!opener) {
      this.#onWindowAsked();
      this.prepareFirstWindow(options);
      await this.#isLaunched;
      return created;
    }
    const bounds = options.bounds ?? centreOver(opener.bounds, options.size ?? opener.bounds);
    if (!(await opener.openPopup(options.url, bounds))) {
      this.#expected = this.#expected.filter((window) => window.openerId !== opener.id);
      throw new Error('The parent window has gone');
    }
    const window = await created;
    // The browser takes the wished place of a new window as a hint only.
    await window.setBounds(bounds);
    return window;
  }

  async getAllDisplays(): Promise<Display[]> {
    const window = [...this.#windows.values()][0];
    return (await window?.getDisplays()) ?? [];
  }

  async showMessageBox(
    owner: PlatformWindow | undefined,
    options: MessageBoxOptions,
    isOver?: AbortSignal,
  ): Promise<number> {
    const window = owner ? this.#windows.get(owner.id) : [...this.#windows.values()][0];
    return (await window?.showMessageBox(options, isOver)) ?? options.cancelId ?? 0;
  }

  setApplicationMenu(template: readonly MenuItemTemplate[]): void {
    this.#menu = template;
    const main = [...this.#windows.values()][0];
    if (main) void main.setMenu(template);
  }

  openExternal(url: string): Promise<boolean> {
    return openExternal(this.#withRealHost(url));
  }

  async setAsDefaultProtocolClient(scheme: string): Promise<void> {
    await registerScheme(scheme, this.getName(), join(this.#options.appFolder, 'tools/start.js'));
  }

  quit(): void {
    void [...this.#windows.values()][0]?.close();
  }

  markClosing(isClosing: boolean): void {
    this.#lock?.markClosing(isClosing);
  }

  releaseSingleInstanceLock(): void {
    this.#lock?.release();
  }

  async end(): Promise<void> {
    // One that is still on its way would stay.
    await this.#isLaunched?.catch(() => undefined);
    await this.#browser?.close();
    this.pageServer.close();
    this.pageServer.closeAllConnections();
  }

  async #launch(options: Pick<WindowOptions, 'url' | 'bounds'>): Promise<void> {
    const { executable, isHeadless, devtoolsPort, pageOrigin } = this.#options;
    const address = this.pageServer.address();
    if (address === null || typeof address === 'string') throw new Error('The page has no server');
    this.#browser = await launchBrowser(
      {
        executable,
        profileFolder: this.profileFolder,
        url: options.url,
        bounds: options.bounds,
        hosts: { ...this.#hosts, [new URL(pageOrigin).host]: `127.0.0.1:${address.port}` },
        isHeadless,
        devtoolsPort,
      },
      (connection, target) => void this.#receive(connection, target),
    );
    void this.#browser.ended.then(() => {
      for (const window of this.#windows.values()) window.markClosed();
    });
  }

  /** Every new window waits here: only those that somebody may open go on. */
  async #receive(connection: Connection, target: AttachedTarget): Promise<void> {
    await this.#isWindowAsked;
    const { targetId, openerId, url } = target.targetInfo;
    const opener = openerId === undefined ? undefined : this.#windows.get(openerId);
    const address = opener?.takeOpenedAddress();
    const expected = this.#expected.find(
      (window) => window.openerId === openerId && (openerId === undefined || window.url === address),
    );
    if (expected) {
      this.#expected = this.#expected.filter((window) => window !== expected);
      await this.#open(connection, target, expected);
    } else if (url.startsWith('devtools://') || (address !== undefined && opener?.mayOpen(address))) {
      await connection.send('Runtime.runIfWaitingForDebugger', {}, target.sessionId);
    } else {
      await connection.send('Target.closeTarget', { targetId });
    }
  }

  async #open(connection: Connection, target: AttachedTarget, { options, resolve }: ExpectedWindow): Promise<void> {
    const { pageOrigin } = this.#options;
    const isMain = this.#windows.size === 0;
    const window = new ChromiumWindow(connection, target, {
      ...options,
      pageOrigin,
      shellSource: this.#shellSource,
      quit: () => this.quit(),
    });
    this.#windows.set(window.id, window);
    window.on('closed', () => {
      this.#windows.delete(window.id);
      for (const child of this.#windows.values()) if (child.isChildOf(window)) void child.destroy();
    });
    const permit = (name: string): Promise<unknown> =>
      connection.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin: pageOrigin });
    const forgetFiles = (): Promise<unknown> => connection.send('Network.clearBrowserCache', {}, target.sessionId);
    await Promise.all([
      window.prepare(),
      ...(isMain ? [...pagePermissions.map(permit), forgetOldFiles(this.profileFolder, forgetFiles)] : []),
    ]);
    if (isMain) {
      this.#releasePage();
      await window.setMenu(this.#menu);
    }
    resolve(window);
  }

  /** The names of services mean something only inside the window. */
  #withRealHost(url: string): string {
    if (!URL.canParse(url)) return url;
    const { protocol, host, pathname, search, hash, href } = new URL(url);
    const isService = protocol === 'http:' && Object.hasOwn(this.#hosts, host);
    return isService ? this.#outside + pathname + search + hash : href;
  }
}

function centreOver(parent: Rectangle, { width, height }: { width: number; height: number }): Rectangle {
  const x = Math.round(parent.x + (parent.width - width) / 2);
  const y = Math.round(parent.y + (parent.height - height) / 2);
  return { x: Math.max(0, x), y: Math.max(0, y), width, height };
}

/** "de_AT.UTF-8" → "de-AT"; the names for no language at all give none. */
function toLanguageTag(name: string): string {
  const tag = name.replace(/[.@].*/, '').replaceAll('_', '-');
  return tag === 'C' || tag === 'POSIX' ? '' : tag;
}
