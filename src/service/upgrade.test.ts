/*
 * Puts stored data into an older state, runs upgradeData over it and checks what people, searches
 * and the stored records show afterwards. The upgrade is an iterator that works in portions:
 * Array.from drains it in one go, while the test of interruptions steps it with next() and
 * abandons it midway. Two tests build a Core over a SqliteStorage of their own; the others go
 * through the service and people of test_people, writing the old state with core.change or
 * straight into storage and mostly reading the result back through requests. The last test
 * concerns a permission alone and runs no upgrade.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { lookupPermission } from '../shared/permissions';
import { projectDefaults } from '../shared/protocol/fields/project';
import type { PermissionMap } from '../shared/protocol/permissions';
import type { Right } from '../shared/protocol/rights';
import { Core } from './core/core';
import { leaveTeam } from './core/team';
import { FileStore } from './files/file_store';
import { SqliteStorage } from './storage/sqlite_storage';
import { ann, bob, service } from './test_people';
import { type Json, list, set } from './test_service';
import { upgradeData } from './upgrade';

/**
 * Reads the value that a board's own permission map gives for one path, such as YES for
 * project/importTemplateIntoProject.
 */
const right = (board: Json | undefined, path: Right): string =>
  lookupPermission(path, board?.['permissions'] as PermissionMap).value;

test('an account of an earlier version gets the older screens and the templates by its messages, once', async () => {
  service.core.change(ann, (work) => work.update('USER', ann.userId, [set('legacyFeatures', undefined)]));
  // Takes what has queued up for ann so far, so that the next call returns only the messages the
  // upgrade causes.
  await ann.news();
  Array.from(upgradeData(service.core));
  const news = await ann.news();
  // The nine reloads match the nine product templates: three each for projects, papers and project
  // boards.
  expect(news.filter(({ type }) => type === 'RELOAD_ENTITY')).toHaveLength(9);
  expect(JSON.stringify(news)).toContain('URGENCY_LISTS');
  // A second run over upgraded data has to stay silent; otherwise every start would send the same
  // messages again.
  Array.from(upgradeData(service.core));
  expect(await ann.news()).toEqual([]);
  const legacyFeatures = ['SCHEDULE', 'URGENCY_LISTS', 'EFFORT', 'ALL_TASKS_USER_PICKER'];
  // A new account gets the same older screens at sign-up, without any upgrade run.
  const { user } = await (await service.signUp('cleo')).init();
  expect(user).toMatchObject({ legacyFeatures });
  expect(await ann.update('USER', ann.userId, set('features', ['ALL']))).toMatchObject({ status: 403 });
});

test('what an earlier version has noted for searches is found with its accents', () => {
  const storage = new SqliteStorage(':memory:');
  const core = new Core(storage, { now: () => new Date().toISOString(), newId: randomUUID, report: () => undefined });
  storage.writeRecord('setting', 'words', '1');
  // An e followed by a combining accent: five code units, where the search below uses the four of
  // the composed form. Both look alike but differ as strings, so the match shows that the upgrade
  // brings the stored words to a form the search can find.
  const name = 'cafe\u0301';
  const written = { isNew: true, added: [{ name: 'TASK.projectId', value: 'board', sort: '' }], removed: [] } as const;
  const words = { title: name, rest: '', createdAt: '' };
  storage.writeEntity({ id: 'a', kind: 'TASK', text: JSON.stringify({ _id: 'a', name }) }, { ...written, words });
  Array.from(upgradeData(core));
  expect(storage.search({ name: 'TASK.projectId', value: 'board' }, ['caf\u00E9'])).toHaveLength(1);
  storage.close();
});

test('a service that is killed again and again while it carries over a large folder gets done', () => {
  const folder = mkdtempSync(join(tmpdir(), 'upgrade-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const count = 3000;
  let storage = new SqliteStorage(join(folder, 'service.db'));
  // Reassigns the outer storage, so found() and the patched writeRecord below work on the
  // connection opened last.
  const open = (): Core => {
    storage = new SqliteStorage(join(folder, 'service.db'));
    const now = (): string => new Date().toISOString();
    return new Core(storage, { now, newId: randomUUID, report: () => undefined });
  };
  // A single transaction spares a commit for each of the 3000 tasks.
  storage.transaction(() => {
    for (let index = 0; index < count; index++) {
      const id = `task${index}`;
      const text = JSON.stringify({ _id: id, name: `Roof ${index}` });
      const added = [{ name: 'TASK.projectId', value: 'board', sort: '' }] as const;
      // No words are passed here, unlike in the test above, so a search finds a task only once the
      // upgrade has reached it.
      storage.writeEntity({ id, kind: 'TASK', text }, { isNew: true, added, removed: [] });
    }
  });
  const found = (): number => storage.search({ name: 'TASK.projectId', value: 'board' }, ['roof']).length;
  storage.close();

  const progress: number[] = [];
  // The update clause also runs after the final round, before the loop condition is tested, so the
  // last entry in progress is the count after completion. It searches first and closes second, as
  // found() needs the open connection.
  for (let isDone = false; !isDone; progress.push(found()), storage.close()) {
    const upgrading = upgradeData(open(), 0);
    // Two portions may finish in each round. If the upgrade reports done within them, the loop
    // ends and nothing is interrupted.
    for (let portion = 0; portion < 2 && !isDone; portion++) isDone = upgrading.next().done === true;
    // Within the third one.
    const write = storage.writeRecord.bind(storage);
    // The real write happens before the throw, so the portion fails with work already written that
    // has to be rolled back. The patch sits on this instance only; the next round opens a fresh
    // one.
    storage.writeRecord = (...record) => {
      write(...record);
      throw new Error('killed');
    };
    try {
      if (!isDone) upgrading.next();
    } catch {
      // What it had written is gone.
    }
  }
  // Each round keeps its two finished portions of 100 tasks and loses the third: 200, 400, 600. A
  // restart that began from the first task again would stay at 200, and a portion half kept would
  // break the even steps.
  expect(progress.slice(0, 3)).toEqual([200, 400, 600]);
  expect(progress.at(-1)).toBe(count);
  // The loop has closed its last connection, so the file is opened once more to count the
  // templates, which must not have multiplied over the restarts.
  open();
  expect(storage.findRecords('product-template', '')).toHaveLength(9);
  storage.close();
});

test('a deleted folder stands in no other, also where an earlier version left it', async () => {
  const entityId = await ann.create('FOLDER', { name: 'Beds' });
  const documents = [{ entityId, entityType: 'FOLDER' }];
  const parentId = await ann.create('FOLDER', { name: 'Garden', documents });
  const inParent = async (): Promise<unknown> => (await ann.entity('folders', parentId)).body['folder'];
  // Deleting through a request already takes the folder out of its parent, which the next check
  // confirms.
  await ann.update('FOLDER', entityId, set('deleted', true));
  expect(await inParent()).toMatchObject({ documents: [] });
  // Puts the reference to the deleted folder back through the core, giving the upgrade something
  // to clear.
  service.core.change(ann, (work) => work.update('FOLDER', parentId, [set('documents', documents)]));
  Array.from(upgradeData(service.core));
  expect(await inParent()).toMatchObject({ documents: [] });
});

test('pictures within the notes of an earlier version become files, and drawings and words stay as they are', async () => {
  // With latin1 each character becomes one byte, so \x89 stays the single byte that opens a PNG
  // signature. The content is 13 bytes long, which filesize must equal.
  const content = Buffer.from('\x89PNG and more', 'latin1');
  const picture = `data:image/png;base64,${content.toString('base64')}`;
  // Two lookalikes that must survive: an inline SVG, and an escaped img tag that is mere text
  // although it holds the very same picture address.
  const [drawing, words] = ['<img src="data:image/svg+xml,a">', `&lt;img src="${picture}"&gt;`];
  const notes = (address: string): string => `<p>a<img alt="b" src="${address}">c${drawing}${words}</p>`;
  const id = await ann.createTask({ richNotes: notes(picture) });
  // The undefined keeps the default of the second parameter; the file store is what the pictures
  // are written to.
  Array.from(upgradeData(service.core, undefined, new FileStore(service.core, service.uploads)));
  const task = service.core.work(ann).find('TASK', id);
  const [attachment] = task?.attachments ?? [];
  expect(attachment).toMatchObject({ type: 'RICH_NOTES', addedBy: ann.userId, filesize: content.length });
  // Building the expected notes with the same function shows that only the address in the real img
  // tag was exchanged.
  expect(task?.richNotes).toBe(notes(attachment?.url ?? ''));
  // Only the path of the stored address is used, so the request reaches this test's service
  // whatever host the address names.
  const answer = await fetch(`${service.url}${new URL(attachment?.url ?? '').pathname}`);
  expect([answer.headers.get('content-type'), Buffer.from(await answer.arrayBuffer())]).toEqual(['image/png', content]);
});

test('whoever has joined a team with an earlier version has their own pulse back when they leave it', async () => {
  await ann.send('ADD_CONTACTS', { emails: ['dee@example.org'] });
  const dee = await service.signUp('dee');
  const pulse = async (): Promise<unknown> => (await dee.get('/api/v2/pulse')).body['discussions'];
  const own = await pulse();
  expect((await dee.post('/auth/signup/join-team', { token: ann.userId })).status).toBe(204);
  // Clears the record kept for dee under own-pulse after she has joined, so the upgrade must work
  // out her pulse anew before leaveTeam can give it back.
  service.core.storage.writeRecord('own-pulse', dee.userId, undefined);
  Array.from(upgradeData(service.core));
  service.core.change(dee, (work) => leaveTeam(work, dee.userId));
  // toMatchObject also compares array lengths, so dee must see exactly one discussion, the one she
  // had before joining.
  expect(await pulse()).toMatchObject([{ _id: list(own)[0]?.['_id'] }]);
});

test('a history of an earlier version names only people, and keeps the marks by which the others are shown', async () => {
  const taskId = await ann.createTask({ name: 'Dig' });
  // The id holds an escaped angle bracket, so the mark must come through with its attributes
  // untouched while the task name inside it is replaced.
  const mark = '<entity type="TASK" id="a&gt;b" dynamiccontenttype="TASK_NAME">';
  const text = `Depends on ${mark}Se&lt;cret</entity>. Assigned to <entity type="USER" id="b">Bob</entity>.`;
  const user = { _id: ann.userId, fullname: 'ann', email: 'ann@example.org' };
  const entry = { type: 'DEPENDENCY_CREATE' as const, taskId, projectId: null, data: {}, reactions: [] };
  service.core.change(ann, (work) => {
    work.create('TASK_FEED_ITEM', { _id: 'old', ...entry, user, text }, { isWhole: true });
  });
  Array.from(upgradeData(service.core));
  const { taskFeedItem } = (await ann.entity('task-feed-items', 'old')).body;
  expect(taskFeedItem).toMatchObject({ user: { _id: ann.userId, fullname: 'ann' } });
  expect(taskFeedItem).toMatchObject({ text: text.replace('Se&lt;cret', 'another task') });
  // Needs its own check, since toMatchObject above ignores extra properties such as a leftover
  // email.
  expect(taskFeedItem).not.toHaveProperty('user.email');
});

test('a text of an earlier version names nobody who waits, and all others by their own names', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'eve');
  // Eve has been invited but has not signed up, so her id is looked up by her address in storage.
  const eveId = service.core.storage.findIds({ name: 'USER.email', value: 'eve@example.org' })[0];
  const mark = (id: string | undefined, name: string): string =>
    `<entity type="USER" id="${id}" mention="true">@${name}</entity>`;
  const comment = { _id: 'a', addedBy: ann.userId, addedAt: '2026-01-01T00:00:00.000Z', attachments: [] };
  // Both names differ from what the upgrade should write, and the escaped characters show whether
  // the text around the marks is kept as it was.
  const text = `${mark(eveId, 'Eve &amp; dog')} and ${mark(bob.userId, 'bobby')}: a &lt; b`;
  const taskId = await ann.createTask({ projectId, name: 'Dig' });
  const boards = [
    ['PROJECT', projectId],
    ['PAPER', await ann.createMap('Beds')],
    ['PROJECT_BOARD', await ann.create('PROJECT_BOARD', { name: 'Paths', visibility: 'PRIVATE' })],
  ] as const;
  const history = async (): Promise<string> =>
    JSON.stringify((await ann.get(`/api/v2/task-feed-items?projectId=${projectId}`)).body);
  service.core.change(ann, (work) => {
    work.update('TASK', taskId, [set('comments', [{ ...comment, text, notifiedUsers: [] }])]);
    for (const [kind, id] of boards) work.update(kind, id, [set('description', text)]);
  });
  // Proves that the old name really is in the history beforehand; without this the closing check
  // could pass on an empty answer.
  expect(await history()).toContain('dog');
  Array.from(upgradeData(service.core));
  // The default turns a missing comment into undefined, which then fails the comparison below
  // instead of the destructuring.
  const [{ text: stored } = {}] = list(((await ann.entity('tasks', taskId)).body['task'] as Json)['comments']);
  const descriptions = boards.map(([kind, id]) => service.core.work(ann).find(kind, id)?.description);
  const renewed = `${mark(eveId, 'Invited person')} and ${mark(bob.userId, 'bob')}: a &lt; b`;
  expect([stored, ...descriptions]).toEqual([renewed, renewed, renewed, renewed]);
  expect(await history()).not.toContain('dog');
});

// Each row spells one kind in the forms used below: message and entity kind, permission path and
// list in the init answer, data key, request path, and the field that holds the items. The first
// row gives IMPORT_TEMPLATE_INTO_PROJECT, projects and templateProjectId.
test.for([
  ['PROJECT', 'project', 'Project', 'projects', 'tasks'],
  ['PAPER', 'paper', 'Paper', 'papers', 'paperItems'],
  ['PROJECT_BOARD', 'projectBoard', 'ProjectBoard', 'project-boards', 'projectBoardItems'],
] as const)(
  'everybody starts a %s from a product template, and nobody changes it',
  async ([kind, root, name, word, key]) => {
    Array.from(upgradeData(service.core));
    const templates = list((await ann.init())[`${root}s`]).filter(({ type }) => type === 'ZUVO_TEMPLATE');
    expect(templates).toHaveLength(3);
    const templateId = String(templates[0]?.['_id']);
    expect(right(templates[0], `${root}/importTemplateInto${name}` as Right)).toBe('YES');
    expect(await ann.update(kind, templateId, set('name', 'Mine'))).toMatchObject({ status: 403 });
    const id = await ann.create(kind, { ...projectDefaults(), name: 'New' });
    const data = { [`template${name}Id`]: templateId, [`destination${name}Id`]: id } as never;
    // Bob is refused on ann's new board before she imports. Had his attempt copied anything, the
    // board would afterwards hold more items than the template.
    expect(await bob.send(`IMPORT_TEMPLATE_INTO_${kind}`, data)).toMatchObject({ status: 403 });
    expect(await ann.send(`IMPORT_TEMPLATE_INTO_${kind}`, data)).toMatchObject({ status: 200 });
    const count = async (boardId: string): Promise<number> => list((await ann.entity(word, boardId)).body[key]).length;
    expect(await count(id)).toBe(await count(templateId));
    // Equal counts would also hold for two empty boards, so the copy must have more than four
    // items.
    expect(await count(id)).toBeGreaterThan(4);
  },
);

test('who may only read a template may start from it', async () => {
  const id = await ann.create('PROJECT', { ...projectDefaults(), type: 'TEMPLATE' });
  // Reading rights on the template suffice for the import right, because starting from it changes
  // the destination and not the template.
  await ann.invite('PROJECT', id, 'bob', 'READ_ONLY');
  const { project } = (await bob.entity('projects', id)).body;
  expect(right(project as Json, 'project/importTemplateIntoProject')).toBe('YES');
});
