// The packaged pictures of emoji, served and built as /assets/emoji/svg/NAME.svg.
import { copyFileSync, createReadStream, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = join(import.meta.dirname, '../../node_modules/@twemoji/svg');
const catalogue = join(import.meta.dirname, '../../src/page/base/emoji/catalogue.json');
const address = 'assets/emoji/svg';

export const listPictures = () =>
  readdirSync(folder).flatMap((name) => (name.endsWith('.svg') ? [name.slice(0, -'.svg'.length)] : []));

/** Without skin tones and marks of presentation. @param {string} emoji */
export const withoutTones = (emoji) => emoji.replace(/\uFE0F|[\u{1F3FB}-\u{1F3FF}]/gu, '');

/** Its code points; a mark of presentation counts only in a joined emoji. @param {string} emoji */
export function pictureName(emoji) {
  const shown = emoji.includes('\u200D') ? emoji : emoji.replaceAll('\uFE0F', '');
  return Array.from(shown, (character) => character.codePointAt(0)?.toString(16)).join('-');
}

/** The pictures of all emoji in the catalogue, in all skin tones. */
export function findUsedPictures() {
  /** @type {Record<string, string[]>} */
  const groups = JSON.parse(readFileSync(catalogue, 'utf8'));
  const bases = new Set(
    Object.values(groups)
      .flat()
      .flatMap((line) => {
        const [emoji = '', , , , , pair = ''] = line.split('|');
        return [withoutTones(emoji), pair];
      }),
  );
  return listPictures().filter((name) => {
    const codes = name.split('-').map((code) => Number.parseInt(code, 16));
    return bases.has(withoutTones(String.fromCodePoint(...codes)));
  });
}

/** Puts the pictures where the page looks for them. @returns {import('vite').Plugin} */
export function emojiPictures() {
  return {
    name: 'emoji-pictures',
    configureServer(server) {
      server.middlewares.use(`/${address}`, (request, response, next) => {
        const [, name] = /^\/([\da-f-]+\.svg)$/.exec(request.url ?? '') ?? [];
        if (!name) return next();
        response.setHeader('Content-Type', 'image/svg+xml');
        createReadStream(join(folder, name)).on('error', next).pipe(response);
      });
    },
    writeBundle({ dir = '' }) {
      const target = join(dir, address);
      mkdirSync(target, { recursive: true });
      const present = new Set(readdirSync(target));
      for (const name of findUsedPictures()) {
        const file = `${name}.svg`;
        // Thousands of small files: those of a former build stay.
        if (!present.has(file)) copyFileSync(join(folder, file), join(target, file));
      }
    },
  };
}
