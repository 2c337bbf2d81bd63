import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import { mayOnBoard } from '../board/kinds';

/** A board's chat goes by the rights on the board; any other is its members'. */
function mayInChat(store: EntityStore, discussion: Discussion, right: 'create' | 'update/reactions'): boolean {
  if (discussion.isBoardDiscussion()) {
    const board = discussion.getParent(store);
    return board !== undefined && mayOnBoard(board, `discussionMessage/${right}`);
  }
  const isOfPeople = discussion.isOneToOneDiscussion() || discussion.isGroupDiscussion() || discussion.isPulse();
  return isOfPeople && discussion.isLoggedInUserMember(store);
}

export const canWrite = (store: EntityStore, discussion: Discussion): boolean => mayInChat(store, discussion, 'create');

export const canReact = (store: EntityStore, discussion: Discussion | undefined): boolean =>
  discussion !== undefined && mayInChat(store, discussion, 'update/reactions');

/** Also who may delete it. */
export const canEditMessage = ({ user }: EntityStore, message: DiscussionMessage): boolean =>
  message.isTypeUser() && !message.isDeleted() && message.get('createdBy') === user?.id;

export const canEditMembers = (store: EntityStore, discussion: Discussion): boolean =>
  discussion.getParent(store)?.hasMemberAddPermission() ?? true;

/** Calls when the chat's name, members or rights may have changed, which for a board's chat are the board's. */
export function followChat(
  host: Pick<View, 'listenTo'>,
  store: EntityStore,
  discussion: Discussion,
  run: () => void,
): void {
  host.listenTo(store.getCollection('DISCUSSION'), 'settled', ({ changed }) => changed.includes(discussion) && run());
  const board = discussion.getParent(store);
  if (!board) return;
  for (const name of ['name', 'members', 'permissions'] as const) host.listenTo(board, `change:${name}`, run);
}
