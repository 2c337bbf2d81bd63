/*
 * Turns the arguments of a start into settings, the word 'help' or a fault to be shown.
 * `parseArgs` reads them by the table `options`; then the checks run one after another, and the
 * first that fails decides the answer. The names in the table also serve the search for options
 * that npm kept for itself, so a new option needs its entry there, its line in the help text and
 * its field in the result.
 */
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { applicationDataFolder, argumentFault, findLostOption } from '../shared/command_line';
import { addressFault } from './service_address';

/** Addresses of this scheme lead into the program. */
export const linkScheme = 'com.zuvo';

export interface CommandLine {
  userDataFolder: string;
  /** Whether the user's own folder is used, and not one named for this start. */
  isUsualFolder: boolean;
  /** Without one the local service is started. */
  serviceUrl: string | undefined;
  env: string;
  isHeadless: boolean;
  devtoolsPort: number | undefined;
}

const options = {
  'user-data': { type: 'string' },
  service: { type: 'string' },
  env: { type: 'string' },
  headless: { type: 'boolean' },
  'devtools-port': { type: 'string' },
  help: { type: 'boolean', short: 'h' },
} as const;

/**
 * Built while the module loads, before the code below has run. `usualUserDataFolder` can be called
 * here only because function declarations are hoisted.
 */
export const helpText = `Usage: npm start -- [options]

  --user-data DIR        folder of your data (default: ${usualUserDataFolder()})
  --service URL          use the service at this address and start none
  --env NAME             "production" (default), or another name for developer aids
  --headless             show no window
  --devtools-port PORT   let debugging programs of this machine attach to the window
  --help                 show this list

In PowerShell, write "--" with its quotes.
`;

/** Answers a text when the arguments can't be used. Arguments without a name are deep links. */
export function parseCommandLine(
  args: readonly string[],
  env: NodeJS.ProcessEnv = process.env,
): CommandLine | 'help' | { fault: string } {
  let values;
  let positionals;
  try {
    // Without the outer parentheses the line would begin with a brace and be read as a block.
    ({ values, positionals } = parseArgs({ args: [...args], options, allowPositionals: true }));
  } catch (error) {
    return { fault: argumentFault(error) };
  }
  // Comes before the checks, so `--help` is answered even beside a wrong port or address.
  if (values.help) return 'help';
  const lost = findLostOption({
    options: Object.keys(options),
    strays: positionals.filter((text) => !text.startsWith(`${linkScheme}:`)),
    env,
    example: 'npm start "--" --service URL',
  });
  if (lost !== undefined) return { fault: lost };

  const serviceUrl = values.service;
  const fault = serviceUrl === undefined ? undefined : addressFault(serviceUrl);
  if (fault !== undefined) return { fault };
  const port = values['devtools-port'];
  // The pattern is needed beside the range, since `Number` also reads texts such as "1e3" or
  // "0x50". "0" and "65536" pass the pattern and fail the range.
  if (port !== undefined && !(/^\d+$/.test(port) && Number(port) >= 1 && Number(port) <= 65_535)) {
    return { fault: `--devtools-port needs a number from 1 to 65535, not "${port}"` };
  }
  // `resolve('')` is the current folder, and `??` below lets an empty text through. An empty
  // `--env`, by contrast, falls back to "production" through `||`.
  if (values['user-data'] === '') return { fault: '--user-data needs the name of a folder' };
  return {
    userDataFolder: resolve(values['user-data'] ?? usualUserDataFolder()),
    isUsualFolder: values['user-data'] === undefined,
    serviceUrl,
    env: values.env || 'production',
    isHeadless: values.headless ?? false,
    devtoolsPort: port === undefined ? undefined : Number(port),
  };
}

function usualUserDataFolder(): string {
  return join(applicationDataFolder(process.platform, homedir(), process.env), 'Zuvo');
}
