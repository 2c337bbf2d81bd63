/*
 * Checks categories, task boards and frogs by putting plain records into a MemoryStore or a
 * collection and asking the models about them. The category tests share one store and depend on
 * their order: the archive test expects no updates before its own, and the last test adds two
 * groups that the earlier lists don't expect. The board tests build a store of their own wherever
 * they need one.
 */
import { describe, expect, test } from 'vitest';
import { Frog } from '../model/frog';
import { Project } from '../model/project';
import { CollectionFrog } from './frog';
import { MemoryStore } from './memory_store';

describe('categories', () => {
  const store = new MemoryStore({ _id: 'me' });
  store.put('PROJECT', { _id: 'board' });
  const put = (_id: string, parentId: string | null, name = _id) =>
    store.put('GROUP', { _id, parentId, name, projectId: 'board' });
  const top = put('top', null, 'Banana');
  put('middle', 'top', 'apple');
  const low = put('low', 'middle');
  // No group with the id 'unknown' is put into the store, so this one counts as its own first
  // parent, yet it is not listed under a null parent.
  const lost = put('lost', 'unknown');
  const groups = store.getCollection('GROUP');

  test('know what is above and below them', () => {
    expect(groups.getParentIds(low)).toEqual(['top', 'middle']);
    expect([low, top, lost].map((group) => groups.getFirstParent(group).id)).toEqual(['top', 'top', 'lost']);
    expect(groups.filterByParentId('top').pluck('_id')).toEqual(['middle']);
    // With true the filter goes down through every level: 'low' is found by way of 'middle'.
    expect(groups.filterByParentId('top', true).pluck('_id')).toEqual(['middle', 'low']);
    expect(groups.filterByParentId(null).orderByName().pluck('_id')).toEqual(['top']);
  });

  test('are archived with what is above them, and stamped at once', () => {
    // The group isn't archived yet, so this call must produce no update at all.
    top.updateArchived(store, false);
    expect(store.updates).toEqual([]);
    top.updateArchived(store, true);
    expect(top.attributes).toMatchObject({ archived: true, archivedBy: 'me', archivedAt: expect.any(String) });
    // Only 'top' was archived; 'middle' and 'low' drop out because of what stands above them.
    expect(groups.filterByNotArchived(store).pluck('_id')).toEqual(['lost']);
    top.updateArchived(store, false);
    expect(top.attributes).toMatchObject({ archived: false, archivedBy: null, archivedAt: null });
  });

  test('end their walk when two people put them under each other', () => {
    // Each names the other as its parent, so a walk upwards has no natural end. Which of the two
    // names comes back is left open.
    const [a, b] = [put('a', 'b'), put('b', 'a')];
    expect([a.isArchived(store), b.getTopLevelParent(store).get('name')]).toEqual([false, expect.any(String)]);
  });
});

describe('task boards', () => {
  test('name their views as the screen does', () => {
    expect(new Project({ defaultView: 'WORKFLOW' }).getDefaultView(true)).toBe('column');
    expect(new Project().getDefaultView(true)).toBeNull();
    expect(['list', 'gantt'].map((id) => Project.convertDefaultViewLocalIdToEnum(id))).toEqual([undefined, 'GANTT']);
  });

  test('are found by the view in which they open', () => {
    const store = new MemoryStore({ _id: 'me', settings: { defaultProjectView: 'column' } });
    // The view stored on the board wins over the local 'visual' entry for the same id; 'opened'
    // has only that entry, and 'usual' falls back to the user's setting 'column'.
    store.put('PROJECT', { _id: 'own', defaultView: 'GANTT' });
    store.put('PROJECT', { _id: 'opened' });
    store.put('PROJECT', { _id: 'usual' });
    const entityManager = Object.assign(store, {
      getStorage: () => ({ get: () => null, remove: () => {}, getObj: () => ({ own: 'visual', opened: 'visual' }) }),
    });
    const projects = store.getCollection('PROJECT');
    const found = ['all', 'gantt', 'canvas', 'workflow', 'other'].map((view) =>
      projects.filterByView(entityManager, view).pluck('_id').join(' '),
    );
    expect(found).toEqual(['own opened usual', 'own', 'opened', 'usual', '']);
  });

  test('keep each user’s order of tasks', () => {
    const store = new MemoryStore({ _id: 'me' });
    const board = store.put('PROJECT', { _id: 'board' });
    expect(board.getOrderTasksBy(store)).toBe('custom');
    board.setOrderTasksBy(store, 'date');
    expect(board.getOrderTasksBy(store)).toBe('date');
  });

  test('have news in their chat since the user looked or joined', () => {
    const at = (day: number): string => `2026-03-0${day}T00:00:00.000Z`;
    const isUnread = (seen: number | null, added: number, type: 'NORMAL' | 'INBOX' = 'NORMAL'): boolean => {
      const store = new MemoryStore({
        _id: 'me',
        discussions: { chat: { lastSeenDiscussionMessageCreatedAt: seen === null ? null : at(seen) } },
      });
      const member = {
        _id: 'm',
        userId: 'me',
        permissionGroup: 'DEFAULT',
        addedBy: 'ann',
        addedAt: at(added),
      } as const;
      store.put('DISCUSSION', { _id: 'chat', type: 'PROJECT', parentId: 'board' });
      store.put('DISCUSSION_MESSAGE', { discussionId: 'chat', createdBy: 'ann', createdAt: at(5) });
      // The user's own message is the latest, but it must not count, or the case seen on day 5
      // would be unread.
      store.put('DISCUSSION_MESSAGE', { discussionId: 'chat', createdBy: 'me', createdAt: at(7) });
      return store.put('PROJECT', { _id: 'board', type, members: [member] }).hasUnreadDiscussion(store);
    };
    // The message of day 5 is news only if it is later than both days: seen 3 and joined 4 gives
    // true, joined 6 gives false. An inbox has no news even with the same days.
    expect([isUnread(null, 1), isUnread(5, 1), isUnread(null, 6), isUnread(3, 4), isUnread(3, 4, 'INBOX')]).toEqual([
      true,
      false,
      false,
      true,
      false,
    ]);
  });
});

test('frogs: open ones count as the earliest, deleted ones are found only for clearing up', () => {
  const frogs = new CollectionFrog([
    new Frog({ _id: 'ten', taskId: 't', completedAt: '2026-03-04T10:00:00.000Z' }),
    new Frog({ _id: 'nine', taskId: 't', completedAt: '2026-03-04T09:00:00.000Z' }),
    new Frog({ _id: 'open', taskId: 't', deleted: true }),
  ]);
  expect(frogs.orderByCompletedAt('asc').pluck('_id')).toEqual(['open', 'nine', 'ten']);
  expect(frogs.orderByCompletedAt('desc').pluck('_id')).toEqual(['ten', 'nine', 'open']);
  // The lookup by one task leaves out the deleted frog, the lookup by several keeps it.
  expect([frogs.filterByTaskId('t').length, frogs.filterByTaskIds(['t']).length]).toEqual([2, 3]);
});
