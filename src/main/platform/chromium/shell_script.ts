import type { ShellSettings } from '../../../page/base/shell/messages';

/** The world in which the shell's own script runs beside the page's scripts. */
export const shellWorld = 'shell';

/** `source` is the built shell script, which puts its functions into the record `shell`. */
export function startShellScript(source: string, settings: ShellSettings): string {
  return `${source};globalThis.shell = shell.startShell(${JSON.stringify(settings)});`;
}

export function guardPageScript(source: string, settings: ShellSettings): string {
  return `(() => {${source};shell.guardPage(${JSON.stringify(settings)});})();`;
}

/** The page's bridge holds a secret: it starts only where the program's own page is shown. */
export function preloadScript(source: string, pageOrigin: string): string {
  return `if (window.top === window && location.origin === ${JSON.stringify(pageOrigin)}) {${source}}`;
}
