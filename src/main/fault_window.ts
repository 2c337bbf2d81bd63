import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { faultOf } from '../shared/data_faults';
import type { CommandLine } from './command_line';
import { describeStartFault } from './fault_notice';
import { createPlatform } from './launch';
import { Locale } from './locale/locale';

/** Says in a window of its own why the program could not start. It needs nothing of the folder that may be at fault. */
export async function showStartFault(appFolder: string, commandLine: CommandLine, error: unknown): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
  const platform = await createPlatform(appFolder, { ...commandLine, userDataFolder: folder });
  const locale = new Locale({
    catalogueFolder: join(appFolder, 'locale'),
    chosenLocaleFile: join(commandLine.userDataFolder, 'locale'),
    systemLanguages: platform.getPreferredSystemLanguages(),
    reportError: () => undefined,
  });
  const said = error instanceof Error ? error.message : String(error);
  const notice = describeStartFault(faultOf(error, commandLine.userDataFolder), said, locale);
  const window = await platform.createWindow({
    url: `data:text/html,<title>${platform.getName()}</title>`,
    bounds: { x: 240, y: 160, width: 600, height: 420 },
  });
  const isClosed = new Promise((resolve) => window.on('closed', () => resolve(undefined)));
  await Promise.race([platform.showMessageBox(window, notice), isClosed]);
  await platform.end();
  rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}
