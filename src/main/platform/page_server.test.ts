import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { once } from 'node:events';
import { get, type ClientRequest, type IncomingMessage, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPageServer } from './page_server';

let root: string;
let folder: string;
let server: Server;

beforeEach(async () => {
  root = realpathSync(mkdtempSync(join(tmpdir(), 'page-')));
  folder = join(root, 'page');
  mkdirSync(folder);
  const origin = 'http://zuvo.localhost';
  server = await startPageServer({ folder, origin, serviceOrigins: [], isWindowReady: Promise.resolve() });
});
afterEach(() => {
  server.close();
  rmSync(root, { recursive: true });
});

async function ask(
  path: string,
  host = 'zuvo.localhost',
  status = 200,
): Promise<{ request: ClientRequest; response: IncomingMessage }> {
  const address = server.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  const request = get({ port, path, headers: { host } });
  const [response] = (await once(request, 'response')) as [IncomingMessage];
  expect(response.statusCode).toBe(status);
  return { request, response };
}

/** Whether this process has the file open. */
const isOpen = (file: string): boolean =>
  readdirSync('/proc/self/fd').some((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`) === file;
    } catch {
      return false;
    }
  });

test('only files of the folder are given out, whatever the address', async () => {
  writeFileSync(join(folder, 'index.html'), 'start page');
  writeFileSync(join(folder, 'own.txt'), 'own');
  for (const name of ['secret.txt', 'page.txt']) writeFileSync(join(root, name), 'secret');
  symlinkSync(join(root, 'secret.txt'), join(folder, 'link.txt'));
  const textOf = async (path: string): Promise<string> => text((await ask(path)).response);
  expect(await textOf('/own.txt')).toBe('own');
  for (const path of ['/../secret.txt', '/..%2fsecret.txt', '/%2e%2e/page.txt', '/..%2fpage.txt', '/link.txt'])
    expect([path, await textOf(path)]).toEqual([path, 'start page']);
  // A site whose name leads to this machine.
  expect(await text((await ask('/own.txt', 'example.org', 403)).response)).toBe('');
});

test.runIf(process.platform === 'linux')('a page that leaves in the middle of a file lets it be closed', async () => {
  const film = join(folder, 'film.mp4');
  writeFileSync(film, Buffer.alloc(50_000_000));
  const { request, response } = await ask('/film.mp4');
  await once(response, 'data');
  expect(isOpen(film)).toBe(true);
  request.destroy();
  await vi.waitFor(() => expect(isOpen(film)).toBe(false));
});
