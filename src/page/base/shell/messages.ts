/** What the window layer tells the script that it runs in each window. */
export interface ShellSettings {
  /** The origin of the program's own page; only there the rules for keys, links and new windows hold. */
  pageOrigin: string;
  /** Addresses that the page may open in a new window. */
  allowedPopups: readonly string[];
  /** Refuses every close, so that the program can ask first. */
  asksBeforeClose: boolean;
}

/** What that script tells the window layer. */
export type ShellMessage =
  | { kind: 'unload'; bounds: ShellBounds; isNavigating: boolean }
  | { kind: 'close' }
  | { kind: 'menu'; path: readonly [menu: number, item: number] };

export interface ShellBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ShellMenuItem {
  type?: 'normal' | 'separator' | 'checkbox';
  label?: string;
  accelerator?: string;
  registerAccelerator?: boolean;
  enabled?: boolean;
  checked?: boolean;
  submenu?: readonly ShellMenuItem[];
}

export interface ShellMessageBox {
  title?: string;
  message: string;
  detail?: string;
  buttons?: readonly string[];
  defaultId?: number;
  cancelId?: number;
}
