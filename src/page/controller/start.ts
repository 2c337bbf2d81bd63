import type { InitRequest } from '../../shared/protocol/routes';
import { DocStore } from '../sync/storage/doc_store';
import { storedVersion } from '../sync/stored_form';
import { canBeShown, decideStart, type Registration, type StartRoad, type StoredStart } from './decide_start';
import { loadAll } from './full_load';
import { bringBackBoards, contentsInUse, maybeGetPulse, prepareUser } from './loaded_data';
import { longestRetryWaitMs } from './recovery';
import { register } from './registration';
import type { Session } from './session';

const longestRegistrationMs = 1200;

/** `ready` when the person's data is there; else why it is not. */
export type StartResult = 'ready' | Exclude<StartRoad['kind'], 'local' | 'full' | 'offline'>;
type OpenRoad = Extract<StartRoad, { channelId: string }>;

/** The road of a signed-in start, from the registration to the data in the collections. */
export async function startSession(session: Session, asked: InitRequest = {}): Promise<StartResult> {
  const stored = await session.during(readStored());
  // Meanwhile, since opening so many takes as long as the service needs to answer.
  const opened = Promise.all([session.outboundMessageManager.setupDatabase(), session.entityManager.setupDatabases()]);
  const isStored = canBeShown(stored, storedVersion());
  opened.then(() => isStored && session.entityManager.readDatabasesAhead()).catch(() => undefined);
  const registered = register(session);
  const answer = await (isStored ? answerSoon(session, registered) : registered);
  const road = decideStart(stored, answer, storedVersion());
  const { dbUpdateInProgress, fullLoadNeeded, lastSuccessfulInitVersion } = stored;
  console.log('CTRL: start', { road: road.kind, dbUpdateInProgress, fullLoadNeeded, lastSuccessfulInitVersion });
  if (!('channelId' in road)) return road.kind;

  if (road.kind === 'offline') void takeUpChannel(session, registered, road.channelId);
  await session.during(keepPair(road));
  void session.network.syncWithServerTime();
  // A full load brings all that came before the registration.
  const isNew = road.kind === 'full' && answer.kind === 'registered';
  session.inboundMessageManager.reset(isNew ? answer.sequenceNumber : road.sequenceNumber);
  session.inbound.lastTaken = road.sequenceNumber;
  session.inbound.lastMessage = await session.during(DocStore.get('lastMessage'));
  session.network.openStream(road.channelId);
  await session.during(opened);
  const { loss } = session.outboundMessageManager;
  // Before the first sign-in there was nothing to lose.
  if (loss && (stored.authUserId || loss.keptFile)) session.window.unsentLost(loss.keptFile);

  const isLoadOwed = await loadBy(session, road, stored, () => contentsInUse(session, asked, true));
  if (isLoadOwed === undefined) return 'unreachable';
  const { user } = session.entityManager;
  if (user) void DocStore.set('authUser', { ...user.attributes });
  void maybeGetPulse(session);
  if (isLoadOwed) session.recovery.request({ reason: 'LOAD_OWED', isRegistrationNeeded: road.kind === 'offline' });
  session.network.open(road.kind !== 'offline');
  void takePart(session);
  return 'ready';
}

/** The person's own data may still be on its way from the disk: the home is there before, and nothing else changes until then. */
async function takePart(session: Session): Promise<void> {
  await session.during(session.entityManager.whenWhole());
  if (!session.recovery.open()) session.inbound.open();
  bringBackBoards(session);
}

/** Nobody waits long for a service that is slow to answer when everything is here already. */
function answerSoon(session: Session, registered: Promise<Registration>): Promise<Registration> {
  return Promise.race([registered, session.wait(longestRegistrationMs).then(() => ({ kind: 'failed' }) as const)]);
}

/** The stored channel stays silent if the service has given this client another: it is asked until it answers. */
async function takeUpChannel(session: Session, registered: Promise<Registration>, channelId: string): Promise<void> {
  const clientId = session.service.getClientId();
  let answer = await registered;
  for (let waitMs = 1000; answer.kind === 'failed'; waitMs = Math.min(waitMs * 2, longestRetryWaitMs)) {
    await session.wait(waitMs);
    await session.network.whenAnswering();
    answer = await register(session);
  }
  if (answer.kind !== 'registered' || answer.channelId === channelId) return;
  // A reload may have registered anew meanwhile.
  if (session.service.getClientId() !== clientId) return;
  session.recovery.request({ reason: 'OTHER_CHANNEL', isRegistrationNeeded: true });
}

/** Fills the collections. Answers whether everything must still be loaded anew, and nothing when there is no data to show. */
async function loadBy(
  session: Session,
  road: OpenRoad,
  { authUserId }: StoredStart,
  wanted: () => InitRequest,
): Promise<boolean | undefined> {
  if (road.kind === 'full' && (await loadAll(session, wanted))) return false;
  const { entityManager } = session;
  // Without an owner, what the stores hold may be somebody else's.
  if (authUserId) {
    await session.during(entityManager.loadEntitiesFromDatabase());
    await session.during(bringBackUser(session, authUserId));
    if (prepareUser(session, authUserId)) {
      const count = await session.during(DocStore.get('undismissedNotificationCount'));
      entityManager.getCollection('NOTIFICATION').setUndismissedCount(count ?? 0);
      entityManager.showQueuedMessages();
      // Also a store that turned out to be damaged asks for it.
      return (await session.during(DocStore.get('fullLoadNeeded'))) === true;
    }
  }
  return road.kind === 'local' && (await loadAll(session, wanted)) ? false : undefined;
}

/** The file of people was lost, which also asks for a load of everything. Until the service answers, the rest can be used. */
async function bringBackUser({ entityManager }: Session, id: string): Promise<void> {
  if (entityManager.getCollection('USER').get(id)) return;
  const user = await DocStore.get('authUser');
  if (user?.['_id'] === id) entityManager.loadEntities({ data: { users: [user] } });
}

async function readStored(): Promise<StoredStart> {
  const [authUserId, channelId, sequenceNumber, lastSuccessfulInitVersion, dbUpdateInProgress, fullLoadNeeded] =
    await Promise.all([
      DocStore.get('authUserId'),
      DocStore.get('channelId'),
      DocStore.get('sequenceNumber'),
      DocStore.get('lastSuccessfulInitVersion'),
      DocStore.get('dbUpdateInProgress'),
      DocStore.get('fullLoadNeeded'),
    ]);
  return { authUserId, channelId, sequenceNumber, lastSuccessfulInitVersion, dbUpdateInProgress, fullLoadNeeded };
}

/** The mark stands before the pair: else a start that is interrupted here would trust the stores with the new channel. */
async function keepPair(road: OpenRoad): Promise<void> {
  if (road.kind === 'full' || road.isFullLoadNeeded) await DocStore.set('fullLoadNeeded', true);
  if (road.kind !== 'full') return;
  await DocStore.set('channelId', road.channelId);
  await DocStore.set('sequenceNumber', road.sequenceNumber);
}
