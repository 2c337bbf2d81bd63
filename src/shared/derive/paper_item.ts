import type { Point } from '../protocol/fields/entries';
import type { PaperItemFields } from '../protocol/fields/paper_item';
import type { EntityRecord } from '../protocol/kinds';
import type { ClientMessageData } from '../protocol/message';
import type { Patch } from '../protocol/patch';
import { type DerivedChange, updatePatch, withFrom } from './change';
import { descendantsOf, idOfRecord } from './tree';

type Item = Readonly<EntityRecord<'PAPER_ITEM'>>;
type ItemChange = DerivedChange<'PAPER_ITEM'>;

/** The items that are not deleted, as far as these functions ask for them. */
export interface PaperItemSource {
  childrenOf(id: string): Iterable<Item>;
  /** The relationships that start or end at the item. */
  relationshipsOf(id: string): Iterable<Item>;
  /** The categories that the item is a member of. */
  categoriesOf(id: string): Iterable<Item>;
}

/** What a branch hands down to the branches below it. */
export const cascadingProperties = [
  'fillStartColour',
  'fillEndColour',
  'textColour',
  'strokeColour',
  'edgeStartColour',
  'edgeEndColour',
  'boxShape',
  'edgeStyle',
  'edgeShape',
  'arrowEndStyle',
  'arrowStartStyle',
  'strokeWidth',
] as const satisfies readonly (keyof PaperItemFields)[];

const below = (id: string, items: PaperItemSource): Item[] =>
  descendantsOf(id, (itemId) => items.childrenOf(itemId), idOfRecord);

const change = (id: string, patches: Patch[]): ItemChange => ({ type: 'PAPER_ITEM', id, patches });

/** A deleted item takes its descendants and all their relationships along, and leaves no category with nobody in it. */
export function changesAfterDeletion(id: string, items: PaperItemSource): ItemChange[] {
  const descendants = below(id, items).map(({ _id }) => _id);
  const gone = new Set([id, ...descendants]);
  const relationships = new Set<string>();
  const categories = new Map<string, Item>();
  for (const goneId of gone) {
    for (const { _id } of items.relationshipsOf(goneId)) if (!gone.has(_id)) relationships.add(_id);
    for (const category of items.categoriesOf(goneId))
      if (!gone.has(category._id)) categories.set(category._id, category);
  }
  return [
    ...[...categories.values()].map((category) => withoutMembers(category, gone)),
    ...[...relationships, ...descendants].map((deletedId) => change(deletedId, [updatePatch('deleted', true)])),
  ];
}

export function withoutMembers({ _id, categoryMembers }: Item, gone: ReadonlySet<string>): ItemChange {
  const patches: Patch[] = categoryMembers
    .filter((member) => gone.has(member))
    .map((member) => ({ op: 'REMOVE', path: '/categoryMembers/_p0', _p0: { matchValue: member } }));
  if (patches.length === categoryMembers.length) patches.push(updatePatch('deleted', true));
  return change(_id, patches);
}

/** Where a branch stays on the map when its parent's parent takes it over: on its side of the central idea, though it may bend back. */
export function placeAboveParent(place: Readonly<Point>, parent: Readonly<Point>): Point {
  const across = place.x + parent.x;
  return { x: across * parent.x > 0 ? across : parent.x, y: place.y + parent.y };
}

/** What changes on a branch besides its parent when those between it and its new parent are gone. */
export function patchesAfterRise({ relative }: Item, passed: readonly Item[]): Patch[] {
  if (!relative) return [];
  const place = passed.reduce((at, holder) => (holder.relative ? placeAboveParent(at, holder.relative) : at), relative);
  return [updatePatch('relative', place), updatePatch('controlPoints', null)];
}

/** The descendants of an item that went to another map go there too. */
export const changesAfterMove = (id: string, paperId: string, items: PaperItemSource): ItemChange[] =>
  below(id, items)
    .filter((item) => item.paperId !== paperId)
    .map(({ _id }) => change(_id, [updatePatch('paperId', paperId)]));

/** Every descendant takes the item's own style, and loses what the item itself leaves to the map's style. */
export function cascadedStyles(item: Item, items: PaperItemSource): ItemChange[] {
  return below(item._id, items)
    .map((descendant) => change(descendant._id, handedDown(item, descendant)))
    .filter(({ patches }) => patches.length > 0);
}

/** What a branch takes over from one above it. With its first box it hides no lines from then on. */
export function handedDown(style: Readonly<Partial<PaperItemFields>>, branch: object): Patch[] {
  const patches = cascadingProperties.flatMap((property) => {
    const value = style[property] ?? null;
    return value === null && (Reflect.get(branch, property) ?? null) === null ? [] : [updatePatch(property, value)];
  });
  return hasBox(style) && !hasBox(branch) ? [...patches, updatePatch('clearOfLines', true)] : patches;
}

const hasBox = (branch: object): boolean => (Reflect.get(branch, 'boxShape') ?? 'none') !== 'none';

/** Gives an item its importance and shares it evenly among the children, level by level. */
export function spreadImportance(id: string, importance: number, items: PaperItemSource): ItemChange[] {
  const shares = new Map([[id, importance]]);
  for (const parentId of [id, ...below(id, items).map(({ _id }) => _id)]) {
    const children = [...items.childrenOf(parentId)].filter((child) => !shares.has(child._id));
    for (const child of children) shares.set(child._id, (shares.get(parentId) ?? 0) / children.length);
  }
  return [...shares].map(([itemId, share]) => change(itemId, [updatePatch('importance', share)]));
}

type Place = ClientMessageData['UPDATE_LAYOUT' | 'SYNC_POSITIONS']['paperItems'][number];

/** What a reported place changes on its branch. */
export function placePatches(place: Place, hasCoverImage: boolean): Patch[] {
  const relative = updatePatch('relative', place.relative);
  const patches = [place.from === undefined ? relative : withFrom(relative, place.from)];
  if ('controlPoints' in place) patches.push(updatePatch('controlPoints', place.controlPoints));
  if (!hasCoverImage || !('coverImage' in place) || !place.coverImage) return patches;
  const { position, rotation } = place.coverImage;
  if (position !== undefined) patches.push(updatePatch('coverImage/position', position));
  if (rotation !== undefined) patches.push(updatePatch('coverImage/rotation', rotation));
  return patches;
}
