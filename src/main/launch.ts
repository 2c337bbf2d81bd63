import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DataFaultError } from '../shared/data_faults';
import { createDesktopConf, localRealtimeOrigin, localServiceOrigin, type DesktopConf } from '../shared/desktop_conf';
import { isRecord } from '../shared/json';
import type { CommandLine } from './command_line';
import { DailyLog } from './daily_log';
import { LocalService } from './local_service';
import { mainAddress } from './main_window';
import { ChromiumPlatform } from './platform/chromium/chromium_platform';
import { findForeignOwner, forgetOwner, isHeldOnWindows, ownerFiles } from './platform/chromium/profile';
import type { Platform, PlatformWindow } from './platform/platform';
import { locateService } from './service_address';
import { startRelay } from './service_relay';
import { readWindowBounds } from './window_bounds';

const pageOrigin = 'http://halvoran.localhost';
export const isWithoutDisplay =
  process.platform === 'linux' && !process.env['DISPLAY'] && !process.env['WAYLAND_DISPLAY'];

/** A terminal or the system asks with them for the end. */
export const endSignals = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const;

/** Whether somebody sees a window, if only through the debugging port. */
export const isWatched = ({ isHeadless, devtoolsPort }: CommandLine): boolean =>
  !(isHeadless || isWithoutDisplay) || devtoolsPort !== undefined;

/** What is under way when the rest of the main process is loaded. */
export interface Launched {
  platform: Platform;
  log: DailyLog;
  boundsFile: string;
  service: LocalService | undefined;
  /** The origin under which other browsers find the service. */
  publicUrl: string;
}

export function createPlatform(appFolder: string, commandLine: CommandLine): Promise<ChromiumPlatform> {
  return ChromiumPlatform.create({
    name: 'Zuvo',
    version: readVersion(appFolder),
    appFolder,
    userDataFolder: commandLine.userDataFolder,
    executable: process.env['CHROMIUM'] ?? 'chromium',
    pageOrigin,
    serviceOrigins: [localServiceOrigin, localRealtimeOrigin, ...findSignInOrigins(createDesktopConf())],
    isHeadless: commandLine.isHeadless || isWithoutDisplay,
    devtoolsPort: commandLine.devtoolsPort,
  });
}

/**
 * Sets the browser and the local service going. They take longest, so this file imports nothing that can wait.
 * No answer: another instance runs, and has come forward, or the folder may be open on another machine.
 */
export async function launch(
  platform: ChromiumPlatform,
  appFolder: string,
  commandLine: CommandLine,
  args: readonly string[],
  onSecondInstance: (args: string[]) => void,
): Promise<Launched | undefined> {
  const { userDataFolder, serviceUrl } = commandLine;
  // Later starts call it forward, as they do with the main window.
  let question: PlatformWindow | undefined;
  const isFirst = await platform.requestSingleInstanceLock(args, (given) => {
    void question?.focus();
    onSecondInstance(given);
  });
  if (!isFirst) console.log(openAlready(serviceUrl));
  const onQuestion = (window: PlatformWindow): void => void (question = window);
  if (!isFirst || !(await isClosedElsewhere(platform.profileFolder, appFolder, commandLine, onQuestion))) {
    await platform.end();
    return undefined;
  }
  if (isWithoutDisplay && !commandLine.isHeadless) console.log('There is no display: the window opens headless.');

  const log = new DailyLog(join(userDataFolder, 'logs'));
  const program = join(appFolder, 'dist/service/main.js');
  const place =
    serviceUrl === undefined
      ? await LocalService.create({ program, dataFolder: join(userDataFolder, 'Service'), origin: pageOrigin, log })
      : locateService(serviceUrl);
  const boundsFile = join(userDataFolder, 'windowBounds.json');
  const bounds = await readWindowBounds(boundsFile);
  const names = [localServiceOrigin, localRealtimeOrigin].map((origin) => new URL(origin).host);
  const address = 'remote' in place ? await startRelay(place.remote, names, log) : place.address;
  const publicUrl = new URL(serviceUrl ?? `http://${address}`).origin;
  platform.mapHosts(Object.fromEntries(names.map((name) => [name, address])), publicUrl);
  // The browser goes first, for it takes longer.
  platform.prepareFirstWindow({ url: mainAddress(platform), bounds });
  const service = place instanceof LocalService ? place : undefined;
  service?.start();
  return { platform, log, boundsFile, service, publicUrl };
}

/** Else somebody who names a service would wonder at boards that are not there. */
const openAlready = (serviceUrl: string | undefined): string =>
  serviceUrl === undefined
    ? 'Zuvo is already open: its window comes forward.'
    : 'Zuvo is already open, and keeps the service that it was started with. To use another one, close it first, ' +
      'or name another folder with --user-data.';

/** The lock of this program reaches no other machine, but the browser notes in its profile where it is open. */
async function isClosedElsewhere(
  profileFolder: string,
  appFolder: string,
  commandLine: CommandLine,
  onQuestion: (window: PlatformWindow) => void,
): Promise<boolean> {
  if (await isHeldOnWindows(profileFolder)) {
    throw new DataFaultError('inUse', commandLine.userDataFolder, 'it is open already, perhaps on another machine');
  }
  const machine = findForeignOwner(profileFolder);
  if (machine === undefined) return true;
  if (!isWatched(commandLine)) {
    throw new Error(
      `it was last open on "${machine}". If it is closed there, delete these files and start again: ` +
        ownerFiles.map((file) => join(profileFolder, file)).join(', '),
    );
  }
  const { askIfClosedOn } = await import('./fault_window');
  const isClosed = await askIfClosedOn(machine, appFolder, commandLine, onQuestion);
  if (isClosed) forgetOwner(profileFolder);
  return isClosed;
}

/** The page itself exchanges the code that Google's sign-in answers. */
function findSignInOrigins({ signInProviders: { google } }: DesktopConf): string[] {
  return google.clientId ? [new URL(google.tokenUrl).origin] : [];
}

function readVersion(appFolder: string): string {
  const description: unknown = JSON.parse(readFileSync(join(appFolder, 'package.json'), 'utf8'));
  return isRecord(description) ? String(description['version']) : '';
}
