import { isRecord } from '../../json';
import {
  anything,
  type Check,
  type Checks,
  either,
  fields,
  flag,
  formatted,
  id,
  instant,
  key,
  listOf,
  markup,
  notes,
  number,
  oneOf,
  optional,
  orNull,
  recordOf,
  relied,
  text,
  textLike,
  wrong,
} from '../check';
import { emojiForm } from '../../emoji_form';
import { isPictureAddress } from '../../pictures';
import { isRichText } from '../../rich_text';
import type { AttachmentEntry, CommentEntry, CoverImage, LinkedEntity, Point, ReactionEntry } from '../fields/entries';
import type { RichTextBlock, RichTextDocument, RichTextStyleRange, TextProperties } from '../fields/paper_item';
import type { AlignProperties } from '../fields/project_board_item';
import type { UserDate } from '../fields/user_date';
import type { CommonFields } from '../kinds';
import { type DefaultPermissions, type PermissionMap, PermissionReasons, PermissionValues } from '../permissions';

/** The same check with something else in place of null. */
export const filled = <T>(check: Check<T>, empty: T): Check<T> => ({ ...check, empty });

export const textOrNull = orNull(text);
export const markupOrNull = orNull(markup);
export const notesOrNull = orNull(notes);
export const formattedOrNull = orNull(formatted);
export const idOrNull = orNull(id);
export const instantOrNull = orNull(instant);
/** A picture that others draw. One that can't be drawn safely is none. */
export const picture = textLike(isPictureAddress);
export const pictureOrNull = orNull(picture);
/** It goes into style sheets and drawings, where an address would load a picture. */
export const colour = textLike((value) => !/[:"'\\;]/.test(value), '');
export const colourOrNull = orNull(colour);
export const texts = listOf(text);
/** When an entry was made. Some are not dated, and no day is invented for them. */
export const stamp: Check<string> = {
  read: (value, ...how) => (value === '' ? undefined : instant.read(value, ...how)),
  empty: undefined,
};
export const clock = textLike((value) => /^\d\d:\d\d$/.test(value), '09:00');

// Numbers: far beyond what people reach, and small enough to reckon with.
export const count = number(0, Number.MAX_SAFE_INTEGER);
/** A place in a list. */
export const rank = number(-1e15, 1e15, 0);
export const rankOrNull = orNull(rank);
/** A coordinate on a drawing. */
const along = number(-1e7, 1e7, 0);
export const length = number(0, 1e5);
export const degrees = number(-1e6, 1e6, 0);
export const fontSize = number(1, 400, 18);

export const point = fields<Point>({ x: relied(along), y: relied(along) });
export const origin = filled(point, { x: 0, y: 0 });
export const userDate = fields<UserDate>({ date: instant, hasTime: relied(flag), hideTime: optional(flag) });
export const dateOrNull = orNull(userDate);

/** Worked out by the service for each reader. No client writes it. */
export const permissions: Check<PermissionMap> = recordOf(
  fields({ value: oneOf(PermissionValues), reason: optional(oneOf(PermissionReasons)) }),
);
export const defaultPermissions = fields<Partial<DefaultPermissions>>({
  normalProject: optional(permissions),
  templateProject: optional(permissions),
  normalProjectWithParentBoard: optional(permissions),
  archivedProject: optional(permissions),
  archivedProjectWithParentBoard: optional(permissions),
  normalPaper: optional(permissions),
  templatePaper: optional(permissions),
  archivedPaper: optional(permissions),
  normalProjectBoard: optional(permissions),
  templateProjectBoard: optional(permissions),
  archivedProjectBoard: optional(permissions),
  folder: optional(permissions),
});

export const common: Checks<CommonFields> = {
  _id: id,
  version: count,
  createdAt: stamp,
  deleted: flag,
  deletedBy: textOrNull,
  deletedAt: instantOrNull,
};

// Entries of lists

/** The sign itself, or its short name between colons. */
const isOneEmoji = (value: string): boolean => value.length <= 100 && oneEmoji.test(value);
const oneEmoji = new RegExp(String.raw`^(?::[\w+-]+:(?::skin-tone-[2-6]:)?|${emojiForm})$`, 'u');

export const people = listOf(fields<{ userId: string }>({ userId: id }));
export const reactions = listOf(fields<ReactionEntry>({ addedBy: key, emoji: textLike(isOneEmoji), addedAt: stamp }));
/** Where a file or link leads. Its contents never stand in the address: it may be drawn as a picture. */
const fileAddress = textLike((value) => !URL.canParse(value) || new URL(value).protocol !== 'data:', '');
export const attachments = listOf(
  fields<AttachmentEntry>({
    _id: key,
    addedBy: text,
    addedAt: stamp,
    filename: relied(text),
    url: relied(fileAddress),
    filesize: orNull(count),
    thumbnailUrl: optional(pictureOrNull),
    type: relied(text),
    data: optional(anything),
    mediumUrl: optional(picture),
    mediumHeight: optional(length),
    mediumWidth: optional(length),
    discussionMessageId: optional(text),
  }),
);
export const comments = listOf(
  fields<CommentEntry>({
    _id: key,
    addedBy: text,
    addedAt: stamp,
    notifiedUsers: relied(people),
    attachments: relied(listOf(fields<{ attachmentId: string }>({ attachmentId: key }))),
    text: relied(markup),
    reactions: optional(reactions),
  }),
);
export const linkedEntities = listOf(
  fields<LinkedEntity>({ entityId: key, entityType: key, listPosition: optional(rankOrNull) }),
);
export const coverImage: Checks<CoverImage> = {
  largeUrl: picture,
  smallUrl: pictureOrNull,
  attachmentId: optional(textOrNull),
};
export const avatar = { avatarUrl: pictureOrNull, avatarPalette: textOrNull };

// Rich texts

/** A label is measured in its own size. */
const isOddSize = (style: string): boolean =>
  style.startsWith('fontsize-') && fontSize.read(Number(style.slice(9)), false) === wrong;
const styleRange = fields<RichTextStyleRange>({
  offset: relied(count),
  length: relied(count),
  style: textLike((style) => style.length <= 100 && !isOddSize(style)),
});
const richDocument = fields<RichTextDocument>({
  blocks: relied(
    listOf(
      fields<RichTextBlock>({
        text: relied(text),
        inlineStyleRanges: optional(listOf(styleRange)),
        key: optional(text),
        type: optional(text),
        depth: optional(number(0, 100)),
        entityRanges: optional(listOf(anything)),
        data: optional(recordOf(anything)),
      }),
    ),
  ),
  entityMap: optional(recordOf(anything)),
});
/** All its blocks are one text. */
const label: Check<RichTextDocument> = {
  read: (value, isMending, held) => {
    const read = richDocument.read(value, isMending, held);
    const isRefused = !isMending && isRichText(read) && text.read(wordsOf(read), false, held) === wrong;
    return isRefused ? wrong : read;
  },
};
export const richText: Check<RichTextDocument | string | null> = orNull(either(text, label));

const wordsOf = ({ blocks }: RichTextDocument): string => blocks.map((block) => block.text).join('\n');

/** What is written within a value, text by text. */
export function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  if (isRichText(value)) return [wordsOf(value)];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

export const textProperties = fields<TextProperties>({
  family: optional(text),
  size: optional(fontSize),
  weight: optional(either(text, number(1, 1000))),
  style: optional(text),
  align: optional(text),
});

/** Which way a text is set; older records hold more. */
export const alignment: Check<AlignProperties> = {
  read: (value) => (isRecord(value) && typeof value['align'] === 'string' ? value : wrong),
  empty: { align: 'left' },
};
