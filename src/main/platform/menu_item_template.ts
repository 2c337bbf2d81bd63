/** An entry of the application menu. */
export interface MenuItemTemplate {
  readonly id?: string;
  readonly type?: 'normal' | 'separator' | 'checkbox';
  readonly label?: string;
  /** Keys joined by "+", such as "CmdOrCtrl+Shift+Z" or "F11". */
  readonly accelerator?: string;
  /** What the shell does by itself; an entry with a role needs no `click`. */
  readonly role?: MenuRole;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly click?: () => void;
  readonly submenu?: readonly MenuItemTemplate[];
}

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'quit';
