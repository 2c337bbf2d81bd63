/*
 * Starts the main process in steps that build on one another: command line, data folders,
 * platform, launch, program. The three variables declared before the try block record how far that
 * got, so that the catch block ends just what exists. A request for help or a faulty command line
 * returns before anything is created.
 */
import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { helpText, parseCommandLine } from './command_line';
import { createPlatform, isWatched, launch, type Launched } from './launch';
import type { ChromiumPlatform } from './platform/chromium/chromium_platform';
import type { Program } from './program';

const appFolder = join(import.meta.dirname, '../..');

async function start(): Promise<void> {
  const args = process.argv.slice(2);
  const commandLine = parseCommandLine(args);
  if (commandLine === 'help') {
    process.stdout.write(helpText);
    return;
  }
  // The string has to be ruled out first, as `in` throws on one.
  if ('fault' in commandLine) {
    console.error(`${commandLine.fault}\n"npm start -- --help" lists the options.`);
    process.exitCode = 2;
    return;
  }
  let platform: ChromiumPlatform | undefined;
  let launched: Launched | undefined;
  let program: Program | undefined;
  try {
    const { userDataFolder } = commandLine;
    mkdirSync(join(userDataFolder, 'Local'), { recursive: true, mode: 0o700 });
    // Without it nothing that people do could be kept.
    for (const folder of [userDataFolder, join(userDataFolder, 'Local')]) accessSync(folder, constants.W_OK);
    platform = await createPlatform(appFolder, commandLine);
    // The callback looks up program at each call, so what a second instance sends before the
    // assignment below is dropped.
    launched = await launch(platform, appFolder, commandLine, args, (given) => program?.receiveSecondInstance(given));
    if (!launched) return;
    program = new (await import('./program')).Program(commandLine, launched);
    await program.run();
  } catch (error) {
    console.error(`Zuvo could not start: ${error instanceof Error ? error.message : String(error)}`);
    // With a program, its own close() is relied on; before there is one, platform and service are
    // ended here.
    await (program?.close() ?? Promise.all([platform?.end(), launched?.service?.stop()]));
    platform?.releaseSingleInstanceLock();
    // Else the terminal has to do.
    if (isWatched(commandLine)) {
      const { showStartFault } = await import('./fault_window');
      await showStartFault(appFolder, commandLine, error).catch((fault: unknown) => console.error(String(fault)));
    }
    process.exit(1);
  }
}

// Not waited for: the code that is loaded later imports from this file, which must have run to its end.
void start();
