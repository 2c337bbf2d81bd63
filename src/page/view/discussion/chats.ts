/*
 * Finds or creates the chat between two people or of a board, and opens it by triggering a sidebar
 * event with its id. Both ways look for an existing discussion first and add an entity to the
 * store only when there is none. For a board the right to write is checked between these two
 * steps, so a refusal leaves the store as it was.
 */
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { getRandomAvatarPaletteId } from '../../base/avatar_palette/util';
import { Events } from '../../base/halvoran/events';
import { serverNow } from '../../base/server_time/server_time';
import { generateBoardDiscussionUuid, generateDiscussionUuid } from '../../base/uuid/util';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import { type AnyBoard, kindOf, mayOnBoard } from '../board/kinds';
import { signedInUser } from '../common/signed_in';

/** Two people have one chat, whose id follows from theirs: both may begin it at the same time. */
export function getOrCreateDirectChat(store: EntityStore, userId: string): Discussion {
  const held = store.getCollection('DISCUSSION').getOneToOneByUserId(store, userId);
  if (held) return held;
  const { id: createdBy } = signedInUser(store);
  const createdAt = serverNow();
  // The Set drops a repeated id: for a chat with oneself, userId equals createdBy and the list has
  // one member instead of two.
  const members = [...new Set([userId, createdBy])].map((id) => ({
    userId: id,
    addedBy: createdBy,
    addedAt: createdAt,
  }));
  return store.addEntity({
    entityType: 'DISCUSSION',
    attributes: { _id: generateDiscussionUuid([userId, createdBy]), type: 'ONE_TO_ONE', createdBy, createdAt, members },
  });
}

export function openDirectChat(store: EntityStore, userId: string): void {
  Events.trigger('people/sidebar/chat/open', getOrCreateDirectChat(store, userId).id, true);
}

/** Begins the chat of a board that has none. Answers whether it opens. */
export function openBoardChat(store: EntityStore, board: AnyBoard): boolean {
  const held = board.getDiscussion(store);
  // The right matters only where a chat would have to be created. One that exists opens without
  // it, so people who may not write can still get to it.
  if (!held && !mayOnBoard(board, 'discussionMessage/create')) {
    Alert.warn(i18n.getSingular("You don't have the permission to create a chat for this board"));
    return false;
  }
  Events.trigger('people/sidebar/chat/open', (held ?? createBoardChat(store, board)).id);
  return true;
}

function createBoardChat(store: EntityStore, board: AnyBoard): Discussion {
  const type = kindOf(board);
  // Members stay empty because the rights in a board's chat are taken from the board, not from
  // this list.
  return store.addEntity({
    entityType: 'DISCUSSION',
    attributes: {
      _id: generateBoardDiscussionUuid(type, board.id),
      type,
      parentId: board.id,
      createdBy: signedInUser(store).id,
      createdAt: serverNow(),
      members: [],
      avatarUrl: null,
      avatarPalette: getRandomAvatarPaletteId(),
    },
  });
}
