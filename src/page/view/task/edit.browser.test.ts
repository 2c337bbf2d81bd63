import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editorCode } from '../input/input';
import { Edit } from './edit';
import { find, startTask, textsOf } from './test_details';

test('an unsent comment refuses one closing of the panel', async () => {
  await editorCode.load();
  const { screen, entityManager, task } = await startTask();
  const panel = screen.show(new Edit({ entityManager, model: task }));
  expect(panel.canClose()).toBe(true);
  find('.feed-comment-area .text-editor').focus();
  await userEvent.keyboard('Half');
  expect([panel.canClose(), textsOf('.feed-warning').length, panel.canClose()]).toEqual([false, 1, true]);
});

test('tags and notes show when asked for; an unfinished note comes back, and rich notes are edited as such', async () => {
  const { screen, entityManager, task } = await startTask();
  const panel = screen.show(new Edit({ entityManager, model: task }));
  const shown = (): boolean[] => ['.task-tags', '.task-notes'].map((part) => find(part).checkVisibility());
  expect(shown()).toEqual([false, false]);
  find('.task-toolbar [aria-label="Add a tag"]').click();
  expect(shown()).toEqual([true, false]);
  find('[aria-label="Add note"]').click();
  await userEvent.keyboard(' a < b ');
  expect(shown()).toEqual([false, true]);
  panel.remove();
  screen.show(new Edit({ entityManager, model: task }));
  find('.task-notes button', 'Save').click();
  expect([task.get('notes'), ...textsOf('.notes-text')]).toEqual(['a < b', 'a < b']);
  screen.changeElsewhere(task, { richNotes: '<p>Larch</p>' });
  expect(textsOf('.task-notes .notes-editor')).toEqual(['Larch']);
});

test.each([
  ['notes', 'Six long boards', false],
  ['notes', 'Six long boards', true],
  ['richNotes', '<p>Six long boards</p>', false],
] as const)('%s that others write meanwhile keep the words of both', async (name, theirs, isClosed) => {
  const { screen, entityManager, task } = await startTask({ notes: 'Six boards' });
  const panel = screen.show(new Edit({ entityManager, model: task }));
  find('.notes-text').click();
  await userEvent.keyboard(' of oak');
  if (isClosed) panel.remove();
  screen.changeElsewhere(task, { [name]: theirs });
  if (isClosed) screen.show(new Edit({ entityManager, model: task }));
  find('.task-notes button', 'Save').click();
  expect(task.get(name)).toMatch(/Six long boards of oak/);
});

test('an important date gets its end in a second step, and is dropped when that is left', async () => {
  const { screen, entityManager, task } = await startTask();
  screen.show(new Edit({ entityManager, model: task }));
  const chooseStart = async (): Promise<void> => {
    find('.add-important-date').click();
    await userEvent.fill(find('.date-time-picker [placeholder="Add note here"]'), 'Delivery');
    find('.add-end-date').click();
  };
  await chooseStart();
  await userEvent.keyboard('{Escape}');
  expect(task.get('importantDates')).toEqual([]);
  await chooseStart();
  find('.date-time-picker footer button', 'Done').click();
  const [entry] = task.get('importantDates');
  expect(entry).toMatchObject({ notes: 'Delivery', endAt: entry?.startAt });
  find('.important-date .task-edit-remove-date').click();
  expect(task.get('importantDates')).toMatchObject([{ notes: 'Delivery', endAt: null }]);
});

test('a click beside the picker keeps a changed note, and the date that somebody else has moved meanwhile', async () => {
  const entry = {
    _id: 'delivery',
    notes: 'Delivery',
    startAt: { date: '2025-03-05T00:00:00.000Z', hasTime: false },
    endAt: null,
  };
  const moved = { ...entry, startAt: { date: '2025-03-12T00:00:00.000Z', hasTime: false } };
  const { screen, entityManager, task } = await startTask({ importantDates: [entry] });
  screen.show(new Edit({ entityManager, model: task }));
  find('.important-date .date-field').click();
  screen.changeElsewhere(task, { importantDates: [moved] });
  await userEvent.fill(find('.date-time-picker .notes input'), 'Boards');
  await userEvent.click(find('.popover-backdrop'));
  expect(task.get('importantDates')).toEqual([{ ...moved, notes: 'Boards' }]);
});
