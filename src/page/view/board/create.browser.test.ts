/*
 * Runs the creation of boards in a real browser, from the first dialog to the messages that go
 * out. The tests press and fill what a person would, found by role and label, and then read the
 * messages in the order in which the screen recorded them. No server answers by itself: a test
 * that needs a reply gives it through answer, so the time between sending and reply can be looked
 * at too. Each test starts a screen of its own.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { startScreen, type TestScreen } from '../../test_screen';
import { chooseNewBoard, copyTemplate, createBoard } from './actions';
import { isFilling, whenFilled } from './filling';
import { makeBoard, resumeFillings } from './make_board';

const press = (name: string | RegExp): Promise<void> => page.getByRole('button', { name }).click();
const nameField = () => page.getByLabelText('Name', { exact: true });
/**
 * A created entity is listed by its own type and other messages by theirs, so one list shows the
 * whole order, such as PROJECT and then ADD_PROJECT_MEMBERS.
 */
const typesSent = ({ sent }: TestScreen): string[] =>
  sent.map((message) => (message.type === 'CREATE_ENTITY' ? message.data.type : message.type));

/**
 * Finishes the first message of that type only; a second of the same type would stay unanswered.
 * The message must have been sent before this is called.
 */
function answer(screen: TestScreen, type: string, status: number): void {
  const messageId = screen.sent.find((message) => message.type === type)?._id ?? '';
  screen.entityManager.finishMessages([{ messageId, status }]);
}

test('an organic map is made once, with its people and then its central idea', async () => {
  const screen = await startScreen();
  const making = chooseNewBoard(screen.entityManager, 'PAPER');
  await press(/Organic/);
  // The spaces around the name must be gone in the board and in the central idea.
  await nameField().fill(' Garden ');
  await page.getByRole('combobox').click();
  // Enter comes more than once on purpose: the first takes the address, and those after it must
  // make one map, not several.
  await userEvent.keyboard('Ben <<Ben@example.org>{Enter}{Enter}{Enter}');
  const paper = await making;

  // The whole list is compared, so a second map or a second invitation would fail here.
  expect(typesSent(screen)).toEqual(['PAPER', 'ADD_PAPER_MEMBERS', 'PAPER_ITEM']);
  expect(paper?.attributes).toMatchObject({
    name: 'Garden',
    themeId: 'organic',
    layoutType: 'PARTIAL',
    description: null,
  });
  expect(paper?.loaded).toBe(true);
  // The address is expected in small letters, and the name comes from its part before the @.
  const invite = { userId: null, email: 'ben@example.org', fullname: 'ben', permissionGroup: 'DEFAULT' };
  expect(screen.sent[1]?.data).toMatchObject({ members: [invite] });
  // The central idea takes the map's name, with its large lettering.
  expect(screen.entityManager.getCollection('PAPER_ITEM').first()?.get('richText')).toMatchObject({
    blocks: [{ text: 'Garden', inlineStyleRanges: [{ style: 'fontsize-36' }, { style: 'verylarge' }] }],
  });
  expect(document.body).not.toHaveClass('modal-open-blurred');
});

test('a cancelled second step leads back to the chooser, and the screen stays blurred until that closes', async () => {
  const screen = await startScreen();
  const making = chooseNewBoard(screen.entityManager, 'PROJECT');
  await press(/Gantt/);
  await press('Cancel');
  // Cancelling closes only the second dialog; the promise is still open, and the chooser is back.
  await expect.element(page.getByRole('dialog', { name: 'New task board', exact: true })).toBeVisible();
  expect(document.body).toHaveClass('modal-open-blurred');
  await userEvent.keyboard('{Escape}');
  // Leaving the chooser ends the whole flow with undefined, not with an error.
  expect(await making).toBeUndefined();
  expect(document.body).not.toHaveClass('modal-open-blurred');
  expect(screen.sent).toEqual([]);
});

test('a task board waits for a name, and for a whole address; its contents are asked for last', async () => {
  const screen = await startScreen();
  const template = screen.aBoard('PROJECT', { name: 'Move', type: 'TEMPLATE', allowWorkflowSubCategories: true });
  const making = createBoard(screen.entityManager, 'PROJECT', { defaultView: 'GANTT' });
  // Pressed with the name still empty: the field is marked and the dialog stays.
  await press('Create Task Board');
  await expect.element(nameField()).toBeInvalid();
  await nameField().fill('Shed');
  await page.getByLabelText('Template').selectOptions('Move');
  const people = page.getByLabelText('Name or email address');
  await people.fill('ben@');
  // Half an address must hold back the whole board, which the empty list of messages below
  // confirms.
  await userEvent.keyboard('{Escape}{Enter}');
  await expect.element(people).toBeInvalid();
  expect(screen.sent).toEqual([]);
  // The completed address is never confirmed with Enter, yet it must be among the people: pressing
  // the button takes it.
  await people.fill('ben@example.org');
  await userEvent.keyboard('{Escape}');
  await press('Create Task Board');
  const board = await making;

  expect(typesSent(screen)).toEqual(['PROJECT', 'ADD_PROJECT_MEMBERS', 'IMPORT_TEMPLATE_INTO_PROJECT']);
  // The import names the new board as its destination, so it can only follow the board's creation.
  expect(screen.sent[2]?.data).toEqual({ destinationProjectId: board?.id, templateProjectId: template.id });
  // The sub-category setting was given to the template above and must reach the board at once,
  // while the import is still unanswered.
  expect(board?.attributes).toMatchObject({ autoUpdateDependantTaskDates: true, allowWorkflowSubCategories: true });
  expect(board?.marks.importLoading?.loaded).toBe(false);
});

test('a whiteboard is made with a task board of its own', async () => {
  const screen = await startScreen();
  screen.aBoard('PROJECT', { name: 'Move', type: 'TEMPLATE', defaultView: 'GANTT' });
  const making = createBoard(screen.entityManager, 'PROJECT_BOARD', { name: 'Fair' });
  // The only checkbox for a whiteboard is the one that asks for a task board.
  await page.getByRole('checkbox').click();
  await press('Move');
  await press('Create Whiteboard');
  const whiteboard = await making;

  const project = screen.entityManager.getCollection('PROJECT').filterByName('Fair').first();
  // The task board comes first, because the whiteboard is created with its id.
  expect(typesSent(screen)).toEqual(['PROJECT', 'IMPORT_TEMPLATE_INTO_PROJECT', 'PROJECT_BOARD']);
  // The view comes from the picked template; without one it would be WORKFLOW.
  expect(project?.get('defaultView')).toBe('GANTT');
  expect(whiteboard?.attributes).toMatchObject({ defaultProjectId: project?.id });
});

test('the shell makes a copy that is asked for over the bus, with the looks of its source', async () => {
  const screen = await startScreen();
  const { paper } = screen.aMap({ themeId: 'radial', dark: true });
  screen.showShell();
  const closedCallback = vi.fn<(id?: string) => void>();
  // The style in the request differs from the source's theme on purpose: the source must win.
  Events.trigger('paper/create/view', { createPaperFromPaperId: paper.id, style: 'speed', closedCallback });
  await press('Create Mind Map');
  // The callback gets the new id only after the dialog has closed, so the test waits for it.
  const id = await vi.waitUntil(() => closedCallback.mock.lastCall?.[0]);
  const copy = screen.entityManager.getCollection('PAPER').get(id);
  expect(copy?.attributes).toMatchObject({ name: 'Garden', themeId: 'radial', dark: true });
  const asking = screen.sent.find(({ type }) => type === 'IMPORT_PAPER_INTO_PAPER');
  expect(asking?.data).toEqual({ destinationPaperId: id, sourcePaperId: paper.id });
});

test('a copy keeps the mentions in its description, also when that is changed', async () => {
  const screen = await startScreen();
  screen.put('USER', { _id: 'eve', fullname: 'eve.adams', status: 'PENDING' });
  screen.put('USER', { _id: 'other', fullname: 'eve.adams Lee', status: 'PENDING' });
  const [mention, other] = ['eve', 'other'].map(
    (id) => `<entity type="USER" id="${id}" mention="true">@Invited person</entity>`,
  );
  const board = screen.aBoard('PROJECT', { description: `Ask ${mention}, ${mention} and ${other}` });
  screen.showShell();
  Events.trigger('project/create/view', { createProjectFromProjectId: board.id });
  const field = page.getByRole('textbox', { name: 'Description' });
  await expect.element(field).toHaveValue('Ask @eve.adams, @eve.adams and @eve.adams Lee');
  // Swaps the two people, adds a sign that needs escaping, and ends with a longer word that merely
  // begins like a name and must stay plain text.
  await field.fill('Ask @eve.adams Lee & @eve.adams, not @eve.adamson');
  await press('Create Task Board');
  await expect
    .poll(() => screen.sent.find(({ type }) => type === 'CREATE_ENTITY')?.data)
    .toMatchObject({
      attributes: { description: `Ask ${other} &amp; ${mention}, not @eve.adamson` },
    });
});

test('a map whose contents are refused says so, stops waiting and gets a central idea', async () => {
  const screen = await startScreen();
  const paper = makeBoard(screen.entityManager, 'PAPER', { name: 'Trip', source: { id: 'gone', how: 'template' } });
  // Asked for before the answer is given, so that the wait is seen to end with the refusal.
  const filled = whenFilled(paper);
  answer(screen, 'IMPORT_TEMPLATE_INTO_PAPER', 404);
  await filled;
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('"Trip" could not be copied');
  // The refused import brings no ideas, so the map gets one with its own name and is not left
  // empty.
  expect(screen.entityManager.getCollection('PAPER_ITEM').pluck('text')).toEqual(['Trip']);
  await press('Ok');
});

test('a map whose import is from before a restart goes on waiting, and hears of a refusal', async () => {
  const screen = await startScreen();
  const paper = screen.aBoard('PAPER', { name: 'Trip' });
  const data = { destinationPaperId: paper.id, templatePaperId: 'gone' };
  // Puts the import into the queue without makeBoard, which is how it stands after a restart: the
  // message is there, but nothing waits for it yet.
  screen.entityManager.queueCustomMessage({ messageType: 'IMPORT_TEMPLATE_INTO_PAPER', data });
  resumeFillings(screen.entityManager);
  expect(isFilling(paper)).toBe(true);
  answer(screen, 'IMPORT_TEMPLATE_INTO_PAPER', 404);
  expect(isFilling(paper)).toBe(false);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('"Trip" could not be copied');
  await press('Ok');
});

// The columns are the status of the import, whether the person is still a member of the shared
// template afterwards, and the button that ends the last dialog.
test.each([
  [200, false, 'Edit'],
  [403, true, 'Ok'],
])(
  'a shared template is given up only for a copy that has its contents (status %i)',
  async (status, isKept, button) => {
    const screen = await startScreen();
    const shared = screen.aBoard('PROJECT_BOARD', { type: 'TEMPLATE' }, { role: 'READ_ONLY' });
    const copying = copyTemplate(screen.entityManager, shared);
    await press('Create Whiteboard Template');
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    // The copy exists by now, but its contents are not confirmed, so the shared template must not
    // be given up yet.
    expect(shared.isUserMember('ann')).toBe(true);
    answer(screen, 'IMPORT_TEMPLATE_INTO_PROJECT_BOARD', status);
    await press(button);
    // The copy is handed back in both cases, even when its contents were refused.
    expect((await copying)?.attributes).toMatchObject({ name: 'Garden', type: 'TEMPLATE', ownerUserId: 'ann' });
    expect(shared.isUserMember('ann')).toBe(isKept);
  },
);

test('an AI map asks for branches under its central idea', async () => {
  const screen = await startScreen({ abilities: ['AI'] });
  const making = chooseNewBoard(screen.entityManager, 'PAPER');
  await press(/AI map/);
  await page.getByRole('textbox').fill('Bee');
  await userEvent.keyboard('{Enter}');
  // Three letters are too little for a topic: the dialog shows an alert and stays open.
  await expect.element(page.getByRole('alert')).toBeVisible();
  // Typed on at the end of what stands there, which makes "Bee keeping".
  await userEvent.keyboard(' keeping{Enter}');
  await making;
  const entityId = screen.entityManager.getCollection('PAPER_ITEM').first()?.id;
  // The request is the last message, since it needs the id of the central idea to hang branches
  // on.
  expect(screen.sent.at(-1)).toMatchObject({ type: 'AI', data: { prompt: 'Bee keeping', entityId } });
});
