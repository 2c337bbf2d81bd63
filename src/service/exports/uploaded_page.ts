import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { localServiceOrigin } from '../../shared/desktop_conf';
import { type BrowserPage, type PictureFormat, withPage } from './browser';

/** What a job needs to have something drawn. */
export interface Printer {
  browser: string;
  servicePort: number;
}

export interface PageLayout {
  format: string;
  isLandscape: boolean;
  hasMargin: boolean;
  /** In CSS pixels; wins over the format. */
  width?: number | undefined;
  height?: number | undefined;
}

export interface PictureLayout extends Pick<PageLayout, 'width' | 'height'> {
  format: PictureFormat;
}

export const serviceHost = new URL(localServiceOrigin).host;
const formats = new Set(['A3', 'A4', 'A5', 'letter', 'legal']);
/** The page has a name of its own: the addresses of this machine stay out of its reach, where it leads to by itself too. */
const pageHost = 'page.invalid';
const usualWidth = 1200;
/** The browser draws no larger pictures. */
const longestSide = 16_000;
/** What can't be packed takes four bytes a point. */
const mostPoints = 30_000_000;

function pageStyle({ format, isLandscape, hasMargin, width, height }: PageLayout): string {
  const known = formats.has(format) ? format : 'A4';
  const size = width && height ? `${width}px ${height}px` : `${known}${isLandscape ? ' landscape' : ''}`;
  return `<style>@page { size: ${size}; margin: ${hasMargin ? '15mm' : '0'} }</style>`;
}

export const printPdf = (printer: Printer, html: string, layout: PageLayout, signal: AbortSignal): Promise<Buffer> =>
  withUploadedPage(printer, html + pageStyle(layout), signal, (page) => page.print({ preferCSSPageSize: true }));

/** Without a height the picture is as long as the page, as far as a picture of that width goes. */
export function takePicture(
  printer: Printer,
  html: string,
  { format, width = usualWidth, height }: PictureLayout,
  signal: AbortSignal,
): Promise<Buffer> {
  const side = (length: number, longest: number): number => Math.min(longest, Math.max(1, Math.ceil(length)));
  const across = side(width, longestSide);
  return withUploadedPage(printer, html, signal, async (page) => {
    await page.resize({ width: across, height: 1 });
    const length = height ?? Number(await page.evaluate('document.documentElement.scrollHeight'));
    const down = side(length, Math.min(longestSide, Math.floor(mostPoints / across)));
    await page.resize({ width: across, height: down });
    return page.takePicture(format);
  });
}

/** The page runs nothing and reaches nothing but pictures of this service: not the machine's files, and no other address. */
async function withUploadedPage(
  { browser, servicePort }: Printer,
  html: string,
  signal: AbortSignal,
  run: (page: BrowserPage) => Promise<Buffer>,
): Promise<Buffer> {
  const server = createServer((_, response) => {
    response.writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy': `default-src 'none'; style-src 'unsafe-inline'; font-src data:; img-src data: ${localServiceOrigin}`,
    });
    response.end(html);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  try {
    const { port } = server.address() as AddressInfo;
    return await withPage(browser, { [serviceHost]: servicePort, [pageHost]: port }, signal, async (page) => {
      await page.open(`http://${pageHost}/`);
      return run(page);
    });
  } finally {
    server.close();
    server.closeAllConnections();
  }
}
