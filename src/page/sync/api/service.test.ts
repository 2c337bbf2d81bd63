/*
 * Runs the client against a running service instead of a stub. Each test gets its own service with
 * a person already signed up, and closes it afterwards. Calls are bound with all their arguments
 * except the callback, which answerOf supplies to turn the answer into a promise.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { projectDefaults } from '../../../shared/protocol/fields/project';
import { DocStore } from '../storage/doc_store';
import { answerOf, credentials, signUp, startRunningService } from './test_running_service';
import type { Service } from './service';

let service: Service;
let close: () => void;

beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  ({ service, close } = await startRunningService());
  await signUp(service);
});

afterEach(() => {
  close();
  vi.restoreAllMocks();
});

it('registers, loads, sends a change and reads it back', async () => {
  const { api } = service;
  const registered = await answerOf(api.register.bind(api));
  expect(registered.body?.channelId).toEqual(expect.any(String));
  const initial = await answerOf(api.init.bind(api, {}));
  expect(initial.body?.user?.email).toBe(credentials.email);

  // The client chooses the id itself, so it can ask for the board later without learning an id
  // from the service.
  const id = crypto.randomUUID();
  const message = {
    _id: crypto.randomUUID(),
    type: 'CREATE_ENTITY' as const,
    timestamp: new Date().toISOString(),
    clientId: service.getClientId(),
    data: { type: 'PROJECT' as const, attributes: { _id: id, ...projectDefaults(), name: 'Garden' }, version: 1 },
  };
  const sent = await answerOf(api.sync.bind(api, { messages: [message], numberQueuedMessage: 1 }));
  expect(sent.status).toBe(204);
  // Reads from just after the position given at registration: 7 there means starting at 8.
  const start = (registered.body?.sequenceNumber ?? 0) + 1;
  const { body } = await answerOf(api.getMessages.bind(api, { start }));
  expect(body?.messages?.map(({ type }) => type)).toContain('SYNC_RESULTS');
  const board = await answerOf(api.getEntity.bind(api, { entityType: 'PROJECT', entityId: id }));
  expect(board.body?.project?.name).toBe('Garden');
});

it('keeps the token for the next start, until the person signs out', async () => {
  expect((await DocStore.get('authToken'))?.token).toBe(service.authToken);
  expect(await answerOf(service.auth.logout.bind(service.auth))).toMatchObject({ status: 204 });
  // The token is refused by the service from here on, although nothing has yet cleared it through
  // setAuthToken.
  expect(await answerOf(service.api.getPulse.bind(service.api))).toMatchObject({ status: 401 });
  // The store is read only after this callback, when the token has been removed.
  await new Promise<void>((resolve) => service.setAuthToken(null, resolve));
  expect([service.isAuthenticated(), await DocStore.get('authToken')]).toEqual([false, null]);
});

it('tells a wrong password by its code', async () => {
  const request = { ...credentials, password: 'wrong' };
  const { status, body } = await answerOf(service.auth.login.bind(service.auth, request));
  // A wrong password comes as 422, not as the 401 that stands for a refused token.
  expect([status, body?.error?.code]).toEqual([422, 'AUTHENTICATION_FAILED']);
});
