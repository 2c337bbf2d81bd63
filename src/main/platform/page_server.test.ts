import { mkdtempSync, readdirSync, readlinkSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startPageServer } from './page_server';

/** Whether this process has the file open. */
const isOpen = (file: string): boolean =>
  readdirSync('/proc/self/fd').some((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`) === file;
    } catch {
      return false;
    }
  });

test.runIf(process.platform === 'linux')('a page that leaves in the middle of a file lets it be closed', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'page-')));
  const film = join(folder, 'film.mp4');
  writeFileSync(film, Buffer.alloc(50_000_000));
  const origin = 'http://zuvo.localhost';
  const server = await startPageServer({ folder, origin, serviceOrigins: [], isWindowReady: Promise.resolve() });
  const address = server.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  const request = get({ port, path: '/film.mp4', headers: { host: 'zuvo.localhost' } }, (response) => {
    response.once('data', () => {
      expect(isOpen(film)).toBe(true);
      request.destroy();
    });
  });
  await new Promise((resolve) => request.once('close', resolve));
  await vi.waitFor(() => expect(isOpen(film)).toBe(false));
  server.close();
  rmSync(folder, { recursive: true });
});
