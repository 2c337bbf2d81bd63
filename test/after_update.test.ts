/*
 * Checks that boards and a chat opened before an update can be read without a connection after it.
 * Before the test, two accounts are made and filled with data through the service, and a seat is
 * taken at it. The test then starts the program three times on that seat: once to open everything,
 * once with a changed version in its store, and once with the line cut. What the second start
 * loads is what the third one has to show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { documentOf } from '../src/service/templates/making';
import { TestClient } from '../src/service/test_service';
import { projectDefaults } from '../src/shared/protocol/fields/project';
import { createAccount, Seat } from './seat';
import { type RunningService, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
const ben = { fullname: 'Ben', email: 'ben@example.org', password: 'battery staple' };
/** What each board shows. */
const boards = { Garden: 'Beds', Wall: 'Tables', Kitchen: 'Oven' };

let service: RunningService;
let seat: Seat;

beforeEach(async () => {
  service = await startService();
  const client = async (person: typeof ann): Promise<TestClient> => {
    const made = new TestClient(`http://127.0.0.1:${service.port}`);
    made.token = await createAccount(service, person);
    await made.register();
    return made;
  };
  // One after the other: both accounts must exist before `fill` lets Ben invite Ann.
  const [owner, colleague] = [await client(ann), await client(ben)];
  await fill(owner, colleague);
  seat = await Seat.take(service);
});
afterEach(async () => {
  // The seat goes first, while the service it is connected to still runs.
  await seat.leave();
  await service.end();
});

/** A board of each kind, and a chat. On the map stands a task of a fourth board, which Ann never opens. */
async function fill(owner: TestClient, colleague: TestClient): Promise<void> {
  const paperId = await owner.create('PAPER', { name: 'Garden', themeId: 'organic', layoutType: 'PARTIAL' });
  const idea = await owner.createBranch({ paperId, type: 'mainidea', text: 'Idea', relative: { x: 0, y: 0 } });
  const far = await colleague.createBoard('Far away');
  await colleague.invite('PROJECT', far, 'ann');
  // The task belongs to Ben's board and is linked to the branch 'Beds' below, so Ann's map needs a
  // document of a board that she does not open.
  const entityId = await colleague.createTask({ projectId: far, name: 'Dig' });
  const linkedEntities = [{ entityId, entityType: 'TASK', listPosition: 0 }];
  const place = { parentId: idea, listPosition: 1024, relative: { x: 240, y: 0 } };
  await owner.createBranch({ paperId, text: 'Beds', ...place, linkedEntities });
  const projectBoardId = await owner.create('PROJECT_BOARD', { name: 'Wall' });
  const note = { type: 'note', text: documentOf('Tables'), plainText: 'Tables', position: { x: 0, y: 0 } };
  await owner.create('PROJECT_BOARD_ITEM', { projectBoardId, ...note, width: 200, height: 200 });
  const projectId = await owner.create('PROJECT', { ...projectDefaults(), name: 'Kitchen', defaultView: 'WORKFLOW' });
  await owner.createTask({ projectId, name: 'Oven' });
  const { _id: userId } = (await owner.init())['user'] as { _id: string };
  const members = [{ userId, addedBy: userId }];
  const discussionId = await owner.create('DISCUSSION', { type: 'MULTI_USER', name: 'Helpers', members });
  // Each message is awaited before the next, so they are created in this order.
  for (const text of ['Who has a spade?', 'I do', 'Good']) {
    await owner.create('DISCUSSION_MESSAGE', { discussionId, type: 'USER', text });
  }
}

/**
 * Opens each board, waits for something that stands on it, and returns to the start page for the
 * next. It serves both with and without a connection, so it must not rely on a fresh state of the
 * page.
 */
async function openAll(): Promise<void> {
  const { page } = seat;
  for (const [name, content] of Object.entries(boards)) {
    await page.locator('[data-list=boards] .name', { hasText: name }).click();
    await page.getByText(content, { exact: true }).first().waitFor();
    await page.locator('#header').getByRole('link', { name: 'Home' }).click();
    await seat.ready();
  }
  const chat = page.getByText('Helpers', { exact: true }).first();
  // The list of chats stays open over a restart.
  if (!(await chat.isVisible())) await page.getByRole('button', { name: /^Chats/ }).click();
  await chat.click();
  await page.getByText('Who has a spade?').first().waitFor();
}

/**
 * Gives undefined while the store has no such key, so that polling can go on until there is one.
 */
const valueOf = async (key: string): Promise<unknown> =>
  (await seat.stored('STORE')).find((document) => document['key'] === key)?.['value'];

test('what was opened before an update opens without a connection afterwards, too', async () => {
  await seat.signIn(ann);
  await seat.ready();
  await openAll();
  await vi.waitUntil(async () => (await valueOf('dbUpdateInProgress')) === false);
  // The function runs in the page and cannot see the variables of the test, so key and value are
  // written inside it. The stored version then differs from the program's own, as it does after an
  // update. The promise resolves when the store has answered, before the program is ended.
  await seat.page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const [key, value] = ['lastSuccessfulInitVersion', 'an earlier one'];
        hostBridge.storeUpdate('STORE', { key }, { key, value }, {}, () => resolve());
      }),
  );
  await seat.end();

  // Forgets the requests of the first start, so the '/init' found below belongs to the second.
  seat.line.requests.length = 0;
  await seat.start();
  await seat.ready();
  expect(seat.line.requests.join()).toContain('/init');
  // One entry each: Ann opened one board of each kind. 'Far away' is a project too but was not
  // opened, so `loadedProjectIds` also stays at one. Loading may go on after the page is ready,
  // hence the polling.
  for (const key of ['loadedPaperIds', 'loadedProjectBoardIds', 'loadedProjectIds']) {
    await expect.poll(() => valueOf(key)).toHaveLength(1);
  }
  await seat.end();

  // The line is cut while the program is not running, so the third start has nothing but its
  // store.
  await seat.line.cut();
  await seat.start();
  await seat.ready();
  await openAll();
  // 'Dig' is known from the map alone, so it must have been stored along with the map that links
  // to it.
  expect((await seat.stored('TASK')).map(({ name }) => name)).toContain('Dig');
});
