import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { helpText, parseCommandLine } from './command_line';
import { launch } from './launch';
import type { Program } from './program';

const appFolder = join(import.meta.dirname, '../..');

async function start(): Promise<void> {
  const args = process.argv.slice(2);
  const commandLine = parseCommandLine(args);
  if (commandLine === 'help') {
    process.stdout.write(helpText);
    return;
  }
  if ('fault' in commandLine) {
    console.error(`${commandLine.fault}. "npm start -- --help" lists the options.`);
    process.exitCode = 2;
    return;
  }
  let program: Program | undefined;
  try {
    mkdirSync(commandLine.userDataFolder, { recursive: true, mode: 0o700 });
    const launched = await launch(appFolder, commandLine, args, (given) => program?.receiveSecondInstance(given));
    if (!launched) return;
    program = new (await import('./program')).Program(commandLine, launched);
    await program.run();
  } catch (error) {
    console.error(`Zuvo could not start: ${error instanceof Error ? error.message : String(error)}`);
    if (program) await program.end(1);
    else process.exit(1);
  }
}

// Not waited for: the code that is loaded later imports from this file, which must have run to its end.
void start();
