import { type DerivedChange, updatePatch } from '../../../shared/derive/change';
import { LIST_POSITION_INCREMENT } from '../../../shared/derive/list_position';
import { patchesAfterRise, withoutMembers } from '../../../shared/derive/paper_item';
import { patchesAfterElementRise } from '../../../shared/derive/project_board_item';
import { placeInTree, type TreeRecord } from '../../../shared/derive/tree';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { type Entity, type Held, held } from '../entity';
import { deletableBeside, homeId, homeOfItem, mayMove } from '../rights';
import { isId } from '../shape';
import type { ChangeOptions, Work } from '../work';

/** What hangs on others of its kind. */
type TreeKind = 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'GROUP';
const isTreeKind = (kind: EntityKind): kind is TreeKind => kind === 'GROUP' || isItemKind(kind);
export const isInTree = (one: Held): one is Held<TreeKind> => isTreeKind(one.kind);

/** What is deleted while others may hang on it. Categories are archived, with all that is in them. */
type ItemKind = Exclude<TreeKind, 'GROUP'>;
const isItemKind = (kind: EntityKind): kind is ItemKind => kind === 'PAPER_ITEM' || kind === 'PROJECT_BOARD_ITEM';
export const isItem = (one: Held): one is Held<ItemKind> => isItemKind(one.kind);

const boardOf = (kind: TreeKind, entity: Entity<TreeKind>): string | null => homeId(held<TreeKind>(kind, entity))[1];

interface Holder extends TreeRecord {
  /** None when it has never been made. */
  entity?: Entity<TreeKind>;
}

interface Place {
  parentId: string | null;
  /** What was in between, the nearest first. */
  passed: Entity<TreeKind>[];
  isRing: boolean;
}

/** Where the entity belongs by what every tree must stay. What is on another board can't hold it. */
export function placeOf(
  work: Work,
  { kind, entity }: Held<TreeKind>,
  isLeaving: (id: string) => boolean = () => false,
): Place {
  const boardId = boardOf(kind, entity);
  const find = (id: string): Holder | undefined => {
    const other = work.get(id);
    if (other?.kind === kind) return { _id: id, parentId: other.entity.parentId, entity: other.entity };
    const parentId = other ? undefined : work.readRecord('refused-holder', id);
    return parentId === undefined ? undefined : { _id: id, parentId: parentId || null };
  };
  const isHere = (holder: Holder): boolean => !!holder.entity && boardOf(kind, holder.entity) === boardId;
  const isGone = (holder: Holder): boolean => !isHere(holder) || !!holder.entity?.deleted || isLeaving(holder._id);
  const { passed, ...place } = placeInTree(entity, find, isGone);
  return { ...place, passed: passed.filter(isHere).flatMap((holder) => holder.entity ?? []) };
}

/** What was to hold others has not been made: they go to where it was to be. */
export function forgoHolder(work: Work, kind: EntityKind, id: string, parentId: unknown): void {
  if (!isTreeKind(kind) || work.get(id)) return;
  work.storage.writeRecord('refused-holder', id, isId(parentId) ? parentId : '');
  for (const child of work.linked(`${kind}.parentId`, id)) {
    const one = held<TreeKind>(kind, child);
    rise(work, one, placeOf(work, one), { isWhole: true });
  }
}

/** What comes, or comes to another place, goes on to the nearest one where somebody sees it. */
export function keepInSight(work: Work, { kind, entity }: Held<ItemKind>, before: Entity<ItemKind> | undefined): void {
  // Another rule may have taken it elsewhere since.
  const one = work.get(entity._id);
  if (!one || !isItem(one) || one.entity.deleted) return;
  const isNew = !before || before.deleted;
  if (one.kind === 'PAPER_ITEM' && isTie(one.entity)) {
    const names = ['sourceId', 'targetId', 'categoryMembers'] as const;
    if (isNew || names.some((name) => Reflect.get(before, name) !== one.entity[name])) followTied(work, one.entity);
  } else if (isNew || before.parentId !== entity.parentId || boardOf(kind, before) !== boardOf(kind, entity)) {
    rise(work, one, placeOf(work, one));
  }
}

function rise(work: Work, one: Held<TreeKind>, { parentId, passed, isRing }: Place, options?: ChangeOptions): void {
  const { kind, entity } = one;
  if (parentId === entity.parentId && !isRing) return;
  const holderId = parentId ?? centreFor(work, one);
  const patches = [updatePatch('parentId', holderId)];
  if (kind !== 'GROUP') {
    const siblings = { name: `${kind}.parentId`, value: holderId ?? '' } as const;
    const places = holderId ? work.storage.findNumbers(siblings, ['listPosition']) : [];
    const last = places.reduce((most, { number }) => Math.max(most, number), 0);
    patches.push(updatePatch('listPosition', last + LIST_POSITION_INCREMENT));
  }
  if (kind === 'PAPER_ITEM') patches.push(...patchesAfterRise(entity, passed as Entity<'PAPER_ITEM'>[]));
  if (kind === 'PROJECT_BOARD_ITEM') {
    patches.push(...patchesAfterElementRise(entity, passed as Entity<'PROJECT_BOARD_ITEM'>[]));
  }
  work.update(kind, entity._id, patches, options);
}

/** Shows what an earlier version has left where nobody sees it: in a ring, or below something deleted. */
export function showLost(work: Work, id: string): void {
  const one = work.get(id);
  if (!one || !isInTree(one) || one.entity.deleted || (one.kind === 'PAPER_ITEM' && isTie(one.entity))) return;
  const place = placeOf(work, one);
  // Categories are deleted by no screen.
  if (isItem(one) || place.isRing) rise(work, one, place, { isWhole: true });
}

/** Nobody sees what hangs on a branch that hangs on nothing: it would wait in the idea bank without its own branches. */
function centreFor(work: Work, { kind, entity }: Held<TreeKind>): string | null {
  if (kind !== 'PAPER_ITEM' || entity.type !== 'node') return null;
  const found = work.linked('PAPER_ITEM.paperId', entity.paperId, { holding: '"mainidea"' });
  return found.find(({ type, parentId }) => type === 'mainidea' && !parentId)?._id ?? null;
}

/**
 * Nobody deletes or takes to another board what they couldn't see there, or may not delete: what of that hangs below the item moves
 * up before it goes. A message that doesn't name what its author `saw` means all.
 */
export function keepOthers(work: Work, one: Held<ItemKind>, saw?: ReadonlySet<string>): void {
  const { kind, entity } = one;
  const mayDelete = deletableBeside(work, one, work.actor.userId);
  if (!saw && !mayDelete) return;
  const isTaken = (id: string): boolean => (!saw || saw.has(id)) && (!mayDelete || mayDelete(work.require(kind, id)));
  const leaving = new Set([entity._id]);
  const unseen: string[] = [];
  for (const id of leaving) {
    for (const childId of work.linkedIds(`${kind}.parentId`, id)) {
      if (isTaken(childId)) leaving.add(childId);
      else unseen.push(childId);
    }
  }
  for (const id of unseen) {
    const one = work.get(id);
    // Those of other boards may name it, but nothing that happens here reaches there.
    if (one?.kind !== kind || boardOf(kind, one.entity) !== boardOf(kind, entity)) continue;
    rise(
      work,
      one,
      placeOf(work, one, (holderId) => leaving.has(holderId)),
    );
  }
}

/** What went along with an item, for its return. */
interface TakenAlong {
  id: string;
  /** Those that a category has lost. */
  members?: string[];
}

const notesOf = (work: Work, id: string): TakenAlong[] =>
  JSON.parse(work.readRecord('deleted-item', id) ?? '[]') as TakenAlong[];

/** Makes the changes that follow from the deletion of an item, and notes them. */
export function takeAlong(work: Work, id: string, changes: readonly DerivedChange<ItemKind>[]): void {
  const taken = changes.map(({ id: takenId, patches }): TakenAlong => {
    const members = patches.flatMap(({ op, _p0 }) => (op === 'REMOVE' ? String(_p0?.matchValue) : []));
    return { id: takenId, ...(members.length && { members }) };
  });
  if (!taken.length) return;
  work.storage.writeRecord('deleted-item', id, JSON.stringify([...notesOf(work, id), ...taken]));
  work.apply(changes, { isWhole: true });
}

/**
 * Brings back what went along, to where the item is now: branches after their parents, then what ties them together. What whoever
 * brings it back may not take to another board comes back to its own.
 */
export function bringBack(work: Work, id: string): void {
  const taken = notesOf(work, id);
  const back = work.get(id);
  if (!taken.length || !back || !isItem(back)) return;
  const { kind } = back;
  work.storage.writeRecord('deleted-item', id, undefined);
  const home = homeId(back)[1] ?? '';
  const move = updatePatch(homeOfItem[kind], home);
  const ties: [tie: Entity<'PAPER_ITEM'>, members: readonly string[] | undefined][] = [];
  for (const { id: takenId, members } of taken) {
    const one = work.get(takenId);
    if (one?.kind === 'PAPER_ITEM' && isTie(one.entity)) ties.push([one.entity, members]);
    else if (one?.kind === kind && one.entity.deleted) {
      const mayFollow = mayMove(work, one, home, work.actor.userId);
      work.update(kind, takenId, mayFollow ? [...restoration, move] : restoration);
    }
  }
  for (const [tie, members] of ties) {
    const patches = tiedAgain(work, tie, members);
    if (patches.length) work.update('PAPER_ITEM', tie._id, patches);
  }
}

const restoration = [updatePatch('deleted', false)];

const isTie = ({ type }: Entity<'PAPER_ITEM'>): boolean => type === 'relationship' || type === 'category';

/** What has gone to another map meanwhile is not tied to anything here any more. */
function tiedAgain(work: Work, tie: Entity<'PAPER_ITEM'>, members: readonly string[] = []): readonly Patch[] {
  const isHere = (id: string | null): boolean => {
    const other = work.get(id);
    return other?.kind === 'PAPER_ITEM' && other.entity.paperId === tie.paperId;
  };
  const back = tie.deleted ? restoration : [];
  if (tie.type === 'relationship') return isHere(tie.sourceId) && isHere(tie.targetId) ? back : [];
  const lost = members.filter((id) => isHere(id) && work.find('PAPER_ITEM', id));
  const builder = new PatchBuilder();
  for (const id of lost) builder.add('categoryMembers', id);
  return lost.length ? [...back, ...builder.getPatches()] : [];
}

/** A relationship or category that comes while what it ties together is deleted goes along with that. */
function followTied(work: Work, { _id, paperId, sourceId, targetId, categoryMembers }: Entity<'PAPER_ITEM'>): void {
  const isGone = (id: string | null): id is string => {
    const other = work.get(id);
    return other?.kind === 'PAPER_ITEM' && other.entity.deleted && other.entity.paperId === paperId;
  };
  const end = [sourceId, targetId].find(isGone);
  if (end) takeAlong(work, end, [{ type: 'PAPER_ITEM', id: _id, patches: [updatePatch('deleted', true)] }]);
  for (const member of categoryMembers.filter(isGone)) {
    const category = work.find('PAPER_ITEM', _id);
    if (category) takeAlong(work, member, [withoutMembers(category, new Set([member]))]);
  }
}
