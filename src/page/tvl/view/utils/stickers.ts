/** The stickers that a central idea can wear, in the order in which they are offered. */
export const stickerNames = [
  'signpost',
  'trophy',
  'meeting',
  'notepad',
  'table',
  'notes',
  'meditation',
  'rocket',
  'plants',
  'sticker_10',
  'sticker_11',
  'sticker_12',
  'sticker_13',
  'sticker_14',
  'sticker_15',
  'sticker_16',
  'sticker_17',
  'sticker_18',
  'sticker_19',
  'sticker_20',
  'sticker_21',
  'sticker_22',
  'sticker_23',
  'sticker_24',
  'sticker_25',
  'sticker_26',
  'sticker_27',
] as const;

const folder = '/images/icons/paper/stickers';

/** The file of the sticker at this place of the list, for `assetUrl`. */
export const stickerPath = (index: number): string => `${folder}/${String(index + 1).padStart(2, '0')}.svg`;

/** The file of each sticker by its stored name. */
export const STICKER_MAP: Readonly<Record<string, string | undefined>> = Object.fromEntries(
  stickerNames.map((name, index) => [name, stickerPath(index)]),
);
