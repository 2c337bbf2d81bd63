/*
 * Sends a running test service values at and beyond its bounds, and checks both the status and
 * what is stored afterwards. The service, Eve and her map are made once and shared, so the tests
 * work on branches, boards and tasks of their own. Where something must already be over a limit,
 * it is written through `service.core.change`, as a client's update of that size would be refused.
 * The figures come largely from `limits`, so most cases move along when a bound is changed.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { limits } from '../shared/protocol/limits';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { add, type Json, list, set, startTestService, type TestClient, type TestService } from './test_service';

/** Eve sends as much as she can. */
let service: TestService;
let eve: TestClient;
let paperId: string;

beforeAll(async () => {
  service = await startTestService();
  eve = await service.signUp('eve');
  paperId = await eve.createMap('Map');
});
afterAll(() => service.close());

const many = <T>(count: number, one: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => one(index));
const comment = (text: string): Json => ({ _id: 'a', addedBy: 'e', text });
const labelOf = (texts: readonly string[], style = 'BOLD'): Json => ({
  blocks: texts.map((text) => ({ text, inlineStyleRanges: [{ offset: 0, length: 1, style }] })),
});
const table = `<table><tbody>${`<tr>${'<td><p>1</p></td>'.repeat(10)}</tr>`.repeat(1000)}</tbody></table>`;
/**
 * Read from the core and not from an answer. For an id that doesn't exist the spread of undefined
 * gives {}, on which the test of the levels relies.
 */
const stored = (id: string): Json => ({ ...service.core.work(eve).get(id)?.entity });
/**
 * Makes one patch for each entry, whereas `set` with a list is a single patch. The table needs
 * both, as a list that is too long and too many patches are refused separately.
 */
const adding = (attribute: string, entries: readonly unknown[]): Patch[] =>
  entries.map((entry) => add(attribute, entry));

// Each row holds the words for the title, the patches and the expected status: 413 for what is too
// much, 422 for what has a form that isn't taken. Where a row uses the bound itself, its neighbour
// goes one beyond it.
test.for<[string, Patch[], number]>([
  ['a text as long as a book', [set('richNotes', 'x'.repeat(limits.text))], 200],
  ['a longer text', [set('richNotes', 'x'.repeat(limits.text + 1))], 413],
  ['a comment of more letters than a field', adding('comments', [comment('x'.repeat(limits.written + 1))]), 413],
  ['a label that is too long', [set('richText', labelOf(many(3, () => 'x'.repeat(40_000))))], 413],
  ['a label in a style whose name is a text', [set('richText', labelOf(['a'], 'x'.repeat(101)))], 422],
  ['an address of 2,000 letters', [set('text', `https://a.example/?${'a%20'.repeat(500)}`)], 200],
  ['a thousand accents on one letter', [set('text', `a${'\u0301'.repeat(1000)}`)], 422],
  ['such accents by their numbers', adding('comments', [comment(`a${'&#769;'.repeat(1000)}`)]), 422],
  ['lists in each other without end', [set('richNotes', '<ul><li>'.repeat(1000))], 422],
  ['a table of 10,000 cells', [set('richNotes', table)], 200],
  ['a word for a reaction', adding('reactions', [{ addedBy: 'e', emoji: '<a<a<a' }]), 422],
  ['2,500 entries', [set('categoryMembers', many(limits.change, String))], 200],
  ['more entries', [set('categoryMembers', many(limits.change + 1, String))], 413],
  [
    'more patches',
    adding(
      'categoryMembers',
      many(limits.change + 1, () => 'a'),
    ),
    413,
  ],
  ['a text merged again and again', many(limits.merged + 1, () => ({ ...set('richNotes', 'a'), base: '' })), 413],
  ['a path without an end', [{ op: 'UPDATE', path: `/coverImage${'/a'.repeat(limits.path)}`, value: 1 }], 422],
])('a branch takes %s or refuses it with a reason', async ([, patches, status]) => {
  const id = await eve.createBranch({ paperId });
  const result = await eve.update('PAPER_ITEM', id, ...patches);
  expect(result).toMatchObject({ status, ...(status === 413 && { error: { code: 'TOO_LARGE' } }) });
  // A new branch has version 1 and an accepted update makes it 2. Still 1 after a refusal means
  // that nothing of the update was kept, even if its first patches were fine by themselves.
  expect(stored(id)).toMatchObject({ version: status === 200 ? 2 : 1 });
});

test('what is over a limit already may shrink, and changes otherwise', async () => {
  const id = await eve.createBranch({ paperId });
  const members = many(limits.list + 2, String);
  service.core.change(eve, (work) => work.update('PAPER_ITEM', id, [set('categoryMembers', members)]));
  // One of limits.list + 2 members leaves, which is still one too many but fewer than before, so
  // it passes together with the new text. Adding two afterwards makes the list grow and is
  // refused, which leaves limits.list + 1.
  const leave = new PatchBuilder().removeByValue('categoryMembers', '7').getPatches();
  expect(await eve.update('PAPER_ITEM', id, ...leave, set('text', 'Fewer'))).toMatchObject({ status: 200 });
  expect(await eve.update('PAPER_ITEM', id, ...adding('categoryMembers', ['a', 'b']))).toMatchObject({ status: 413 });
  expect(stored(id)).toMatchObject({ text: 'Fewer', categoryMembers: { length: limits.list + 1 } });
});

test('a text that was too long before stays whole, and may shrink', async () => {
  const id = await eve.createBranch({ paperId });
  const before = { ...comment('x'.repeat(150_000)), addedBy: eve.userId };
  service.core.change(eve, (work) => work.update('PAPER_ITEM', id, [set('comments', [before])]));
  const write = (text: string): Promise<Json> =>
    eve.update(
      'PAPER_ITEM',
      id,
      ...new PatchBuilder().updateByObject('comments', { _id: 'a' }, 'text', text).getPatches(),
    );
  const other = { ...before, _id: 'b', text: 'Yes' };
  // A second comment beside the long one must neither be refused for its neighbour's length nor
  // cut that one short.
  expect(await eve.update('PAPER_ITEM', id, add('comments', other))).toMatchObject({ status: 200 });
  expect(stored(id)).toMatchObject({ comments: [before, { text: 'Yes' }] });
  // Measured against the 150,000 letters that are there, one more is growth and 10,000 fewer is
  // not.
  expect(await write('x'.repeat(150_001))).toMatchObject({ status: 413 });
  expect(await write('x'.repeat(140_000))).toMatchObject({ status: 200 });
  // Each sign counts once, as it does for its writer.
  expect(await write('&lt;'.repeat(limits.written))).toMatchObject({ status: 200 });
  // The stored text now stands exactly at the bound, so it no longer excuses anything longer. An
  // `&lt;` is four characters in the source and one sign in the count.
  expect(await write('&lt;'.repeat(limits.written + 1))).toMatchObject({ status: 413 });
});

test('notes that were out of bounds before stay as long as nobody writes in them', async () => {
  const id = await eve.createBranch({ paperId });
  const notes = '<ul><li>a'.repeat(1000);
  service.core.change(eve, (work) => work.update('PAPER_ITEM', id, [set('richNotes', notes)]));
  // Sending the same notes again counts as no change, so the text beside them gets through. With
  // one letter more the notes are judged anew as a whole, and their depth is refused.
  expect(await eve.update('PAPER_ITEM', id, set('richNotes', notes), set('text', 'Deep'))).toMatchObject({
    status: 200,
  });
  expect(await eve.update('PAPER_ITEM', id, set('richNotes', `${notes}b`))).toMatchObject({ status: 422 });
  expect(stored(id)).toMatchObject({ text: 'Deep', richNotes: notes });
});

test('branches stand 500 levels deep at most, counted with what hangs below', async () => {
  const ids = many(limits.levels + 1, () => randomUUID());
  const branch = (index: number): Json =>
    eve.message('CREATE_ENTITY', {
      type: 'PAPER_ITEM',
      attributes: { _id: ids[index], type: 'node', text: '', paperId, parentId: ids[index - 1] ?? null },
      version: 1,
    });
  // Sent from the top down, so that a parent comes before its child, in the same batch or an
  // earlier one. The last batch answers 204 although its branch is refused: the status speaks for
  // the batch, not for each message in it.
  for (let start = 0; start < ids.length; start += 100) {
    expect(await eve.sync(...ids.slice(start, start + 100).map((_, index) => branch(start + index)))).toBe(204);
  }
  // With 500 levels there are 501 ids: the one before the last stands on level 500 and is kept,
  // the last would be on 501 and is not.
  expect(stored(ids.at(-2) ?? '')).toHaveProperty('parentId', ids.at(-3));
  expect(stored(ids.at(-1) ?? '')).toEqual({});
  const under = (id: string, parentId: string | undefined): Promise<Json> =>
    eve.update('PAPER_ITEM', id, set('parentId', parentId));
  const first = await eve.createBranch({ paperId });
  // The whole chain of 500 under one more branch would make 501. From ids[400] down it is 100
  // levels, which fit. That leaves 400 under ids[0], so the move refused before now passes.
  expect(await under(ids[0] ?? '', first)).toMatchObject({ status: 413, error: { code: 'TOO_DEEP' } });
  expect(await under(ids[400] ?? '', first)).toMatchObject({ status: 200 });
  expect(await under(ids[0] ?? '', first)).toMatchObject({ status: 200 });
});

test('a board takes no more than can be opened while others work, and may shrink', async () => {
  const [projectId, otherId] = [await eve.createBoard('Full'), await eve.createBoard('Copy')];
  const notes = 'x'.repeat(limits.text);
  const ids: string[] = [];
  // Stops when one more text of full length would reach or pass limits.board, so the next task
  // with such notes must fail.
  while ((ids.length + 1) * limits.text < limits.board) ids.push(await eve.createTask({ projectId, richNotes: notes }));
  const [first = ''] = ids;
  await expect(eve.createTask({ projectId, richNotes: notes })).rejects.toThrow('BOARD_FULL');
  // The tags differ in length, so no two are equal and none can be dropped as a double. Together
  // they are too much for the room that is left, which shows that updates are measured like new
  // tasks.
  const tags = many(10, (index) => notes.slice(0, limits.written - index));
  expect(await eve.update('TASK', first, set('tags', tags))).toMatchObject({ status: 413 });
  expect(await eve.update('TASK', first, set('richNotes', ''))).toMatchObject({ status: 200 });
  const copy = { templateProjectId: projectId, destinationProjectId: otherId };
  // The first copy fits into the empty board. The second would have to stand beside it and is
  // refused, here with 422 and not 413.
  expect(await eve.send('IMPORT_TEMPLATE_INTO_PROJECT', copy as never)).toMatchObject({ status: 200 });
  expect(await eve.send('IMPORT_TEMPLATE_INTO_PROJECT', copy as never)).toMatchObject({ status: 422 });
});

test('whoever stands twice in a list of people is kept once', async () => {
  const entry = { userId: eve.userId, byUserId: eve.userId };
  // Doubles are dropped both when a task is made and when the list is set later. Asking for one id
  // 10,000 times likewise yields one task instead of a refusal.
  const id = await eve.createTask({ assigned: many(2000, () => entry), followers: [{ userId: eve.userId }] });
  expect(stored(id)).toMatchObject({ assigned: [entry], followers: { length: 1 } });
  await eve.update('TASK', id, set('assigned', [entry, entry]));
  expect(stored(id)).toMatchObject({ assigned: [entry] });
  const { body } = await eve.post('/api/v2/tasks/by-ids', { taskIds: many(10_000, () => id) });
  expect(list(body['tasks'])).toHaveLength(1);
});

test('of hundreds of comments that come at once the first are told', async () => {
  const bob = await service.signUp('bob');
  const projectId = await eve.createBoard('Board');
  await eve.invite('PROJECT', projectId, 'bob');
  const taskId = await eve.createTask({ projectId });
  const notifiedUsers = [{ userId: bob.userId }];
  const comments = many(500, (index) => ({ _id: `c${index}`, addedBy: eve.userId, text: 'Hi', notifiedUsers }));
  // The comments arrive in one update and all 500 are stored. The bound concerns what Bob is told:
  // he gets 20 mentions.
  expect(await eve.update('TASK', taskId, set('comments', comments))).toMatchObject({ status: 200 });
  expect(stored(taskId)).toMatchObject({ comments: { length: 500 } });
  const mentions = service.core.work(bob).linked('NOTIFICATION.user', bob.userId, { holding: '"MENTION"' });
  expect(mentions).toHaveLength(20);
});

test('a batch that takes too long to read is refused as a whole, so that its client halves it', async () => {
  // Ten messages hold 250,000 empty records and are refused; five hold 125,000 and pass. Since
  // nothing of a refused batch is applied, a client can send its halves without doing anything
  // twice.
  const messages = many(10, () => ({ _id: randomUUID(), data: many(25_000, () => ({})) }));
  expect(await eve.sync(...messages)).toBe(400);
  expect(await eve.sync(...messages.slice(5))).toBe(204);
  expect((await eve.post('/api/v2/init', { messages })).status).toBe(413);
});

test('an address is read in one go, however many values it names', async () => {
  // The names share the base `a`, so parseQuery gathers them in one Map and turns it into a record
  // once at the end. Building the record anew for each value would make the time grow with the
  // square of their number.
  const query = many(12_000, (index) => `a[${index}x]=`).join('&');
  expect((await eve.get(`/api/v2/status?${query}`)).status).toBe(200);
});

test('a long absence is told in several answers', async () => {
  const id = await eve.createTask({ name: 'Long' });
  const start = eve.number + 1;
  const patches = (): Patch[] => [set('richNotes', 'x'.repeat(900_000))];
  for (let round = 0; round < 4; round++)
    await eve.sync(eve.message('UPDATE_ENTITY', { type: 'TASK', id, patches: patches() }));
  const told: number[] = [];
  let answers = 0;
  for (let more: unknown = true; more; answers++) {
    // Asks again from the number after the last one told, as long as the answer says that there is
    // more. Four texts of 900,000 letters don't fit into one answer; the numbers must still follow
    // each other without a gap or a repeat, up to the last of the core.
    const { body } = await eve.get(`/api/v2/messages?start=${(told.at(-1) ?? start - 1) + 1}`);
    told.push(...list(body['messages']).map((message) => Number(message['sequenceNumber'])));
    more = body['more'];
  }
  expect(answers).toBeGreaterThan(1);
  expect(told).toEqual(many(told.length, (index) => start + index));
  expect(told.at(-1)).toBe(service.core.lastNumber(eve.userId));
});
