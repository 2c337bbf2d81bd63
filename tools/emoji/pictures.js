// The packaged pictures of emoji, served and built as /assets/emoji/svg/NAME.svg, and those of a group as /assets/emoji/group/GROUP.svg.
import { copyFileSync, createReadStream, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = join(import.meta.dirname, '../../node_modules/@twemoji/svg');
const catalogue = join(import.meta.dirname, '../../src/page/base/emoji/catalogue.json');
const address = 'assets/emoji';

/** @returns {Record<string, string[]>} */
const readCatalogue = () => JSON.parse(readFileSync(catalogue, 'utf8'));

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
  const bases = new Set(
    Object.values(readCatalogue())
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

/** Its pictures in one file, each under its name: every further file holds a page up, and slows it as long as it is open. @param {string} name */
export function drawGroup(name) {
  const symbols = (readCatalogue()[name] ?? []).map((line) => {
    const picture = pictureName(line.split('|')[0] ?? '');
    const drawing = readFileSync(join(folder, `${picture}.svg`), 'utf8').replace(/^<svg[^>]*>|<\/svg>\s*$/g, '');
    // Those that have parts with names all begin at "a".
    const named = drawing.replace(/(?<=\sid="|url\(#)/g, `${picture}-`);
    return `<symbol id="${picture}" viewBox="0 0 36 36">${named}</symbol>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg">${symbols.join('')}</svg>`;
}

/** Puts the pictures where the page looks for them. @returns {import('vite').Plugin} */
export function emojiPictures() {
  return {
    name: 'emoji-pictures',
    configureServer(server) {
      server.middlewares.use(`/${address}`, (request, response, next) => {
        const [, kind, name = ''] = /^\/(svg|group)\/([\da-z-]+)\.svg(?:\?|$)/.exec(request.url ?? '') ?? [];
        if (!kind) return next();
        response.setHeader('Content-Type', 'image/svg+xml');
        if (kind === 'group') response.end(drawGroup(name));
        else
          createReadStream(join(folder, `${name}.svg`))
            .on('error', next)
            .pipe(response);
      });
    },
    writeBundle({ dir = '' }) {
      const target = join(dir, address, 'svg');
      const groups = join(dir, address, 'group');
      for (const one of [target, groups]) mkdirSync(one, { recursive: true });
      for (const name of Object.keys(readCatalogue())) writeFileSync(join(groups, `${name}.svg`), drawGroup(name));
      const present = new Set(readdirSync(target));
      for (const name of findUsedPictures()) {
        const file = `${name}.svg`;
        // Thousands of small files: those of a former build stay.
        if (!present.has(file)) copyFileSync(join(folder, file), join(target, file));
      }
    },
  };
}
