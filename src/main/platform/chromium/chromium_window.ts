import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { ShellMessage, ShellSettings } from '../../../page/base/shell/messages';
import { editingKeys, type MenuItemTemplate, type MenuRole } from '../menu_item_template';
import type { Display, MessageBoxOptions, PlatformWindow, Rectangle, WindowEvents, WindowOptions } from '../platform';
import type { AttachedTarget } from './browser';
import type { Connection } from '../../../shared/devtools/connection';
import type { Protocol, ProtocolEvents, WindowBounds } from '../../../shared/devtools/protocol';
import { guardPageScript, preloadScript, shellWorld, startShellScript } from './shell_script';

export interface ChromiumWindowOptions extends WindowOptions {
  /** The origin of the program's own page; only there its rules and its bridge hold. */
  readonly pageOrigin: string;
  readonly shellSource: string;
  readonly quit: () => void;
}

/** What is pressed together with Ctrl or Command. */
interface RoleKey {
  key: string;
  code: number;
  /** What a text field does with it, unless the page takes the key for itself. */
  commands?: string[];
}

const roleKeys: Partial<Record<MenuRole, RoleKey>> = {
  ...Object.fromEntries(
    Object.entries(editingKeys).map(([role, key]) => [
      role,
      { key: key.toLowerCase(), code: key.charCodeAt(0), commands: [role] },
    ]),
  ),
  // The browser itself understands these.
  resetZoom: { key: '0', code: 48 },
  zoomIn: { key: '=', code: 187 },
  zoomOut: { key: '-', code: 189 },
};

/** One window of the browser, driven through its debugging pipe. */
export class ChromiumWindow implements PlatformWindow {
  /** Also the id of the window's top frame. */
  readonly id: string;
  readonly #connection: Connection;
  readonly #sessionId: string;
  readonly #options: ChromiumWindowOptions;
  readonly #events = new EventEmitter<WindowEvents>();
  #bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
  #isDestroyed = false;
  #isHidden = false;
  /** Why the page is being asked whether it may unload: a new address, or else somebody closes the window. */
  #navigation: 'none' | 'own' | 'page' = 'none';
  #preloadId: string | undefined;
  #menu: readonly MenuItemTemplate[] = [];
  /** Addresses that this window's page has opened in windows which aren't there yet. */
  readonly #opened: string[] = [];

  constructor(connection: Connection, target: AttachedTarget, options: ChromiumWindowOptions) {
    this.#connection = connection;
    this.id = target.targetInfo.targetId;
    this.#sessionId = target.sessionId;
    this.#options = options;
    this.#listen();
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  get bounds(): Rectangle {
    return this.#bounds;
  }

  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void {
    const emitter: EventEmitter = this.#events;
    emitter.on(event, listener);
    // A window can be closed before whoever asked for it has got it.
    if (event === 'closed' && this.#isDestroyed) queueMicrotask(() => Reflect.apply(listener, undefined, []));
  }

  /** Installs all scripts, then lets the window load its page. */
  async prepare(): Promise<void> {
    const { pageOrigin, allowedPopups = [], asksBeforeClose = false, shellSource, preload } = this.#options;
    const settings: ShellSettings = { pageOrigin, allowedPopups, asksBeforeClose };
    // In this order, but not one by one: a window that waits answers some commands only after it may go on.
    await Promise.all([
      this.#send('Page.enable', {}),
      this.#send('Inspector.enable', {}),
      this.#send('Runtime.enable', {}),
      // Tells of redirections. The program's own page has none, and much traffic.
      preload ? undefined : this.#send('Network.enable', {}),
      this.#send('Runtime.addBinding', { name: 'sendToShell', executionContextName: shellWorld }),
      this.#addScript(startShellScript(shellSource, settings), shellWorld),
      this.#addScript(guardPageScript(shellSource, settings)),
      this.#renewPreload(),
      this.#send('Runtime.runIfWaitingForDebugger', {}),
    ]);
    const place = await this.#findWindow();
    if (place) {
      const { left = 0, top = 0, width = 0, height = 0 } = place.bounds;
      this.#bounds = { x: left, y: top, width, height };
    }
  }

  async setBounds({ x, y, width, height }: Rectangle): Promise<void> {
    this.#bounds = { x, y, width, height };
    await this.#setWindow({ left: x, top: y, width, height });
  }

  async show(): Promise<void> {
    this.#isHidden = false;
    await this.#setWindow({ windowState: 'normal' });
  }

  async hide(): Promise<void> {
    this.#isHidden = true;
    await this.#setWindow({ windowState: 'minimized' });
  }

  async focus(): Promise<void> {
    const place = await this.#findWindow();
    if (place?.bounds.windowState === 'minimized') await this.show();
    await this.#send('Page.bringToFront', {});
  }

  async loadUrl(url: string): Promise<void> {
    this.#navigation = 'own';
    await this.#renewPreload();
    await this.#send('Page.navigate', { url });
  }

  async reload(): Promise<void> {
    await this.#send('Page.reload', {});
  }

  async toggleDevTools(): Promise<void> {
    const open = await this.#connection.send('Target.getDevToolsTarget', { targetId: this.id });
    if (open?.targetId) await this.#connection.send('Target.closeTarget', { targetId: open.targetId });
    else await this.#connection.send('Target.openDevTools', { targetId: this.id });
  }

  async close(): Promise<void> {
    await this.#send('Page.close', {});
  }

  async destroy(): Promise<void> {
    await this.#connection.send('Target.closeTarget', { targetId: this.id });
  }

  isChildOf(window: PlatformWindow): boolean {
    return this.#options.parent === window;
  }

  takeOpenedAddress(): string | undefined {
    return this.#opened.shift();
  }

  mayOpen(url: string): boolean {
    return this.#options.allowedPopups?.includes(url) ?? false;
  }

  async getDisplays(): Promise<Display[]> {
    const screens = (await this.#send('Emulation.getScreenInfos', {}))?.screenInfos ?? [];
    return screens
      .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
      .map((screen) => ({
        bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
        workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
      }));
  }

  /**
   * Opens another window from this page: only such windows come without the browser's tabs and address field. Answers false when
   * this window has gone.
   */
  async openPopup(url: string, { x, y, width, height }: Rectangle): Promise<boolean> {
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
    await this.#waitForShell();
    await this.#callShell(`openPopup(${JSON.stringify(url)}, ${JSON.stringify(features)})`);
    return !this.#isDestroyed;
  }

  /** No answer: the page has gone. */
  async showMessageBox(options: MessageBoxOptions, isOver?: AbortSignal): Promise<number | undefined> {
    await this.focus();
    await this.#waitForShell();
    if (isOver?.aborted) return undefined;
    const id = randomUUID();
    isOver?.addEventListener('abort', () => void this.#callShell(`closeMessageBox(${JSON.stringify(id)})`));
    const answer = await this.#callShell(`showMessageBox(${JSON.stringify(options)}, ${JSON.stringify(id)})`);
    return typeof answer === 'number' ? answer : undefined;
  }

  async setMenu(menu: readonly MenuItemTemplate[]): Promise<void> {
    this.#menu = menu;
    await this.#callShell(`setMenu(${JSON.stringify(menu)})`);
  }

  #listen(): void {
    this.#on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      // The page refuses to go: it has writes to finish. Only this program's own new address overrules it.
      void this.#send('Page.handleJavaScriptDialog', { accept: this.#navigation === 'own' });
      if (this.#navigation === 'none') this.#events.emit('close');
    });
    this.#on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined) return;
      this.#navigation = 'none';
      // The browser lets a page refuse only after a gesture.
      void this.#send('Runtime.evaluate', { expression: '0', userGesture: true });
      if (this.#menu.length > 0) void this.setMenu(this.#menu);
    });
    this.#on('Inspector.targetCrashed', () => this.#events.emit('crashed'));
    this.#on('Page.windowOpen', ({ url }) => this.#opened.push(url || 'about:blank'));
    this.#on('Page.navigatedWithinDocument', ({ url }) => this.#events.emit('navigate', url));
    this.#on('Network.requestWillBeSent', ({ type, frameId, request }) => {
      if (type !== 'Document' || frameId !== this.id) return;
      this.#events.emit('navigate', `${request.url}${request.urlFragment ?? ''}`);
    });
    this.#on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === 'sendToShell') this.#receive(JSON.parse(payload));
    });
    this.#connection.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === this.#sessionId) this.markClosed();
    });
  }

  /** Also called when the whole browser has ended. */
  markClosed(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#events.emit('close');
    this.#events.emit('closed');
  }

  #receive(message: ShellMessage): void {
    switch (message.kind) {
      case 'unload':
        if (!this.#isHidden) this.#bounds = message.bounds;
        if (this.#navigation !== 'own') this.#navigation = message.isNavigating ? 'page' : 'none';
        return;
      case 'close':
        void this.close();
        return;
      case 'menu': {
        const item = this.#menu[message.path[0]]?.submenu?.[message.path[1]];
        if (item?.role) this.#runRole(item.role);
        item?.click?.();
        return;
      }
    }
  }

  #runRole(role: MenuRole): void {
    const roleKey = roleKeys[role];
    if (roleKey) void this.#pressKey(roleKey);
    else if (role === 'toggleDevTools') void this.toggleDevTools();
    else if (role === 'togglefullscreen') void this.#toggleFullscreen();
    else if (role === 'minimize') void this.#setWindow({ windowState: 'minimized' });
    else if (role === 'reload') void this.#callShell('reload()');
    else if (role === 'close') void this.close();
    else if (role === 'quit') this.#options.quit();
  }

  async #pressKey({ key, code, commands }: RoleKey): Promise<void> {
    const modifiers = process.platform === 'darwin' ? 4 : 2;
    const press = { key, modifiers, windowsVirtualKeyCode: code, nativeVirtualKeyCode: code };
    await this.#send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press, ...(commands && { commands }) });
    await this.#send('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  }

  async #toggleFullscreen(): Promise<void> {
    const place = await this.#findWindow();
    await this.#setWindow({ windowState: place?.bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen' });
  }

  async #renewPreload(): Promise<void> {
    const { preload, pageOrigin } = this.#options;
    if (!preload) return;
    const former = this.#preloadId;
    this.#preloadId = await this.#addScript(preloadScript(preload(), pageOrigin));
    if (former) await this.#send('Page.removeScriptToEvaluateOnNewDocument', { identifier: former });
  }

  async #addScript(source: string, worldName?: string): Promise<string | undefined> {
    const added = await this.#send('Page.addScriptToEvaluateOnNewDocument', { source, worldName });
    return added?.identifier;
  }

  /** A window that has just been made has no page yet, and nobody in it to call. */
  async #waitForShell(): Promise<void> {
    while (!this.#isDestroyed && !(await this.#callShell('openPopup instanceof Function'))) await wait(20);
  }

  async #callShell(call: string): Promise<unknown> {
    const world = await this.#send('Page.createIsolatedWorld', { frameId: this.id, worldName: shellWorld });
    if (!world) return undefined;
    const answer = await this.#send('Runtime.evaluate', {
      expression: `globalThis.shell?.${call}`,
      contextId: world.executionContextId,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    });
    const fault = answer?.exceptionDetails;
    if (fault) throw new Error(`The window's script failed: ${fault.exception?.description ?? fault.text}`);
    return answer?.result.value;
  }

  async #findWindow(): Promise<Protocol['Browser.getWindowForTarget'][1] | undefined> {
    return this.#connection.send('Browser.getWindowForTarget', { targetId: this.id });
  }

  async #setWindow(bounds: WindowBounds): Promise<void> {
    const place = await this.#findWindow();
    if (!place) return;
    const { windowId } = place;
    const { windowState = 'normal' } = place.bounds;
    // The browser moves only a window in its normal state, and lets a full screen become nothing else.
    const isInTheWay = bounds.windowState === undefined ? windowState !== 'normal' : windowState === 'fullscreen';
    if (isInTheWay && bounds.windowState !== 'normal') {
      await this.#connection.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
    await this.#connection.send('Browser.setWindowBounds', { windowId, bounds });
  }

  #send<M extends keyof Protocol>(method: M, params: Protocol[M][0]): Promise<Protocol[M][1] | undefined> {
    return this.#connection.send(method, params, this.#sessionId);
  }

  #on<E extends keyof ProtocolEvents>(event: E, listener: (params: ProtocolEvents[E]) => void): void {
    this.#connection.on(event, listener, this.#sessionId);
  }
}
