/*
 * Hooks invitations that are still unanswered up to their outcome again, since callbacks do not
 * outlive a restart. Requests made for a team are followed until people can join it; others get a
 * callback that tells a refusal.
 */
import type { ProcessedCallback } from '../../sync/outbound_message_manager';
import type { QueuedMessage } from '../../sync/queued_message';
import type { ShellEntityManager } from '../app/contracts';
import type { AnyBoard } from '../board/kinds';
import { tellChatRefusal, tellNotAdded, tellRefusal } from '../members/invites';
import { followWaitingAddresses } from './team_changes';

/** After a restart, the invitations that the service has not answered yet go on: people join their team, a refusal is told. */
export function resumeInvitations(entityManager: ShellEntityManager): void {
  const outbound = entityManager.getOutboundMessageManager();
  for (const message of outbound.getUnansweredMessagesForUser(entityManager.user?.id ?? '')) {
    // Somebody already waits for this answer, and a second callback is not put in its place.
    if (outbound.getMessageProcessedCallback(message._id)) continue;
    // If the team is gone by now, the message falls back to telling a refusal.
    const team = message.wantedFor && entityManager.getCollection('USER_GROUP').get(message.wantedFor);
    const tell = refusalOf(entityManager, message);
    if (team) followWaitingAddresses(entityManager, team);
    else if (tell) outbound.setMessageProcessedCallback(message._id, tell);
  }
}

/**
 * Picks the callback by message type. A board that is not in the store gives undefined, and so
 * does any other type; no callback is set then.
 */
function refusalOf(store: ShellEntityManager, { type, data }: QueuedMessage): ProcessedCallback | undefined {
  const of = (board: AnyBoard | undefined): ProcessedCallback | undefined =>
    board && ((result) => tellRefusal(board, result));
  if (type === 'ADD_PROJECT_MEMBERS') return of(store.getCollection('PROJECT').get(data.projectId));
  if (type === 'ADD_PAPER_MEMBERS') return of(store.getCollection('PAPER').get(data.paperId));
  if (type === 'ADD_PROJECT_BOARD_MEMBERS') return of(store.getCollection('PROJECT_BOARD').get(data.projectBoardId));
  // A status of 200 ends here quietly, while 403 names the addresses that were not added.
  if (type === 'ADD_CONTACTS') return ({ status }) => status < 300 || tellNotAdded(data.emails);
  return type === 'ADD_DISCUSSION_MEMBERS' ? tellChatRefusal : undefined;
}
