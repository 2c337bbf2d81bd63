import type { EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import { type DerivedChange, updatePatch } from './change';
import { inListOrder } from './list_position';
import { descendantsOf, idOfRecord } from './tree';

type Element = Readonly<EntityRecord<'PROJECT_BOARD_ITEM'>>;

type ChildrenOf = (id: string) => Iterable<Element>;

/** The elements of a list as people have put them; those that nobody has put anywhere by their age. */
export const elementsInOrder = <E>(elements: readonly E[], recordOf: (element: E) => Element): E[] =>
  inListOrder(elements, (element) => {
    const { _id: id, listPosition, createdAt } = recordOf(element);
    return { id, listPosition, fallback: createdAt };
  });

const belowChanged = (id: string, childrenOf: ChildrenOf, patch: Patch): DerivedChange<'PROJECT_BOARD_ITEM'>[] =>
  descendantsOf(id, childrenOf, idOfRecord).map(({ _id }) => ({
    type: 'PROJECT_BOARD_ITEM',
    id: _id,
    patches: [patch],
  }));

/** A deleted list, section or group takes along everything that it holds. */
export const changesAfterElementDeletion = (
  id: string,
  childrenOf: ChildrenOf,
): DerivedChange<'PROJECT_BOARD_ITEM'>[] => belowChanged(id, childrenOf, updatePatch('deleted', true));

/** On its way to another board it does so, too. */
export const changesAfterElementMove = (
  id: string,
  projectBoardId: string,
  childrenOf: ChildrenOf,
): DerivedChange<'PROJECT_BOARD_ITEM'>[] => belowChanged(id, childrenOf, updatePatch('projectBoardId', projectBoardId));

/** A section keeps what it holds where it is on the board while its upper left corner is pulled. */
export const changesAfterElementPull = (
  before: Element,
  after: Element,
  held: readonly Element[],
): DerivedChange<'PROJECT_BOARD_ITEM'>[] =>
  held.map(({ _id, position: { x, y } }) => {
    const position = { x: x + before.position.x - after.position.x, y: y + before.position.y - after.position.y };
    return { type: 'PROJECT_BOARD_ITEM', id: _id, patches: [updatePatch('position', position)] };
  });

/** How far apart on the board the elements of a list come to lie that is gone; their own places count only outside of lists. */
const rowStep = 24;

/** What changes on an element besides its parent when the sections and lists between it and its new parent are gone. */
export function patchesAfterElementRise(element: Element, passed: readonly Element[]): Patch[] {
  if (!passed.length) return [];
  const isRow = passed[0]?.type !== 'section';
  const offset = isRow ? rowStep * (1 + (Math.abs(Math.round((element.listPosition ?? 0) / 1000)) % 10)) : 0;
  const start = isRow ? { x: offset, y: offset } : element.position;
  const position = passed.reduce((at, { position: { x, y } }) => ({ x: at.x + x, y: at.y + y }), start);
  return [updatePatch('position', position)];
}
