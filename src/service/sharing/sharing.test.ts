import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { discussionIdOfUsers } from '../../shared/ids';
import { projectDefaults } from '../../shared/protocol/fields/project';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { ann, bob, service } from '../test_people';
import { add, type Json, set } from '../test_service';

test('a public board opens to strangers, after its password when it has one', async () => {
  const paperId = await ann.create('PAPER', { name: 'Open', visibility: 'PRIVATE' });
  const open = async (): Promise<unknown[]> => {
    const { status, body } = await bob.entity('papers', paperId);
    return [status, (body['error'] as Json | undefined)?.['code']];
  };
  const isPublic = async (): Promise<string> =>
    (await fetch(`${service.url}/api/public/papers/${paperId}/public-visibility`)).text();
  expect([await open(), await isPublic()]).toEqual([[403, 'PERMISSION_DENIED'], 'false']);
  await ann.update('PAPER', paperId, set('visibility', 'PUBLIC'));
  expect([await open(), await isPublic()]).toEqual([[200, undefined], 'true']);

  const way = `/api/v2/papers/${paperId}/public-`;
  expect((await bob.post(`${way}password`, { password: 'mine now' })).status).toBe(403);
  expect((await ann.post(`${way}password`, { password: 'sesame' })).status).toBe(204);
  expect(await open()).toEqual([403, 'PUBLIC_PASSWORD_REQUIRED']);
  expect((await bob.post(`${way}auth`, { password: 'barley' })).body).toMatchObject({
    error: { code: 'AUTHENTICATION_FAILED' },
  });
  expect((await bob.post(`${way}auth`, { password: 'sesame' })).status).toBe(204);
  expect(await open()).toEqual([200, undefined]);
  expect(await bob.update('PAPER', paperId, set('name', 'Mine'))).toMatchObject({ status: 403 });
  // What a visitor keeps of the board goes when another password counts.
  await bob.update('USER', bob.userId, add('publicPapers', { paperId }));
  await ann.post(`${way}password`, { password: 'barley' });
  expect(await bob.news()).toMatchObject([{ type: 'DELETE_ENTITY', data: { type: 'PAPER', id: paperId } }]);
  expect(await open()).toEqual([403, 'PUBLIC_PASSWORD_REQUIRED']);
  const change = ann.post(`${way}password`, { password: 'millet' });
  await Promise.all([change, ...[1, 2, 3].map(() => bob.post(`${way}auth`, { password: 'barley' }))]);
  expect(await open()).toEqual([403, 'PUBLIC_PASSWORD_REQUIRED']);
  await ann.post(`${way}password`, { password: '' });
  expect((await bob.post(`${way}auth`, { password: 'sesame' })).status).toBe(204);
});

test('a public board that somebody opens comes to their other computers', async () => {
  const paperId = await ann.create('PAPER', { name: 'Open', visibility: 'PUBLIC' });
  const other = await bob.another();
  await other.news();
  await bob.update('USER', bob.userId, add('publicPapers', { paperId }));
  const reload = { type: 'RELOAD_ENTITY', clientId: bob.clientId, data: { type: 'PAPER', id: paperId } };
  expect((await other.news())[1]).toMatchObject(reload);
});

test.for([
  ['PAPER', 'publicPapers', 'paperId'],
  ['PROJECT', 'publicProjects', 'projectId'],
  ['PROJECT_BOARD', 'publicProjectBoards', 'projectBoardId'],
] as const)(
  'a visitor keeps no %s that goes to the archive: nobody would tell of its deletion',
  async ([kind, list, id]) => {
    const boardId = await ann.create(kind, { ...projectDefaults(), name: 'Open', visibility: 'PUBLIC' });
    await bob.update('USER', bob.userId, add(list, { [id]: boardId }));
    await ann.update(kind, boardId, set('archived', true));
    await ann.update(kind, boardId, set('deleted', true));
    expect(await bob.news()).toMatchObject([{ type: 'DELETE_ENTITY', data: { type: kind, id: boardId } }]);
  },
);

test('a visitor who is taken in for their own tasks loads the board anew, without those of others', async () => {
  const projectId = await ann.create('PROJECT', { ...projectDefaults(), name: 'Open', visibility: 'PUBLIC' });
  await bob.update('USER', bob.userId, add('publicProjects', { projectId }));
  const members = [{ _id: randomUUID(), email: 'bob@example.org', permissionGroup: 'ASSIGNED_TASKS' } as never];
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members });
  expect(await bob.news()).toContainEqual(
    expect.objectContaining({ type: 'RELOAD_ENTITY', data: { type: 'PROJECT', id: projectId } }),
  );
});

test('who loses the right meanwhile sets no password', async () => {
  const paperId = await ann.create('PAPER', { name: 'Open', visibility: 'PUBLIC' });
  const members = [{ _id: randomUUID(), email: 'bob@example.org', permissionGroup: 'ADMIN' } as never];
  await ann.send('ADD_PAPER_MEMBERS', { paperId, members });
  const change = bob.post(`/api/v2/papers/${paperId}/public-password`, { password: 'mine now' });
  const removal = new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches();
  await ann.update('PAPER', paperId, ...removal);
  expect((await change).status).toBe(403);
  expect((await ann.entity('papers', paperId)).body['paper']).not.toMatchObject({ publicPasswordSet: true });
});

test('a new name reaches the people who know the person', async () => {
  await ann.post('/api/v2/user-contacts', { contactEmails: ['Bob@example.org'] });
  await bob.news();
  expect((await ann.post('/api/v2/update-user-fullname', { fullname: ' Ann Smith ' })).status).toBe(204);
  expect(await bob.news()).toMatchObject([
    {
      type: 'UPDATE_ENTITY',
      data: { type: 'USER', id: ann.userId, patches: [{ path: '/fullname', value: 'Ann Smith' }] },
    },
  ]);
  // What is nobody else's business stays out, also where it changes together with the rest.
  await ann.update('USER', ann.userId, set('jobTitle', 'Gardener'), set('tags', ['secret']));
  expect(await bob.news()).toMatchObject([{ data: { patches: [{ path: '/jobTitle' }] } }]);
});

test('the words of an invitation stand in the chat with each of the people, also for whoever signs up later', async () => {
  const contactEmails = ['bob@example.org', 'eve@example.org'];
  for (const customInviteMessage of ['<b>Hi</b> &\nwelcome', 'a'.repeat(501), ' ']) {
    await ann.post('/api/v2/user-contacts', { contactEmails, customInviteMessage });
  }
  for (const one of [bob, await service.signUp('eve')]) {
    const chat = discussionIdOfUsers([ann.userId, one.userId]);
    const { body } = await one.get(`/api/v2/discussions/${chat}/discussion-messages`);
    const written = [
      { text: 'a'.repeat(500) },
      { text: '&lt;b&gt;Hi&lt;/b&gt; &amp;\nwelcome', createdBy: ann.userId },
    ];
    expect(body['discussionMessages']).toMatchObject(written);
  }
  expect(JSON.stringify(await bob.news())).toContain('"numberMessagesReceived":1');
  // Her window shows what it has not made itself.
  expect(JSON.stringify(await ann.news())).not.toContain(ann.clientId);
});
