import { expect, test, vi } from 'vitest';
import { report } from '../../../tools/bench/figure';
import { updatePatch } from '../../shared/derive/change';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import { conf } from '../base/conf';
import { signUp, startRunningService } from '../sync/api/test_running_service';
import { nextTurn } from '../sync/slices';
import { startSession } from './start';
import { createSession } from './test_session';

const count = 10_000;

test('a backlog of messages on its way through references, rules and stores', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  conf.sync.usePubnub = false;
  const { service, close } = await startRunningService();
  await signUp(service);
  const { session } = createSession(service);
  expect(await startSession(session)).toBe('ready');
  const { entityManager, inboundMessageManager } = session;
  const tasks = Array.from({ length: count }, (_, index) => ({ _id: `t${index}`, version: 1, name: `Task ${index}` }));
  entityManager.loadEntities({ data: { tasks } });
  await entityManager.whenWritten();

  const first = inboundMessageManager.getExpectedSequenceNumber();
  const messages = tasks.map(({ _id: id }, index): ServerMessageRecord => ({
    _id: `m${index}`,
    type: 'UPDATE_ENTITY',
    timestamp: '2026-01-05T08:00:00.000Z',
    sequenceNumber: first + index,
    userId: 'somebody',
    data: { type: 'TASK', id, version: 2, patches: [updatePatch('name', `Theirs ${index}`)] },
  }));
  let holdMs = 0;
  let last = performance.now();
  const start = last;
  void inboundMessageManager.queueMessages(messages, 'bench');
  const lastTask = entityManager.getCollection('TASK').get(`t${count - 1}`);
  while (lastTask?.get('version') !== 2) {
    await nextTurn();
    holdMs = Math.max(holdMs, performance.now() - last);
    last = performance.now();
  }
  const value = performance.now() - start;
  session.end();
  close();
  conf.sync.usePubnub = true;
  vi.restoreAllMocks();
  report({ name: '10,000 waiting server messages taken', value, unit: 'ms', limit: 3000 });
  report({ name: 'longest hold of the page meanwhile', value: holdMs, unit: 'ms', limit: 50 });
});
