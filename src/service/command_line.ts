import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { applicationDataFolder, argumentFault, findLostOption } from '../shared/command_line';
import type { SignupStep } from '../shared/protocol/fields/user';
import { isSignupStep } from './http/accounts';

export interface ServiceLine {
  dataFolder: string;
  port: number;
  /** The origin under which others reach the service, through a web server that speaks HTTPS. */
  address: string | undefined;
  /** The number of an open file that listens already, in place of a port. */
  socket: number | undefined;
  /** The page's, which may ask the service. */
  origin: string;
  signupSteps: SignupStep[];
  /** The account that gets a new password; then no service is started. */
  passwordOf: string | undefined;
  /** Started by the program with the window: it ends with its input, and speaks to that program. */
  hasParent: boolean;
}

const options = {
  data: { type: 'string' },
  port: { type: 'string' },
  address: { type: 'string' },
  'set-password': { type: 'string' },
  help: { type: 'boolean', short: 'h' },
  // Not for people.
  socket: { type: 'string' },
  origin: { type: 'string' },
  'signup-steps': { type: 'string' },
  'with-parent': { type: 'boolean' },
} as const;

const usualPort = 8080;

export const helpText = (appFolder: string): string => `Usage: npm run service -- [options]

  --data DIR             folder of all accounts and boards (default: ${usualDataFolder(appFolder)})
  --port PORT            port on this machine (default: ${usualPort})
  --address URL          where others reach it, through a web server with HTTPS
  --set-password EMAIL   set a new password for this account, while the service is stopped
  --help                 show this list

In PowerShell, write "--" with its quotes.
`;

export function parseServiceLine(
  args: readonly string[],
  appFolder: string,
  env: NodeJS.ProcessEnv = process.env,
): ServiceLine | 'help' | { fault: string } {
  let values;
  let positionals;
  try {
    ({ values, positionals } = parseArgs({ args: [...args], options, allowPositionals: true }));
  } catch (error) {
    return { fault: argumentFault(error) };
  }
  if (values.help) return 'help';
  const hasParent = values['with-parent'] ?? false;
  // The program with the window has inherited what npm has kept from that.
  const lost = hasParent
    ? undefined
    : findLostOption({
        options: Object.keys(options),
        strays: positionals,
        env,
        example: 'npm run service "--" --data DIR',
      });
  if (lost !== undefined) return { fault: lost };

  const { port = String(hasParent ? 0 : usualPort), socket } = values;
  if (!/^\d+$/.test(port) || Number(port) > 65_535) {
    return { fault: `--port needs a number up to 65535, not "${port}"` };
  }
  const { address } = values;
  if (address !== undefined && !(/^https:\/\/[^/]+(?<!:0)\/?$/.test(address) && URL.canParse(address))) {
    return { fault: `--address needs an address like https://boards.example.org, not "${address}"` };
  }
  if (values.data === '') return { fault: '--data needs the name of a folder' };
  const signupSteps = (values['signup-steps'] ?? '').split(',').filter((step) => step !== '');
  const unknown = signupSteps.find((step) => !isSignupStep(step));
  if (unknown !== undefined) return { fault: `--signup-steps does not know ${unknown}` };
  return {
    dataFolder: resolve(values.data ?? usualDataFolder(appFolder)),
    port: Number(port),
    address: address === undefined ? undefined : new URL(address).origin,
    socket: socket === undefined ? undefined : Number(socket),
    origin: values.origin ?? 'http://halvoran.localhost',
    signupSteps: signupSteps.filter(isSignupStep),
    passwordOf: values['set-password'],
    hasParent,
  };
}

/** Beside the folder of the program with the window. Earlier versions kept it among the program's own files. */
function usualDataFolder(appFolder: string): string {
  const former = join(appFolder, '.cache/service');
  return existsSync(former)
    ? former
    : join(applicationDataFolder(process.platform, homedir(), process.env), 'Zuvo-service');
}
