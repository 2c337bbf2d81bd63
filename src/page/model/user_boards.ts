/*
 * Ties each kind of board to the fields of the user's record that hold its settings, order and
 * public entries, and reads them. `placesOf` takes an unchecked string and throws for a kind
 * outside the table, while `boardSettings` and `boardOrder` rely on the type alone. Both lists of
 * ids go through `readIds`; nothing here writes to the record.
 */
import type { BoardKind } from '../../shared/derive/permissions';
import type { BoardSettings, UserFields } from '../../shared/protocol/fields/user';

/** Where the user's record keeps what belongs to each kind of board. */
const places = {
  PAPER: {
    settings: 'paperSettings2',
    order: 'paperSettings',
    publicList: 'publicPapers',
    idKey: 'paperId',
    entryOf: (paperId: string) => ({ paperId }),
  },
  PROJECT: {
    settings: 'projectSettings2',
    order: 'projectSettings',
    publicList: 'publicProjects',
    idKey: 'projectId',
    entryOf: (projectId: string) => ({ projectId }),
  },
  PROJECT_BOARD: {
    settings: 'projectBoardSettings2',
    order: 'projectBoardSettings',
    publicList: 'publicProjectBoards',
    idKey: 'projectBoardId',
    entryOf: (projectBoardId: string) => ({ projectBoardId }),
  },
} as const;

/**
 * Own keys only: a name that plain objects inherit, such as `toString`, is no kind.
 */
export const isBoardKind = (kind: string): kind is BoardKind => Object.hasOwn(places, kind);

export function placesOf(kind: string, ending = ''): (typeof places)[BoardKind] {
  if (!isBoardKind(kind)) throw new Error(`Unxpected entity type. entityType=${kind}${ending}`);
  return places[kind];
}

export const boardSettings = (user: UserFields, kind: BoardKind, boardId: string): BoardSettings | undefined =>
  user[places[kind].settings][boardId];

/** The ids of the boards in the order in which the user put them. */
export function boardOrder(user: UserFields, kind: BoardKind): string[] {
  // `toSorted` gives a new array, so sorting leaves the list in the record as it was.
  const { order, idKey } = places[kind];
  return readIds(
    user[order].toSorted((a, b) => a.listPosition - b.listPosition),
    idKey,
  );
}

export const publicBoardIds = (user: UserFields, kind: string): string[] => {
  const { publicList, idKey } = placesOf(kind, '.');
  return readIds(user[publicList], idKey);
};

/**
 * Entries whose id is missing or not a string are dropped, so the result can be shorter than the
 * list.
 */
const readIds = (entries: readonly Readonly<Record<string, unknown>>[], idKey: string): string[] =>
  entries.map((entry) => entry[idKey]).filter((id) => typeof id === 'string');
