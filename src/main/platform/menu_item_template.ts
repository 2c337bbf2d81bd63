/** An entry of the application menu. */
export interface MenuItemTemplate {
  readonly id?: string;
  readonly type?: 'normal' | 'separator' | 'checkbox';
  readonly label?: string;
  /** Keys joined by "+", such as "CmdOrCtrl+Shift+Z" or "F11". */
  readonly accelerator?: string;
  /** False: the keys are the page's own, and the entry only names them. */
  readonly registerAccelerator?: boolean;
  /** What the shell does by itself; an entry with a role needs no `click`. */
  readonly role?: MenuRole;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly click?: () => void;
  readonly submenu?: readonly MenuItemTemplate[];
}

/** The key of each, pressed together with Ctrl or Command. */
export const editingKeys = { undo: 'Z', redo: 'Y', cut: 'X', copy: 'C', paste: 'V', selectAll: 'A' } as const;
export type EditingRole = keyof typeof editingKeys;

export type MenuRole =
  | EditingRole
  | 'reload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'quit';
