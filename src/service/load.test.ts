import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { projectDefaults } from '../shared/protocol/fields/project';
import { taskDefaults } from '../shared/protocol/fields/task';
import { ann, bob, service } from './test_people';
import { type Json, set, TestClient, workedMs } from './test_service';

/** It takes a tenth of that. */
const soonMs = 3000;

/** The longest that Ann waits for the answer to an edit while something else goes on. */
async function longestWaitDuring(going: Promise<unknown>): Promise<number> {
  const id = await ann.createTask({ name: 'Meanwhile' });
  let isOver = false;
  void going.finally(() => (isOver = true));
  let longest = 0;
  while (!isOver) {
    const start = workedMs();
    expect(await ann.sync(ann.message('UPDATE_ENTITY', { type: 'TASK', id, patches: [set('name', 'x')] }))).toBe(204);
    longest = Math.max(longest, workedMs() - start);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return longest;
}

test.for([
  ['PAPER', 'Paper', 'PAPER_ITEM', { type: 'node', text: 'Branch', importance: 1 }],
  ['PROJECT', 'Project', 'TASK', { ...taskDefaults(), name: 'Task', projectListPosition: 0, urgencyListPosition: 0 }],
  ['PROJECT_BOARD', 'ProjectBoard', 'PROJECT_BOARD_ITEM', { type: 'note', position: { x: 0, y: 0 } }],
] as const)(
  'a %s is never copied into itself, and no two double each other for ever',
  async ([kind, word, itemKind, item]) => {
    const make = (name: string): Promise<string> =>
      bob.create(kind, { ...(kind === 'PROJECT' && projectDefaults()), name, visibility: 'PRIVATE' });
    const [first, second] = [await make('First'), await make('Second')];
    const home = `${word[0]?.toLowerCase()}${word.slice(1)}Id`;
    const message = (type: never, data: Json): Json => bob.message(type, data as never);
    const items = Array.from({ length: 100 }, () =>
      message('CREATE_ENTITY' as never, {
        type: itemKind,
        attributes: { ...item, _id: randomUUID(), [home]: first },
        version: 1,
      }),
    );
    expect(await bob.sync(...items)).toBe(204);
    const copy = (source: string, destination: string): Json =>
      message(`IMPORT_${kind}_INTO_${kind}` as never, {
        [`source${word}Id`]: source,
        [`destination${word}Id`]: destination,
      });
    await bob.news();
    expect(await bob.sync(copy(first, first), copy(first, second))).toBe(204);
    expect(JSON.stringify(await bob.news())).toMatch(/"status":422.*"status":200/);
    const doubling = async (): Promise<void> => {
      for (let round = 0; round < 12; round++) {
        expect(await bob.sync(copy(second, first), copy(first, second))).toBe(204);
      }
    };
    expect(await longestWaitDuring(doubling())).toBeLessThan(soonMs);
    expect(JSON.stringify(await bob.news()).includes('BOARD_TOO_LARGE')).toBe(true);
  },
);

test('hundreds who sign in as nobody hold up neither edits nor downloads', async () => {
  const content = 'hello';
  const location = { filename: 'a.txt', filesize: content.length, contentType: 'text/plain', public: true };
  const { url, form } = (await ann.post('/api/v2/upload-locations', location)).body;
  const body = new FormData();
  body.append('file', new Blob([content]));
  await fetch(String((form as Json)['url']), { method: 'POST', body });
  const stranger = new TestClient(service.url);
  const signIn = async (_: unknown, index: number): Promise<number> =>
    (await stranger.post('/auth/login', { email: `${index}@example.org`, password: 'x' })).status;
  const signIns = Promise.all(Array.from({ length: 400 }, signIn));
  const download = async (): Promise<number> => {
    const start = workedMs();
    expect(await (await fetch(service.url + new URL(String(url)).pathname)).text()).toBe(content);
    return workedMs() - start;
  };
  const [edit, read, statuses] = await Promise.all([longestWaitDuring(signIns), download(), signIns]);
  expect(Math.max(edit, read)).toBeLessThan(soonMs);
  expect(new Set(statuses)).toEqual(new Set([422, 429]));
  expect((await ann.post('/auth/login', { email: 'ann@example.org', password: 'correct horse' })).status).toBe(200);
});

test('others are answered while hundreds are told what is due', async () => {
  const taskId = await ann.createTask({ name: 'Call' });
  const remindAt = { date: new Date(Date.now() + 60_000).toISOString(), hasTime: true };
  const reminders = Array.from({ length: 100 }, () =>
    ann.message('CREATE_ENTITY', {
      type: 'REMINDER',
      attributes: { _id: randomUUID(), taskId, remindAt, notes: '' },
      version: 1,
    }),
  );
  expect(await ann.sync(...reminders)).toBe(204);
  service.clock.aheadMs = 120_000;
  let isOver = false;
  const telling = service.service.tick().finally(() => (isOver = true));
  await bob.createTask({ name: 'Dig' });
  expect(isOver).toBe(false);
  await telling;
  const told = (await ann.news()).filter(({ data }) => JSON.stringify(data).includes('Reminder for'));
  expect(told).toHaveLength(100);
});
