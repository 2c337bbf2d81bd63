/*
 * Measures how the entity manager copes with 50,000 tasks and reports the figures beside their
 * limits: loading, single edits, a backlog of server messages and a restart with a full queue. The
 * first three tests share the client that the setup has filled, and the edits and the messages
 * touch separate ranges of its tasks. The restart test builds its own client on an empty bridge.
 * Two of the figures are not durations of the work but the longest time for which it kept the page
 * from doing anything else.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { report } from '../../../tools/bench/figure';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { nextTurn } from './slices';
import { MemoryBridge } from './storage/memory_bridge';
import { startTestClient, type TestClient } from './test_client';

const entityCount = 50_000;
const longestHoldMs = 50;

/** Tasks as people have them. The real stores hand them over in parts that are read in a few milliseconds each. */
class FilledBridge extends MemoryBridge {
  /**
   * The number before the dash scatters the ids, so their order as text is not the order of the
   * list: index 1 gives 15-1, index 2 gives 14-2. There are 40 boards of 1,250 tasks each, and as
   * 40 divides 200, each board has five groups of its own. Two tasks in three carry a tag.
   */
  readonly #tasks = Array.from({ length: entityCount }, (_, index) => ({
    _id: `${(index * 7919) % 16}-${index}`,
    version: 4,
    createdAt: '2026-01-05T08:00:00.000Z',
    name: `Task ${index}`,
    tags: index % 3 ? ['home'] : [],
    assigned: [{ userId: 'user-1', byUserId: 'user-2', addedAt: '2026-01-05T08:00:00.000Z' }],
    projectId: `board-${index % 40}`,
    groupId: `group-${index % 200}`,
    projectListPosition: index,
  }));

  /**
   * Answers in a later turn through the timer, not within the call, and hands over the whole list
   * at once. Stores other than that of the tasks count as empty.
   */
  override storeFind: MemoryBridge['storeFind'] = (name, _query, done) => {
    setTimeout(() => done(null, name === 'TASK' ? this.#tasks : []), 0);
  };
}

/** Runs something and tells how long it took, and the longest time in which nothing else could run. */
async function watched(run: () => Promise<void>): Promise<{ totalMs: number; holdMs: number }> {
  let holdMs = 0;
  let last = performance.now();
  let isRunning = true;
  // Each pass gives way for one turn and then notes how long it took to get the next one. If the
  // work runs 80 ms without a pause, the gap between two passes is at least 80 ms, and that
  // becomes the hold.
  const watch = (async (): Promise<void> => {
    while (isRunning) {
      await nextTurn();
      holdMs = Math.max(holdMs, performance.now() - last);
      last = performance.now();
    }
  })();
  const start = performance.now();
  await run();
  const totalMs = performance.now() - start;
  // The flag has to fall before the wait below, or the loop would never end. The pass that is
  // still waiting then completes and counts the last stretch of the work too.
  isRunning = false;
  await watch;
  return { totalMs, holdMs };
}

let client: TestClient;
let loading: { totalMs: number; holdMs: number };

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // The first run only warms up.
  for (let run = 0; run < 2; run++) {
    // A new client for each run, so that the second load also starts with empty collections. The
    // tests see the client and the figures of the second run, which overwrite those of the first.
    client = await startTestClient(new FilledBridge());
    loading = await watched(() => client.entityManager.loadEntitiesFromDatabase());
  }
});

const print = (...args: Parameters<typeof report>): void => {
  // The setup has silenced the console, so it is opened for the report and silenced again
  // afterwards.
  vi.mocked(console.log).mockRestore();
  report(...args);
  vi.spyOn(console, 'log').mockReturnValue();
};

test('a start from the local stores', () => {
  expect(client.entityManager.getCollection('TASK').length).toBe(entityCount);
  print({ name: '50,000 stored entities in their collections', value: loading.totalMs, unit: 'ms', limit: 1500 });
  print({
    name: 'longest hold of the page while loading them',
    value: loading.holdMs,
    unit: 'ms',
    limit: longestHoldMs,
  });
});

test('one edit', async () => {
  const { entityManager, outbound } = client;
  const tasks = entityManager.getCollection('TASK').models.slice(0, 2000);
  const start = performance.now();
  for (const [index, entity] of tasks.entries()) {
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update('name', `New ${index}`).getPatches() });
  }
  // The mean over 2,000 edits. The clock stops before the wait for the writes, so what is still
  // under way by then is not in the figure.
  const value = (performance.now() - start) / tasks.length;
  expect(outbound.messageQueue).toHaveLength(tasks.length);
  await entityManager.whenWritten();
  print({ name: 'one edit among 50,000 entities (patch, events, queue, store)', value, unit: 'ms', limit: 1 });
  // Confirms all the edits, so that none of them is still waiting for an answer when the next test
  // applies its messages.
  entityManager.finishMessages(outbound.messageQueue.map(({ _id }) => ({ messageId: _id, status: 200 })));
});

test('a backlog of server messages', async () => {
  const { entityManager } = client;
  // These tasks were not touched by the edits above, which took the first 2,000. They are stored
  // with version 4, so the messages with version 5 follow without a gap.
  const tasks = entityManager.getCollection('TASK').models.slice(10_000, 20_000);
  const messages = tasks.map(({ id }, index): Extract<ServerMessageRecord, { type: 'UPDATE_ENTITY' }> => ({
    _id: `s${index}`,
    type: 'UPDATE_ENTITY',
    timestamp: '2026-01-05T08:00:00.000Z',
    sequenceNumber: index + 1,
    userId: 'user-2',
    data: { type: 'TASK', id, version: 5, patches: new PatchBuilder().update('name', `Theirs ${index}`).getPatches() },
  }));
  const { totalMs, holdMs } = await watched(async () => {
    for (const [index, message] of messages.entries()) {
      entityManager.applyServerMessage(message);
      // Gives way after the messages with index 99, 199 and so on. Without these pauses the whole
      // backlog would be a single hold.
      if (index % 100 === 99) await nextTurn();
    }
    await entityManager.saveRun(messages.length);
  });
  expect(tasks.at(-1)?.get('name')).toBe('Theirs 9999');
  print({ name: '10,000 waiting server messages, with their way to disk', value: totalMs, unit: 'ms', limit: 3000 });
  print({ name: 'longest hold of the page while applying them', value: holdMs, unit: 'ms', limit: longestHoldMs });
});

test('10,000 queued edits over a restart', async () => {
  const bridge = new MemoryBridge();
  const { entityManager } = await startTestClient(bridge);
  const entity = entityManager.addEntity({ entityType: 'TASK', attributes: { _id: 't1' } });
  // Starts at 1 because the creation above is the first message: with 9,999 renames the queue
  // holds 10,000, and the last name is 9999.
  for (let index = 1; index < 10_000; index++) {
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update('name', `${index}`).getPatches() });
  }
  await entityManager.whenWritten();
  const start = performance.now();
  const restarted = await startTestClient(bridge);
  restarted.entityManager.showQueuedMessages();
  const value = performance.now() - start;
  const { messageQueue } = restarted.outbound;
  // The numbers must run from 1 without a gap or a repetition, in the order of the queue that was
  // read back.
  expect(messageQueue.map(({ queueNumber }) => queueNumber)).toEqual(messageQueue.map((_, index) => index + 1));
  expect(restarted.entityManager.getCollection('TASK').get('t1')?.get('name')).toBe('9999');
  print({ name: '10,000 queued edits read and shown again after a restart', value, unit: 'ms', limit: 1000 });
});
