import { getRandomAvatarPaletteId } from '../../../../shared/avatar_palette';
import { randomId } from '../../../../shared/ids';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { serverNow } from '../../../base/server_time/server_time';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import type { User } from '../../../model/user';
import { signedInUser } from '../../common/signed_in';
import { getOrCreateDirectChat } from '../../discussion/chats';
import { inMessages, isAddress, sendInvites, tellChatRefusal } from '../../members/invites';
import type { MemberDraft } from './draft';

/** The service makes people of the addresses among them, which takes a connection. Nothing when it has not done so for all. */
export async function resolvePeople(store: EntityStore, picks: readonly User[]): Promise<User[] | undefined> {
  const emails = picks.filter(isAddress).map((user) => user.get('email'));
  for (const some of inMessages(emails)) {
    await new Promise((processedCallback) =>
      store.queueCustomMessage({ messageType: 'ADD_CONTACTS', data: { emails: some }, processedCallback }),
    );
  }
  const people = picks.flatMap((pick) =>
    isAddress(pick) ? (store.getCollection('USER').getByEmail(pick.get('email')) ?? []) : pick,
  );
  return people.length === picks.length ? [...new Set(people)] : undefined;
}

/** With one person there is one chat only, which may be there already. */
export function createChat(
  store: EntityStore,
  people: readonly User[],
  { name, avatarUrl }: { name: string; avatarUrl: string | null },
): Discussion {
  const [first, second] = people;
  if (first && !second) return getOrCreateDirectChat(store, first.id);
  const { id: createdBy } = signedInUser(store);
  const createdAt = serverNow();
  const members = [createdBy, ...people.map(({ id }) => id)].map((userId) => ({
    userId,
    addedBy: createdBy,
    addedAt: createdAt,
  }));
  return store.addEntity({
    entityType: 'DISCUSSION',
    attributes: {
      _id: randomId(),
      type: 'MULTI_USER',
      name,
      createdBy,
      createdAt,
      members,
      avatarUrl,
      avatarPalette: getRandomAvatarPaletteId(),
    },
  });
}

/** The members of a board's chat are the board's. */
export function writeMembers(store: EntityStore, chat: Discussion, { picks, removals }: MemberDraft): void {
  const board = chat.getParent(store);
  if (board)
    sendInvites(
      store,
      board,
      picks.map((user) => ({ user, role: 'DEFAULT' })),
    );
  else if (picks.length) {
    const members = picks.map((user) =>
      isAddress(user) ? { email: user.get('email'), fullname: user.get('email') } : { userId: user.id },
    );
    for (const some of inMessages(members)) {
      store.queueCustomMessage({
        messageType: 'ADD_DISCUSSION_MEMBERS',
        data: { discussionId: chat.id, members: some },
        processedCallback: tellChatRefusal,
      });
    }
  }
  const builder = new PatchBuilder();
  for (const userId of removals)
    builder.removeByObject('members', board ? { _id: board.findUserMemberByUserId(userId)?._id } : { userId });
  if (removals.size) store.updateEntity({ entity: board ?? chat, patches: builder.getPatches() });
}
