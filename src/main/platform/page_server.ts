import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { join, sep } from 'node:path';
import { pipeline } from 'node:stream';
import { bridgePath } from '../../shared/bridge/frames';
import { contentPolicy, pageFileHeaders } from '../../shared/page_files';

export interface PageServerOptions {
  /** The built page. */
  folder: string;
  origin: string;
  /** Origins that the page may load from and connect to. */
  serviceOrigins: readonly string[];
  /** Nothing is served before the window has its scripts. */
  isWindowReady: Promise<void>;
}

/** Serves the page's files on the loopback address, and the start page for every path that is no file. */
export async function startPageServer(options: PageServerOptions): Promise<Server> {
  const folder = await realpath(options.folder);
  const { host } = new URL(options.origin);
  const policy = contentPolicy(options.origin, options.serviceOrigins);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Another site whose name leads to this machine sends its own name here.
    if (request.headers.host !== host) {
      response.writeHead(403).end();
      return;
    }
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      response.writeHead(405, { Allow: 'GET, HEAD' }).end();
      return;
    }
    await options.isWindowReady;
    const file = (await findFile(folder, request.url ?? '/')) ?? { path: join(folder, 'index.html'), isAsset: false };
    response.writeHead(200, pageFileHeaders(file.path, file.isAsset, policy));
    if (request.method === 'HEAD') {
      response.end();
      return;
    }
    // Whichever of the two ends early ends the other.
    pipeline(createReadStream(file.path), response, () => undefined);
  }

  const server = createServer((request, response) => {
    // Left to the page channels.
    if (request.url?.startsWith(`${bridgePath}/`)) return;
    answer(request, response).catch(() => response.destroy());
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  return server;
}

/** Never a file outside the folder, whatever the address holds. */
async function findFile(folder: string, url: string): Promise<{ path: string; isAsset: boolean } | undefined> {
  try {
    const name = decodeURIComponent(url.replace(/[?#].*/s, ''));
    const path = await realpath(join(folder, name));
    if (!path.startsWith(folder + sep) || !(await stat(path)).isFile()) return undefined;
    return { path, isAsset: path.startsWith(join(folder, 'assets') + sep) };
  } catch {
    return undefined;
  }
}
