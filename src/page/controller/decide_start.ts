import type { StoredValues } from '../sync/storage/doc_store';

/** What an earlier run has left in the key/value store. */
export type StoredStart = Partial<
  Pick<
    StoredValues,
    | 'authUserId'
    | 'channelId'
    | 'sequenceNumber'
    | 'lastSuccessfulInitVersion'
    | 'dbUpdateInProgress'
    | 'fullLoadNeeded'
  >
>;

/** How the service answered the registration of this client. */
export type Registration =
  | { kind: 'registered'; channelId: string; sequenceNumber: number }
  | { kind: 'unauthorised' }
  | { kind: 'tooOld' }
  /** No answer, or one that says nothing about this client. */
  | { kind: 'failed' };

export type StartRoad =
  /** The local stores hold everything up to `sequenceNumber`. */
  | { kind: 'local'; channelId: string; sequenceNumber: number }
  /** Everything comes from the service. Messages up to `sequenceNumber` have been taken here before. */
  | { kind: 'full'; channelId: string; sequenceNumber: number }
  /** The local stores are shown until the service answers; then all may have to be loaded anew. */
  | { kind: 'offline'; channelId: string; sequenceNumber: number; isFullLoadNeeded: boolean }
  /** Signed in, but nothing of the person has ever arrived here. */
  | { kind: 'unreachable' }
  | { kind: 'signOut' }
  | { kind: 'tooOld' }
  /** The token counts no more: the request core has told, and the sign-out is under way. */
  | { kind: 'unauthorised' };

export function decideStart(stored: StoredStart, answer: Registration, version: string): StartRoad {
  if (answer.kind === 'tooOld' || answer.kind === 'unauthorised') return { kind: answer.kind };
  const { authUserId, channelId, sequenceNumber } = stored;
  // Zero is a number like any other; only a missing one tells that nothing was ever taken.
  const hasPair = Boolean(channelId) && typeof sequenceNumber === 'number';
  const isTrusted =
    Boolean(authUserId) &&
    hasPair &&
    stored.lastSuccessfulInitVersion === version &&
    stored.dbUpdateInProgress !== true &&
    stored.fullLoadNeeded !== true;
  if (answer.kind === 'registered') {
    const { channelId: given } = answer;
    const taken = sequenceNumber ?? answer.sequenceNumber;
    return { kind: isTrusted && channelId === given ? 'local' : 'full', channelId: given, sequenceNumber: taken };
  }
  if (!channelId || typeof sequenceNumber !== 'number') return { kind: 'signOut' };
  if (!authUserId) return { kind: 'unreachable' };
  return { kind: 'offline', channelId, sequenceNumber, isFullLoadNeeded: !isTrusted };
}
