/*
 * These tests drive the widgets that create, place and plan tasks and categories, mostly as a
 * person would: by clicking, typing and reading the screen. Nearly all of them begin with start(),
 * which gives a signed-in user ann, a board called Garden that has Ben as a member, and one
 * category on it. They then show one widget, act on it, and compare the collections of the entity
 * manager with what should have been created. Changes made through changeElsewhere stand for ones
 * that arrive while a form is already open. The last test needs no screen, as it checks placement
 * arithmetic only.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Task } from '../../../model/task';
import { type ScreenOptions, startScreen } from '../../../test_screen';
import { placeForm } from '../form_popover';
import { CreatePopover as GroupPopover } from '../group/create_popover';
import { ProjectsPopover } from '../projects_popover';
import { ActionZoneDropdownContent } from './action_zone_dropdown_content';
import { groupTree } from './common/group_tree';
import { ConditionalCreateForm } from './conditional_create_form';
import { CreateForm } from './create_form';
import { CreatePopover } from './create_popover';

/**
 * The viewport has a fixed size because beside() clicks 700 pixels down, which must still lie
 * inside the 800 pixels of height.
 */
async function start(options?: ScreenOptions) {
  await page.viewport(1200, 800);
  const screen = await startScreen(options);
  screen.el.style.alignItems = 'start';
  const { entityManager } = screen;
  const ben = screen.aUser('Ben');
  const board = screen.aBoard('PROJECT', {}, { members: [ben] });
  const group = screen.aGroup(board);
  // Both helpers are functions so that each call reads the collection as it is then. created()
  // takes the last model for the newest one and gives undefined while there is none.
  const tasks = () => entityManager.getCollection('TASK').models;
  const created = (): Task['attributes'] | undefined => tasks().at(-1)?.attributes;
  return { screen, entityManager, ben, board, group, tasks, created };
}

/**
 * A string must match the whole accessible name, whereas a regular expression ignores exact and
 * may match a part.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
/**
 * A chip is named by its label and its present value, such as "Assigned to: Unassigned", so the
 * pattern stops at the colon and finds it whatever is chosen. The label goes into the pattern
 * unescaped and must hold no special characters.
 */
async function choose(chip: string, entry: string): Promise<void> {
  await press(new RegExp(`^${chip}:`));
  await page.getByRole('menuitemradio', { name: entry, exact: true }).click();
}
/**
 * A date is kept as midnight UTC with a flag, so day('2027-03-01') gives 2027-03-01T00:00:00.000Z
 * with hasTime false.
 */
const day = (text: string, hasTime = false) => ({ date: `${text}T00:00:00.000Z`, hasTime });
/**
 * The click lands near the left edge of the backdrop, away from the form, or on the body when
 * there is no backdrop. The force option skips the checks that would wait for the element to be
 * free to click.
 */
const beside = () =>
  page
    .elementLocator(document.querySelector('.popover-backdrop') ?? document.body)
    .click({ position: { x: 5, y: 700 }, force: true });
/**
 * Typing has to wait for this, since the popover puts the focus into the name field only once it
 * is shown.
 */
const shownPopover = () => vi.waitUntil(() => document.querySelector('.base-popover.shown'));

describe('the create form', () => {
  // Each row holds the end of the title, the user's settings, the type of board and form, and the
  // reminders expected. Both dates are handed in by the opener, so nobody has to pick one for the
  // reminders to appear.
  test.each([
    ['that the form was opened with', {}, 'NORMAL', ['TASK_START', 'TASK_DUE']],
    ['but not to whoever wants no reminders', { createDefaultDateReminders: false }, 'NORMAL', []],
    ['but not on a template', {}, 'TEMPLATE', []],
  ] as const)('reminds of the dates %s', async (_, settings, type, expected) => {
    const { screen, entityManager, created } = await start({ user: { settings } });
    const { id: projectId } = screen.aBoard('PROJECT', { type });
    const dates = { startAt: day('2027-03-01'), dueAt: day('2027-03-02') };
    screen.show(new CreateForm({ entityManager, type, attributes: { projectId, ...dates } })).focusNameInput();
    await userEvent.keyboard('Sand it{Enter}');
    expect(created()).toMatchObject({ projectId, ...dates });
    const reminders = entityManager.getCollection('DATE_REMINDER').filterByEntityId(created()?._id ?? '').models;
    expect(reminders.map((reminder) => reminder.get('type'))).toEqual(expected);
  });

  test('puts a task behind the others of a board that is not loaded', async () => {
    const { screen, entityManager, board, created } = await start();
    // The positions of an unloaded board's tasks may be incomplete, so a place worked out from
    // them could land in the middle. The test wants a number above 1e9 in both lists instead.
    board.loaded = false;
    screen.show(new CreateForm({ entityManager, attributes: { projectId: board.id } })).focusNameInput();
    await userEvent.keyboard('Sand it{Enter}');
    expect(created()?.projectListPosition).toBeGreaterThan(1e9);
    expect(created()?.urgencyListPosition).toBeGreaterThan(1e9);
  });

  test('has all categories of a board that was never opened, also in a menu that is open as they come', async () => {
    const { screen, entityManager, board } = await start();
    board.loaded = false;
    screen.show(new CreateForm({ entityManager, attributes: { projectId: board.id } }));
    await press(/^Category:/);
    const entries = () => page.getByRole('menuitemradio').elements();
    // The two are "No category" and the Shelves category that start() made.
    expect(entries()).toHaveLength(2);
    const groups = [{ _id: 'roof', version: 1, name: 'Roof', projectId: board.id }];
    // The answer arrives while the menu is open, which is the case under test: the entries have to
    // be redrawn in place.
    (await screen.call(board.id)).answer(200, { project: board.attributes, groups });
    await expect.poll(() => entries().map((el) => el.textContent.trim())).toEqual(['No category', 'Shelves', 'Roof']);
    // End has to reach Roof, which proves that the keyboard handling knows the late entry too and
    // not just the drawing.
    await userEvent.keyboard('{End}{Enter}');
    await expect.element(page.getByRole('button', { name: 'Category: Roof' })).toBeVisible();
  });

  test('a task that is for one person stays theirs, also of somebody without an account, and goes only to their boards', async () => {
    const { screen, entityManager, board, created } = await start();
    const cleo = screen.aUser('Cleo', { status: 'PENDING' });
    // Cleo must be among the contacts of the signed-in user, here as a pending one, since she has
    // no account yet.
    screen.changeElsewhere(screen.user, { contacts: [{ userId: cleo.id, status: 'PENDING' }] });
    const fair = screen.aBoard('PROJECT', { name: 'Fair' }, { members: [cleo] });
    const options = { assignedUserId: cleo.id, canChangeAssignee: false, allowAddingProjectless: true };
    const form = screen.show(new CreateForm({ entityManager, ...options }));
    form.focusNameInput();
    await userEvent.keyboard('Write a speech{Enter}');
    // No board was chosen, and allowAddingProjectless lets the task exist with projectId null
    // because it has an assignee.
    expect(created()).toMatchObject({ projectId: null, assigned: [{ userId: 'cleo', byUserId: 'ann' }] });
    await press(/^Task Board:/);
    // Garden has Ben but not Cleo among its members, so it is not offered, while Fair is.
    expect(page.getByRole('menuitemradio', { name: board.getName() }).elements()).toEqual([]);
    await page.getByRole('menuitemradio', { name: 'Fair' }).click();
    // Nothing focuses the name field here, so choosing a board must have brought the focus back to
    // it. The assignee must also have outlived the first task.
    await userEvent.keyboard('Sing{Enter}');
    expect(created()).toMatchObject({ projectId: fair.id, assigned: [{ userId: 'cleo' }] });
  });

  test('makes one task of the opener’s place and the person’s choices', async () => {
    const { screen, entityManager, board, group, tasks, created } = await start();
    const successCallback = vi.fn();
    const attributes = { projectId: board.id, groupId: group.id, projectListPosition: 1500, urgency: 'HIGH' as const };
    screen.show(new CreateForm({ entityManager, attributes, successCallback })).focusNameInput();
    // A name of blanks alone counts as empty and creates nothing.
    await userEvent.keyboard(' {Enter}');
    expect(tasks()).toEqual([]);
    // The trailing blank is trimmed, but the angle brackets stay as typed, because a name is plain
    // text and not markup.
    await userEvent.keyboard('Sand <b>it ');
    await choose('Assigned to', 'Ben');
    await userEvent.keyboard('{Enter}');
    // The position 1500 from the opener is kept. The place in the urgency list was not given, so
    // createTask works it out, as checked below.
    expect(created()).toMatchObject({ ...attributes, name: 'Sand <b>it', createdBy: 'ann', zones: {} });
    expect(created()?.assigned).toMatchObject([{ userId: 'ben', byUserId: 'ann' }]);
    expect(created()?.urgencyListPosition).toBeTypeOf('number');
    expect(successCallback.mock.calls).toEqual([[tasks()[0]]]);
    // A single request goes out, so the assignee and the places travel with the new task and are
    // not sent after it.
    expect(screen.sent).toHaveLength(1);
  });

  test('on another board drops category, place and an assignee who is no member, and remembers the board', async () => {
    const { screen, entityManager, board, group, created } = await start();
    const other = screen.aBoard('PROJECT', { name: 'Fair' });
    // This task gives the list of Fair an end to measure from: the new one must come after 9000,
    // and the 5 meant for Garden must be gone.
    screen.aTask({ projectId: other.id, projectListPosition: 9000 });
    const attributes = { projectId: board.id, groupId: group.id, projectListPosition: 5 };
    const options = {
      assignedUserId: 'ben',
      showSections: { project: true },
      saveSelectedProject: true,
      value: 'Sand',
    };
    const form = screen.show(new CreateForm({ entityManager, attributes, ...options }));
    await choose('Task Board', 'Fair');
    // Ben belongs to Garden but not to Fair, so the change of board unassigns him on screen before
    // anything is submitted.
    await expect.element(page.getByRole('button', { name: 'Assigned to: Unassigned' })).toBeVisible();
    form.onSubmitForm();
    expect(created()).toMatchObject({ projectId: other.id, groupId: null, assigned: [] });
    expect(created()?.projectListPosition).toBeGreaterThan(9000);
    expect(screen.user.getSetting('preSelectedProject')).toBe(other.id);
  });

  test('moves the due date with a later start, and gives one’s own task its places in the planner', async () => {
    const { screen, entityManager, board, created } = await start();
    const attributes = { projectId: board.id, dueAt: day('2020-03-10') };
    const form = screen.show(new CreateForm({ entityManager, attributes, assignedUserId: 'ann', value: 'Sand' }));
    await press('Start');
    // The day is clicked without paging, so the calendar has to open on March 2020, the month of
    // the due date.
    await press(/March 12, 2020/);
    // A start on the 12th would fall after the due date of the 10th, so the due date follows to
    // the 12th and the picker says so beforehand.
    await expect.element(page.getByText('The due date will move to 12 Mar')).toBeVisible();
    await press('Set date');
    form.onSubmitForm();
    // The exact positions don't matter here, only that the zone and both dates of the task each
    // received one.
    const position = expect.any(Number);
    expect(created()).toMatchObject({
      startAt: day('2020-03-12'),
      dueAt: day('2020-03-12'),
      zones: { ann: { zone: 'NOW', listPosition: position } },
      schedule: { ann: { listPosition: position, dueAtListPosition: position } },
    });
  });

  test('creates nothing once the right is lost, and says why', async () => {
    const { screen, entityManager, board, tasks } = await start();
    const form = screen.show(new CreateForm({ entityManager, attributes: { projectId: board.id }, value: 'Sand' }));
    // The form is open and has a valid name by now, so the lost permission is the one thing that
    // can stop the submission.
    screen.changeElsewhere(board, { permissions: { project: { value: 'NO' } } });
    await expect.element(page.getByRole('alert')).toHaveTextContent('create tasks on Garden');
    expect([form.onSubmitForm(), tasks()]).toEqual([undefined, []]);
  });

  test('keeps a typed name for the next form unless it is cancelled or another is handed in', async () => {
    const { screen, entityManager } = await start();
    const form = screen.show(new CreateForm({ entityManager }));
    form.focusNameInput();
    await userEvent.keyboard('Half a thou');
    // A second form is built and removed at once, just to read the name it starts with. It is of
    // the other class, which shows that both kinds share the unfinished name.
    const nameOf = (value?: string) => {
      const next = new ConditionalCreateForm({ entityManager, value });
      next.remove();
      return next.name;
    };
    expect([nameOf(), nameOf('Branch')]).toEqual(['Half a thou', 'Branch']);
    // Cancelling discards the unfinished name, so the next form starts empty.
    await userEvent.keyboard('{Escape}');
    expect(nameOf()).toBe('');
  });

  test('in a popover that a button has opened goes on with the next task', async () => {
    const { screen, entityManager, board, tasks } = await start();
    const options = { entityManager, attributes: { projectId: board.id }, goesOn: true };
    const popover = screen.show(new CreatePopover(options));
    await shownPopover();
    // The three names are typed in one go, which works only if the field is emptied and focused
    // again after each Enter. The third has no Enter, so the status counts two and Done has to
    // create the last.
    await userEvent.keyboard('Call the mayor{Enter}Order chairs{Enter}Buy ice');
    await expect.element(page.getByRole('status')).toHaveTextContent('2 tasks created');
    await press('Done');
    expect([tasks().map((task) => task.getName()), popover.el.hidden]).toEqual([
      ['Call the mayor', 'Order chairs', 'Buy ice'],
      true,
    ]);
  });

  test('in a popover creates on a click beside it, but not on the one that closes a menu', async () => {
    const { screen, entityManager, board, tasks } = await start();
    const popover = screen.show(new CreatePopover({ entityManager, attributes: { projectId: board.id } }));
    await shownPopover();
    await userEvent.keyboard('Sand');
    await press(/^Category:/);
    // The first click beside closes the category menu and must go no further, or the task would be
    // created before the person had finished.
    await beside();
    expect([tasks(), popover.el.hidden]).toEqual([[], false]);
    // With no menu open the same click submits the typed name and hides the popover, and the class
    // that blurs the page must leave the body with it.
    await beside();
    expect([tasks().length, popover.el.hidden, document.body.matches('.modal-open-blurred')]).toEqual([1, true, false]);
  });
});

describe('the conditional form', () => {
  const withContacts = {
    user: { contacts: ['ben', 'cleo'].map((userId) => ({ userId, status: 'CURRENT' })) },
  } as ScreenOptions;

  test('shows the assignee that it creates for, and offers only that person’s boards', async () => {
    const { screen, entityManager, board, created } = await start(withContacts);
    // start() makes a user for Ben only, though the contacts name Cleo as well.
    screen.aUser('Cleo');
    const form = screen.show(new ConditionalCreateForm({ entityManager, allowAddingProjectless: true, value: 'Sand' }));
    await press('More options');
    await expect.element(page.getByRole('button', { name: 'Assigned to: Myself' })).toBeVisible();
    await choose('My Planner', 'Next');
    await choose('Task Board', 'Garden');
    form.onSubmitForm();
    expect(created()).toMatchObject({ projectId: board.id, zones: { ann: { zone: 'NEXT' } } });
    // Cleo is no member of Garden, so the chosen board is dropped, and the zone goes too because
    // it belonged to ann's planner.
    await choose('Assigned to', 'Cleo');
    form.onSubmitForm();
    expect([created()?.projectId, created()?.zones, created()?.assigned[0]?.userId]).toEqual([null, {}, 'cleo']);
    // Without a board and without an assignee the task would belong nowhere, so the form disables
    // itself and submitting gives undefined.
    await choose('Assigned to', 'Unassigned');
    expect([form.enabled, form.onSubmitForm()]).toEqual([false, undefined]);
  });

  test('drops a contact who is replaced by another', async () => {
    const { screen, entityManager } = await start(withContacts);
    const form = screen.show(new ConditionalCreateForm({ entityManager, assignedUserId: 'ben', showSections: true }));
    // One contact is swapped for another, so the list keeps its length of two. A form that
    // compared only the number of contacts would miss the change.
    const contacts = screen.user
      .get('contacts')
      .map((entry) => ({ ...entry, userId: entry.userId.replace('ben', 'dan') }));
    screen.changeElsewhere(screen.user, { contacts });
    expect(form.choices.assignedUserId).toBeNull();
  });

  test('refuses a board that lacks a member of the map', async () => {
    const { screen, entityManager } = await start();
    const paper = screen.aBoard('PAPER', {}, { members: [screen.aUser('Cleo')] });
    const form = screen.show(
      new ConditionalCreateForm({ entityManager, showSections: true, restrictToPaperIdMembers: paper.id }),
    );
    // Garden has Ben but lacks Cleo, who is a member of the map, so the choice is refused with her
    // name and projectId stays null.
    await choose('Task Board', 'Garden');
    await expect.element(page.getByText("because Cleo isn't a member")).toBeVisible();
    await userEvent.keyboard('{Escape}');
    expect(form.choices.projectId).toBeNull();
  });
});

test('a category takes the next free colour, or that of its parent, and asks for the right again', async () => {
  const { screen, entityManager, board, group } = await start();
  // The optional callback runs between typing and Enter, which lets a test pick a parent or take
  // away the right at the last moment. The result is undefined when no category of that name came
  // into being.
  const create = async (name: string, meanwhile?: () => unknown) => {
    const popover = screen.show(new GroupPopover({ entityManager, attributes: { projectId: board.id } }));
    await shownPopover();
    await userEvent.keyboard(name);
    await meanwhile?.();
    await userEvent.keyboard('{Enter}');
    popover.remove();
    return entityManager.getCollection('GROUP').models.find((each) => each.getName() === name)?.attributes;
  };
  // Shelves already has STYLE_1, so a category at the top gets STYLE_2, while one below Shelves
  // takes over STYLE_1.
  expect(await create('Paint')).toMatchObject({ style: 'STYLE_2', parentId: null, createdBy: 'ann' });
  expect(await create('Oak', () => choose('Parent category', 'Shelves'))).toMatchObject({
    style: 'STYLE_1',
    parentId: group.id,
  });
  expect(
    await create('Late', () => screen.changeElsewhere(board, { permissions: { project: { value: 'NO' } } })),
  ).toBeUndefined();
  // The popover has been removed by now, so the message must not depend on it.
  await expect.element(page.getByText("You don't have permission")).toBeVisible();
  await userEvent.keyboard('{Escape}');
});

test('categories stand in tree order, without archived branches', async () => {
  const { screen, entityManager, board, group } = await start();
  screen.aGroup(board, { name: 'First', listPosition: 1 });
  // They are added as oak, then Larch, but expected the other way round, so the order of creation
  // does not decide.
  for (const name of ['oak', 'Larch']) screen.aGroup(board, { name, parentId: group.id });
  // Below is not archived itself. It must vanish because its parent is, rather than move up to the
  // top level.
  screen.aGroup(board, { name: 'Below', parentId: screen.aGroup(board, { name: 'Old', archived: true }).id });
  const tree = groupTree(entityManager, board.id).map((each) => `${each.depth} ${each.group.getName()}`);
  expect(tree).toEqual(['0 First', '0 Shelves', '1 Larch', '1 oak']);
});

test('the chooser of a place refuses a board without the right, and another board clears the category', async () => {
  const { screen, entityManager, board, group } = await start();
  screen.aBoard('PROJECT', { name: 'Council', permissions: { project: { value: 'NO' } } });
  const fair = screen.aBoard('PROJECT', { name: 'Fair' });
  // A template was opened last: no task can go there.
  const template = screen.aBoard('PROJECT', { name: 'Template', type: 'TEMPLATE' });
  // Both boards get the same time of opening, so only the type can keep the template out of the
  // recent ones.
  const opened = [fair, template].map(({ id }) => [id, { lastOpenedAt: '2026-01-05T00:00:00.000Z' }]);
  screen.changeElsewhere(screen.user, { projectSettings2: Object.fromEntries(opened) });
  const model = screen.aTask({ projectId: board.id, groupId: group.id });
  const targetEl = document.body.appendChild(document.createElement('p'));
  onTestFinished(() => targetEl.remove());
  const confirmed = vi.fn();
  screen.show(new ProjectsPopover({ entityManager, model, targetEl })).on('event:projects-popover-confirm', confirmed);
  await press('Task Board: Garden');
  // The typed letters narrow the list to Council, and Enter picks it. The refusal must leave the
  // task's place unchanged, which is why the button still says Garden afterwards.
  await userEvent.keyboard('coun{Enter}');
  await expect.element(page.getByText("You don't have permission to move task")).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await press('Task Board: Garden');
  await expect.element(page.getByText('Recent Task Boards')).toBeVisible();
  expect(page.getByRole('option', { name: 'Template' }).elements()).toEqual([]);
  // A click fails when several options match, so the first is taken in case the board is listed
  // more than once.
  await page.getByRole('option', { name: 'Fair' }).first().click();
  await expect.element(page.getByRole('button', { name: 'Category: No category' })).toBeVisible();
  await press('Move');
  expect(confirmed.mock.calls).toMatchObject([[{ projectId: fair.id, groupId: null }]]);
});

test('planning a task assigns oneself first; unplanning does not', async () => {
  const { screen, entityManager, board } = await start();
  const task = screen.aTask({ projectId: board.id });
  screen.show(new ActionZoneDropdownContent({ entityManager, task }));
  // The task has no zone yet, so this choice changes nothing and no request may go out.
  await page.getByText('Unplanned').click();
  expect(screen.sent).toEqual([]);
  await page.getByText('Later').click();
  // A zone belongs to one person's planner, so ann has to become an assignee for LATER to be hers.
  expect([task.getAssignedUserIds(), task.getZones('ann')?.zone]).toEqual([['ann'], 'LATER']);
});

// The area is 1000 by 800 and the form 400 by 200. With no place given it is centred across, (1000
// - 400) / 2 = 300, and stands at a third of the free height, (800 - 200) / 3 = 200. The point
// 990, 790 is held back to 600, 600 so that the form stays inside, and the left edge never falls
// below 0.
test.each([
  [{}, { left: 300, top: 200 }],
  [{ point: { x: 990, y: 790 } }, { left: 600, top: 600 }],
  [{ point: { x: 10, y: 20 } }, { left: 0, top: 20 }],
  [{ anchor: { left: 900, top: 700, width: 50, height: 30 } }, { left: 550, top: 500 }],
])('a form for %o stands at %o', (at, place) => {
  // For the anchor the right edges line up, 900 + 50 - 400 = 550. Below it the form would reach
  // 730 + 200 = 930, past the 800, so it goes above at 700 - 200 = 500.
  expect(placeForm({ left: 0, top: 0, width: 1000, height: 800 }, { width: 400, height: 200 }, at)).toEqual(place);
});
