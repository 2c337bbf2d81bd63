// The part of the browser's debugging protocol that the window layer and the service's exports use.

export interface TargetInfo {
  /**
   * Names the target in commands. Messages to an attached target go by the session id that
   * attaching answers with, which is a different value.
   */
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

export interface ScreenInfo {
  /**
   * Can be negative, as for a screen to the left of the primary one.
   */
  left: number;
  top: number;
  width: number;
  height: number;
  /**
   * The avail fields leave out what the system keeps for itself: a bar of 40 along the top edge
   * makes availTop 40 more than top.
   */
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  isPrimary: boolean;
}

export interface WindowBounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  /**
   * The browser takes a state other than "normal" only without a position or size in the same
   * call, which this type does not enforce.
   */
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

/** Lengths are in inches. */
interface PrintOptions extends Partial<
  Record<`paper${'Width' | 'Height'}` | `margin${'Top' | 'Right' | 'Bottom' | 'Left'}`, number>
> {
  scale?: number;
  /**
   * Page numbers as text, such as "1-3, 5".
   */
  pageRanges?: string;
  printBackground?: boolean;
  /**
   * Lets a page size from the document's own styles win over the paper lengths given here.
   */
  preferCSSPageSize?: boolean;
}

/**
 * An empty object still has to be passed where a command takes nothing, because Connection.send
 * requires parameters. The compiler accepts stray fields in it.
 */
type None = Record<never, never>;

/** Each command with its parameters and its answer. */
export interface Protocol {
  'Browser.close': [None, None];
  'Browser.getWindowForTarget': [{ targetId: string }, { windowId: number; bounds: WindowBounds }];
  'Browser.setPermission': [{ permission: { name: string }; setting: 'granted'; origin: string }, None];
  'Browser.setWindowBounds': [{ windowId: number; bounds: WindowBounds }, None];
  'Emulation.getScreenInfos': [None, { screenInfos: ScreenInfo[] }];
  'Emulation.setDeviceMetricsOverride': [
    { width: number; height: number; deviceScaleFactor: number; mobile: boolean },
    None,
  ];
  'Emulation.setEmulatedMedia': [{ media: 'screen' }, None];
  'Input.dispatchKeyEvent': [
    {
      type: 'rawKeyDown' | 'keyUp';
      commands?: string[];
      /**
       * A sum of bits: Ctrl is 2 and Shift is 8, so both together are 10.
       */
      modifiers?: number;
      key?: string;
      windowsVirtualKeyCode?: number;
      nativeVirtualKeyCode?: number;
    },
    None,
  ];
  'Inspector.enable': [None, None];
  'Network.clearBrowserCache': [None, None];
  'Network.enable': [None, None];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string; worldName?: string }, { identifier: string }];
  'Page.bringToFront': [None, None];
  'Page.captureScreenshot': [{ format: 'png' | 'jpeg'; quality?: number }, { data: string }];
  'Page.close': [None, None];
  'Page.createIsolatedWorld': [{ frameId: string; worldName: string }, { executionContextId: number }];
  'Page.enable': [None, None];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, None];
  'Page.navigate': [{ url: string }, { errorText?: string }];
  'Page.printToPDF': [PrintOptions, { data: string }];
  'Page.reload': [None, None];
  'Page.removeScriptToEvaluateOnNewDocument': [{ identifier: string }, None];
  'Runtime.addBinding': [{ name: string; executionContextName: string }, None];
  'Runtime.enable': [None, None];
  'Runtime.evaluate': [
    {
      /**
       * A script that throws still gets a regular answer with exceptionDetails in it, so
       * Connection.send does not throw and the caller has to look there.
       */
      expression: string;
      /**
       * The executionContextId from Page.createIsolatedWorld fits here; without one the script
       * runs in the page's main world.
       */
      contextId?: number;
      userGesture?: boolean;
      awaitPromise?: boolean;
      /**
       * Needed to get an object's content in value; otherwise the answer only refers to the
       * object.
       */
      returnByValue?: boolean;
    },
    { result: { value?: unknown }; exceptionDetails?: { text: string; exception?: { description?: string } } },
  ];
  'Runtime.runIfWaitingForDebugger': [None, None];
  'SystemInfo.getProcessInfo': [None, { processInfo: { type: string; id: number; cpuTime: number }[] }];
  'Target.activateTarget': [{ targetId: string }, None];
  'Target.attachToTarget': [{ targetId: string; flatten: true }, { sessionId: string }];
  'Target.closeTarget': [{ targetId: string }, None];
  'Target.createTarget': [{ url: string }, { targetId: string }];
  'Target.getDevToolsTarget': [{ targetId: string }, { targetId?: string }];
  'Target.openDevTools': [{ targetId: string }, { targetId: string }];
  'Target.setAutoAttach': [
    {
      autoAttach: boolean;
      /**
       * A new target then stands still until Runtime.runIfWaitingForDebugger is sent to its
       * session, which leaves time to set it up before its scripts run.
       */
      waitForDebuggerOnStart: boolean;
      /**
       * Connection finds listeners by the sessionId on the message itself, and only flat sessions
       * put it there.
       */
      flatten: boolean;
      /**
       * The first entry that matches a target decides, so exclusions belong before an entry
       * without a type, which matches everything.
       */
      filter: { type?: string; exclude?: boolean }[];
    },
    None,
  ];
}

/**
 * Connection.on takes its event names and parameter types from here, but does not switch events
 * on: those of Page and Network need the enable command of their domain in the same session.
 */
export interface ProtocolEvents {
  'Inspector.targetCrashed': None;
  'Page.frameNavigated': { frame: { parentId?: string; url: string; urlFragment?: string } };
  'Page.javascriptDialogOpening': { type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' };
  'Page.navigatedWithinDocument': { url: string };
  'Page.windowOpen': { url: string };
  'Network.requestWillBeSent': {
    type?: string;
    frameId?: string;
    /**
     * The url comes without its fragment, which stands apart with its "#": "/app" and "#x" make
     * "/app#x".
     */
    request: { url: string; urlFragment?: string };
  };
  'Runtime.bindingCalled': { name: string; payload: string };
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo; waitingForDebugger: boolean };
  'Target.detachedFromTarget': { sessionId: string };
}
