import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type Json, set, startTestService, type TestClient, type TestService } from './test_service';

let service: TestService;
let ann: TestClient;

beforeEach(async () => {
  service = await startTestService();
  ann = await service.signUp('ann');
});
afterEach(() => service.close());

const ids = (list: unknown): unknown[] => (list as Json[]).map(({ _id }) => _id);

describe('a new account', () => {
  test('starts with an inbox, a pulse and the rights that the client asks for', async () => {
    const { user, projects, discussions, undismissedNotificationCount, sequenceNumber } = await ann.init();
    expect(user).toMatchObject({ fullname: 'ann', email: 'ann@example.org', status: 'ACTIVE', signupStep: null });
    expect((user as Json)['defaultPermissions']).toMatchObject({ normalPaper: { paper: { value: 'YES' } } });
    expect(projects).toMatchObject([{ type: 'INBOX', permissions: { project: { value: 'YES' } } }]);
    expect(discussions).toMatchObject([{ type: 'PULSE' }]);
    expect(undismissedNotificationCount).toBe(0);
    expect(sequenceNumber).toBeGreaterThanOrEqual(1);
  });

  test('a task made in the inbox comes back to its sender and is there after a restart', async () => {
    const inbox = ids((await ann.init())['projects'])[0];
    const taskId = await ann.createTask({ name: 'Water the plants', projectId: inbox });
    expect(await ann.update('TASK', taskId, set('name', 'Water all plants'))).toMatchObject({ status: 200 });
    expect((await ann.init())['tasks']).toMatchObject([{ _id: taskId, name: 'Water all plants', version: 2 }]);
  });
});
