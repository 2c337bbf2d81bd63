import { v4, v5 } from 'uuid';

/** The name space of all ids that are derived instead of drawn. Changing it would cut people off from their chats. */
export const discussionUuidNamespace = '161dabb7-d14c-4c75-8587-7bb5e9e19c7d';

const uuidPattern = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;

export const randomId = (): string => v4();

/** Whether the id was worked out from what it belongs to, as those of chats are, and not drawn. */
export const isDerivedId = (id: string): boolean => isUuid(id) && id[14] === '5';

export const isUuid = (text: string | null | undefined): text is string =>
  typeof text === 'string' && uuidPattern.test(text);

/** The id of the chat between two people, whichever comes first; the same person twice gives their personal chat. */
export const discussionIdOfUsers = (
  userIds: readonly [string, string],
  namespace: string = discussionUuidNamespace,
): string => v5([...userIds].toSorted().join(''), namespace);

/** The id of a board's chat. */
export const discussionIdOfBoard = (
  entityType: string,
  boardId: string,
  namespace: string = discussionUuidNamespace,
): string => v5(`${entityType}${boardId}`, namespace);
