// Writes src/page/base/emoji/catalogue.json: all emoji that have a packaged picture, group by group.
// Run it after a change of the emoji packages: node tools/emoji/make_catalogue.js
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { listPictures, pictureName, withoutTones } from './pictures.js';

/**
 * @typedef {{ hexcode: string, emoji: string, label: string, group?: number, order: number, tags?: string[], skins?: Emoji[] }} Emoji
 */

const data = new URL('../../node_modules/emojibase-data/en/', import.meta.url);
const read = (/** @type {string} */ name) => JSON.parse(readFileSync(new URL(name, data), 'utf8'));

// The first set gives the names that are written; the names of all sets are read.
const files = readdirSync(new URL('shortcodes/', data)).filter((name) => name.endsWith('.json'));
/** @type {Record<string, string | string[]>[]} */
const nameSets = ['github.json', ...files].map((name) => read(`shortcodes/${name}`));

const pictures = new Set(listPictures());
/** @type {Map<number, string[]>} */
const groups = new Map();
/** @type {Set<string>} */
const taken = new Set();

/** @type {Emoji[]} */
const all = read('data.json');
for (const emoji of all.toSorted((a, b) => a.order - b.order)) {
  const { group, hexcode, label, tags = [], skins = [] } = emoji;
  if (group === undefined || !pictures.has(pictureName(emoji.emoji))) continue;
  const found = nameSets.flatMap((set) => set[hexcode] ?? []);
  const names = [...new Set(found)].filter((name) => /^[\w+-]+$/.test(name) && !taken.has(name));
  for (const name of names) taken.add(name);
  const drawn = skins.filter((skin) => pictures.has(pictureName(skin.emoji)));
  // Two people of different tones are written out as two people.
  const pair = drawn.map((skin) => withoutTones(skin.emoji)).find((base) => base !== withoutTones(emoji.emoji)) ?? '';
  const said = new Set([label, ...names].flatMap((text) => text.toLowerCase().split(/[ _-]/)));
  const words = tags.filter((tag) => !said.has(tag));
  // Only characters that are text by themselves need the mark that makes them a picture.
  const written = emoji.emoji.replace(/(\p{Emoji_Presentation})\uFE0F/gu, '$1');
  const line = [written, names.join(' '), label, words.join(' '), drawn.length ? 'tones' : '', pair];
  const lines = groups.get(group) ?? [];
  groups.set(group, [...lines, line.join('|').replace(/(?<!\|)\|+$/, '')]);
}

/** @type {{ key: string, order: number }[]} */
const titles = read('messages.json').groups;
const catalogue = Object.fromEntries(
  titles.flatMap(({ key, order }) => (groups.has(order) && key !== 'component' ? [[key, groups.get(order)]] : [])),
);
writeFileSync(
  new URL('../../src/page/base/emoji/catalogue.json', import.meta.url),
  `${JSON.stringify(catalogue, null, 2)}\n`,
);
