/*
 * Reads and writes the settings that a user keeps for one board; they are stored on the user,
 * under the board's kind and id, and not on the board.
 */
import type { BoardSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import { placesOf } from '../../model/user_boards';
import { type AnyBoard, kindOf } from './kinds';

/** What the person has chosen for a board. */
export const readBoardSettings = ({ user }: EntityStore, board: AnyBoard): BoardSettings =>
  user?.getBoardSettings(kindOf(board), board.id) ?? {};

export function writeBoardSetting<K extends keyof BoardSettings>(
  store: EntityStore,
  board: AnyBoard,
  key: K,
  value: Required<BoardSettings>[K],
): void {
  const { user } = store;
  // An unchanged value makes no patch. The comparison is by identity, so an equal but new object
  // counts as a change.
  if (!user || readBoardSettings(store, board)[key] === value) return;
  const patches = new PatchBuilder().updateByKey(placesOf(kindOf(board)).settings, board.id, key, value).getPatches();
  store.updateEntity({ entity: user, patches, undoable: false });
}
