import { clone } from '../../../../shared/json';
import { OwnCopies, writeOutline } from '../../../base/clipboard/own_copies';
import type { EntityStore } from '../../../collection/entities';
import { isBlankText } from '../../../model/notes';
import type { PaperItem } from '../../../model/paper_item';

type Attributes = PaperItem['attributes'];

/** An item and all below it as they were at one moment. */
export interface Snapshot {
  attributes: Attributes;
  children: Snapshot[];
}

export interface ClipboardRecord {
  action: 'cut' | 'copy';
  /** The roots. */
  paperItems: readonly PaperItem[];
  clonedTree: readonly Snapshot[];
  /** Of a cut: each root followed by all below it. */
  deletedModels: readonly PaperItem[];
  /** Of a cut: the relationships that end at these. */
  relationships: readonly PaperItem[];
  /** The cut has deleted its items; else they wait in their map with the mark `cut`. */
  deleted: boolean;
}

/** What a copy keeps. */
const allowedProperties = [
  ...([
    'type',
    'position',
    'relative',
    'rotation',
    'scale',
    'width',
    'height',
    'zindex',
    'nodeHeight',
    'nodeWidth',
  ] as const),
  ...([
    'text',
    'richText',
    'textProperties',
    'textColour',
    'description',
    'richNotes',
    'coverImage',
    'sticker',
  ] as const),
  ...(['fillStartColour', 'fillEndColour', 'strokeColour', 'strokeWidth', 'boxShape', 'controlPoints'] as const),
  ...(['edgeStyle', 'edgeShape', 'edgeStartColour', 'edgeEndColour', 'arrowEndStyle', 'arrowStartStyle'] as const),
  ...(['listPosition', 'creationIndex', 'collapsed', 'collapsedUserIds', 'importance'] as const),
] satisfies (keyof Attributes)[];

/** The one clipboard for branches. It lasts from map to map, and is never stored. */
export const PaperClipboard = new OwnCopies<ClipboardRecord>();

/** Without the ideas of others that this person may not see yet. */
const childrenOf = (store: EntityStore, { id }: PaperItem): PaperItem[] =>
  store
    .getCollection('PAPER_ITEM')
    .childrenOf(id)
    .filter((child) => child.canViewInCaptureMode(store));

/** With the places that `placeOf` tells. */
export const cloneTree = (
  store: EntityStore,
  items: readonly PaperItem[],
  placeOf: (item: PaperItem) => Attributes['relative'],
): Snapshot[] =>
  items.map((item) => ({
    attributes: { ...clone(item.attributes), relative: placeOf(item) },
    children: cloneTree(store, childrenOf(store, item), placeOf),
  }));

export interface Written {
  text: string;
  children: Written[];
}

/** Each branch is one line, so that a map can read them again. */
export const wordsOf = (store: EntityStore, items: readonly PaperItem[]): string =>
  writeOutline(
    items,
    (item) => item.getWords(store).replaceAll(/\s+/g, ' '),
    (item) => childrenOf(store, item),
  );

/** A line further in than the one before it stands below that one, whether tabs or spaces have brought it there. */
export function readOutline(lines: readonly string[]): Written[] {
  const top: Written[] = [];
  const open = [{ indent: -1, children: top }];
  for (const line of lines) {
    if (!line.trim()) continue;
    const indent = line.replace(/\S.*/s, '').replaceAll('\t', '    ').length;
    while (open.length > 1 && (open.at(-1)?.indent ?? 0) >= indent) open.pop();
    const written = { text: line.trim(), children: [] };
    open.at(-1)?.children.push(written);
    open.push({ indent, children: written.children });
  }
  return top;
}

/** A new item like this one, without its comments, reactions, tasks and files. */
export function createCloneData(source: Attributes): Partial<Attributes> {
  const kept = allowedProperties.filter((name) => source[name] !== undefined).map((name) => [name, source[name]]);
  const { text, description } = source;
  return {
    ...clone(Object.fromEntries(kept)),
    text: text || '',
    description: isBlankText(description ?? '') ? null : description,
  };
}

/** The place of a branch, and its bends, on the other side of its parent. */
export function mirrored({ relative, controlPoints }: Attributes): Partial<Attributes> {
  return {
    relative: relative && { x: 0 - relative.x, y: relative.y },
    ...(controlPoints && { controlPoints: controlPoints.map(({ x, y }) => ({ x, y: 0 - y })) }),
  };
}
