import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { boardPermissions } from '../../../shared/derive/permissions';
import type { Status } from '../../../shared/protocol/fields/task';
import { Alert } from '../../base/alert/alert';
import { flushViews } from '../../base/halvoran/view';
import type { EntityTab } from '../../base/entity_tab';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { Task } from '../../model/task';
import { makeAttachmentsDraggable } from '../attachment/attachment_drag';
import { editorCode } from '../input/input';
import { toggleMilestone } from './actions';
import { assignedTo, find, startTask, textsOf } from './test_details';

declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(method: 'Emulation.setTimezoneOverride', params: { timezoneId: string }): Promise<unknown>;
  }
}

const box = (): HTMLInputElement => find('.task-sidebar-header > .complete');

test.each<[string, Status, boolean, number, Status | undefined, Status]>([
  ['completes', 'IN_PROGRESS', false, 1, undefined, 'COMPLETED'],
  ['reopens', 'COMPLETED', false, 1, undefined, 'NOT_STARTED'],
  ['is taken back by a second one', 'ON_HOLD', false, 2, undefined, 'ON_HOLD'],
  ['archives where that is set', 'IN_PROGRESS', true, 1, undefined, 'ARCHIVED'],
  ['brings an archived task back where that is set', 'ARCHIVED', true, 1, undefined, 'NOT_STARTED'],
  ['does not reopen what somebody else has completed meanwhile', 'IN_PROGRESS', false, 1, 'COMPLETED', 'COMPLETED'],
])('a tick just before closing %s', async (_, status, autoArchiveTasks, clicks, meanwhile, expected) => {
  const { screen, task, open } = await startTask({ status }, { user: { settings: { autoArchiveTasks } } });
  const sidebar = open();
  for (let click = 0; click < clicks; click++) box().click();
  expect(task.get('status')).toBe(status);
  if (meanwhile) screen.changeElsewhere(task, { status: meanwhile });
  sidebar.remove();
  expect(task.get('status')).toBe(expected);
});

test('who may only read is told so and changes nothing', async () => {
  const { screen, warn, open } = await startTask({}, { role: 'READ_ONLY' });
  open();
  const controls = [
    box(),
    find('.status-dropdown-toggle'),
    find('.progress-line'),
    find('button', 'Very high'),
    find('button', 'Later'),
    find('button', 'Set due date'),
    find('.add-assignee'),
    find('.add-reminder'),
  ];
  for (const control of controls) control.click();
  expect(warn.mock.calls).toEqual(controls.map(() => ["This task is read only and can't be edited"]));
  expect(box().checked).toBe(false);
  expect(find('.task-sidebar-read-only').hidden).toBe(false);
  expect(screen.sent).toEqual([]);
});

test('who may only read gives a task back, but takes it from nobody else, and not on an archived board', async () => {
  const { screen, task, board, open } = await startTask(assignedTo('ann', 'ben'), { role: 'READ_ONLY' });
  open();
  const offered = (name: string): number => {
    find('.assignee-member', name).click();
    return textsOf('.assignee-card .unassign').length;
  };
  expect([offered('Ben'), offered('Ann')]).toEqual([0, 1]);
  const archived = { ...board.attributes, archived: true };
  screen.changeElsewhere(board, { permissions: boardPermissions('PROJECT', archived, 'ann') });
  expect(textsOf('.unassign')).toEqual([]);
  screen.changeElsewhere(board, { permissions: boardPermissions('PROJECT', board.attributes, 'ann') });
  find('.unassign').click();
  expect(task.getAssignedUserIds()).toEqual(['ben']);
});

test('who may not delete a task is not asked about converting it', async () => {
  const { screen, board, warn, open } = await startTask({ createdBy: 'ben' }, { role: 'DEFAULT' });
  const confirm = vi.spyOn(Alert, 'confirm').mockImplementation(() => {});
  open('more');
  find('.convert-task').click();
  expect(confirm).toHaveBeenCalledOnce();
  const settings = { ...board.attributes, defaultPermissionGroupDeleteEntities: 'CREATED_BY' } as const;
  screen.changeElsewhere(board, { permissions: boardPermissions('PROJECT', settings, 'ann') });
  find('.convert-task.disabled').click();
  expect(confirm).toHaveBeenCalledOnce();
  expect(warn.mock.calls).toEqual([["You don't have the permission to convert this task to a category."]]);
});

test('a visitor of a public board is offered no map for a task, and told who may see what happened to it', async () => {
  const { screen, task, warn, open } = await startTask({ createdBy: 'ben' });
  const board = screen.aBoard('PROJECT', { visibility: 'PUBLIC', createdBy: 'ben', members: [] });
  screen.changeElsewhere(task, { projectId: board.id, groupId: null });
  const sidebar = open();
  expect(textsOf('.task-property > .name')).not.toContain('Mind Map');
  sidebar.remove();
  open('more');
  find('.show-task-activity.disabled').click();
  expect(warn.mock.calls).toEqual([['Only members of this Task Board can see its history.']]);
});

test('a title in editing outlasts a renaming elsewhere, is never empty, and is saved when the sidebar goes', async () => {
  const { screen, task, open } = await startTask();
  const sidebar = open();
  find('.task-title button').click();
  await userEvent.keyboard(' {Enter}');
  expect(textsOf('.editable-error')).toEqual(['Task title cannot be empty']);
  await userEvent.keyboard('Buy');
  screen.changeElsewhere(task, { name: 'Buy nails' });
  await userEvent.keyboard(' larch ');
  sidebar.remove();
  expect(task.getName()).toBe('Buy larch');
});

test('a task of a template opens on its fields and lacks those of work under way', async () => {
  const { screen, task, warn, open } = await startTask();
  screen.changeElsewhere(task, { projectId: screen.aBoard('PROJECT', { type: 'TEMPLATE' }).id, groupId: null });
  expect(open('comment').activeTab).toBe('info');
  box().click();
  expect(warn.mock.calls).toEqual([["You can't change the status of template tasks"]]);
  expect(textsOf('.task-property > .name').slice(0, 8)).toEqual([
    'Cover',
    'Urgency',
    'Importance',
    'Start',
    'Due',
    'Important',
    'Reminders',
    'Tags',
  ]);
});

test('a milestone has one date, from the moment that it becomes one', async () => {
  const startAt = { date: '2024-05-03T00:00:00.000Z', hasTime: false };
  const { task, context, open } = await startTask({ startAt });
  open();
  toggleMilestone(context);
  expect(textsOf('.task-date .name')).toEqual(['Milestone']);
  expect(task.get('dueAt')).toEqual(startAt);
  expect(textsOf('.task-date .reminder-item')).toHaveLength(1);
  find('.task-date .date-time-picker-trigger').click();
  find('[data-day="2024-05-01"]').click();
  expect(textsOf('.alert-date')).toEqual([]);
  find('.task-date .task-edit-remove-date').click();
  expect([task.get('startAt'), task.get('dueAt')]).toEqual([null, null]);
});

test('an older milestone, which has only a start, shows it with its reminders', async () => {
  const { task, open } = await startTask({
    milestone: true,
    startAt: { date: '2024-05-03T00:00:00.000Z', hasTime: false },
  });
  open();
  expect(textsOf('.task-date .date-time-picker-trigger')).toEqual([expect.stringContaining('3 May 2024')]);
  find('.task-date .add-reminder').click();
  expect(textsOf('.task-date .reminder-item')).toHaveLength(1);
  find('.task-date .task-edit-remove-date').click();
  expect(task.get('startAt')).toBeNull();
});

test('the slider stays in the hand, and a press without a move starts the task', async () => {
  const { screen, task, open } = await startTask();
  open();
  const slider = find<HTMLInputElement>('.slider');
  const raise = (type: string): unknown => slider.dispatchEvent(new PointerEvent(type));
  raise('pointerdown');
  raise('pointerup');
  await expect.poll(() => task.attributes).toMatchObject({ status: 'IN_PROGRESS', percentComplete: 5 });
  raise('pointerdown');
  slider.value = '60';
  raise('input');
  screen.changeElsewhere(task, { percentComplete: 20 });
  expect(textsOf('.progress-line')).toEqual(['60%']);
  raise('pointerup');
  await expect.poll(() => task.get('percentComplete')).toBe(60);
});

test('the open list of statuses follows the task, and closes on the present one without a write', async () => {
  const { screen, task, open } = await startTask();
  open();
  find('.status-dropdown-toggle').click();
  screen.changeElsewhere(task, { status: 'ON_HOLD' });
  find('.status-dropdown .active', 'On Hold').click();
  expect(textsOf('.status-dropdown')).toEqual([]);
  expect(screen.sent).toEqual([]);
});

test('whoever completed a task is congratulated, not its assignees, and nobody congratulates only themselves', async () => {
  const { screen, task, open } = await startTask({ status: 'COMPLETED', completedBy: 'ben', ...assignedTo('ann') });
  open();
  expect(textsOf('.say-congrats')).toEqual(['Say congrats to Ben']);
  screen.changeElsewhere(task, { completedBy: 'ann', ...assignedTo('ben') });
  expect(textsOf('.say-congrats')).toEqual([]);
});

test("confetti falls once, and only for somebody else's congratulation", async () => {
  const { screen, task, open } = await startTask({ status: 'COMPLETED', completedBy: 'ann', ...assignedTo('ben') });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  open();
  const playsAfter = (...userIds: string[]): boolean => {
    vi.advanceTimersByTime(5000);
    screen.changeElsewhere(task, {
      congrats: userIds.map((userId) => ({ userId, addedAt: '2024-05-01T00:00:00.000Z' })),
    });
    flushViews();
    vi.advanceTimersByTime(400);
    return document.querySelector('canvas.confetti') !== null;
  };
  expect([playsAfter('ann'), playsAfter('ann', 'ben'), playsAfter('ann', 'ben', 'cleo')]).toEqual([false, true, false]);
  expect(task.get('congratsSeen')).toEqual({ ann: true });
});

test('a reminder can be set for tonight in New York, where it is tomorrow in UTC, and then a second one', async () => {
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId: 'America/New_York' });
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-03-05T02:00:00.000Z') });
  onTestFinished(async () => {
    vi.useRealTimers();
    await cdp().send('Emulation.setTimezoneOverride', { timezoneId: '' });
  });
  const { entityManager, open } = await startTask();
  open();
  for (let count = 0; count < 2; count++) {
    find('.task-reminders .add-reminder').click();
    expect(find<HTMLButtonElement>('.calendar .day.today').disabled).toBe(false);
    find('.date-time-picker footer button', 'Set Reminder').click();
  }
  expect(entityManager.getCollection('REMINDER').models.map((each) => each.get('remindAt')?.date)).toEqual([
    '2025-03-05T02:05:00.000Z',
    '2025-03-05T02:05:00.000Z',
  ]);
  find('.task-reminders .date-field').click();
  await userEvent.fill(find('.date-time-picker .notes input'), 'Bring gloves');
  await userEvent.click(find('.popover-backdrop'));
  expect(textsOf('.task-reminders .value-note')).toEqual(['Bring gloves']);
});

test('typed tags are stored small, offered ones as they are, and what is half typed stays', async () => {
  const { screen, task, open } = await startTask({}, { user: { tags: ['ClientA'] } });
  const sidebar = open();
  find('.task-tags input').focus();
  await userEvent.keyboard(' Design ,Client{Enter}Client{ArrowDown}{Enter}hal');
  expect(task.get('tags')).toEqual(['design', 'client', 'ClientA']);
  const count = screen.sent.length;
  // One that the task has already only leaves the field, and one in other letters is another one.
  await userEvent.clear(find('.task-tags input'));
  await userEvent.keyboard('client{Enter}');
  expect([find<HTMLInputElement>('.task-tags input').value, screen.sent.length]).toEqual(['', count]);
  await userEvent.keyboard('clienta{Enter}Cafe\u0301{Enter}hal');
  // The filter for a tag finds no other way to write it.
  expect(task.get('tags')).toEqual(['design', 'client', 'ClientA', 'clienta', 'caf\u00E9']);
  screen.changeElsewhere(task, { tags: ['wood'] });
  expect(textsOf('.task-tags .chip')).toContain('wood');
  sidebar.remove();
  const again = open();
  expect(find<HTMLInputElement>('.task-tags input').value).toBe('hal');
  await userEvent.fill(find('.task-tags input'), 'wood');
  await userEvent.keyboard('{Enter}');
  again.remove();
  open();
  expect(find<HTMLInputElement>('.task-tags input').value).toBe('');
  expect(screen.sent).toHaveLength(count + 2);
});

test('the checklist is filled, renamed under a change from elsewhere, and put in order', async () => {
  const { screen, task, open } = await startTask();
  open('list');
  const names = (): string[] => task.getOrderedSubtasks().map(({ name }) => name);
  find('.checklist-item.add textarea').focus();
  await userEvent.keyboard(' {Enter}');
  expect(find<HTMLTextAreaElement>('.checklist-item.add textarea').value).toBe('');
  await userEvent.keyboard('Saw{Enter}Cut{Enter}');
  find('.checklist-item .name', 'Saw').click();
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}the');
  const subtasks = task
    .get('subtasks')
    .map((item) => ({ ...item, status: 'COMPLETED' as const, listPosition: -item.listPosition }));
  screen.changeElsewhere(task, { subtasks });
  await userEvent.keyboard(' boards{Enter}');
  expect(names()).toEqual(['Cut', 'Saw the boards']);
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(names()).toEqual(['Saw the boards', 'Cut']);
  const mouse = new TestMouse();
  await mouse.press(find('.checklist-item .name', 'Cut'));
  await mouse.move(find('.checklist-summary'));
  // In the flow of the page the copy would hang below the window, and the row with it.
  expect(getComputedStyle(find('.drag-picture')).position).toBe('fixed');
  screen.changeElsewhere(task, { subtasks: task.get('subtasks').toReversed() });
  await mouse.release();
  expect(names()).toEqual(['Cut', 'Saw the boards']);
  expect(textsOf('[role=tab].active')).toEqual(['2/2']);
});

const written = { addedBy: 'ann', addedAt: '2024-05-02T12:00:00.000Z' };
test.each<[string, EntityTab, Partial<Task['attributes']>, Partial<Task['attributes']>, string]>([
  [
    'a checklist item',
    'list',
    { subtasks: [{ ...written, _id: 'a', name: 'Oak', status: 'NOT_STARTED', listPosition: 1 }] },
    { subtasks: [] },
    'Oak',
  ],
  [
    'a comment',
    'comment',
    { comments: [{ ...written, _id: 'a', text: 'Oak', attachments: [], notifiedUsers: [] }] },
    { comments: [] },
    'Edit this comment',
  ],
  [
    'the note of an important date',
    'info',
    {
      importantDates: [
        { ...written, _id: 'a', notes: 'Oak', startAt: { date: written.addedAt, hasTime: false }, endAt: null },
      ],
    },
    { importantDates: [] },
    'Oak',
  ],
])('words in %s that somebody else deletes go back to their writer', async (_name, tab, given, gone, button) => {
  await editorCode.load();
  const { screen, task, open } = await startTask(given);
  open(tab);
  await page.getByRole('button', { name: button, exact: true }).click();
  await userEvent.keyboard('{End} trees');
  screen.changeElsewhere(task, gone);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(/You wrote:Oak trees/);
  await page.getByRole('button', { name: 'Ok' }).click();
});

test('the keys stay in the checklist when somebody else deletes the item that has them', async () => {
  const { screen, task, open } = await startTask({
    subtasks: [{ ...written, _id: 'a', name: 'Oak', status: 'NOT_STARTED', listPosition: 1 }],
  });
  open('list');
  find('.checklist-item .complete').focus();
  screen.changeElsewhere(task, { subtasks: [] });
  expect(document.activeElement).toBe(find('.checklist-item.add textarea'));
});

test('the field for assignees goes after the press on what stands below it, which would move away', async () => {
  const { open } = await startTask();
  open();
  find('.add-assignee').click();
  // Its list would lie over that.
  await userEvent.keyboard('{Escape}');
  expect(textsOf('.add-assignees')).toHaveLength(1);
  const below = find('.task-location .entity-picker-button');
  const isPressed = vi.fn();
  below.addEventListener('click', isPressed);
  await userEvent.click(below);
  expect(isPressed).toHaveBeenCalledOnce();
  await expect.poll(() => textsOf('.add-assignees')).toEqual([]);
});

describe('addresses that are pasted as assignees', () => {
  const paste = (text: string): void => {
    find('.add-assignee').click();
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    find('.add-assignees input').dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  };

  test('assign members as they are, and invite the others after a question', async () => {
    const { screen, task, open } = await startTask();
    const confirm = vi.spyOn(Alert, 'confirm').mockImplementation((_, answer) => answer(true));
    open();
    paste('BEN@example.org, Cleo <cleo@example.org>');
    expect(confirm.mock.calls[0]?.[0]).toMatch(/project: cleo@example.org$/);
    expect(task.getAssignedUserIds()).toEqual(['ben']);
    expect(screen.sent.find(({ type }) => type === 'ADD_PROJECT_MEMBERS')?.data).toMatchObject({
      assignToTaskId: task.id,
      members: [{ userId: null, email: 'cleo@example.org', fullname: 'cleo@example.org', permissionGroup: 'DEFAULT' }],
    });
    expect(textsOf('.assignee-placeholder')).toEqual(['Adding cleo@example.org']);
  });

  test.each([
    ['when they are too many', 21, 'YES', /more than 20 emails.* 21 emails/],
    ['without the right to add members', 1, 'NO', /permission to add people/],
  ] as const)('are refused %s', async (_, length, defaultPermissionGroupAddMembers, text) => {
    const { screen, task, warn, open } = await startTask();
    screen.changeElsewhere(task, {
      projectId: screen.aBoard('PROJECT', { defaultPermissionGroupAddMembers }, { role: 'DEFAULT' }).id,
    });
    open();
    paste(Array.from({ length }, (_item, index) => `guest${index}@example.org`).join(' '));
    expect(warn.mock.calls[0]?.[0]).toMatch(text);
    expect(screen.sent).toEqual([]);
  });

  test('go to the contacts without a board, and a failure is told', async () => {
    const { screen, open } = await startTask({ projectId: null, groupId: null });
    const error = vi.spyOn(Alert, 'error').mockImplementation(() => {});
    open();
    paste('cleo@example.org');
    (await screen.call('user-contacts')).answer(0);
    await expect.poll(() => error.mock.calls[0]?.[0]).toMatch(/^cleo@example.org could not be added/);
    expect(textsOf('.assignee-placeholder')).toEqual([]);
  });
});

test('a task is sent to a chosen notebook only, and a refusal is explained', async () => {
  const { screen, task, open } = await startTask(
    {},
    { user: { evernoteStatus: 'AUTHORIZED' }, abilities: ['EVERNOTE'] },
  );
  open('more');
  find('button', 'Send Task To Evernote').click();
  (await screen.call('notebooks')).answer(200, { notebooks: [{ guid: 'diary', name: 'Diary' }] });
  await expect.poll(() => textsOf('.task-evernote .value-button')).toEqual(['Choose a notebook']);
  expect(find<HTMLButtonElement>('.task-evernote .btn').disabled).toBe(true);
  find('.task-evernote .value-button').click();
  find('.menu-item', 'Diary').click();
  find('.task-evernote .btn').click();
  (await screen.call('send-to-evernote/diary')).answer(400, { error: { service: 'EVERNOTE', code: 'QUOTA_REACHED' } });
  await expect.poll(() => textsOf('.evernote-alert')).toEqual(['You have reached your monthly Evernote upload quota.']);
  screen.put('USER_TASK_DATA', {
    taskId: task.id,
    service: 'EVERNOTE',
    data: { noteLink: 'https://notes.example.org/1' },
  });
  expect(textsOf('.task-evernote a')).toEqual(['View in Evernote']);
});

test('a photo of the library becomes the cover, and the fields come back', async () => {
  const { screen, task, open } = await startTask({}, { abilities: ['PHOTO_SEARCH'] });
  open();
  find('[aria-label="Search royalty free images"]').click();
  await userEvent.type(find('.image-search-input'), 'shed{Enter}');
  const urls = { regular: `${location.origin}/large`, thumb: `${location.origin}/small` };
  const results = [{ id: 'shed', urls, user: { first_name: 'Cleo', last_name: '', links: { html: '' } } }];
  (await screen.call('unsplash/search')).answer(200, { total: 1, total_pages: 1, results });
  await expect.poll(() => textsOf('.image-results button')).toHaveLength(1);
  find('.image-results button').click();
  await expect.poll(() => task.get('coverImage')?.largeUrl).toBe(urls.regular);
  expect(find('.change-cover').checkVisibility()).toBe(true);
});

test.each([
  ['ADMIN', ['plan.pdf']],
  ['READ_ONLY', []],
] as const)(
  'a file of a chat that is dropped on the sidebar is copied only with the right (%s)',
  async (role, names) => {
    const { screen, task, open, warn } = await startTask({}, { role });
    open();
    const chat = document.body.appendChild(document.createElement('div'));
    const file = chat.appendChild(document.createElement('div'));
    file.className = 'attachment-draggable';
    file.style.cssText = 'position: fixed; z-index: 100; inset: 0 auto auto 0; width: 40px; height: 40px';
    file.dataset['attachment'] = JSON.stringify({ _id: 'plan', filename: 'plan.pdf' });
    file.dataset['sourceEntity'] = JSON.stringify({ id: 'chat', type: 'DISCUSSION' });
    onTestFinished(makeAttachmentsDraggable(chat));
    onTestFinished(() => chat.remove());
    await new TestMouse().drag(file, find('.task-sidebar-tab-content'));
    if (names.length) (await screen.call('duplicate')).answer(200, { newUrl: 'copy' });
    await expect.poll(() => task.get('attachments').map(({ filename }) => filename)).toEqual(names);
    expect(warn).toHaveBeenCalledTimes(1 - names.length);
  },
);
