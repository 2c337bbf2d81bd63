import { mkdirSync } from 'node:fs';
import { helpText, parseCommandLine } from './command_line';
import { Program } from './program';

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
    program = await Program.create(commandLine, args);
    await program?.run();
  } catch (error) {
    console.error(`Zuvo could not start: ${error instanceof Error ? error.message : String(error)}`);
    if (program) await program.end(1);
    else process.exit(1);
  }
}

await start();
