import { createHash } from 'node:crypto';
import { existsSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { folderOfSnap } from '../../../shared/devtools/snap';

/** Where the browser keeps its profile for this folder of user data. */
export function profileFolderFor(executable: string, userDataFolder: string): string {
  const folder = folderOfSnap(executable, homedir());
  if (folder === undefined) return join(userDataFolder, 'Browser');
  const name = createHash('sha256').update(userDataFolder).digest('hex').slice(0, 12);
  return join(folder, `zuvo-${name}`);
}

/**
 * The other machine whose browser has the profile open, or had it when it was cut off. The browser then refuses to
 * start. What this machine has left behind it clears away by itself.
 */
export function findForeignOwner(profileFolder: string): string | undefined {
  try {
    // A link to "machine-process".
    const owner = readlinkSync(join(profileFolder, 'SingletonLock')).replace(/-\d+$/, '');
    return owner === hostname() ? undefined : owner;
  } catch {
    // No browser has it open.
    return undefined;
  }
}

/** How long the browser of a killed program may hold the profile. */
const holdMs = 10_000;

/**
 * Windows tells no owner, but there a browser holds this file open as long as it has the profile, for other machines,
 * too. Answers whether one does so for good.
 */
export async function isHeldOnWindows(profileFolder: string): Promise<boolean> {
  if (process.platform !== 'win32') return false;
  for (const deadline = Date.now() + holdMs; Date.now() < deadline; await wait(200)) {
    try {
      await (await open(join(profileFolder, 'lockfile'), 'r+')).close();
      return false;
    } catch (error) {
      if (!(error instanceof Error && 'code' in error && error.code === 'EBUSY')) return false;
    }
  }
  return true;
}

export const ownerFiles = ['SingletonLock', 'SingletonCookie', 'SingletonSocket'];

export function forgetOwner(profileFolder: string): void {
  for (const file of ownerFiles) rmSync(join(profileFolder, file), { force: true });
}

/**
 * Earlier versions let the browser keep every picture for a year, also one of more points than it can draw, which the service
 * refuses by now. Such files are forgotten once, before the page asks for any.
 */
export async function forgetOldFiles(profileFolder: string, forget: () => Promise<unknown>): Promise<void> {
  const mark = join(profileFolder, 'PicturesBounded');
  if (existsSync(mark)) return;
  await forget();
  try {
    writeFileSync(mark, '');
  } catch {
    // On a full disk it is done again at the next start.
  }
}
