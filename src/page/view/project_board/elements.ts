import { compareListItems } from '../../../shared/derive/list_position';
import { ownFileOf as fileOfElement } from '../../../shared/derive/project_board_item';
import { i18n } from '../../../shared/i18n/current';
import { extensionOf, hasImageExtension } from '../../../shared/file_names';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import type { ProjectBoardItemFields, ProjectBoardItemType } from '../../../shared/protocol/fields/project_board_item';
import { serverNow } from '../../base/server_time/server_time';
import { isRichText } from '../../../shared/rich_text';
import { xmlToCleanText } from '../../base/text/util';
import type { Size } from '../../canvas/scroller/engine';
import type { EntityStore } from '../../collection/entities';
import { tellFull } from '../../kit/text_limits';
import { ProjectBoardItem } from '../../model/project_board_item';
import type { AttachmentDraft } from '../attachment/sources';
import type { StockPhoto } from '../widgets/image_chooser/stock_photo';

export type Item = ProjectBoardItem;
export type Changes = Partial<ProjectBoardItemFields>;
/** Where an element stands: on the board or in a section by its position, in a list by its list position. */
export type Place = Pick<ProjectBoardItemFields, 'parentId' | 'position' | 'listPosition'>;
/** All else that can change of an element. */
export type Looks = Omit<Changes, keyof Place>;
/** An element that has no place yet. */
export type Content = Changes & { type: ProjectBoardItemType };

/** How an element is drawn and handled. Its type alone does not tell: any type may be a collection. */
export type Kind =
  | 'note'
  | 'row'
  | 'shape'
  | 'stroke'
  | 'image'
  | 'file'
  | 'link'
  | 'board'
  | 'section'
  | 'list'
  | 'group';

const kinds: Readonly<Record<string, Kind | undefined>> = {
  note: 'note',
  list_item: 'row',
  flowchart: 'shape',
  image: 'image',
  attachment: 'file',
  link: 'link',
  project: 'board',
  paper: 'board',
  project_board: 'board',
  section: 'section',
  list: 'list',
  group: 'group',
} satisfies Record<ProjectBoardItemType, Kind>;

export function kindOf({ type, group, boxShape }: Content): Kind {
  const kind = kinds[type] ?? 'note';
  if (group && kind !== 'section' && kind !== 'group') return 'list';
  return kind === 'shape' && boxShape === 'stroke' ? 'stroke' : kind;
}

interface Traits extends Size {
  /** "least": it grows with its text. "own": only its content counts. */
  heightIs: 'fixed' | 'least' | 'own';
  hasText?: true;
  hasFill?: true;
  keepsRatio?: true;
}

const traits: Readonly<Record<Kind, Traits>> = {
  note: { width: 220, height: 140, heightIs: 'least', hasText: true, hasFill: true },
  row: { width: 244, height: 38, heightIs: 'own', hasText: true, hasFill: true },
  shape: { width: 156, height: 156, heightIs: 'least', hasText: true, hasFill: true },
  stroke: { width: 100, height: 100, heightIs: 'fixed', keepsRatio: true },
  image: { width: 220, height: 175, heightIs: 'fixed', keepsRatio: true },
  file: { width: 268, height: 68, heightIs: 'own' },
  link: { width: 268, height: 68, heightIs: 'own' },
  board: { width: 268, height: 188, heightIs: 'own' },
  section: { width: 560, height: 400, heightIs: 'fixed', hasText: true, hasFill: true },
  list: { width: 268, height: 160, heightIs: 'own', hasText: true, hasFill: true },
  group: { width: 476, height: 200, heightIs: 'own', hasText: true, hasFill: true },
};

export const traitsOf = (content: Content): Traits => traits[kindOf(content)];

export function sizeOf(content: Content): Size {
  const { width, height } = traitsOf(content);
  return { width: content.width || width, height: content.height || height };
}

export const isSection = (item: Item): boolean => kindOf(item.attributes) === 'section';
/** It arranges what it holds. */
export const isCollection = (item: Item): boolean => ['list', 'group'].includes(kindOf(item.attributes));
/** A locked collection takes in nothing more. */
export const takesMore = (collection: Item): boolean => isCollection(collection) && !collection.get('locked');
/** Only cards line up: areas, collections and drawings lie freely. */
export const fitsInCollection = (content: Content): boolean =>
  !['section', 'list', 'group', 'stroke'].includes(kindOf(content));

/** Two people may put something on top of everything at once: the older of the two lies lower, in every window alike. */
export const byAge = ({ attributes: a }: Item, { attributes: b }: Item): number =>
  compareListItems({ id: a._id, fallback: a.createdAt }, { id: b._id, fallback: b.createdAt });
/** The topmost one comes last. */
export const byDepth = (a: Item, b: Item): number => a.get('zIndex') - b.get('zIndex') || byAge(a, b);

/** The papers that notes are cut from, each with the hue of its sidebar. */
export const papers = (): readonly { fill: string; name: string; hue: number }[] => [
  { fill: '#ffe08a', name: i18n.getSingular('Yellow'), hue: 1 },
  { fill: '#ffd3a8', name: i18n.getSingular('Orange'), hue: 2 },
  { fill: '#ffc4ba', name: i18n.getSingular('Red'), hue: 3 },
  { fill: '#f8cdf0', name: i18n.getSingular('Pink'), hue: 8 },
  { fill: '#e3d8ff', name: i18n.getSingular('Purple'), hue: 7 },
  { fill: '#cfe0ff', name: i18n.getSingular('Blue'), hue: 10 },
  { fill: '#bdeeea', name: i18n.getSingular('Teal'), hue: 6 },
  { fill: '#d2eeb8', name: i18n.getSingular('Green'), hue: 5 },
  { fill: '#e6e9e8', name: i18n.getSingular('Gray'), hue: 11 },
  { fill: '#ffffff', name: i18n.getSingular('White'), hue: 11 },
];

/** On a dark board this one is drawn light. */
export const plainInk = '#3a3a3c';

export const inks = (): readonly { fill: string; name: string }[] => [
  { fill: plainInk, name: i18n.getSingular('Black') },
  { fill: '#007b58', name: i18n.getSingular('Green') },
  { fill: '#3a80ff', name: i18n.getSingular('Blue') },
  { fill: '#e63a51', name: i18n.getSingular('Red') },
  { fill: '#f6a500', name: i18n.getSingular('Yellow') },
];

/** Other people write these fields: what is no plain colour must not reach a style. */
export const colourOf = (stored: string | null | undefined): string | undefined =>
  stored && /^#(?:[\da-f]{3}){1,2}$/i.test(stored) ? stored : undefined;

export function plainTextOf({ attributes: { text, plainText } }: Item): string {
  if (isRichText(text)) return text.blocks.map((block) => block.text).join('\n');
  return plainText ?? (typeof text === 'string' ? xmlToCleanText(text) : '');
}

export function richTextOf(item: Item): RichTextDocument {
  const stored = item.get('text');
  return isRichText(stored) ? stored : wordsOf(plainTextOf(item)).text;
}

export const ownFileOf = ({ attributes }: Item): AttachmentEntry | undefined => fileOfElement(attributes);

/** What the element is called wherever it is named. */
export const titleOf = (store: EntityStore, item: Item): string =>
  plainTextOf(item).trim() ||
  item.getReferencedEntity(store)?.getName() ||
  ownFileOf(item)?.filename ||
  item.getName() ||
  item.getFriendlyTypeName() ||
  i18n.getSingular('Unnamed whiteboard element');

// New contents

export function wordsOf(written: string): { text: RichTextDocument; plainText: string } {
  const plainText = Array.from(written.replace(/\r\n?/g, '\n')).slice(0, ProjectBoardItem.MaxTextLength).join('');
  const block = { type: 'unstyled', depth: 0, inlineStyleRanges: [], entityRanges: [], data: {} };
  return { text: { blocks: [{ ...block, key: crypto.randomUUID(), text: plainText }], entityMap: {} }, plainText };
}

export function noteOf(text: string): Content {
  if (Array.from(text).length > ProjectBoardItem.MaxTextLength) tellFull(ProjectBoardItem.MaxTextLength);
  return { type: 'note', boxShape: 'folded', ...(text && wordsOf(text)) };
}

export const entryOf = (draft: AttachmentDraft, addedBy: string): AttachmentEntry => ({
  ...draft,
  _id: crypto.randomUUID(),
  addedBy,
  addedAt: serverNow(),
});

const longestSide = 320;

/** A picture keeps its proportions where they are known. */
export function contentOfFile(entry: AttachmentEntry, natural?: Size): Content {
  const { type, filename, mediumUrl, thumbnailUrl, mediumWidth = 0, mediumHeight = 0 } = entry;
  const attachments = [entry];
  if (type === 'LINK') return { type: 'link', attachments };
  if (type === 'EMOJI') return { type: 'image', attachments, width: 96, height: 96 };
  const isElsewhere = type === 'DROPBOX' || type === 'GOOGLE_DRIVE';
  // A drawing is only ever seen by its copies.
  const canBeDrawn = extensionOf(filename) !== 'svg' || !!(mediumUrl ?? thumbnailUrl);
  const isPicture =
    type === 'UNSPLASH' || mediumWidth > 0 || (!isElsewhere && hasImageExtension(filename) && canBeDrawn);
  if (!isPicture) return { type: 'attachment', attachments };
  const { width, height } = natural ?? { width: mediumWidth, height: mediumHeight };
  const scale = longestSide / Math.max(width, height);
  const size = width && height ? { width: Math.ceil(width * scale), height: Math.ceil(height * scale) } : undefined;
  return { type: 'image', attachments, ...(size ?? sizeOf({ type: 'image' })) };
}

export const prepareUnsplashItem = ({ urls, alt_description }: StockPhoto): AttachmentDraft => ({
  type: 'UNSPLASH',
  filename: alt_description || i18n.getSingular('Unsplash Attachment'),
  filesize: null,
  url: urls.regular,
  mediumUrl: urls.regular.replace('&w=1080', '&w=300'),
  thumbnailUrl: urls.thumb || null,
});

export function prepareEmojiItem({ name, url }: { name: string; url: string }): AttachmentDraft {
  const mediumUrl = url.replace('/svg/', '/72x72/').replace('.svg', '.png');
  return { type: 'EMOJI', filename: name, filesize: null, url, mediumUrl, thumbnailUrl: mediumUrl };
}
