import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { faultOf } from '../shared/data_faults';
import type { CommandLine } from './command_line';
import { describeForeignOwner, describeStartFault } from './fault_notice';
import { createPlatform, endSignals } from './launch';
import { Locale, type Translator } from './locale/locale';
import type { MessageBoxOptions, PlatformWindow } from './platform/platform';

/** Says why the program could not start. */
export async function showStartFault(appFolder: string, commandLine: CommandLine, error: unknown): Promise<void> {
  const said = error instanceof Error ? error.message : String(error);
  const fault = faultOf(error, commandLine.userDataFolder);
  await showAlone(appFolder, commandLine, (i18n) => describeStartFault(fault, said, i18n));
}

/** Asks whether the program has ended on the machine that had the folder open last. */
export async function askIfClosedOn(
  machine: string,
  appFolder: string,
  commandLine: CommandLine,
  onWindow: (window: PlatformWindow) => void,
): Promise<boolean> {
  return (await showAlone(appFolder, commandLine, (i18n) => describeForeignOwner(machine, i18n), onWindow)) === 0;
}

/** Shows a message in a window of its own, which needs nothing of the folder that may be at fault. It ends with a signal. */
async function showAlone(
  appFolder: string,
  commandLine: CommandLine,
  describe: (i18n: Translator) => MessageBoxOptions,
  onWindow?: (window: PlatformWindow) => void,
): Promise<number | undefined> {
  const folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
  const platform = await createPlatform(appFolder, { ...commandLine, userDataFolder: folder });
  const end = (): void => void platform.end();
  for (const signal of endSignals) process.on(signal, end);
  try {
    const locale = new Locale({
      catalogueFolder: join(appFolder, 'locale'),
      chosenLocaleFile: join(commandLine.userDataFolder, 'locale'),
      systemLanguages: platform.getPreferredSystemLanguages(),
      reportError: () => undefined,
    });
    const window = await platform.createWindow({
      url: `data:text/html,<title>${platform.getName()}</title>`,
      bounds: { x: 240, y: 160, width: 600, height: 420 },
    });
    onWindow?.(window);
    const isClosed = new Promise<undefined>((resolve) => window.on('closed', () => resolve(undefined)));
    return await Promise.race([platform.showMessageBox(window, describe(locale)), isClosed]);
  } finally {
    await platform.end();
    for (const signal of endSignals) process.off(signal, end);
    for (const path of [platform.profileFolder, folder])
      rmSync(path, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
}
