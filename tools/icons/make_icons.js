// Writes src/page/css/icons.css: one class icon-NAME for every line of icons.json, "star filled" being the star without a hole.
// Run it after a change there: node tools/icons/make_icons.js
import { readFileSync, writeFileSync } from 'node:fs';

const here = new URL('.', import.meta.url);
const names = JSON.parse(readFileSync(new URL('icons.json', here), 'utf8'));

const rules = Object.entries(names).map(([name, source]) => {
  const [file, filled] = source.split(' ');
  const svg = readFileSync(new URL(`../../node_modules/lucide-static/icons/${file}.svg`, here), 'utf8')
    .replace(/<!--.*?-->/s, '')
    .replace(/(?<!\s)\s+(?:class="[^"]*"|width="24"|height="24")/g, '')
    .replace('stroke-width="2"', 'stroke-width="1.8"')
    .replace('currentColor', '#000')
    .replace('fill="none"', filled ? 'fill="#000"' : 'fill="none"')
    .replace(/\s+/g, ' ')
    .replace(/> </g, '><')
    .replace(/ ?\/>/g, '/>')
    .trim();
  const data = svg.replace(/"/g, "'").replace(/[<>#%]/g, (sign) => encodeURIComponent(sign));
  return `.icon-${name} {
  --icon: url("data:image/svg+xml,${data}");
}`;
});

writeFileSync(
  new URL('../../src/page/css/icons.css', here),
  `/* Made by tools/icons/make_icons.js from icons.json. Icons: Lucide, ISC licence. */
i[class*='icon-'] {
  display: inline-flex;
  flex: none;
  vertical-align: -0.25em;
}
[class^='icon-']::before,
[class*=' icon-']::before {
  content: '';
  display: inline-block;
  flex: none;
  width: var(--icon-size, 18px);
  height: var(--icon-size, 18px);
  background: currentColor;
  mask: var(--icon, linear-gradient(#0000, #0000)) center / contain no-repeat;
}
${rules.join('\n')}
`,
);
