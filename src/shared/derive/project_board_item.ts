import type { EntityRecord } from '../protocol/kinds';
import { type DerivedChange, updatePatch } from './change';
import { descendantsOf, idOfRecord } from './tree';

type Element = Readonly<EntityRecord<'PROJECT_BOARD_ITEM'>>;

/** A deleted list, section or group takes along everything that it holds. */
export const changesAfterElementDeletion = (
  id: string,
  childrenOf: (id: string) => Iterable<Element>,
): DerivedChange<'PROJECT_BOARD_ITEM'>[] =>
  descendantsOf(id, childrenOf, idOfRecord).map(({ _id }) => ({
    type: 'PROJECT_BOARD_ITEM',
    id: _id,
    patches: [updatePatch('deleted', true)],
  }));
