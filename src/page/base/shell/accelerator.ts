import { letterOf } from './letter_of';

export interface KeyPress {
  readonly key: string;
  readonly keyCode?: number;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

const keyNames: Record<string, string> = {
  Plus: '+',
  Space: ' ',
  Esc: 'Escape',
  Return: 'Enter',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
};

/** Whether the pressed keys are the menu entry's, such as "CmdOrCtrl+Shift+Z". */
export function matchesAccelerator(accelerator: string, press: KeyPress, isMac: boolean): boolean {
  const names = accelerator.split('+');
  const name = names.pop() ?? '';
  const has = (...modifiers: string[]) => names.some((modifier) => modifiers.includes(modifier));
  const either = has('CmdOrCtrl', 'CommandOrControl');
  return (
    letterOf(press) === (keyNames[name] ?? name).toLowerCase() &&
    press.ctrlKey === (has('Ctrl', 'Control') || (either && !isMac)) &&
    press.metaKey === (has('Cmd', 'Command') || (either && isMac)) &&
    press.altKey === has('Alt', 'Option') &&
    press.shiftKey === has('Shift')
  );
}

/** As people read it beside the entry: "Ctrl+Shift+Z", on a Mac "⇧⌘Z". */
export function describeAccelerator(accelerator: string, isMac: boolean): string {
  const names = accelerator.split('+');
  if (!isMac) return names.map((name) => (/^(CmdOr|CommandOr)/.test(name) ? 'Ctrl' : name)).join('+');
  const signs: Record<string, string> = { Ctrl: '⌃', Control: '⌃', Alt: '⌥', Option: '⌥', Shift: '⇧' };
  return names.map((name) => (/^(Cmd|Command)/.test(name) ? '⌘' : (signs[name] ?? name))).join('');
}
