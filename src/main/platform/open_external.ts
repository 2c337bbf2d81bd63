import { spawn } from 'node:child_process';

const allowedSchemes = new Set(['http:', 'https:', 'mailto:', 'tel:']);

/** The program of each system that opens an address; never a shell, which would read more into it than an address. */
const openers: Record<string, readonly [program: string, ...args: string[]]> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** False: the address is none, or of a kind that could start a program. */
export async function openExternal(url: string): Promise<boolean> {
  const address = parseExternalUrl(url);
  if (address === undefined) return false;
  const [program, ...args] = openers[process.platform] ?? ['xdg-open'];
  const child = spawn(program, [...args, address], { stdio: 'ignore', detached: true });
  child.unref();
  return new Promise((resolve) => {
    child.once('spawn', () => resolve(true));
    child.once('error', () => resolve(false));
  });
}

export function parseExternalUrl(url: string): string | undefined {
  if (!URL.canParse(url)) return undefined;
  const address = new URL(url);
  return allowedSchemes.has(address.protocol) ? address.href : undefined;
}
