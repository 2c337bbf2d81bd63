import { letterOf } from './letter_of';
import type { KeyPress } from './accelerator';

const listOf = (keys: string): ReadonlySet<string> => new Set(keys.toLowerCase().split(/\s+/));

/** Browser commands that would leave the page or open windows of the browser's own. */
const everywhere = listOf(
  `Ctrl+D Ctrl+E Ctrl+F Ctrl+Shift+G Ctrl+G Ctrl+J Ctrl+K Ctrl+L Ctrl+N Ctrl+O Ctrl+P Ctrl+R Ctrl+S Ctrl+T Ctrl+U
  Ctrl+Shift+B Ctrl+Shift+C Ctrl+Shift+D Ctrl+Shift+I Ctrl+Shift+J Ctrl+Shift+N Ctrl+Shift+O Ctrl+Shift+P
  Ctrl+Shift+R Ctrl+Shift+T F3 F5 Ctrl+F5 F7 F12 Shift+Escape Alt+Home`,
);
/** On a Mac, H hides the program. */
const historyKeys = { mac: listOf('Ctrl+[ Ctrl+]'), others: listOf('Ctrl+H Alt+ArrowLeft Alt+ArrowRight') };
/** In a text they move the caret; elsewhere a Mac's browser goes back and forward. */
const macCaretKeys = listOf('Ctrl+ArrowLeft Ctrl+ArrowRight');

/** On a Mac only ⌘ stands for Ctrl: there Ctrl with letters, and Option with arrows, move the caret in every text. */
export function isBrowserKey(press: KeyPress, isMac: boolean, isInText: boolean): boolean {
  const hasCommand = press.metaKey || (press.ctrlKey && !isMac);
  const hasControl = press.ctrlKey && isMac;
  const name = `${hasControl ? 'control+' : ''}${hasCommand ? 'ctrl+' : ''}${press.altKey ? 'alt+' : ''}${press.shiftKey ? 'shift+' : ''}${letterOf(press)}`;
  if (isMac && !isInText && macCaretKeys.has(name)) return true;
  return everywhere.has(name) || historyKeys[isMac ? 'mac' : 'others'].has(name);
}
