/*
 * Runs guests, members and logged-in visitors against one running service and checks what each may
 * read, change and learn of the others. Tests that need a map or board create their own as ann,
 * since service and users are shared. A guest comes in through visit, which leaves a client with
 * token and user id; after that, answers are compared by status, by the state from init and by the
 * changes from news. Reading news often doubles as a way to clear what came before, so the order
 * of these calls matters.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { visitMs } from '../core/guests';
import { ann, bob, service } from '../test_people';
import { add, type Json, list, set, TestClient } from '../test_service';
import { upgradeData } from '../upgrade';

/**
 * The map is created first and opened by a second update, both as ann, who therefore stays its
 * member in the tests.
 */
async function publicMap(name = 'Open'): Promise<string> {
  const id = await ann.createMap(name);
  await ann.update('PAPER', id, set('visibility', 'PUBLIC'));
  return id;
}

/**
 * Passing a client that has visited before sends the request with what it already holds, which is
 * how a reload is played. The token must be set before register and init, and the user id is known
 * only from the answer of init. A refusal throws with the status in its message, so tests can
 * match on '404'.
 */
async function visit(entityId: string, guest = new TestClient(service.url)): Promise<TestClient> {
  const { status, body } = await guest.post('/auth/public-visit', { entityId });
  if (status !== 200) throw new Error(`visit: ${status}`);
  guest.token = String(body['authToken']);
  await guest.register();
  guest.userId = String(((await guest.init())['user'] as Json)['_id']);
  return guest;
}

test('a guest follows the one public board, without anybody’s address, until it is taken back', async () => {
  // Array.from draws upgradeData to its end; the collected values themselves are not needed.
  Array.from(upgradeData(service.core));
  const [paperId, other] = [await publicMap(), await publicMap('Other')];
  const branch = await ann.createBranch({ paperId });
  const guest = await visit(branch);
  // Both maps are asked for, yet the arrays must match in length, too: one paper, one item, no
  // project. The visit itself named only a branch, not its map.
  const all = await guest.init({ paperIds: [paperId, other] });
  expect(all).toMatchObject({
    user: { status: 'ANONYMOUS' },
    papers: [{ _id: paperId }],
    paperItems: [{}],
    projects: [],
  });
  expect(JSON.stringify(all)).not.toContain('@example.org');
  expect((await guest.entity('papers', other)).status).toBe(403);
  expect((await guest.entity('users', ann.userId)).status).toBe(404);

  await ann.update('PAPER_ITEM', branch, set('text', 'News'));
  expect(JSON.stringify(await guest.news())).toContain('News');
  // The map is closed before the text changes, so 'Secret' is written when the guest has already
  // lost access and must not reach its news.
  await ann.update('PAPER', paperId, set('visibility', 'PRIVATE'));
  await ann.update('PAPER_ITEM', branch, set('text', 'Secret'));
  expect(JSON.stringify(await guest.news())).not.toContain('Secret');
  expect((await guest.entity('papers', paperId)).status).toBe(403);
  await expect(visit(paperId, guest)).rejects.toThrow('404');
});

test('with an account, visitors of a board and its members learn no address of each other until they are members, too', async () => {
  const projectId = await ann.createBoard('Open');
  const cleo = await service.signUp('cleo');
  await ann.invite('PROJECT', projectId, 'cleo');
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  const taskId = await ann.createTask({ projectId });
  await bob.update('USER', bob.userId, set('publicProjects', [{ projectId }]));
  // Four ways of reading the same board are joined into one string, so that a single check covers
  // them.
  const told = JSON.stringify([
    await bob.init(),
    await bob.entity('projects', projectId),
    await bob.entity('tasks', taskId),
    await bob.post('/api/v2/tasks/by-ids', { taskIds: [taskId] }),
  ]);
  // Ann's id has to be there, or the missing addresses below would prove nothing.
  expect(told).toContain(ann.userId);
  expect(told).not.toMatch(/ann@|cleo@/);
  // Takes in the news so far, so that bob's address below must come with the invitation.
  await cleo.news();
  await ann.invite('PROJECT', projectId, 'bob');
  expect(JSON.stringify(await bob.news())).toContain('cleo@');
  expect(JSON.stringify(await cleo.news())).toContain('bob@');
});

test('who leaves something on a public map is named to all there, and who only looks to nobody', async () => {
  const paperId = await publicMap();
  await ann.update('PAPER', paperId, set('publicPermissions/comment', true));
  const branch = await ann.createBranch({ paperId });
  await bob.update('USER', bob.userId, set('publicPapers', [{ paperId }]));
  const guest = await visit(paperId);
  // Joins the changes since the last reading with a fresh full state, as a name could slip out
  // through either.
  const told = async (reader: TestClient): Promise<string> =>
    JSON.stringify([await reader.news(), await reader.init({ paperIds: [paperId] })]);
  for (const reader of [ann, guest]) expect(await told(reader)).not.toContain(bob.userId);
  const comment = add('comments', { _id: 'mine', addedBy: bob.userId, text: 'Hello' });
  expect(await bob.update('PAPER_ITEM', branch, comment)).toMatchObject({ status: 200 });
  for (const reader of [ann, guest]) {
    // This reading uses up the news, so the name found by told below has to be in the full state
    // as well.
    expect(JSON.stringify(await reader.news())).toContain('"fullname":"bob"');
    const all = await told(reader);
    expect([all.includes('"fullname":"bob"'), all.includes('bob@')]).toEqual([true, false]);
  }
});

test('a guest does what the map lets the public do, under a name, and nothing else', async () => {
  const [paperId, other] = [await publicMap(), await publicMap('Other')];
  const guest = await visit(paperId);
  await expect(guest.createBranch({ paperId })).rejects.toThrow('403');
  await ann.update('PAPER', paperId, set('publicPermissions/addBranch', true));
  await guest.createBranch({ paperId });
  await guest.post('/api/v2/update-user-fullname', { fullname: 'Gus' });
  expect(JSON.stringify(await ann.news())).toContain('Gus');

  await expect(guest.createBoard('Mine')).rejects.toThrow('403');
  expect(await guest.send('ADD_CONTACTS', { emails: ['bob@example.org'] })).toMatchObject({ status: 403 });
  // The other map is public, but a guest may not add it to its own user to get there.
  const opening = add('publicPapers', { paperId: other });
  expect(await guest.update('USER', guest.userId, opening)).toMatchObject({ status: 403 });
  for (const path of ['/api/v2/upload-locations', '/api/v2/user-contacts', '/auth/one-time-auth']) {
    expect((await guest.post(path, {})).status).toBe(403);
  }
});

test('a page that is loaded anew keeps its guest, until the visit is over', async () => {
  const paperId = await publicMap();
  const guest = await visit(paperId);
  const { userId } = guest;
  expect((await visit(paperId, guest)).userId).toBe(userId);
  // Moves the clock one second past the length of a visit; tick then lets the service act on it.
  // The same client afterwards gets a new user.
  service.clock.aheadMs = visitMs + 1000;
  await service.service.tick();
  expect((await guest.entity('papers', paperId)).status).toBe(403);
  expect((await visit(paperId, guest)).userId).not.toBe(userId);
});

test('guests give the password of a board once, and share their guesses with all who are no members', async () => {
  const paperId = await publicMap();
  await ann.post(`/api/v2/papers/${paperId}/public-password`, { password: 'sesame' });
  const tryPassword = async (guest: TestClient, password: string): Promise<number> =>
    (await guest.post(`/api/v2/papers/${paperId}/public-auth`, { password })).status;
  const guest = await visit(paperId);
  // The visit succeeds without the password, but the map stays out of the state until it is given.
  expect(list((await guest.init({ paperIds: [paperId] }))['papers'])).toEqual([]);
  expect(await tryPassword(guest, 'sesame')).toBe(204);
  expect((await guest.entity('papers', paperId)).status).toBe(200);
  const answers: number[] = [];
  // Ten guests and bob make eleven wrong guesses, sent without waiting for each other. Once a 429
  // shows up, fewer than eleven may have been answered.
  const others = await Promise.all(Array.from({ length: 10 }, () => visit(paperId)));
  for (const other of [...others, bob]) {
    // Those who wait for their turn are still waiting when the test is over.
    tryPassword(other, 'guess').then(
      (status) => answers.push(status),
      () => undefined,
    );
  }
  await expect.poll(() => answers).toContain(429);
  // Whoever has given it is not asked again, and need not wait.
  expect(await tryPassword(guest, '')).toBe(204);
  expect(answers.length).toBeLessThan(11);
});

test('the link of an achievement tells its count to whoever has it', async () => {
  const token = randomUUID();
  const patches = new PatchBuilder().add('completedTasksAchievementShareTokens', { token, count: 25 }).getPatches();
  // The same patches are refused from bob and accepted from ann, as they change ann's user.
  expect(await bob.update('USER', ann.userId, ...patches)).toMatchObject({ status: 403 });
  expect(await ann.update('USER', ann.userId, ...patches)).toMatchObject({ status: 200 });
  // Fetched without any login: the token in the path is enough, and an unknown one gives 404.
  expect(await (await fetch(`${service.url}/app/achievements/${token}`)).text()).toContain('25 tasks');
  expect((await fetch(`${service.url}/app/achievements/${randomUUID()}`)).status).toBe(404);
});

test('guests hear of whom they see something, and the silent ones who have left make room for others', async () => {
  const paperId = await publicMap();
  await ann.update('PAPER', paperId, set('publicPermissions/addBranch', true));
  const [maker, watcher] = [await visit(paperId), await visit(paperId)];
  // The open stream keeps watcher connected and has to last until the statuses are read, so it is
  // cancelled only at the end.
  const stream = await fetch(`${service.url}/realtime/channels/${watcher.channelId}?key=x`);
  const [gone, inOtherTab] = [await visit(paperId), await visit(paperId)];
  // Empty news shows that the arrival of other guests is not announced. Of the four, gone alone
  // neither writes, listens nor asks for news.
  for (const guest of [watcher, inOtherTab]) expect(await guest.news()).toEqual([]);
  await maker.createBranch({ paperId });
  for (const person of [watcher, ann]) {
    // The maker's user has to arrive before the item, so that the reader knows the author when the
    // branch comes.
    const [first, second] = (await person.news()).filter(({ type }) => type === 'CREATE_ENTITY');
    expect([first?.data, second?.data]).toMatchObject([{ attributes: { _id: maker.userId } }, { type: 'PAPER_ITEM' }]);
  }
  const newcomer = await visit(paperId);
  const known = list((await newcomer.entity('papers', paperId)).body['users']).map(({ _id }) => _id);
  // The newcomer is told of ann and of the maker, who left a branch, but not of the guests who
  // only look.
  expect(new Set(known)).toEqual(new Set([ann.userId, maker.userId]));

  const enter = (): Promise<unknown> => new TestClient(service.url).post('/auth/public-visit', { entityId: paperId });
  // Five guests have come in so far and 297 more follow, one after the other, which makes 302.
  // Only gone loses access to the map.
  for (let count = 5; count <= 301; count++) await enter();
  const statusOf = async (guest: TestClient): Promise<number> => (await guest.entity('papers', paperId)).status;
  const statuses = await Promise.all([maker, watcher, inOtherTab, gone].map(statusOf));
  expect(statuses).toEqual([200, 200, 200, 403]);
  await stream.body?.cancel();
});
