import { execFile } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/**
 * Lets the system start this program with addresses of the scheme. On macOS only a signed application bundle can have
 * them: there nothing happens.
 */
export async function registerScheme(scheme: string, name: string, script: string): Promise<void> {
  if (process.platform === 'win32') {
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    await run('reg', ['add', key, '/ve', '/d', `URL:${name}`, '/f']);
    await run('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f']);
    const command = `"${process.execPath}" "${script}" "%1"`;
    await run('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', command, '/f']);
  } else if (process.platform === 'linux') {
    await registerDesktopEntry(scheme, name, script);
  }
}

async function registerDesktopEntry(scheme: string, name: string, script: string): Promise<void> {
  const folder = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'applications');
  const file = `${scheme}.desktop`;
  const entry = `[Desktop Entry]
Type=Application
Name=${name}
Exec=${quote(process.execPath)} ${quote(script)} %u
MimeType=x-scheme-handler/${scheme};
NoDisplay=true
`;
  const former = await readFile(join(folder, file), 'utf8').catch(() => undefined);
  if (former === entry) return;
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, file), entry);
  await run('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`]);
}

/** As desktop entries quote an argument; "%" has a meaning there. */
function quote(text: string): string {
  return `"${text.replace(/[\\"`$]/g, '\\$&').replaceAll('%', '%%')}"`;
}
