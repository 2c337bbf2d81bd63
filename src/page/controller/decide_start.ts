import type { StoredValues } from '../sync/storage/doc_store';
import { withoutEdition } from '../sync/stored_form';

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
  /** The local stores hold everything up to `sequenceNumber`; those of another edition are shown until all has been loaded anew. */
  | { kind: 'local'; channelId: string; sequenceNumber: number; isFullLoadNeeded: boolean }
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

/** Whether the local stores will do to begin with. Under another edition a load is owed in any case, which says nothing against them. */
export function canBeShown(stored: StoredStart, version: string): boolean {
  const { authUserId, channelId, sequenceNumber, lastSuccessfulInitVersion } = stored;
  return (
    Boolean(authUserId) &&
    Boolean(channelId) &&
    // Zero is a number like any other; only a missing one tells that nothing was ever taken.
    typeof sequenceNumber === 'number' &&
    withoutEdition(lastSuccessfulInitVersion) === withoutEdition(version) &&
    stored.dbUpdateInProgress !== true &&
    (stored.fullLoadNeeded !== true || lastSuccessfulInitVersion !== version)
  );
}

export function decideStart(stored: StoredStart, answer: Registration, version: string): StartRoad {
  if (answer.kind === 'tooOld' || answer.kind === 'unauthorised') return { kind: answer.kind };
  const { authUserId, channelId, sequenceNumber } = stored;
  const isShown = canBeShown(stored, version);
  const isFullLoadNeeded = !isShown || stored.lastSuccessfulInitVersion !== version;
  if (answer.kind === 'registered') {
    const pair = { channelId: answer.channelId, sequenceNumber: sequenceNumber ?? answer.sequenceNumber };
    if (!isShown || channelId !== answer.channelId) return { kind: 'full', ...pair };
    return { kind: 'local', ...pair, isFullLoadNeeded };
  }
  if (!channelId || typeof sequenceNumber !== 'number') return { kind: 'signOut' };
  if (!authUserId) return { kind: 'unreachable' };
  return { kind: 'offline', channelId, sequenceNumber, isFullLoadNeeded };
}
