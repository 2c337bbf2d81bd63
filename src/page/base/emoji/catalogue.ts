import { searchable } from '../../../shared/search_text';
import { conf } from '../conf';
import groups from './catalogue.json';

export interface Emoji {
  /** Its characters, as they are stored. */
  readonly native: string;
  readonly group: EmojiGroup;
  /** The first one is written, between colons; the others are understood. */
  readonly names: readonly string[];
  readonly label: string;
  /** All that it is found by, in lower case. */
  readonly searched: string;
  readonly hasTones: boolean;
}

export interface FoundEmoji {
  readonly emoji: Emoji;
  /** One of the five skin tones, or 0. */
  readonly tone: number;
  /** As it has a picture, whatever marks of presentation the text leaves out. */
  readonly native: string;
}

export type EmojiGroup = keyof typeof groups;

/** The record that pickers hand out. */
export interface PickedEmoji {
  native: string;
  /** Its short name between colons. */
  colons: string;
}

interface Catalogue {
  byGroup: ReadonlyMap<EmojiGroup, readonly Emoji[]>;
  byText: ReadonlyMap<string, Emoji>;
  byName: ReadonlyMap<string, Emoji>;
}

let held: Catalogue | undefined;

/** Read when first asked for: most starts of the page have no emoji to show at once. */
const catalogue = (): Catalogue => (held ??= readCatalogue());

function readCatalogue(): Catalogue {
  const byGroup = new Map<EmojiGroup, Emoji[]>();
  const byText = new Map<string, Emoji>();
  const byName = new Map<string, Emoji>();
  for (const group of emojiGroups) {
    const members = groups[group].map((line) => {
      const [native = '', names = '', label = '', words = '', tones, pair] = line.split('|');
      const emoji: Emoji = {
        native,
        group,
        names: names.split(' '),
        label,
        searched: searchable(` ${label} ${names.replaceAll('_', ' ')} ${words}`),
        hasTones: tones === 'tones',
      };
      byText.set(plain(native), emoji);
      if (pair) byText.set(pair, emoji);
      for (const name of emoji.names) byName.set(name, emoji);
      return emoji;
    });
    byGroup.set(group, members);
  }
  return { byGroup, byText, byName };
}

const isGroup = (name: string): name is EmojiGroup => Object.hasOwn(groups, name);
export const emojiGroups: readonly EmojiGroup[] = Object.keys(groups).filter(isGroup);

export const emojiOfGroup = (group: EmojiGroup): readonly Emoji[] => catalogue().byGroup.get(group) ?? [];

/** Without skin tones and marks of presentation. */
const plain = (text: string): string => text.replace(/\uFE0F|[\u{1F3FB}-\u{1F3FF}]/gu, '');

/** Nothing for text that has no picture. */
export function findEmoji(text: string): FoundEmoji | undefined {
  const emoji = catalogue().byText.get(plain(text));
  if (!emoji) return undefined;
  const [toned = '', ...others] = text.match(/[\u{1F3FB}-\u{1F3FF}]/gu) ?? [];
  if (!toned) return { emoji, tone: 0, native: emoji.native };
  if (!emoji.hasTones) return undefined;
  const tone = (toned.codePointAt(0) ?? firstTone) - firstTone + 1;
  const isUsual = plain(text) === plain(emoji.native) && others.every((other) => other === toned);
  return { emoji, tone, native: isUsual ? withTone(emoji, tone) : text };
}

const firstTone = 0x1f3fb;

export const findEmojiByName = (name: string): Emoji | undefined => catalogue().byName.get(name);

/** The emoji in a skin tone, 1 being the lightest. */
export function withTone({ native, hasTones }: Emoji, tone: number): string {
  if (!tone || !hasTones) return native;
  // The tone follows each person, in place of the mark of presentation; joined hands between two have none.
  return native.replace(
    /(?!\u{1F91D}\u200D)(\p{Emoji_Modifier_Base})\uFE0F?/gu,
    `$1${String.fromCodePoint(firstTone + tone - 1)}`,
  );
}

/** Its code points; a mark of presentation counts only in a joined emoji. */
function pictureName(native: string): string {
  const shown = native.includes('\u200D') ? native : native.replaceAll('\uFE0F', '');
  return Array.from(shown, (character) => character.codePointAt(0)?.toString(16)).join('-');
}

/** Where the picture of an emoji lies. Covers and avatars store this address. */
export const emojiAddress = (native: string): string => `${conf.emojiPictures}/svg/${pictureName(native)}.svg`;

/** The name of this script, which changes with the catalogue. */
const edition = (): string => import.meta.url.replace(/^.*\//, '');

/**
 * Where it lies among the pictures of its group, which a page shows by hundreds. Browsers keep the file for a year: that of another
 * catalogue needs another address.
 */
export const emojiPlace = ({ group, native }: Emoji): string =>
  `${conf.emojiPictures}/group/${group}.svg?${edition()}#${pictureName(native)}`;

export const isEmojiAddress = (address: string): boolean => address.startsWith(`${conf.emojiPictures}/`);

/** ":wave:", with a skin tone ":wave::skin-tone-2:". */
export const colonsOf = ({ names: [name = ''] }: Emoji, tone = 0): string =>
  `:${name}:${tone ? `:skin-tone-${tone + 1}:` : ''}`;

/** Best first: the name itself, a name that begins with the text, a word that begins with it, a word that holds it. */
export function searchEmoji(query: string): readonly Emoji[] {
  const terms = searchable(query)
    .split(/[\s_:]+/)
    .filter(Boolean);
  const [first = ''] = terms;
  const rankOf = ({ names, searched }: Emoji): number => {
    if (names.includes(first)) return 0;
    if (names.some((name) => name.startsWith(first))) return 1;
    return searched.includes(` ${first}`) ? 2 : 3;
  };
  return [...catalogue().byGroup.values()]
    .flat()
    .filter(({ searched }) => terms.every((term) => searched.includes(term)))
    .map((emoji) => ({ emoji, rank: rankOf(emoji) }))
    .toSorted((a, b) => a.rank - b.rank)
    .map(({ emoji }) => emoji);
}
