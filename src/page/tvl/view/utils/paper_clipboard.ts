import { clone } from '../../../../shared/json';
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
  /** Whose items these are: somebody who signs in later has none of them. */
  store: EntityStore;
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
export const PaperClipboard: { Clipboard: ClipboardRecord | null } = { Clipboard: null };

export const cloneTree = (store: EntityStore, items: readonly PaperItem[]): Snapshot[] =>
  items.map((item) => ({
    attributes: clone(item.attributes),
    children: cloneTree(store, store.getCollection('PAPER_ITEM').childrenOf(item.id)),
  }));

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

/** Takes the place of what was copied elsewhere before: that must not be pasted together with the branches. */
export function copyToClipboard(items: readonly PaperItem[]): void {
  navigator.clipboard?.writeText(JSON.stringify(items.map(({ id }) => id))).catch(() => undefined);
}
