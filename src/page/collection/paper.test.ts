import { expect, test, vi } from 'vitest';
import type { PermissionMap } from '../../shared/protocol/permissions';
import { MemoryStore } from './memory_store';
import type { ApiResult } from '../sync/service_types';
import type { LinkedProjectStore } from '../model/linked_project';
import { Paper } from '../model/paper';

const member = (userId: string, addedAt = '2026-01-01T00:00:00.000Z') => ({
  _id: `member-${userId}`,
  userId,
  permissionGroup: 'DEFAULT' as const,
  addedBy: 'owner',
  addedAt,
});

test('the owner leads the members and belongs to the map even without an entry', () => {
  const members = [member('late', '2026-03-01T00:00:00.000Z'), member('early', '2026-02-01T00:00:00.000Z')];
  const paper = new Paper({ ownerUserId: 'owner', members });
  expect(paper.getSortedMemberUserIds()).toEqual(['owner', 'early', 'late']);
  expect(['owner', 'late', 'stranger'].map((id) => paper.isUserMember(id))).toEqual([true, true, false]);
});

test.each([
  ['YES', { owner: false, me: true, other: true }],
  ['LOGGED_IN_USER', { owner: false, me: true, other: false }],
  ['NO', { owner: false, me: false, other: false }],
] as const)('with the right %s members can be removed so: %o', (value, expected) => {
  const permissions: PermissionMap = { paper: { value: 'NO' }, 'paper/update/members/remove': { value } };
  const paper = new Paper({ ownerUserId: 'owner', permissions });
  const answer = (id: string): boolean => paper.getMemberDeletePermission(id, { id: 'me' });
  expect({ owner: answer('owner'), me: answer('me'), other: answer('other') }).toEqual(expected);
});

test('widths are kept for whole depths on both sides of the central idea only', () => {
  const store = new MemoryStore({ _id: 'me' });
  const paper = store.put('PAPER', { levelWidths: { '1': 'SMALL', '2': 'SMALL' } });
  for (const depth of [0, 1.5, 'x', '']) paper.setLevelWidth(store, depth, 'LARGE');
  expect(store.updates).toEqual([]);
  paper.setLevelWidth(store, -2, 'LARGE');
  expect(paper.getLevelWidths()).toEqual({ '1': 'SMALL', '2': 'SMALL', '-2': 'LARGE' });
  paper.setLevelWidths(store, { '2': 'MEDIUM' });
  expect(paper.getLevelWidths()).toEqual({ '2': 'MEDIUM' });
});

test('archiving tells the service once and stamps the own copy; the same state again does nothing', () => {
  vi.useFakeTimers({ now: Date.parse('2026-05-01T10:00:00.000Z') });
  const store = new MemoryStore({ _id: 'me' });
  const paper = store.put('PAPER', {});
  paper.updateArchived(store, true);
  paper.updateArchived(store, true);
  vi.useRealTimers();
  const sent = store.updates.filter(({ sendToServer }) => sendToServer !== false);
  expect(sent.map(({ patches }) => patches)).toEqual([[{ op: 'UPDATE', path: '/archived', value: true }]]);
  const stamp = '2026-05-01T10:00:00.000Z';
  expect(paper.attributes).toMatchObject({ archivedBy: 'me', archivedAt: stamp });
});

test('branches can be deleted when everything below them can', () => {
  const store = new MemoryStore({ _id: 'me' });
  const permissions: PermissionMap = { paper: { value: 'YES' }, 'paper/paperItem/update': { value: 'CREATED_BY' } };
  const paper = store.put('PAPER', { _id: 'map', permissions });
  const top = store.put('PAPER_ITEM', { type: 'node', paperId: 'map', createdBy: 'me' });
  store.put('PAPER_ITEM', { type: 'node', paperId: 'map', createdBy: 'other', parentId: top.id });
  const canDelete = (checkDescendants: boolean): boolean =>
    paper.canDeletePaperItems({ paperItems: [top], checkDescendants, entityManager: store });
  expect([canDelete(true), canDelete(false)]).toEqual([false, true]);
});

test('the board of a map is asked of the service only while it is not held in full', () => {
  const store = new MemoryStore();
  const paper = store.put('PAPER', { _id: 'map' });
  const answers: ApiResult<never>[] = [{ status: 0 }, { status: 200, body: JSON.parse('{"project":{"_id":"board"}}') }];
  const entityManager = Object.assign(store, {
    getAPI: () => ({
      getOrCreateLinkedProject: (_: unknown, done: (answer: ApiResult<never>) => void) =>
        done(answers.shift() ?? { status: 500 }),
    }),
    loadEntities: () => void store.put('PROJECT', { _id: 'board', parentBoardId: 'map' }),
    setProjectLoaded: (project: { loaded: boolean }) => void (project.loaded = true),
  }) satisfies LinkedProjectStore;
  const ask = (): unknown => {
    const done = vi.fn();
    paper.getOrCreateLinkedProject({ entityManager }, done);
    return [done.mock.lastCall?.[0]?.id, done.mock.lastCall?.[1]?.status];
  };
  expect([ask(), ask(), ask()]).toEqual([
    [undefined, 0],
    ['board', 200],
    ['board', undefined],
  ]);
});
