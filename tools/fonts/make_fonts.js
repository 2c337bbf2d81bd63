// Writes src/page/css/fonts.css: the packaged fonts under their plain names, "Lora" in place of "Lora Variable".
// Run it after a change of the font packages: node tools/fonts/make_fonts.js
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const root = new URL('../../', import.meta.url);
const { dependencies } = JSON.parse(readFileSync(new URL('package.json', root), 'utf8'));

/** All weights in one file, or the two that texts use, upright and italic. */
const sheets = ['wght', 'wght-italic', '400', '400-italic', '700', '700-italic'];

const faces = Object.keys(dependencies)
  .filter((name) => name.startsWith('@fontsource'))
  .flatMap((name) =>
    sheets
      .map((sheet) => new URL(`node_modules/${name}/${sheet}.css`, root))
      .filter((file) => existsSync(file))
      .flatMap((file) => readFileSync(file, 'utf8').match(/@font-face \{.*?\}/gs) ?? [])
      .map((face) =>
        face
          .replace(/(font-family: '.*) Variable'/, "$1'")
          .replace(/, url\([^)]*\.woff\) format\('woff'\)/, '')
          .replace(/url\(\.\/files\/([^)]*)\)/, `url('${name}/files/$1')`)
          .replace(/,(?=U\+)/g, ', '),
      ),
  );

writeFileSync(
  new URL('src/page/css/fonts.css', root),
  `/* Made by tools/fonts/make_fonts.js from the font packages. Fonts: SIL Open Font Licence. */\n${faces.join('\n')}\n`,
);
