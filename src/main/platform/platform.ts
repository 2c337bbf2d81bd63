import type { Server } from 'node:http';
import type { MenuItemTemplate } from './menu_item_template';

/**
 * All that the main process needs of a desktop shell, named after the usual operations of such shells, so that another
 * one can take this one's place. `ChromiumPlatform.create` makes the one in use.
 */
export interface Platform {
  /** "linux", "darwin", "win32" or another identifier. */
  readonly id: string;
  /** The application's name as it is shown. */
  getName(): string;
  getVersion(): string;
  /** `userData`: this application's folder of the user; `appData`: its parent; `app`: the application folder. */
  getPath(name: 'userData' | 'appData' | 'app'): string;
  /** As the system lists them, the preferred one first: "de-DE", "en". */
  getPreferredSystemLanguages(): string[];

  /** False: another instance of this user runs, has been told this command line, and comes forward. */
  requestSingleInstanceLock(args: readonly string[], onSecondInstance: (args: string[]) => void): Promise<boolean>;

  /** Before the first window: host names that lead to an `address:port` of this machine, and the origin that other browsers know. */
  mapHosts(hosts: Record<string, string>, outside: string): void;
  /** Does ahead what takes long about the first window. It gets no page before `createWindow` has asked for it. */
  prepareFirstWindow(options: Pick<WindowOptions, 'url' | 'bounds'>): void;
  /** Serves the page's files on the loopback address. Channels take the "upgrade" requests of their WebSocket here. */
  readonly pageServer: Server;
  /** `http://NAME.localhost`, whatever the port. It never changes, or all would be lost that the browser keeps for the page. */
  readonly pageOrigin: string;

  createWindow(options: WindowOptions): Promise<PlatformWindow>;
  /** The primary one first. Known once there is a window. */
  getAllDisplays(): Promise<Display[]>;

  /**
   * Shown over its window, which waits; other requests don't. Answers the index of the button, or `cancelId`, also when the
   * signal takes the box away.
   */
  showMessageBox(owner: PlatformWindow | undefined, options: MessageBoxOptions, isOver?: AbortSignal): Promise<number>;
  /** Replaces the menu; `click` runs in this process. */
  setApplicationMenu(template: readonly MenuItemTemplate[]): void;
  /** Opens http, https, mailto and tel addresses with the system's default program; any other is refused with false. */
  openExternal(url: string): Promise<boolean>;

  readonly safeStorage: SafeStorage;
  /** None where the shell can't install updates. */
  readonly autoUpdater: AutoUpdater | undefined;
  /** None where the system has no dock. */
  readonly dock: Dock | undefined;
  /** None where the system lets every program use camera and microphone. */
  readonly mediaAccess: MediaAccess | undefined;

  /** Lets the system hand the scheme's addresses to this program; they arrive as a second start. */
  setAsDefaultProtocolClient(scheme: string): Promise<void>;
  /** Asks the main window to close, as its user would. */
  quit(): void;
  /** While it is closing, a further start waits for the end of this one, in place of bringing its window forward. */
  markClosing(isClosing: boolean): void;
  /** Lets a further start begin although this process goes on, once all that it had open is closed. */
  releaseSingleInstanceLock(): void;
  /** Ends what the shell has running; all windows go without being asked. */
  end(): Promise<void>;
}

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface Display {
  readonly bounds: Rectangle;
  /** The screen less the task bar or dock. */
  readonly workArea: Rectangle;
}

export interface WindowOptions {
  /** The first address. */
  readonly url: string;
  readonly bounds?: Rectangle;
  /** Without bounds: centred over the parent, or on the screen. */
  readonly size?: { readonly width: number; readonly height: number };
  readonly parent?: PlatformWindow;
  /** Runs before the page's own scripts, only in the top frame of the page's own origin; asked anew for each load. */
  readonly preload?: () => string;
  /** Addresses that the page may open in a new window; none otherwise. */
  readonly allowedPopups?: readonly string[];
  /** The window stays when somebody closes it: the program hears `close`, and destroys it or not. */
  readonly asksBeforeClose?: boolean;
}

export interface PlatformWindow {
  readonly id: string;
  readonly isDestroyed: boolean;
  /** As last reported by the window system. */
  readonly bounds: Rectangle;
  setBounds(bounds: Rectangle): Promise<void>;
  show(): Promise<void>;
  /** Out of sight, still running. */
  hide(): Promise<void>;
  /** Restores a minimised window and brings it forward. */
  focus(): Promise<void>;
  loadUrl(url: string): Promise<void>;
  /** Loads the present address again, also after a crash. */
  reload(): Promise<void>;
  toggleDevTools(): Promise<void>;
  /** Asks the page, which may refuse. */
  close(): Promise<void>;
  /** Closes without asking. */
  destroy(): Promise<void>;
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
}

export interface WindowEvents {
  /** Somebody wants the window closed. It may have gone already, or its page may have refused. */
  close: [];
  /** Also told to who begins to listen afterwards. */
  closed: [];
  /** The process of the page has ended; the window shows nothing until it is reloaded. */
  crashed: [];
  /** An address that the window is led to, redirections and fragments included. */
  navigate: [url: string];
}

export interface MessageBoxOptions {
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  /** Without buttons there is the one button "OK". */
  readonly buttons?: readonly string[];
  /** The button that Enter presses; the first without it. */
  readonly defaultId?: number;
  /** The answer of Escape and of a window that went away; 0 without it. */
  readonly cancelId?: number;
}

/** Protects texts with a key that the system's key store keeps, or else a file which only the user can read. */
export interface SafeStorage {
  encryptString(plainText: string): Promise<string>;
  /** Throws for a text that was protected elsewhere or has been altered. */
  decryptString(encrypted: string): Promise<string>;
}

export interface AutoUpdater {
  setFeedUrl(url: string): void;
  checkForUpdates(): void;
  quitAndInstall(): void;
  on<E extends keyof AutoUpdaterEvents>(event: E, listener: (...args: AutoUpdaterEvents[E]) => void): void;
}

export interface AutoUpdaterEvents {
  'checking-for-update': [];
  'update-available': [];
  'update-not-available': [];
  'update-downloaded': [
    update: { releaseNotes?: string; releaseName?: string; releaseDate?: Date; updateUrl?: string },
  ];
  error: [error: Error];
}

export interface Dock {
  setBadgeCount(count: number): void;
  bounce(): void;
}

export type MediaKind = 'camera' | 'microphone';

export interface MediaAccess {
  getStatus(kind: MediaKind): Promise<string>;
  ask(kind: MediaKind): Promise<boolean>;
}
