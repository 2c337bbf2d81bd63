import { extensionOf } from './file_names';
import { pictureHosts } from './pictures';

/** How the built page is handed to a browser: by the main process to its window, by the service to all others. */

const contentTypes: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  ico: 'image/x-icon',
  woff2: 'font/woff2',
  woff: 'font/woff',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  webm: 'video/webm',
  wasm: 'application/wasm',
};

/** The headers of one of the page's files. Assets are those whose names change with their contents. */
export const pageFileHeaders = (name: string, isAsset: boolean, policy: string): Record<string, string> => ({
  'Content-Type': contentTypes[extensionOf(name)] ?? 'application/octet-stream',
  'Content-Security-Policy': policy,
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cache-Control': isAsset ? 'max-age=31536000, immutable' : 'no-cache',
});

/** What a page at this origin may load and connect to. */
export function contentPolicy(origin: string, serviceOrigins: readonly string[]): string {
  const services = serviceOrigins.join(' ');
  return [
    `default-src 'self'`,
    `connect-src 'self' ${origin.replace(/^http/, 'ws')} ${services} data: blob:`,
    // Pictures within the style sheets are `data:`; the records' own are held to `pictures.ts`.
    `img-src 'self' ${services} ${pictureHosts.join(' ')} data: blob:`,
    `media-src 'self' ${services} https: data: blob:`,
    `font-src 'self' data:`,
    `frame-src 'self' ${services} https: blob:`,
    `worker-src 'self' blob:`,
    `style-src 'self'`,
    // Templates set colours and places in style attributes.
    `style-src-attr 'unsafe-inline'`,
    `object-src 'none'`,
    `base-uri 'none'`,
    `form-action 'none'`,
    `frame-ancestors 'none'`,
  ].join('; ');
}
