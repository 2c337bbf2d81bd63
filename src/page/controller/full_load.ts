import type { MessageResult } from '../../shared/protocol/message';
import type { AnswerOf, InitRequest } from '../../shared/protocol/routes';
import { reportFailure } from '../base/error_reporting/error_reporting';
import { DocStore } from '../sync/storage/doc_store';
import { storedVersion } from '../sync/stored_form';
import { boardLists, noteLoadedBoards, prepareUser } from './loaded_data';
import type { Session } from './session';

type Answer = AnswerOf<'init'>;

/**
 * Takes everything from the service in place of what is held. Answers false when it could not be had. `wanted` names the boards
 * whose contents must come along, also those that somebody opens while the answer is on its way.
 */
export async function loadAll(session: Session, wanted: () => InitRequest): Promise<boolean> {
  session.isLoadingAll = true;
  try {
    for (;;) {
      const request = wanted();
      const isDone = await askAndTake(session, request, () => isWithin(wanted(), request));
      if (isDone !== 'outdated') return isDone;
    }
  } finally {
    session.isLoadingAll = false;
  }
}

const isWithin = (wanted: InitRequest, request: InitRequest): boolean =>
  boardLists.every((list) => wanted[list]?.every((id) => request[list]?.includes(id)) ?? true);

async function askAndTake(
  session: Session,
  request: InitRequest,
  isStillWanted: () => boolean,
): Promise<boolean | 'outdated'> {
  const result = await session.ask<Answer>((done) => session.service.api.init(request, done));
  session.network.noteAnswer(result);
  const { status, body } = result;
  if (status !== 200 || !body?.user || body.sequenceNumber === undefined) {
    console.log('API Error: Unable to init. status=', status);
    return false;
  }
  const { sequenceNumber } = body;
  // What the answer contains of this client's own messages must not stand on top of it once more.
  const results = await session.inbound.resultsUpTo(sequenceNumber);
  if (!results) return false;
  if (!(await isSafeToReplace(session))) return false;
  if (!isStillWanted()) return 'outdated';
  take(session, { ...body, sequenceNumber }, results, request);
  return true;
}

/** What the service has lost stands only here: nothing of it is replaced before a copy has been made. */
async function isSafeToReplace(session: Session): Promise<boolean> {
  const { inbound, entityManager, window } = session;
  const hasParted = await inbound.hasParted();
  if (!hasParted) return hasParted === false;
  await session.during(entityManager.whenWritten());
  if (!(await session.during(window.setAside()))) return false;
  // One copy is enough, however often the load is tried from here on.
  inbound.lastTaken = 0;
  return true;
}

/** Everything in memory changes in one turn, and can be shown. The disk follows. */
function take(
  session: Session,
  { user, sequenceNumber, undismissedNotificationCount = 0, ...lists }: Partial<Answer> & { sequenceNumber: number },
  results: readonly MessageResult[],
  request: InitRequest,
): void {
  const { entityManager, outboundMessageManager, inboundMessageManager, inbound } = session;
  if (!user) return;
  DocStore.setDbUpdateInProgress();
  entityManager.keepOpened();
  let emptied: Promise<void>;
  try {
    emptied = entityManager.emptyEntityDatabases();
    // From here on the mark of the writes covers an interruption, and a write that fails sets this one again.
    void DocStore.set('fullLoadNeeded', false);
    const users = [user, ...(lists.users ?? []).filter(({ _id }) => _id !== user._id)];
    const answered = new Set(results.map(({ messageId }) => messageId));
    entityManager.updateEntities({ data: { ...lists, users }, answered });
    prepareUser(session, user._id);
    entityManager.getCollection('NOTIFICATION').setUndismissedCount(undismissedNotificationCount);
    noteLoadedBoards(entityManager, request);
    entityManager.showQueuedMessages();
    entityManager.finishMessages(results);
    inboundMessageManager.reset(sequenceNumber);
    inbound.lastTaken = sequenceNumber;
    outboundMessageManager.sendUnansweredAgain();
  } catch (error) {
    DocStore.unsetDbUpdateInProgress();
    throw error;
  }
  void store(session, emptied, user._id, sequenceNumber);
}

/**
 * Carried through even if the session ends: the mark of the writes stands until then, and a sign-out, a new start and the closing of
 * the window wait for it.
 */
async function store(
  { entityManager }: Session,
  emptied: Promise<void>,
  userId: string,
  sequenceNumber: number,
): Promise<void> {
  try {
    // Asked for now, so that the number stands on disk before those of the messages that follow.
    const saved = entityManager.saveRun(sequenceNumber);
    await emptied;
    // Not before the stores are empty: they could still hold somebody else's data.
    await Promise.all([DocStore.set('authUserId', userId), DocStore.set('lastSuccessfulInitVersion', storedVersion())]);
    await saved;
    // Else the next start would take these boards for missing.
    await entityManager.whenMarked();
  } catch (error) {
    reportFailure('What was loaded could not be stored', error);
    await DocStore.set('fullLoadNeeded', true);
  } finally {
    DocStore.unsetDbUpdateInProgress();
  }
}
