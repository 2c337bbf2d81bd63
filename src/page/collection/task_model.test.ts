/*
 * Checks the task model against a store in memory, where each change can be read back both as new
 * attributes and as a recorded update. Most tests build a small world with `aTask`, call one
 * method of the task and compare what went to the service with what changed on this client only.
 * The cases cover status and progress, people, ranks and planning, colours, and the texts of a
 * task. Each call of `aTask` makes a new store, so no test depends on another.
 */
import { describe, expect, test } from 'vitest';
import type { Status } from '../../shared/protocol/fields/task';
import { Task } from '../model/task';
import { palettes } from '../style/theme/themes';
import { MemoryStore } from './memory_store';

/**
 * Padding keeps the text order equal to the order in time: 9 becomes "09", which sorts before
 * "10".
 */
const at = (hour: number): string => `2026-03-04T${String(hour).padStart(2, '0')}:00:00.000Z`;

/**
 * The signed-in user owns the board, which the tests of assigning rely on. The board is marked as
 * loaded because new list positions are worked out only for a board whose tasks are known.
 * `settings` go to the user, not to the task.
 */
function aTask(attributes: Partial<Task['attributes']> = {}, settings = {}) {
  const store = new MemoryStore({ _id: 'me', settings });
  const board = store.put('PROJECT', { _id: 'board', ownerUserId: 'me' });
  board.loaded = true;
  const task = store.put('TASK', { _id: 'task', projectId: 'board', ...attributes });
  /** What went to the service, as attribute and value. */
  const sent = () =>
    store.updates
      .filter(({ sendToServer = true }) => sendToServer)
      .flatMap(({ patches }) => patches.map(({ path, value }) => [path, value]));
  // `sent` is a function, so it reads the updates recorded up to the moment of its call.
  return { store, board, task, sent };
}

describe('status and progress', () => {
  // The second call finds the task completed and must add nothing: still two patches, and an
  // achievement count of 1 and not 2.
  test('completing sends status and progress only; everything else follows on this client', () => {
    const { store, task, sent } = aTask({ percentComplete: 40 });
    task.updateStatus(store, 'COMPLETED');
    task.updateStatus(store, 'COMPLETED');
    expect(sent()).toEqual([
      ['/percentComplete', 100],
      ['/status', 'COMPLETED'],
    ]);
    // These fields change on the task but are absent from the patches above, so this client
    // derives them itself.
    expect(task.attributes).toMatchObject({ completedBy: 'me', completedAt: expect.any(String), archivedAt: null });
    expect(store.user?.attributes).toMatchObject({
      completedTasksAchievementCurrentCount: 1,
      completedTasksAchievementCurrentChangeTaskId: 'task',
    });
  });

  // The progress stays at 100 when the task is taken up again; only the congratulations and the
  // time of completion are reset.
  test('taking a completed task up again clears the congratulations, two by one person being one', () => {
    const { store, task } = aTask({ status: 'COMPLETED', percentComplete: 100 });
    task.addCongrats(store);
    task.addCongrats(store);
    // The list has to match in length too, so a second entry by the same person would fail here.
    expect(task.get('congrats')).toMatchObject([{ userId: 'me' }]);
    task.updateStatus(store, 'IN_PROGRESS');
    expect(task.attributes).toMatchObject({ congrats: [], percentComplete: 100, completedAt: null });
  });

  // Reaching 100 with automatic archiving goes straight to ARCHIVED, without a patch for COMPLETED
  // in between. Setting 30 on a task on hold at 30 sends no progress but still resumes it, while
  // the same value on a task in progress sends nothing. A completed task set to 100 again is not
  // archived afterwards.
  test.each<[Status, number, number, boolean, unknown[]]>([
    [
      'IN_PROGRESS',
      30,
      100,
      true,
      [
        ['/percentComplete', 100],
        ['/status', 'ARCHIVED'],
      ],
    ],
    ['IN_PROGRESS', 30, 50, false, [['/percentComplete', 50]]],
    ['ON_HOLD', 30, 30, false, [['/status', 'IN_PROGRESS']]],
    ['IN_PROGRESS', 30, 30, false, []],
    ['COMPLETED', 100, 100, true, []],
    ['NOT_STARTED', 0, 0, false, []],
  ])('%s at %i %% set to %i %% (archived when done: %s)', (status, from, to, autoArchiveTasks, patches) => {
    const { store, task, sent } = aTask({ status, percentComplete: from }, { autoArchiveTasks });
    task.updatePercentComplete(store, to);
    expect(sent()).toEqual(patches);
  });
});

describe('people', () => {
  // Of three ids just one assignment is sent: ann has one already and the second "me" repeats the
  // first. Both people become followers, ann too, though her assignment is not new.
  test('who is assigned follows the task; nobody is assigned twice', () => {
    const { store, task, sent } = aTask({ assigned: [{ userId: 'ann', byUserId: 'bob' }], followers: [] });
    task.addAssignees(store, ['ann', 'me', 'me']);
    expect(sent()).toMatchObject([['/assigned/_p0', { userId: 'me', byUserId: 'me' }]]);
    expect(task.get('followers')).toEqual([{ userId: 'ann' }, { userId: 'me' }]);
  });

  // The returned boolean tells whether the assignment was made, so a refusal shows without an
  // exception.
  test('one person is only assigned on a board of theirs', () => {
    const { store, task } = aTask();
    expect([task.addAssignee(store, 'stranger'), task.hasAssigned()]).toEqual([false, false]);
    expect([task.addAssignee(store, 'me'), task.getAssignedUserIds()]).toEqual([true, ['me']]);
  });

  test('the last assignment counts, the first among equal ones, and none without its time', () => {
    const { task } = aTask({
      assigned: [
        { userId: 'ann', byUserId: 'me' },
        { userId: 'bob', byUserId: 'me', addedAt: at(9) },
        { userId: 'cid', byUserId: 'me', addedAt: at(9) },
        { userId: 'dan', byUserId: 'dan', addedAt: at(10) },
      ],
    });
    // Dan is the latest at 10:00 but was not assigned by "me", and ann has no time. Bob and cid
    // tie at 9:00, so the earlier in the list wins.
    expect(task.getLastAssigned(['ann', 'bob', 'cid', 'dan'], ['me'])?.userId).toBe('bob');
    expect([task.isUserAssigned('nobody'), task.isUserAssigned('anybody')]).toEqual([false, true]);
    // The second argument limits who made the assignment: dan assigned himself, so asking for
    // assignments by "me" finds none.
    expect([task.isUserAssigned('dan', ['me']), task.isUserAssigned('dan')]).toEqual([false, true]);
  });

  test('why somebody follows', () => {
    const { task } = aTask({
      createdBy: 'ann',
      assigned: [{ userId: 'bob', byUserId: 'ann' }],
      followers: [{ userId: 'ann' }, { userId: 'bob' }, { userId: 'cid' }, { userId: 'dan', reason: 'ASSIGNED' }],
    });
    // Ann is the author and bob is assigned, so their reasons are worked out from the task. Cid
    // has neither and counts as subscribed. Dan is not assigned, yet his stored reason is kept.
    // Eve does not follow at all, hence false.
    expect(['ann', 'bob', 'cid', 'dan', 'eve'].map((id) => task.getUserFollowerReason(id))).toEqual([
      'AUTHOR',
      'ASSIGNED',
      'SUBSCRIBED',
      'ASSIGNED',
      false,
    ]);
  });
});

describe('rank and plan', () => {
  // The last known position is 5 and the new one is 1029, a step of 1024. Once the board is no
  // longer loaded its end is unknown, so the second change sends the urgency without a position.
  test('a new urgency goes to the end of its board, where that is known', () => {
    const { store, board, task, sent } = aTask();
    store.put('TASK', { projectId: 'board', urgencyListPosition: 5 });
    task.updateUrgency(store, 'HIGH');
    board.loaded = false;
    task.updateUrgency(store, 'VHIGH');
    expect(sent()).toEqual([
      ['/urgency', 'HIGH'],
      ['/urgencyListPosition', 1029],
      ['/urgency', 'VHIGH'],
    ]);
  });

  // Removing a plan that does not exist records no update. The first real plan gets position 0,
  // although ann has an entry at 1, because positions count per person. Removing it again deletes
  // the entry of "me" and leaves ann's untouched.
  test('planning touches the own entry only', () => {
    const assigned = [{ userId: 'me', byUserId: 'ann' }];
    const { store, task } = aTask({ assigned, zones: { ann: { zone: 'NOW', listPosition: 1 } } });
    task.updateZone(store, Task.UnscheduledZone);
    expect(store.updates).toEqual([]);
    task.updateZone(store, 'LATER');
    expect(task.getZones('me')).toEqual({ zone: 'LATER', listPosition: 0 });
    task.updateZone(store, Task.UnscheduledZone);
    expect(task.get('zones')).toEqual({ ann: { zone: 'NOW', listPosition: 1 } });
  });

  test('a move below the same top category keeps the place in the board', () => {
    const { store, board, task } = aTask({ groupId: 'left' });
    store.put('GROUP', { _id: 'top' });
    for (const _id of ['left', 'right']) store.put('GROUP', { _id, parentId: 'top' });
    store.put('GROUP', { _id: 'other' });
    // Undefined means that the task keeps its present position; a number is a new one.
    const place = (groupId: string | null) =>
      task.maybeCalculateNextTaskGroupListPosition({ projectId: 'board', groupId, entityManager: store });
    const aPlace = expect.any(Number);
    expect([place('right'), place('other'), place(null)]).toEqual([undefined, aPlace, aPlace]);
    // With this setting the lower categories count by themselves, so the move from left to right,
    // which kept its place before, now needs a new one.
    board.set({ allowWorkflowSubCategories: true });
    expect(place('right')).toEqual(aPlace);
  });
});

// The lower category has STYLE_5, but STYLE_3 of the top one decides. The pill ignores the NEON
// theme of the user. The last check shows that a task without attributes falls back to the
// workspace colours of the default theme.
test('a task takes the colours of its top category, its pill those of the default theme', () => {
  const { store, task } = aTask({ groupId: 'low' });
  store.user?.set({ theme: 'NEON' });
  store.put('GROUP', { _id: 'top', style: 'STYLE_3' });
  store.put('GROUP', { _id: 'low', parentId: 'top', style: 'STYLE_5' });
  const style = task.getTaskStyle(store, store.getCollection('GROUP'));
  expect(style.default.colors).toBe(palettes.NEON.groups.STYLE_3.task);
  expect(style.pill.colors).toBe(palettes.DEFAULT.groups.STYLE_3.pillTask);
  expect(new Task().getTaskStyle(store, store.getCollection('GROUP')).taskSidebar.colors).toBe(
    palettes.DEFAULT.workspace.taskSidebar,
  );
});

describe('contents', () => {
  test('keywords are looked for in what a reader sees', () => {
    const { task } = aTask({ name: 'Visit A.B', notes: 'old', richNotes: '<p class="big">milk &amp; <b>eg</b>gs</p>' });
    // Case is ignored, a word split by tags is found whole, and `&amp;` is read as "&". Tag
    // attributes such as "class" are not searched, name and notes are not joined into one text,
    // and the plain notes do not count where rich ones exist.
    expect(['a.b', 'EGGS', 'milk & eggs', 'class', 'a.bmilk', 'old'].map((word) => task.hasAnyKeyword([word]))).toEqual(
      [true, true, true, false, false, false],
    );
    // An empty list satisfies "all" and fails "any". In the third case the word stands only in the
    // notes, which the last argument leaves out.
    expect([task.hasAllKeywords([]), task.hasAnyKeyword([]), task.hasAnyKeyword(['eggs'], false)]).toEqual([
      true,
      false,
      false,
    ]);
    // A task without attributes matches nothing, not even the empty list that a filled task
    // satisfies.
    expect(new Task().hasAllKeywords([])).toBe(false);
  });

  test('plain notes become HTML without becoming markup', () => {
    // The line break turns into a real tag, while the tags typed by the user come out as visible
    // text.
    expect(new Task({ notes: 'a < b\n<img src=x onerror=alert(1)>' }).getRichNotes()).toBe(
      'a &lt; b<br>&lt;img src=x onerror=alert(1)&gt;',
    );
    expect(new Task({ notes: 'old', richNotes: '' }).getRichNotes()).toBe('');
  });

  test('rules of repetition in words', () => {
    // A frequency of 1 has its own wording, "weekly", in place of "every 1 weeks".
    const text = (type: keyof typeof Task.RepeatTypes, frequency: number) => Task.GetRecursionText({ type, frequency });
    expect([text('WEEK', 2), text('WEEK', 1), text('NEVER', 1), Task.GetRecursionText(null)]).toEqual([
      '(Repeats every 2 weeks)',
      '(Repeats weekly)',
      '',
      '',
    ]);
  });
});
