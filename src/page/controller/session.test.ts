/*
 * Runs whole sessions against a running test service and real local stores, and checks what
 * survives restarts, failed loads, lost connections and sign-outs. A typical test starts a
 * session, edits, waits until the service has answered, ends it, changes a mark or a store, and
 * starts a second session on the same stores. Marks such as `fullLoadNeeded` are set through
 * `DocStore` between the two. Failures are made by replacing single functions of the service or of
 * `hostBridge`, while a second client plays somebody else. A session has to be ended with its
 * writes carried through before the next one starts, since both use the same stores.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import type { StoreDocument, StorePart } from '../../shared/bridge/values';
import { updatePatch } from '../../shared/derive/change';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { AnswerOf } from '../../shared/protocol/routes';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import { serverNow, storeLocalServerTimeDifference } from '../base/server_time/server_time';
import { signUp, startRunningService } from '../sync/api/test_running_service';
import type { Service } from '../sync/api/service';
import type { ApiResult, Done, RequestHandle } from '../sync/service_types';
import { DocStore } from '../sync/storage/doc_store';
import { LocalStore } from '../sync/storage/local_store';
import { storedVersion } from '../sync/stored_form';
import { hasFilesOnTheWay, whileOnTheWay } from '../sync/upload/on_the_way';
import type { Session } from './session';
import { signOutLocally, writesEnded } from './sign_out';
import { startSession } from './start';
import { createSession, OtherClient } from './test_session';
import { keepCopyOfParted } from './unsafe_edits';

let service: Service;
let close: () => void;
/**
 * Holds the sessions made by `start`, also those that a test has ended itself, so that their
 * databases can be closed afterwards. A test that calls `createSession` directly has to end its
 * session on its own.
 */
const sessions: Session[] = [];

beforeEach(async () => {
  // Also for what still runs when a test has ended.
  console.log = () => undefined;
  // Goes back to normal with `restoreAllMocks`, whereas the plain assignment above stays in place
  // after the test.
  vi.spyOn(console, 'error').mockReturnValue();
  // Without the real stream, tests play its messages themselves by triggering
  // `pubnub_client/message`.
  conf.sync.usePubnub = false;
  ({ service, close } = await startRunningService());
  await signUp(service);
});
afterEach(async () => {
  // Empties the shared list while taking its contents, so the next test begins with none.
  const ended = sessions.splice(0);
  for (const session of ended) session.end();
  close();
  conf.sync.usePubnub = true;
  vi.restoreAllMocks();
  // The next test has stores of its own: a late write, or one that is tried again, would reach those.
  await writesEnded();
  // Comes last because the writes awaited above still need their databases open.
  for (const { entityManager } of ended) entityManager.closeDatabases();
});

async function start(): Promise<ReturnType<typeof createSession>> {
  const made = createSession(service);
  // Recorded before the start is awaited, so a session that fails to become ready is still ended
  // after the test.
  sessions.push(made.session);
  expect(await startSession(made.session)).toBe('ready');
  return made;
}

/** Ends as the program does when it is closed: all local writes are carried through. */
async function end(session: Session): Promise<void> {
  await session.entityManager.whenWritten();
  session.end();
  // A count of zero resolves at once. Otherwise the promise waits until `resolve`, which was
  // handed over as the callback, is called.
  await new Promise<void>((resolve) => DocStore.getDbUpdatesInProgress(resolve) === 0 && resolve());
}

/**
 * Projects of another type are left out, so a test can expect exactly the boards it has added. The
 * order is that of the collection, which is why some tests sort.
 */
const names = ({ entityManager }: Session): string[] =>
  entityManager
    .getCollection('PROJECT')
    .models.filter(({ attributes }) => attributes.type === 'NORMAL')
    .map((board) => board.get('name'));
const removeAll = (store: string): Promise<void> =>
  new Promise((resolve) => hostBridge.storeRemove(store, {}, () => resolve()));
const addBoard = (session: Session, name: string): string =>
  session.entityManager.addEntity({ entityType: 'PROJECT', attributes: { name } }).id;
const addTask = (session: Session, projectId: string | null = null): string =>
  session.entityManager.addEntity({ entityType: 'TASK', attributes: { name: 'Dig', projectId } }).id;
/** Takes in all that the service has to say, until nothing is open. */
const settled = ({ inbound, outboundMessageManager }: Session): Promise<void> =>
  vi.waitFor(
    async () => {
      // A queue that is not empty makes the expectation throw, and `waitFor` then runs the whole
      // callback again, fetching included. An edit made in answer to a message is therefore waited
      // for too.
      await inbound.getAndQueueMessages();
      expect(outboundMessageManager.messageQueue).toEqual([]);
    },
    { interval: 20 },
  );
/** The next calls of that name get this answer, as long as the answered function is not called. */
function answerWith(
  name: 'init' | 'status' | 'register' | 'sync' | 'getMessages' | 'getEntity' | 'getServerTime',
  result: ApiResult,
): () => void {
  const answer = (...given: unknown[]): { abort: () => void } => {
    const done = given.at(-1) as Done;
    // The answer comes in a microtask, so the caller already holds the request handle when `done`
    // runs, as with a real request. `done` is taken from the end because these functions differ in
    // the arguments before it.
    queueMicrotask(() => done(result));
    return { abort: () => undefined };
  };
  const spy = vi.spyOn(service.api, name).mockImplementation(answer as never);
  return () => spy.mockRestore();
}

it('takes over 150 unsent edits when everything is loaded anew', async () => {
  const { session: first } = await start();
  const board = addBoard(first, 'Garden');
  await settled(first);
  // From here on the tasks stay in the queue on disk, while the board is already known to the
  // service.
  first.network.setAppOffline();
  for (let n = 0; n < 150; n++) {
    first.entityManager.addEntity({ entityType: 'TASK', attributes: { name: `Bed ${n}`, projectId: board } });
  }
  await end(first);
  await DocStore.set('fullLoadNeeded', true);

  const { session } = await start();
  // Checked before anything is settled: the 150 tasks must come from the unsent edits. The same
  // number afterwards shows that sending them neither loses nor doubles one.
  expect(session.entityManager.getCollection('TASK')).toHaveLength(150);
  await settled(session);
  expect(session.entityManager.getCollection('TASK')).toHaveLength(150);
  expect(await DocStore.get('fullLoadNeeded')).toBe(false);
});

it('knows which edits a full load contains, also when the service tells their results in parts', async () => {
  const { session: first } = await start();
  await settled(first);
  // With the inbound side closed the edits still go out, but their results are not taken in. They
  // stay in the queue marked as sent, which is the state the next start has to resolve.
  await first.inbound.close();
  const ids: string[] = [];
  for (const name of ['Garden', 'House', 'Roof']) {
    ids.push(addBoard(first, name));
    const { messageQueue } = first.outboundMessageManager;
    // Waiting within the loop sends the boards one after another, so that there are several
    // results to tell in parts.
    await vi.waitFor(() => expect(messageQueue.every(({ sent }) => sent)).toBe(true));
  }
  await end(first);
  await DocStore.set('fullLoadNeeded', true);

  const { api } = service;
  // Bound before the spy is set. Looked up later, the name would lead to the replacement, which
  // would then call itself.
  const ask = api.getMessages.bind(api);
  vi.spyOn(api, 'getMessages').mockImplementation((range, done) =>
    ask(range, (result) => {
      const { messages = [] } = result.body ?? {};
      // Three messages become one with `more` set, and a single one is passed on with `more`
      // false. An empty answer goes through unchanged, so the asking comes to an end.
      const part = { messages: messages.slice(0, 1), more: messages.length > 1 };
      done?.(messages.length ? { ...result, body: part } : result);
    }),
  );
  const { session } = await start();
  // Nothing has been settled yet, so the start itself must have matched the edits with all the
  // parts. Had it read just the first part, two boards would still be queued.
  expect(session.outboundMessageManager.messageQueue).toEqual([]);
  expect(names(session)).toEqual(expect.arrayContaining(['Garden', 'House', 'Roof']));
  addTask(session, ids[0]);
  await settled(session);
});

it('asks for the results of accepted edits again when the service no longer keeps them', async () => {
  const { session: first } = await start();
  await settled(first);
  await first.inbound.close();
  addBoard(first, 'Garden');
  await vi.waitFor(() => expect(first.outboundMessageManager.messageQueue[0]?.sent).toBe(true));
  await end(first);
  await DocStore.set('fullLoadNeeded', true);
  // The edit was accepted, but its result can not be read during the start. It must stay queued
  // until the service can be asked again, and the board must end up there once, not twice.
  const restore = answerWith('getMessages', { status: 404 });
  const { session } = await start();
  restore();
  await settled(session);
  expect(names(session)).toEqual(['Garden']);
});

it('brings a category round thousands of branches to the service, and its undo', async () => {
  const { session } = await start();
  const { entityManager } = session;
  const paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
  const categoryMembers = Array.from({ length: 6000 }, (_, index) => `branch-${index}`);
  const attributes = { type: 'category', paperId, categoryMembers } as const;
  const category = entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes });
  await settled(session);
  expect(category.get('categoryMembers')).toEqual(categoryMembers);
  // Takes away 5999 of the 6000 members in one edit, so the undo is about as large as the
  // creation. Both have to leave the queue for `settled` to return.
  category.removeCategoryMembers(entityManager, categoryMembers.slice(1));
  await settled(session);
  expect(category.get('categoryMembers')).toEqual(['branch-0']);
});

it('is ready before the disk is, and says whose the stores are only once the old ones are empty', async () => {
  let goOn = (): void => undefined;
  const disk = new Promise<void>((resolve) => (goOn = resolve));
  const { storeRemove } = hostBridge;
  // Each removal waits for the promise, so the old stores can not be emptied before `goOn` is
  // called. `goOn` is already set here, as a promise runs its function at once.
  vi.spyOn(hostBridge, 'storeRemove').mockImplementation((...given) => void disk.then(() => storeRemove(...given)));
  const { session } = await start();
  expect(session.entityManager.user).toBeDefined();
  // A program that stopped at this point would leave stores whose old contents may still be there.
  // Without an `authUserId`, and with the update marked as in progress, they do not pass for those
  // of the new person.
  expect(await DocStore.get('authUserId')).toBeUndefined();
  expect(await DocStore.get('dbUpdateInProgress')).toBe(true);
  goOn();
  await end(session);
  expect(await DocStore.get('authUserId')).toBe(session.entityManager.user?.id);
  expect(await DocStore.get('dbUpdateInProgress')).toBe(false);
});

it('does not bring back a map that somebody has left since everything was loaded anew', async () => {
  const { session: first } = await start();
  const other = new OtherClient(service);
  await other.register();
  const paperId = await other.create('PAPER', {});
  await settled(first);
  // Opens the map, so that it is held in full and belongs to what a later full load has to bring
  // back.
  await first.entityManager.reloadEntity('PAPER', paperId);
  await end(first);
  await DocStore.set('fullLoadNeeded', true);
  const { session: second } = await start();
  const maps = second.entityManager.getCollection('PAPER');
  // The session is ready before the opened maps have been fetched again, hence the wait.
  await vi.waitFor(() => expect(maps.get(paperId)?.loaded).toBe(true));
  // Stands for leaving the map after it came back. If the list of opened maps from before the load
  // were still in use, the third start would name it again.
  maps.remove(maps.models);
  await end(second);
  const { session } = await start();
  expect(session.entityManager.idsHeldInFull('PAPER')).toEqual([]);
});

it('keeps the window open after a load of everything until the next start can know its boards', async () => {
  const { session: first } = await start();
  const board = addBoard(first, 'Garden');
  await settled(first);
  await first.entityManager.reloadEntity('PROJECT', board);
  await end(first);
  await DocStore.set('fullLoadNeeded', true);
  const { storeUpdate } = hostBridge;
  vi.spyOn(hostBridge, 'storeUpdate').mockImplementation((...given) => {
    // Only the write that names the loaded boards is slow. An end that did not wait for it would
    // return with the mark missing, and the next start would not know that the board was held in
    // full.
    const isMark = JSON.stringify(given[1]).includes('loadedProjectIds');
    setTimeout(() => storeUpdate(...given), isMark ? 100 : 0);
  });
  await end((await start()).session);
  expect(await DocStore.get('loadedProjectIds')).toContain(board);
});

it('does not take a new map for held in full when the load that brings it leaves its branches out', async () => {
  const { session: first } = await start();
  // The service has the map, and this client ends before it hears so.
  await first.inbound.close();
  const paperId = first.entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
  first.entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes: { type: 'node', paperId, text: 'Beds' } });
  const { outboundMessageManager } = first;
  await vi.waitFor(() => expect(outboundMessageManager.messageQueue.every(({ sent }) => sent)).toBe(true));
  await end(first);
  await DocStore.set('fullLoadNeeded', true);

  const { session } = await start();
  const { entityManager } = session;
  expect(entityManager.getCollection('PAPER').get(paperId)).toBeDefined();
  // The full load brings the map but not its branch. Since the map is not listed as held in full,
  // its missing branches are not mistaken for an empty map.
  expect(entityManager.getCollection('PAPER_ITEM')).toHaveLength(0);
  expect(entityManager.idsHeldInFull('PAPER')).toEqual([]);
});

it.each<[string, (opened: Record<string, string[]>) => unknown]>([
  ['an update', () => DocStore.set('lastSuccessfulInitVersion', 'an earlier one')],
  [
    'an end in the middle of storing',
    async (opened) => {
      // Rebuilds what an interrupted load leaves: the opened ids are set aside in `openedBefore`,
      // the lists of loaded boards are gone, and the branches are no longer on disk.
      await DocStore.set('openedBefore', opened);
      await Promise.all([DocStore.set('dbUpdateInProgress', true), DocStore.set('loadedPaperIds', null)]);
      await Promise.all([DocStore.set('loadedProjectBoardIds', null), removeAll('PAPER_ITEM')]);
    },
  ],
  [
    'an end before a load of everything has brought it back',
    async () => {
      await DocStore.set('fullLoadNeeded', true);
      // Lets a load of everything go through while the opened boards can not be fetched, and ends
      // the session in that state. What was opened then has to be remembered across one more
      // start.
      const restore = answerWith('getEntity', { status: 0 });
      await end((await start()).session);
      restore();
    },
  ],
  [
    'the loss of a store',
    async () => {
      // The store is emptied without a trace of its former ids, so these must come from the marks
      // kept outside it.
      await DocStore.set('fullLoadNeeded', true);
      await removeAll('PAPER');
    },
  ],
])('brings back all that was opened here after %s, with or without a connection at first', async (_what, happen) => {
  const { session: first } = await start();
  const other = new OtherClient(service);
  await other.register();
  const [paperId, projectBoardId] = [await other.create('PAPER', {}), await other.create('PROJECT_BOARD', {})];
  // The task lies in somebody else's project and is reached through the link of a branch. It shows
  // that bringing back a map includes what its branches point to.
  const entityId = await other.create('TASK', { projectId: await other.create('PROJECT', {}) });
  const linkedEntities = [{ entityId, entityType: 'TASK' }];
  await other.create('PAPER_ITEM', { type: 'node', importance: 1, paperId, linkedEntities });
  await other.create('PROJECT_BOARD_ITEM', { type: 'note', projectBoardId });
  await settled(first);
  for (const [type, id] of [
    ['PAPER', paperId],
    ['PROJECT_BOARD', projectBoardId],
  ] as const) {
    await first.entityManager.reloadEntity(type, id);
  }
  await end(first);
  // Looks at the contents as well as at `loaded`, because a board could carry that mark while its
  // items are missing.
  const isWhole = ({ entityManager }: Session): boolean =>
    entityManager.getCollection('PAPER').get(paperId)?.loaded === true &&
    entityManager.getCollection('PROJECT_BOARD').get(projectBoardId)?.loaded === true &&
    entityManager.getCollection('PAPER_ITEM').length === 1 &&
    entityManager.getCollection('PROJECT_BOARD_ITEM').length === 1 &&
    entityManager.getCollection('TASK').has(entityId);

  await happen({ PAPER: [paperId], PROJECT_BOARD: [projectBoardId] });
  // With both calls answered by status 0 the session starts from disk alone, and can not find the
  // service until the two are restored.
  const restore = [answerWith('register', { status: 0 }), answerWith('status', { status: 0 })];
  const { session: offline } = await start();
  // The map may be absent, or present and not loaded. Loaded is allowed exactly when its one
  // branch is there: with the branch store emptied the right side is false, so `loaded` must not
  // be true.
  const map = offline.entityManager.getCollection('PAPER').get(paperId);
  // Without its branches it must not pass for an empty one.
  expect(map?.loaded === true).toBe(
    map !== undefined && offline.entityManager.getCollection('PAPER_ITEM').length === 1,
  );
  for (const back of restore) back();
  await vi.waitFor(() => expect(isWhole(offline)).toBe(true), 5000);
  await end(offline);

  // The same event strikes again, now with the service there from the beginning. The first half
  // must have left everything whole for this to be a fair repetition.
  await happen({ PAPER: [paperId], PROJECT_BOARD: [projectBoardId] });
  const { session: online } = await start();
  await vi.waitFor(() => expect(isWhole(online)).toBe(true), 5000);
});

it('shows what it has when the full load fails, and catches up with it as soon as it can', async () => {
  const { session: first } = await start();
  const board = addBoard(first, 'Garden');
  await settled(first);
  await end(first);
  const other = new OtherClient(service);
  await other.register();
  await other.update('PROJECT', board, [updatePatch('name', 'Orchard')]);
  await DocStore.set('fullLoadNeeded', true);
  // Fails the load although the service is otherwise there. The start still has to be ready, with
  // the older name from the disk.
  const restore = answerWith('init', { status: 500 });

  const { session } = await start();
  expect(names(session)).toEqual(['Garden']);
  // The mark has to outlast the failed attempt. Cleared too early, an end at this point would
  // leave the old data without a reason to load anew.
  expect(await DocStore.get('fullLoadNeeded')).toBe(true);
  restore();
  await vi.waitFor(() => expect(names(session)).toEqual(['Orchard']));
});

it.each([
  ['storeLoad', 'PROJECT'],
  ['storeRead', 'PROJECT'],
  ['storeRead', 'TASK'],
] as const)('loads everything anew when %s meets a damaged store of the kind %s', async (operation, kind) => {
  const { session: first } = await start();
  addBoard(first, 'Garden');
  addTask(first);
  await settled(first);
  await end(first);
  // Taken before the spy is set, so that calls for other kinds reach the real function.
  const carryOut: (...given: unknown[]) => void = hostBridge[operation].bind(hostBridge) as never;
  const damage = vi.spyOn(hostBridge, operation).mockImplementation((...given: unknown[]) => {
    if (given[0] !== kind) return carryOut(...given);
    // The spy has to go before the store is emptied. When the operation is `storeLoad`, the call
    // in the next step would otherwise come back into this function for the same kind, again and
    // again. It also makes the damage strike once.
    damage.mockRestore();
    // As the main process does: the store begins anew.
    hostBridge.storeLoad(kind, () => hostBridge.storeRemove(kind, {}, () => undefined));
    (given.at(-1) as (failure: Error) => void)(new Error('malformed'));
  });

  const { session, reloads } = await start();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  // All edits had been settled before the damage, so the service can supply both the board and the
  // task, whichever store was lost.
  expect(names(session)).toEqual(['Garden']);
  expect(session.entityManager.getCollection('TASK')).toHaveLength(1);
  expect(await DocStore.get('fullLoadNeeded')).toBe(false);
});

it.each(['storeInsert', 'storeUpdate'] as const)(
  'loads everything at the next start when %s meets a damaged store',
  async (operation) => {
    const { session: first } = await start();
    const id = addBoard(first, 'Garden');
    addBoard(first, 'Field');
    await settled(first);
    const carryOut: (...given: unknown[]) => void = hostBridge[operation].bind(hostBridge) as never;
    const damage = vi.spyOn(hostBridge, operation).mockImplementation((...given: unknown[]) => {
      if (given[0] !== 'PROJECT') return carryOut(...given);
      // Restored first, so the failure happens once and later writes of the same session go to a
      // store that has been emptied.
      damage.mockRestore();
      hostBridge.storeRemove('PROJECT', {}, () => undefined);
      (given.at(-1) as (failure: Error) => void)(new Error('database disk image is malformed'));
    });
    // An insert needs a new board to be raised at all, whereas the renaming below makes an update
    // in both cases.
    if (operation === 'storeInsert') addBoard(first, 'Orchard');
    const entity = first.entityManager.getCollection('PROJECT').get(id);
    if (entity) first.entityManager.updateEntity({ entity, patches: [updatePatch('name', 'Meadow')] });
    await settled(first);
    await end(first);
    // Taken from memory after the failure: Field and Meadow for an update, and Orchard as well for
    // an insert. The next start has to show the same, though the disk has lost part of it.
    const expected = names(first).toSorted();

    const { session } = await start();
    await vi.waitFor(() => expect(names(session).toSorted()).toEqual(expected));
  },
);

describe('while the tasks are still on their way from the disk', () => {
  let arrive: () => void;
  // A variable, so that a test can change how the parts are read after the session has started.
  let read: (part: StorePart) => StoreDocument[];
  let board: string;

  async function startWithoutTasks(): Promise<ReturnType<typeof createSession>> {
    const { session: first } = await start();
    board = addBoard(first, 'Garden');
    // Odd numbers go to the board and even ones to no project, which makes ten of each. The counts
    // of ten in the tests below rest on this.
    for (let n = 0; n < 20; n++) addTask(first, n % 2 ? board : null);
    await settled(first);
    await end(first);
    const arrival = new Promise<void>((resolve) => (arrive = resolve));
    read = (part) => part.read();
    const { storeRead } = hostBridge;
    vi.spyOn(hostBridge, 'storeRead').mockImplementation((name, done) =>
      storeRead(name, (failure, parts) => {
        // Only the tasks are held back, by a promise that `arrive` resolves. Reading them is still
        // possible before that, as `read` does not wait for the arrival.
        const late = parts?.map((part): StorePart => ({ arrived: () => arrival, read: () => read(part) }));
        done(failure, name === 'TASK' ? late : parts);
      }),
    );
    return start();
  }

  it('takes no message and sends no edit', async () => {
    const { session } = await startWithoutTasks();
    const sync = vi.spyOn(service.api, 'sync');
    const other = new OtherClient(service);
    await other.register();
    await other.update('PROJECT', board, [updatePatch('name', 'Orchard')]);
    await other.create('PROJECT', { name: 'Field' });
    // Drops the calls counted so far, so that what follows is judged by the later ones alone.
    sync.mockClear();
    addBoard(session, 'Meadow');
    session.inbound.processInboundMessages();
    await session.inbound.getAndQueueMessages();
    await session.wait(100);
    // The session's own board shows at once, since an edit is applied locally first. The new name
    // and the board of the other client must wait, even though fetching and processing were both
    // asked for.
    expect(names(session)).toEqual(['Garden', 'Meadow']);
    expect(sync).not.toHaveBeenCalled();
    arrive();
    await settled(session);
    await vi.waitFor(() => expect(names(session).toSorted()).toEqual(['Field', 'Meadow', 'Orchard']));
  });

  it('has them for whoever asks: with a board go all its tasks, here and at the service', async () => {
    const { session } = await startWithoutTasks();
    const entity = session.entityManager.getCollection('PROJECT').get(board);
    if (entity) session.entityManager.updateEntity({ entity, patches: [updatePatch('deleted', true)] });
    // `arrive` has not been called yet, so the tasks were read because somebody asked for them. Of
    // the twenty, the ten on the deleted board are gone.
    expect(session.entityManager.getCollection('TASK')).toHaveLength(10);
    arrive();
    await settled(session);
    await end(session);
    // Takes away the delayed reading, so the next start reads the tasks in the ordinary way.
    vi.restoreAllMocks();
    const { session: next } = await start();
    await settled(next);
    expect(next.entityManager.getCollection('TASK')).toHaveLength(10);
  });

  it('loads everything anew when some of them can not be read', async () => {
    const { session, reloads } = await startWithoutTasks();
    // The parts look up `read` when they are used, so this also reaches those already handed to
    // the running session.
    read = () => {
      throw new SyntaxError('no JSON');
    };
    arrive();
    await vi.waitFor(() => expect(reloads()).toBe(1));
    // Nobody has opened the board, whose tasks come when somebody does.
    expect(session.entityManager.getCollection('TASK')).toHaveLength(10);
  });
});

it('begins with what was stored under an earlier edition, and loads everything anew once', async () => {
  const { session: first } = await start();
  addBoard(first, 'Garden');
  await settled(first);
  await end(first);
  await DocStore.set('lastSuccessfulInitVersion', conf.source.version);
  const { session, reloads } = await start();
  // The stored boards show before any reload has happened. The reload follows on its own, and
  // afterwards the mark has to equal `storedVersion()`, or each later start would load anew.
  expect([names(session), reloads()]).toEqual([['Garden'], 0]);
  await vi.waitFor(() => expect(reloads()).toBe(1));
  await end(session);
  expect(await DocStore.get('lastSuccessfulInitVersion')).toBe(storedVersion());
});

it('has nothing to show when the first load of a person fails', async () => {
  const restore = answerWith('init', { status: 0 });
  const { session } = createSession(service);
  // Nothing is stored for this person yet, so unlike a failed load over existing data there is
  // nothing to fall back on.
  expect(await startSession(session)).toBe('unreachable');
  session.end();
  restore();
  expect(names((await start()).session)).toEqual([]);
});

it('makes one reload of many failures at once', async () => {
  const { session, reloads } = await start();
  addBoard(session, 'Garden');
  await settled(session);
  const init = vi.spyOn(service.api, 'init');
  // Six requests are made without a pause, five here and one below. They have to be merged into
  // one load, which the count of `init` shows.
  for (let n = 0; n < 5; n++) session.reInit();
  session.recovery.request({ reason: 'GAP' });
  await vi.waitFor(() => expect(reloads()).toBe(1));
  expect(init).toHaveBeenCalledOnce();
  expect(names(session)).toEqual(['Garden']);
});

it.each([
  ['lacks the last message', []],
  ['has told something else since', [{ _id: 'other' }]],
])('replaces nothing before a copy was made when the service was put back and %s', async (_what, messages) => {
  const { session, reloads } = await start();
  addBoard(session, 'Garden');
  await settled(session);
  const load = vi.spyOn(service.api, 'init');
  // The answer does not contain the message this client took last, so its data and those of the
  // service have parted.
  const restore = answerWith('getMessages', { status: 200, body: { messages } } as ApiResult);
  const told = vi.spyOn(Alert, 'error').mockReturnValue();
  // Makes the copy fail as well. The person is told once, and the load still goes on after that.
  const storeCopyAside: HostBridge['storeCopyAside'] = (done) => done(new Error('The disk is full'));
  Object.assign(hostBridge, { storeCopyAside });
  // From the moment a copy is asked for, the real messages are answered again. The load that ran
  // into the difference is given up and a second one succeeds, which makes two calls of `init` for
  // one reload.
  vi.spyOn(session.window, 'setAside').mockImplementationOnce(() => {
    restore();
    return keepCopyOfParted();
  });
  await session.inbound.catchUp();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  expect(told).toHaveBeenCalledOnce();
  // What the first brought was not taken.
  expect(load).toHaveBeenCalledTimes(2);
});

it('tries a reload again that fails in the middle', async () => {
  const { session, reloads } = await start();
  // Breaks off the first attempt after the session has already begun to take in data. The mark is
  // false at the end only if a later attempt was completed.
  vi.spyOn(session.entityManager, 'updateEntities').mockImplementationOnce(() => {
    throw new Error('A view never comes to rest');
  });
  session.reInit();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  expect(await DocStore.get('fullLoadNeeded')).toBe(false);
});

it('goes on with a new identity when the service has forgotten this client', async () => {
  const { session, reloads } = await start();
  const formerId = service.getClientId();
  // The edit is refused because of the client, not because of its contents, so it has to stay
  // queued and go out under the new identity.
  const restore = answerWith('sync', { status: 400, body: { error: { code: 'CLIENT_NOT_REGISTERED' } } });
  addBoard(session, 'Garden');
  await vi.waitFor(() => expect(service.api.sync).toHaveBeenCalled());
  restore();
  session.recovery.request({ reason: 'CLIENT_NOT_REGISTERED_ERROR', isRegistrationNeeded: true });
  await vi.waitFor(() => expect(reloads()).toBe(1));
  expect(service.getClientId()).not.toBe(formerId);
  await settled(session);
  expect(names(session)).toEqual(['Garden']);
});

it.each(['slow to give it', 'not heard when it gave it'])(
  'takes up its new channel when the service was %s',
  async (how) => {
    const { session: first } = await start();
    await end(first);
    await DocStore.set('channelId', 'former');
    const register = service.api.register.bind(service.api);
    // Replaces one call only, so a second attempt reaches the service. In the second case the
    // service does register the client, but the session hears status 0 and has to ask again.
    vi.spyOn(service.api, 'register').mockImplementationOnce((done) => {
      if (how === 'slow to give it') setTimeout(() => register(done), 1500);
      else register(() => done?.({ status: 0 }));
      return { abort: () => undefined };
    });
    await start();
    // The start did not wait for the registration: the session is ready while the old channel is
    // still stored.
    expect(await DocStore.get('channelId')).toBe('former');
    await vi.waitFor(async () => expect(await DocStore.get('channelId')).not.toBe('former'));
  },
);

it('goes offline when nothing answers, and online again, in step with its clock, once the service is there', async () => {
  const { session } = await start();
  const time: ApiResult<AnswerOf<'getServerTime'>> = { status: 200, body: { serverTime: '2030-01-01T00:00:00.000Z' } };
  answerWith('getServerTime', time);
  // The difference to the server's clock is shared by the whole module. Left at the year 2030, it
  // would shift the time in the tests that follow.
  onTestFinished(() => storeLocalServerTimeDifference(0));
  const heard: string[] = [];
  Events.on('app:network', (state) => heard.push(state), session);
  Events.on('network:renewed', () => heard.push('renewed'), session);
  const restore = answerWith('sync', { status: 0 });
  addBoard(session, 'Garden');
  await vi.waitFor(() => expect(heard).toEqual(['offline']));
  restore();
  // The order matters: `renewed` comes before `online`, so listeners to the second can count on a
  // renewed connection. Being offline is told once, however many requests have failed.
  await vi.waitFor(() => expect(heard).toEqual(['offline', 'renewed', 'online']));
  await vi.waitFor(() => expect(serverNow()).toMatch(/^2030-01-01T00/));
  await settled(session);
  Events.off(undefined, undefined, session);
});

it('asks for the service soon after a connection that was good for long, also when it was told again that it is online', async () => {
  const { session } = await start();
  const wait = vi.spyOn(session, 'wait');
  session.network.setAppOffline();
  await vi.waitFor(() => expect(session.network.isOnline).toBe(true), { timeout: 5000 });
  // Only the date is replaced, so timers go on in real time. The connection now looks more than 31
  // seconds old without the test having to wait for it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31_000 });
  onTestFinished(() => void vi.useRealTimers());
  session.network.setAppOnline();
  session.network.setAppOffline();
  // Both waits last a second. The second would be longer if the repeated `setAppOnline` had made
  // the connection look new, and the earlier failure still counted.
  expect(wait.mock.calls).toEqual([[1000], [1000]]);
});

it('sends again after a sleep what hangs, past all the connections that have died meanwhile', async () => {
  const { session } = await start();
  await settled(session);
  // Gives back a handle and does not call `done`, which is how a request on a dead connection
  // behaves: no answer and no error.
  const isSilent = (): RequestHandle => ({ abort: () => undefined });
  const sync = vi.spyOn(service.api, 'sync').mockImplementationOnce(isSilent);
  const status = vi.spyOn(service.api, 'status');
  // Five questions for the status go unanswered one after another, and the sixth reaches the
  // service. Waking up must lead past all of them within the time that `settled` allows.
  for (let connection = 0; connection < 5; connection++) status.mockImplementationOnce(isSilent);
  const renewed = vi.fn<() => void>();
  Events.once('network:renewed', renewed);
  addBoard(session, 'Garden');
  await vi.waitFor(() => expect(sync).toHaveBeenCalledOnce());
  Events.trigger('computer:woke');
  await settled(session);
  expect([renewed.mock.calls.length, session.network.isOnline]).toEqual([1, true]);
});

it('tells without a connection that some data can not be shown, and shows it once the service answers', async () => {
  const { session: first } = await start();
  addBoard(first, 'Garden');
  await settled(first);
  await end(first);
  const { storeRead } = hostBridge;
  // Fails at each reading until it is restored, so the boards can not be had from disk, and
  // without a registration not from the service either.
  const damage = vi.spyOn(hostBridge, 'storeRead').mockImplementation((name, done) => {
    if (name === 'PROJECT') done(new Error('database disk image is malformed'));
    else storeRead(name, done);
  });
  const restore = answerWith('register', { status: 0 });
  const { session, missing } = await start();
  await vi.waitFor(() => expect(missing()).toBe(1));
  expect(names(session)).toEqual([]);
  damage.mockRestore();
  restore();
  await vi.waitFor(() => expect(names(session)).toEqual(['Garden']));
  // Once the data is there the lack is over, and it was not told a second time on the way.
  expect([missing(), session.entityManager.lacksRecords]).toEqual([1, false]);
});

it('shows all else without a connection when the file of people was lost', async () => {
  const { session: first } = await start();
  addBoard(first, 'Garden');
  await settled(first);
  await end(first);
  // The person's own record is gone as well, so the session has to start without it. The boards
  // lie in another store and are still whole.
  await new LocalStore('USER').remove({});
  answerWith('register', { status: 0 });
  const { session } = await start();
  expect(names(session)).toEqual(['Garden']);
});

it('takes what others have changed at once when it is told again that it is online', async () => {
  const { session } = await start();
  await settled(session);
  const other = new OtherClient(service);
  await other.register();
  const board = await other.create('PROJECT', { name: 'Garden' });
  // The session is online already, so this changes no state, yet it must make it ask for messages.
  // The test does not fetch them itself, as that would hide whether the call did.
  session.network.setAppOnline();
  await vi.waitFor(() => expect(session.entityManager.getCollection('PROJECT').get(board)).toBeDefined());
});

it('loads everything anew when a change of somebody else was lost on the way', async () => {
  const { session, reloads } = await start();
  const board = addBoard(session, 'Garden');
  await settled(session);
  const other = new OtherClient(service);
  await other.register();
  await other.update(
    'PROJECT',
    board,
    new PatchBuilder().rewrite('description', 'Behind the house', null).getPatches(),
  );
  // As if these had been taken.
  const taken = session.inboundMessageManager.sequenceNumber + 2;
  // Moves the counter forward, so the change of the description is not asked for again. The rename
  // that follows has the expected number but builds on a state this client does not have, and this
  // is what must bring on the reload.
  session.inboundMessageManager.reset(taken);
  await other.update('PROJECT', board, [updatePatch('name', 'Orchard')]);
  await session.inbound.getAndQueueMessages();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  const { name, description } = session.entityManager.getCollection('PROJECT').get(board)?.attributes ?? {};
  // The description was lost on the way, so it can only have come with the reload.
  expect([name, description]).toEqual(['Orchard', 'Behind the house']);
});

it('fetches the categories around a new one on a board that was never opened, also over a bad connection', async () => {
  const { session: first } = await start();
  const projectId = addBoard(first, 'Garden');
  const addGroup = (parentId: string | null): string =>
    first.entityManager.addEntity({ entityType: 'GROUP', attributes: { name: 'Bed', projectId, parentId } }).id;
  const outer = addGroup(null);
  const middle = addGroup(outer);
  await settled(first);
  await end(first);
  await DocStore.set('fullLoadNeeded', true);
  const { session } = await start();
  const groups = session.entityManager.getCollection('GROUP');
  // The board was added but not opened through `reloadEntity`, so the full load leaves its
  // categories out.
  expect(groups).toHaveLength(0);

  const other = new OtherClient(service);
  await other.register();
  // The first attempt to fetch the surroundings fails. After that the chain has to be followed
  // upwards: the new category names `middle` as its parent, and `middle` names `outer`.
  const restore = answerWith('getEntity', { status: 0 });
  const asked = vi.spyOn(service.api, 'getEntity');
  const inner = await other.create('GROUP', { name: 'Roses', projectId, parentId: middle });
  await session.inbound.getAndQueueMessages();
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  restore();
  await vi.waitFor(() =>
    expect(groups.models.map(({ id }) => id).toSorted()).toEqual([outer, middle, inner].toSorted()),
  );
});

it('fetches the category of a task that is brought back after everything was loaded anew', async () => {
  const { session, reloads } = await start();
  const { entityManager } = session;
  const projectId = addBoard(session, 'Garden');
  const groupId = entityManager.addEntity({ entityType: 'GROUP', attributes: { name: 'Bed', projectId } }).id;
  const entity = entityManager.addEntity({ entityType: 'TASK', attributes: { name: 'Dig', projectId, groupId } });
  entityManager.updateEntity({ entity, patches: [updatePatch('deleted', true)] });
  await settled(session);
  session.reInit();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  const groups = entityManager.getCollection('GROUP');
  // The deleted task was the only one in this category on a board that is not open, so the reload
  // has dropped the category.
  expect(groups).toHaveLength(0);

  // Uses the object from before the reload. Its `groupId` still points to a category that is no
  // longer here, which has to be fetched by that id.
  entityManager.updateEntity({ entity, patches: [updatePatch('deleted', false)] });
  await settled(session);
  await vi.waitFor(() => expect(groups.get(groupId)?.get('name')).toBe('Bed'));
});

it('fetches somebody who joins a team, of whom it has only the name', async () => {
  const { session } = await start();
  const { entityManager, inboundMessageManager } = session;
  const { id } = entityManager.addEntity({ entityType: 'USER_GROUP', attributes: { name: 'Gardeners', members: [] } });
  await settled(session);
  const bob = { _id: 'bob', version: 1, fullname: 'Bob', email: '' };
  // Bob is known here by his name alone, with an empty address. Being in the collection must
  // therefore not be enough to skip the fetching.
  entityManager.loadEntities({ data: { users: [bob] } });
  const body: object = { user: { ...bob, email: 'bob@example.org' } };
  answerWith('getEntity', { status: 200, body });
  const member = { userId: 'bob', addedBy: '', addedAt: serverNow() };
  Events.trigger('pubnub_client/message', {
    _id: 'message',
    type: 'UPDATE_ENTITY',
    timestamp: serverNow(),
    sequenceNumber: inboundMessageManager.getExpectedSequenceNumber(),
    data: { type: 'USER_GROUP', id, patches: new PatchBuilder().add('members', member).getPatches() },
  });
  const users = entityManager.getCollection('USER');
  await vi.waitFor(() => expect(users.get('bob')?.get('email')).toBe('bob@example.org'));
});

it('shows at once what comes together over the stream', async () => {
  const { session } = await start();
  const { entityManager, inboundMessageManager } = session;
  const boards = Array.from({ length: 40 }, () => addBoard(session, 'Garden'));
  await settled(session);
  let now = Date.now();
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now);
  onTestFinished(() => clock.mockRestore());
  // To take in each of them needs a millisecond.
  entityManager.getCollection('PROJECT').on('change:name', () => now++);
  // What came before has been dealt with.
  await session.inbound.close();
  session.inbound.open();
  const seen: string[][] = [];
  entityManager.getCollection('PROJECT').on('settled', () => void seen.push(names(session)));
  const next = inboundMessageManager.getExpectedSequenceNumber();
  for (const [index, id] of boards.entries()) {
    Events.trigger('pubnub_client/message', {
      _id: `message-${index}`,
      type: 'UPDATE_ENTITY',
      timestamp: serverNow(),
      sequenceNumber: next + index,
      data: { type: 'PROJECT', id, patches: [updatePatch('name', `Plot ${index}`)] },
    });
    // As a browser does between two events of one piece of the stream.
    await new Promise<void>((resolve) => process.nextTick(resolve));
  }
  await vi.waitFor(() => expect(seen).toEqual([boards.map((_, index) => `Plot ${index}`)]));
});

it.each(['register', 'init'] as const)('does nothing more once it has ended during %s', async (name) => {
  const { session } = createSession(service);
  const asked = vi.spyOn(service.api, 'call');
  const { api } = service;
  const ask = api[name].bind(api) as (...given: unknown[]) => RequestHandle;
  const hasAsked = new Promise<void>((resolve) => {
    const askAndTell = (...given: unknown[]): RequestHandle => {
      resolve();
      return ask(...given);
    };
    vi.spyOn(api, name).mockImplementation(askAndTell as never);
  });
  const hasStarted = vi.fn<() => void>();
  void startSession(session).then(hasStarted);
  await hasAsked;
  session.end();
  const count = asked.mock.calls.length;
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(asked).toHaveBeenCalledTimes(count);
  expect(hasStarted).not.toHaveBeenCalled();
  expect(await DocStore.get('authUserId')).toBeUndefined();
});

it('keeps what a run still changes after the sign-out from whoever comes next', async () => {
  const { session } = await start();
  addBoard(session, 'Garden');
  await settled(session);
  session.end();
  await signOutLocally({ service, session, keepsUnsentMessages: false });
  addBoard(session, 'Orchard');
  await session.entityManager.whenWritten();
  for (const name of ['PROJECT', 'OUTBOUND_MESSAGES']) expect(await new LocalStore(name).find()).toEqual([]);
});

it('leaves a file on its way while everything is loaded anew, and ends it with the sign-in', async () => {
  const { session, reloads } = await start();
  const follow = vi.fn();
  void whileOnTheWay((signal) => new Promise((end) => signal.addEventListener('abort', end))).then(follow);
  session.reInit();
  await vi.waitFor(() => expect(reloads()).toBe(1));
  expect(hasFilesOnTheWay()).toBe(true);
  session.end();
  expect(hasFilesOnTheWay()).toBe(false);
  await writesEnded();
  expect(follow).not.toHaveBeenCalled();
});

it('keeps unsent edits for the next sign-in when nobody has asked for the sign-out', async () => {
  const { session } = await start();
  await settled(session);
  session.network.setAppOffline();
  addBoard(session, 'Garden');
  session.end();
  await signOutLocally({ service, session, keepsUnsentMessages: true });
  expect(await new LocalStore('OUTBOUND_MESSAGES').find()).toHaveLength(1);
});

it('hands back what was written offline for a board that the service refuses', async () => {
  const { session, refused } = await start();
  const { entityManager } = session;
  const paperId = entityManager.addEntity({ entityType: 'PAPER', attributes: { name: 'Garden' } }).id;
  await settled(session);
  session.network.setAppOffline();
  const write = (text: string, map: string): string =>
    entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes: { text, paperId: map, type: 'floatingidea' } }).id;
  const [taken, lost] = [write('Roses', paperId), write('Tulips', 'a-map-of-somebody-else')];
  session.network.setAppOnline();
  await settled(session);
  expect(entityManager.getCollection('PAPER_ITEM').get(taken)?.get('text')).toBe('Roses');
  expect(entityManager.getCollection('PAPER_ITEM').get(lost)).toBeUndefined();
  expect(refused.map(({ message }) => message.data)).toMatchObject([{ attributes: { text: 'Tulips' } }]);
});
