import { expect, onTestFinished, test, vi } from 'vitest';
import { updatePatch } from '../../shared/derive/change';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import { conf } from '../base/conf';
import { signUp, startRunningService } from '../sync/api/test_running_service';
import type { Done } from '../sync/service_types';
import { startSession } from './start';
import { createSession } from './test_session';

test('fetches tasks that come into sight together side by side, and takes what follows once all are here', async () => {
  console.log = () => undefined;
  conf.sync.usePubnub = false;
  const { service, close } = await startRunningService();
  await signUp(service);
  const { session } = createSession(service);
  onTestFinished(() => {
    session.end();
    close();
    conf.sync.usePubnub = true;
  });
  await startSession(session);
  const { entityManager, inboundMessageManager } = session;
  entityManager.loadEntities({ data: { projects: [{ _id: 'p1', name: 'Before', version: 1 }] } });
  const asked: { id: string; answer: () => void }[] = [];
  vi.spyOn(service.api, 'getEntity').mockImplementation(({ entityId: _id }, done) => {
    const body = { task: { _id, name: 'Dig', projectId: 'p1', version: 1 } };
    asked.push({ id: _id, answer: () => (done as unknown as Done<object>)({ status: 200, body }) });
    return { abort: () => undefined };
  });

  const first = inboundMessageManager.getExpectedSequenceNumber();
  const told = (index: number, message: object): ServerMessageRecord =>
    ({ _id: `m${index}`, timestamp: '', sequenceNumber: first + index, ...message }) as ServerMessageRecord;
  const ids = ['a', 'b', 'c', 'd', 'e'];
  const patches = [updatePatch('name', 'After')];
  // Members of the board also read in the history of each task how it came there.
  const messages = [
    ...ids.flatMap((id) => [
      { type: 'RELOAD_ENTITY', data: { type: 'TASK', id } },
      { type: 'CREATE_ENTITY', data: { type: 'TASK_FEED_ITEM', attributes: { _id: `of ${id}`, taskId: id } } },
    ]),
    { type: 'UPDATE_ENTITY', data: { type: 'PROJECT', id: 'p1', version: 2, patches } },
  ];
  await inboundMessageManager.queueMessages(
    messages.map((message, index) => told(index, message)),
    'test',
  );
  const name = (): unknown => entityManager.getCollection('PROJECT').get('p1')?.get('name');
  for (const waiting of ['abcd', 'abc', 'ab', 'a', 'e']) {
    await vi.waitFor(() => expect(asked.map(({ id }) => id).join('')).toBe(waiting));
    expect(name()).toBe('Before');
    asked.pop()?.answer();
  }
  await vi.waitFor(() => expect(name()).toBe('After'));
  expect(
    entityManager
      .getCollection('TASK')
      .models.map(({ id }) => id)
      .toSorted(),
  ).toEqual(ids);
});
