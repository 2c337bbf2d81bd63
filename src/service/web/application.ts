import { createReadStream, statSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { fileWorkerPath, localServiceOrigin } from '../../shared/desktop_conf';
import { contentPolicy, pageFileHeaders } from '../../shared/page_files';
import { servicePrefixes } from '../../shared/protocol/routes';
import { type Settings, siteOf } from '../http/call';

/** Entities name files without a port, by a name that only the program's window knows: this leads other browsers there too. */
const fileWorker = `
  addEventListener('install', () => skipWaiting());
  for (const type of ['activate', 'message']) addEventListener(type, (event) => event.waitUntil(clients.claim()));
  addEventListener('fetch', (event) => {
    const { origin, pathname, search } = new URL(event.request.url);
    if (origin === ${JSON.stringify(localServiceOrigin)}) event.respondWith(fetch(location.origin + pathname + search));
  });
`;

/** Names as the build makes them: none leads out of the folder. */
const filePath = /^(?:\/[\w@~+-][\w@~+.-]*)+$/;

/** Hands the built page to a browser: its files, and the page itself for every address of its own. Answers whether it did. */
export function serveApplication(
  settings: Settings,
  request: IncomingMessage,
  response: ServerResponse,
  { pathname }: URL,
): boolean {
  const { page: folder } = settings;
  const { method, headers } = request;
  const isOfService = Object.values(servicePrefixes).some((prefix) => pathname.startsWith(`${prefix}/`));
  if (folder === undefined || method !== 'GET' || isOfService) return false;
  const policy = contentPolicy(siteOf(request, settings), [localServiceOrigin]);
  if (pathname === fileWorkerPath) {
    response.writeHead(200, pageFileHeaders(pathname, false, policy)).end(fileWorker);
    return true;
  }
  const isThere = (name: string): boolean => filePath.test(name) && isFile(join(folder, name));
  const name = isThere(pathname) || !headers.accept?.includes('text/html') ? pathname : '/index.html';
  if (!isThere(name)) return false;
  response.writeHead(200, pageFileHeaders(name, name.startsWith('/assets/'), policy));
  // Whichever of the two ends early ends the other.
  pipeline(createReadStream(join(folder, name)), response, () => undefined);
  return true;
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
