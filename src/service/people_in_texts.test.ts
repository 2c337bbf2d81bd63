/*
 * Checks that the name of a person who was merely invited stays out of what others read in chats,
 * and that handling marks in long texts stays quick. A mark is an `entity` tag around a name;
 * readers who may not know the name get "Invited person" in its place. The tests share the people
 * and the service of the helper module, and look at messages both as stored and as found by
 * search.
 */
import { expect, test } from 'vitest';
import { withoutNames } from './core/markup';
import { withNames } from './core/people_in_texts';
import { ann, bob, service } from './test_people';
import { type Json, list, set, workedMs } from './test_service';
import { upgradeData } from './upgrade';

const mark = (id: unknown, name: string): string =>
  `<entity type="USER" id="${String(id)}" mention="true">@${name}</entity>`;

// Each opening lacks its end, so nothing may be replaced and the text has to come back as it was.
// Searching to the end again from each of the 40,000 openings would make the work grow with the
// square of the length.
test.each([
  ['people', (text: string) => withNames(text, () => 'Ann'), '<entity type="USER" id="a" '],
  [
    'people and hold a text',
    (text: string) => withNames(text, () => 'Ann'),
    '<entity type="USER" id="a">@Eve and more ',
  ],
  ['tasks', withoutNames, '<entity type="TASK" id="a" '],
])('marks of %s that are never closed cost no more than their length', (_what, read, unclosed) => {
  const text = unclosed.repeat(40_000);
  const before = workedMs();
  expect(read(text)).toBe(text);
  expect(workedMs() - before).toBeLessThan(2000);
});

test('the plain text of a message names nobody who was invited: from before, when it is new, and when it is edited', async () => {
  await ann.sync(ann.message('ADD_CONTACTS', { emails: ['bob@example.org', 'eve@example.org'] }));
  const discussionId = await ann.create('DISCUSSION', {
    type: 'MULTI_USER',
    members: [ann, bob].map(({ userId }) => ({ userId })),
  });
  const eveId = list((await ann.init())['users']).find(({ email }) => email === 'eve@example.org')?.['_id'];
  const written = { text: `Ask ${mark(eveId, 'eve')}`, cleanText: 'Ask @eve' };
  const plain = { text: 'Ask somebody', cleanText: 'Ask somebody' };
  const send = (texts: Json): Promise<string> =>
    ann.create('DISCUSSION_MESSAGE', { discussionId, type: 'USER', ...texts });
  const [old, edited] = [await send(plain), await send(plain)];
  // Puts the name straight into a stored message, as an earlier one may hold it. This has to
  // precede the upgrade, which would otherwise find nothing to change.
  service.core.change(ann, (work) => {
    const message = work.get(old);
    if (message) work.writeSilently(message, written);
  });
  // `Array.from` runs the upgrade through to its end.
  Array.from(upgradeData(service.core));
  const fresh = await send(written);
  await ann.update('DISCUSSION_MESSAGE', edited, ...Object.entries(written).map(([name, value]) => set(name, value)));
  for (const id of [old, fresh, edited]) {
    const { discussionMessage } = (await bob.entity('discussion-messages', id)).body;
    expect(discussionMessage).toMatchObject({ text: `Ask ${mark(eveId, 'Invited person')}` });
    expect(JSON.stringify(discussionMessage)).not.toContain('@eve');
  }
  const find = async (words: string): Promise<Json[]> =>
    list(
      (await bob.get(`/api/v2/discussions/${discussionId}/discussion-messages?search=${words}`)).body[
        'discussionMessages'
      ],
    );
  // All three messages now begin with "Ask"; two of them once said "somebody", which must no
  // longer be found.
  expect([await find('ask'), await find('somebody')].map(({ length }) => length)).toEqual([3, 0]);
});

test('a chat that gets a name tells who its members were in a way that lets each reader see the names they know', async () => {
  await ann.sync(ann.message('ADD_CONTACTS', { emails: ['eve@example.org'] }));
  const eveId = list((await ann.init())['users']).find(({ email }) => email === 'eve@example.org')?.['_id'];
  const userIds = [ann.userId, String(eveId)];
  const members = userIds.map((userId) => ({ userId }));
  const discussionId = await ann.create('DISCUSSION', { type: 'MULTI_USER', members });
  await ann.update('DISCUSSION', discussionId, set('name', 'Picnic'));
  const { body } = await ann.get(`/api/v2/discussions/${discussionId}/discussion-messages`);
  // Names and ids stand in the same order, so a reader's side can swap "Invited person" for a name
  // it knows by the id at the same place.
  const oldDiscussionNameData = { userNames: ['ann', 'Invited person'], userIds };
  expect(list(body['discussionMessages'])[0]).toMatchObject({ data: { oldDiscussionNameData } });
});
