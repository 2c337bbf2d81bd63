import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { localServiceOrigin } from '../../shared/desktop_conf';

export interface PageLayout {
  format: string;
  isLandscape: boolean;
  hasMargin: boolean;
  /** In CSS pixels; wins over the format. */
  width?: number | undefined;
  height?: number | undefined;
}

const formats = new Set(['A3', 'A4', 'A5', 'letter', 'legal']);
const longestMs = 60_000;
/** The page has a name of its own: the addresses of this machine stay out of its reach, where it leads to by itself too. */
const pageHost = 'page.invalid:80';

function pageStyle({ format, isLandscape, hasMargin, width, height }: PageLayout): string {
  const known = formats.has(format) ? format : 'A4';
  const size = width && height ? `${width}px ${height}px` : `${known}${isLandscape ? ' landscape' : ''}`;
  return `<style>@page { size: ${size}; margin: ${hasMargin ? '15mm' : '0'} }</style>`;
}

/**
 * Prints an uploaded page with the browser of this machine. The page runs nothing and reaches nothing but pictures of
 * this service: not the machine's files, and no other address.
 */
export async function printPdf(
  browser: string,
  html: string,
  layout: PageLayout,
  servicePort: number,
): Promise<Buffer> {
  const folder = mkdtempSync(join(tmpdir(), 'export-'));
  const server = await servePage(`${html}${pageStyle(layout)}`);
  try {
    const { port } = server.address() as AddressInfo;
    const output = join(folder, 'page.pdf');
    await runBrowser(browser, [
      '--headless',
      `--user-data-dir=${join(folder, 'profile')}`,
      `--host-resolver-rules=MAP ${new URL(localServiceOrigin).host}:80 127.0.0.1:${servicePort}, MAP ${pageHost} 127.0.0.1:${port}, MAP * ~NOTFOUND`,
      '--no-first-run',
      '--disable-extensions',
      '--disable-background-networking',
      '--no-pdf-header-footer',
      `--print-to-pdf=${output}`,
      // The browser refuses to start for the root user with its sandbox on.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `http://${pageHost}/`,
    ]);
    return readFileSync(output);
  } finally {
    server.close();
    server.closeAllConnections();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function servePage(html: string): Promise<Server> {
  const server = createServer((_, response) => {
    response.writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      // Also keeps the page's scripts from running; switching them off for the whole browser keeps it from printing.
      'Content-Security-Policy': `default-src 'none'; style-src 'unsafe-inline'; font-src data:; img-src data: ${localServiceOrigin}`,
    });
    response.end(html);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return server;
}

const runBrowser = (browser: string, args: readonly string[]): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = spawn(browser, args, { stdio: 'ignore' });
    const timer = setTimeout(() => child.kill('SIGKILL'), longestMs);
    child.once('error', (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.once('exit', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error('the browser could not print'));
    });
  });
