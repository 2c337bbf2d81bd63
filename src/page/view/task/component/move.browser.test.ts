import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { assignedTo, find, startTask, textsOf } from '../test_details';
import { type MoveOptions, moveTask } from './move';

const choose = (row: string): void => find('[role=option]', row).click();

test.each<[string, 'same' | 'sub' | 'none' | 'board', MoveOptions, string[]]>([
  ['to where it is', 'same', {}, []],
  ['into a sub-category', 'sub', {}, ['groupId', 'projectListPosition']],
  ['into a sub-category, keeping its place', 'sub', { keepsPlace: true, leavesCanvas: true }, ['groupId', 'position']],
  ['out of its category', 'none', { keepsPlace: true }, ['groupId', 'projectListPosition']],
  ['to another board', 'board', {}, ['projectId', 'position', 'projectListPosition', 'urgencyListPosition', 'groupId']],
])('a move %s writes what it must', async (_, to, options, written) => {
  const { screen, entityManager, board, group, context } = await startTask();
  const groupId = { same: group.id, sub: screen.aGroup(board, { parentId: group.id }).id, none: null, board: null }[to];
  const update = vi.spyOn(entityManager, 'updateEntity');
  moveTask(context, { projectId: to === 'board' ? screen.aBoard('PROJECT').id : board.id, groupId }, options);
  expect(update.mock.calls[0]?.[0].patches.map(({ path }) => path.slice(1)) ?? []).toEqual(written);
});

test('a task of the inbox stands last on a board that was never opened, and can be assigned there', async () => {
  const { screen, task, open } = await startTask();
  screen.changeElsewhere(task, { projectId: screen.aBoard('PROJECT', { type: 'INBOX' }).id, groupId: null });
  const far = Object.assign(screen.aBoard('PROJECT', { name: 'Far away' }), { loaded: false });
  open();
  find('button', 'Set Task Board to add assignees').click();
  choose('Far away');
  expect(task.get('projectId')).toBe(far.id);
  expect(task.get('projectListPosition')).toBeGreaterThan(1e9);
  expect(task.get('urgencyListPosition')).toBeGreaterThan(1e9);
  expect(textsOf('.add-assignee, .task-location .entity-picker')).toEqual(['Add Assignee', 'Far away', 'No category']);
});

test('a board that lacks people of the task is refused with their names', async () => {
  const { screen, warn, open } = await startTask(assignedTo('ben', 'stranger'));
  screen.aBoard('PROJECT', { name: 'Private' });
  open();
  find('.task-location .entity-picker-button').click();
  // The people of the task's maps count, too.
  expect(textsOf('[role=option]')).toEqual([]);
  (await screen.call('by-tasks')).answer(200, { sequenceNumber: 1 });
  await expect.poll(() => textsOf('[role=option]')).toContain('Private');
  choose('Private');
  expect(warn.mock.calls).toEqual([
    ["Task cannot be moved to this Task Board because Ben and an unknown user aren't members of this Task Board"],
  ]);
  expect(screen.sent).toEqual([]);
});

test('a link moves to a branch and to another map, and outlasts a map that fails to load', async () => {
  const { screen, task, warn, open } = await startTask();
  const { idea } = screen.aMap({ name: 'Ideas' });
  const branch = screen.aBranch(idea, 'Wood');
  const other = screen.aMap({ name: 'Plans' });
  screen.aBoard('PAPER', { name: 'Unloaded' });
  screen.aMap({ name: 'Old', archived: true });
  const linked = (): boolean[] => [idea, branch, other.idea].map((item) => item.getTaskIds().includes(task.id));
  const pick = (button: string, row: string): void => {
    find('.task-map-links button', button).click();
    expect(textsOf('[role=option]')).not.toContain('Old');
    choose(row);
  };
  open();
  (await screen.call('by-tasks')).answer(200, { sequenceNumber: 1 });
  await expect.poll(() => textsOf('.task-map-links button')).toEqual(['Mind Map not set']);
  pick('Mind Map not set', 'Ideas');
  pick('No Branch', 'Wood');
  expect(linked()).toEqual([false, true, false]);
  for (const count of [1, 2]) {
    pick('Ideas', 'Unloaded');
    (await screen.call('papers')).answer(0);
    await expect.poll(() => warn.mock.calls.length).toBe(count);
  }
  expect(linked()).toEqual([false, true, false]);
  pick('Ideas', 'Plans');
  expect(linked()).toEqual([false, false, true]);
});

test.each(['ADMIN', 'READ_ONLY'] as const)(
  'a link on a map that was never opened shows to %s once it is known, and that map is offered no more',
  async (role) => {
    const { screen, task, open } = await startTask({}, { role });
    const paper = Object.assign(screen.aBoard('PAPER', { name: 'Far away' }), { loaded: false });
    open();
    expect(textsOf('.task-map-links button')).toEqual([]);
    const linkedEntities = [{ entityId: task.id, entityType: 'TASK' }];
    const branch = { _id: 'wood', version: 1, paperId: paper.id, type: 'node', text: 'Wood', linkedEntities };
    (await screen.call('by-tasks')).answer(200, { paperItems: [branch], sequenceNumber: 1 });
    await expect
      .poll(() => textsOf('.task-map-links button'))
      .toEqual(['Far away', 'Wood', '', 'Add to another Mind Map']);
    find('.task-map-links button', 'Add to another').click();
    expect(find('[role=option]', 'Far away').ariaDisabled).toBe('true');
  },
);

test('beside a link that is held, those on maps that were never opened are asked for, too', async () => {
  const { screen, task, open } = await startTask();
  screen.aBranch(screen.aMap().idea, 'Near', { linkedEntities: [{ entityId: task.id, entityType: 'TASK' }] });
  open();
  expect((await screen.call('by-tasks')).body).toEqual({ taskIds: [task.id] });
});

test('the list of a task’s places keeps its height while words narrow it', async () => {
  const { screen, board, open } = await startTask();
  for (const name of ['Floor', 'Roof', 'Walls']) screen.aGroup(board, { name });
  open();
  find('.task-location .entity-picker-button', 'Shelves').click();
  const list = find('.entity-picker-list');
  const { height } = list.getBoundingClientRect();
  await userEvent.keyboard('roof');
  expect(textsOf('[role=option]')).toEqual(['Roof']);
  expect(list.getBoundingClientRect().height).toBe(height);
});

test('categories of a board that was never opened come as one opens their list', async () => {
  const { screen, board, open } = await startTask();
  board.loaded = false;
  open();
  const rows = (): string[] => textsOf('[role=option]');
  find('.task-location .entity-picker-button', 'Shelves').click();
  expect(rows()).toEqual(['No category', 'Shelves']);
  find('.entity-picker-list .spinner');
  const groups = [{ _id: 'roof', version: 1, name: 'Roof', projectId: board.id }];
  (await screen.call(board.id)).answer(200, { project: board.attributes, groups });
  await expect.poll(rows).toEqual(['No category', 'Shelves', 'Roof']);
  expect(document.querySelector('.entity-picker-list .spinner')).toBeNull();
});
