/*
 * Runs the board settings in a real browser against a test screen that records the messages sent.
 * Tests about the way between dialogs open the settings with openBoardSettings and await its
 * promise at the end; the others draw the view alone through show. Most then compare the recorded
 * patches, so that a test proves both what was written and that nothing else was. Changes by other
 * people are played in with changeElsewhere while a field is open.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { endDialogs } from '../../../base/overlay/modal';
import { startScreen, type TestScreen } from '../../../test_screen';
import { openBoardSettings } from '../actions';
import type { AnyBoard } from '../kinds';
import { Publishing } from './publishing';
import { BoardSettings } from './settings';
import { variants } from './variants';

/**
 * Must be exact: names otherwise match as parts and without regard to case, so 'Archive' would
 * find 'Unarchive' as well.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const dialog = (name: string) => page.getByRole('dialog', { name });
/** Until the question has faded, its buttons are beside those of the next one. */
const answer = async (name: string): Promise<void> => {
  await button(name).click();
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
};
/**
 * Flattens the patches of all updates in the order of sending and leaves out other kinds of
 * message, such as the invitation to follow.
 */
const patchesSent = ({ sent }: TestScreen) =>
  sent.flatMap((message) => (message.type === 'UPDATE_ENTITY' ? message.data.patches : []));
/**
 * Without the dialog around it, and returned so that a test can close it or reach its child views.
 */
const show = (screen: TestScreen, model: AnyBoard, variant: keyof typeof variants = 'current'): BoardSettings =>
  screen.show(new BoardSettings({ entityManager: screen.entityManager, model, variant: variants[variant] }));

test.each([
  ['Add people', 'Add people to Task Board'],
  ['Invite followers', 'Invite members to follow'],
  ['Duplicate', 'New Task Board'],
  ['Save as template', 'New Task Board Template'],
])('"%s" leads to its dialog, and from there back to the settings', async (action, title) => {
  const screen = await startScreen();
  // The user has to be the presenter, as only that role is offered 'Invite followers'.
  const board = screen.aBoard('PROJECT', { presentation: { presenter: 'ann', followers: [], selected: [] } });
  // Not awaited yet, since it settles when the settings have ended for good.
  const ending = openBoardSettings(screen.entityManager, board);
  await button(action).click();
  await expect.element(dialog(title)).toBeVisible();
  // The first Escape leaves the inner dialog and brings the settings back, the second one ends
  // them.
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog('Task Board settings')).toBeVisible();
  expect(document.body).toHaveClass('modal-open-blurred');
  await userEvent.keyboard('{Escape}');
  // No board was made on the way, so there is none to hand over.
  expect(await ending).toBeUndefined();
  expect(screen.sent).toEqual([]);
});

test('the settings do not come back over the sign-in', async () => {
  const screen = await startScreen();
  const ending = openBoardSettings(screen.entityManager, screen.aBoard('PAPER'));
  await button('Duplicate').click();
  await expect.element(dialog('New Mind Map')).toBeVisible();
  // Ends everything that is open, unlike Escape, after which the settings would return.
  endDialogs();
  // Waiting for the end first gives the settings their chance to reappear before the page is
  // searched.
  await ending;
  expect(page.getByRole('dialog').elements()).toEqual([]);
  expect(document.body).not.toHaveClass('modal-open-blurred');
});

test('a template that was saved from the settings ends them', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT', { defaultView: 'GANTT' });
  const ending = openBoardSettings(screen.entityManager, board);
  await button('Save as template').click();
  await page.getByLabelText('Include completed tasks').click();
  await page.getByLabelText('Name').fill('Beds');
  await userEvent.keyboard('{Enter}');
  // The promise gives the new template, and the view of the board has been carried over to it.
  expect((await ending)?.attributes).toMatchObject({
    type: 'TEMPLATE',
    defaultView: 'GANTT',
    autoUpdateDependantTaskDates: false,
  });
  // The message names the board that was copied, and the ticked box has arrived in it.
  expect(screen.sent.at(-1)?.data).toMatchObject({ templateProjectId: board.id, includeCompletedTasks: true });
});

test('the presenter calls the members who do not follow yet', async () => {
  const screen = await startScreen();
  const members = ['Ben', 'Cleo', 'Dan'].map((name) => screen.aUser(name));
  // Ben follows already, so the dialog starts with Cleo and Dan chosen. Unticking Dan leaves one,
  // which is why the button says '1 person' and the message holds 'cleo' alone.
  const board = screen.aBoard(
    'PAPER',
    { presentation: { presenter: 'ann', followers: ['ben'], selected: [] } },
    { members },
  );
  const ending = openBoardSettings(screen.entityManager, board);
  await button('Invite followers').click();
  await page.getByRole('checkbox', { name: 'Dan' }).click();
  await button('Invite 1 person').click();
  expect(screen.sent).toMatchObject([{ data: { entityType: 'PAPER', entityId: board.id, userIds: ['cleo'] } }]);
  // Back in the settings, the presenter's switch is on; the click ends the presentation.
  await page.getByRole('switch', { name: 'Live Share' }).click();
  expect(board.getPresentation()).toBeNull();
  await userEvent.keyboard('{Escape}');
  await ending;
});

test('an empty name writes nothing; a change from elsewhere leaves what is being typed', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PAPER');
  const settings = show(screen, board);
  await button('Garden').click();
  // One Backspace empties the name. Enter then leaves the old name in place and sends nothing.
  await userEvent.keyboard('{Backspace}{Enter}');
  expect(screen.sent).toEqual([]);
  await button('Garden').click();
  await userEvent.keyboard('Orch');
  // Arrives in the middle of the word. Had the field been drawn anew, 'ard' would not have
  // completed 'Orch'.
  screen.changeElsewhere(board, { name: 'Yard' });
  await userEvent.keyboard('ard{Enter}');
  await button('Set board description').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('Pears');
  screen.changeElsewhere(board, { description: 'Apples' });
  // Closing has to write the description, as no Enter was pressed in it.
  settings.close();
  // The patch holds what was typed here, 'Pears', and not the joined text; the joining shows on
  // the board.
  expect(patchesSent(screen).map(({ path, value }) => [path, value])).toEqual([
    ['/name', 'Orchard'],
    ['/description', 'Pears'],
  ]);
  // Both have described it.
  expect(board.get('description')).toBe('Apples\nPears');
});

test('a description has the name that somebody who was invited gives themselves, and rests when it is only opened', async () => {
  const screen = await startScreen();
  // Still pending, so the name stored inside the mention differs from the one of the user, which
  // is to be shown.
  const eve = screen.put('USER', { _id: 'eve', fullname: 'Next door', status: 'PENDING' });
  const description = 'Ask <entity type="USER" id="eve" mention="true">@Invited person</entity> for plates';
  show(screen, screen.aBoard('PROJECT', { description }));
  await expect.element(button('Ask @Next door for plates')).toBeVisible();
  screen.changeElsewhere(eve, { fullname: 'Eve', status: 'ACTIVE' });
  await button('Ask @Eve for plates').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // The text on screen differs from the stored one by the name. Enter must not take that for a
  // change.
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Ask @Eve for plates')).toBeVisible();
  expect(screen.sent).toEqual([]);
});

test('a mention that is moved within a description stays one, and words that may no longer be written are given back', async () => {
  const screen = await startScreen();
  screen.put('USER', { _id: 'eve', fullname: 'Eve', status: 'PENDING' });
  const mention = '<entity type="USER" id="eve" mention="true">@Invited person</entity>';
  const board = screen.aBoard('PROJECT', { description: `Ask ${mention}` });
  const settings = show(screen, board);
  await button('Ask @Eve').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Takes the mention through the clipboard, where it could easily turn into plain words.
  await userEvent.keyboard('{Control>}a{/Control}');
  await userEvent.cut();
  await userEvent.keyboard('Please: ');
  await userEvent.paste();
  await userEvent.keyboard('{Enter}');
  // Removes the quoted attribute values, so that type="USER" becomes type= and the comparison
  // rests on the element and its words. The name inside is now the current one.
  expect(patchesSent(screen).map(({ value }) => String(value).replace(/"[^"]*"/g, ''))).toEqual([
    'Please: Ask <entity type= id= mention=>@Eve</entity>',
  ]);
  await button('Please: Ask @Eve').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('{End} & Ben');
  // A second board serves only as a source of read-only permissions, which are then given to the
  // first while its text is open.
  const { permissions } = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' }).attributes;
  screen.changeElsewhere(board, { permissions });
  // Closing tries to write, finds the right gone and shows the words in an alert from which they
  // can be copied.
  settings.close();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('You wrote:Please: Ask @Eve & Ben Copy');
  await answer('Ok');
});

test('a board is archived, brought back and deleted, each after a question', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT_BOARD');
  show(screen, board);
  await button('Archive').click();
  // A refused question must leave no trace, so the messages are checked before the second try.
  await answer('Cancel');
  expect(screen.sent).toEqual([]);
  await button('Archive').click();
  await answer('Ok');
  await button('Unarchive').click();
  await answer('Ok');
  // Waits until the board counts as active again before the next step.
  await expect.element(button('Archive')).toBeVisible();
  await button('Delete').click();
  await answer('Yes, delete Whiteboard');
  // Three patches for three confirmed questions.
  expect(patchesSent(screen).map(({ path, value }) => [path, value])).toEqual([
    ['/archived', true],
    ['/archived', false],
    ['/deleted', true],
  ]);
});

test('a reader changes nothing but their own theme, and may leave', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY', members: [screen.aUser('Ben')] });
  const { el } = show(screen, board);
  // Collects what can still be operated, so a new control that forgets to ask for the right makes
  // this test fail.
  const enabled = [...el.querySelectorAll(':is(button, select, input):enabled')];
  // Takes the label, else the text, else 'icon' for a button without words.
  expect(enabled.map((control) => control.ariaLabel ?? (control.textContent.trim() || 'icon'))).toEqual([
    'Your color theme',
    'Duplicate',
    'icon',
    'Leave board',
  ]);
  await page.getByLabelText('Your color theme').selectOptions('Neon');
  expect(screen.user.getProjectSettings2(board.id)?.theme).toBe('NEON');
  await button('Leave board').click();
  await button('Ok').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // The last patch, because the change of theme was sent before it. Leaving removes the user's own
  // membership.
  expect(patchesSent(screen).at(-1)).toMatchObject({ op: 'REMOVE', _p0: { matchObject: { _id: 'member-ann' } } });
});

test.each([
  ['PAPER', 'current', 'autohide autozoom depth focused followers fullscreen presenter selected'],
  ['PAPER', 'classic', 'autohide depth focused followers presenter selected'],
  ['PROJECT', 'current', 'followers presenter selected view'],
  ['PROJECT_BOARD', 'current', 'autozoom followers fullscreen presenter selected'],
] as const)('a live share of a %s begins with its own fields (%s)', async (kind, variant, fields) => {
  const screen = await startScreen();
  const board = screen.aBoard(kind);
  show(screen, board, variant);
  await page.getByRole('switch', { name: 'Live Share' }).click();
  // Sorted, so that the order in which the fields are set does not matter. The two PAPER cases
  // differ by autozoom and fullscreen, which need zooming.
  expect(
    Object.keys(board.getPresentation() ?? {})
      .toSorted()
      .join(' '),
  ).toBe(fields);
});

test('staff publish a template once it is filed; its page is a web address, and a failed upload is told', async () => {
  const screen = await startScreen({ user: { features: ['INTERNAL_TEMPLATE_PUBLISHING'] } });
  const board = screen.aBoard('PAPER', { type: 'TEMPLATE' });
  const publishing = show(screen, board).getView('publishing');
  // Locked until the template has a category; the click on 'Planning' opens it.
  await expect.element(page.getByLabelText('Status')).toBeDisabled();
  await button('Planning').click();
  await page.getByLabelText('Status').selectOptions('Published');
  await button('Set url').click();
  // Refused with an alert, and the field stays open, so the next address is filled into the same
  // box.
  await userEvent.keyboard('javascript:alert(1){Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('web address');
  await page.getByRole('textbox').fill('https://example.org/t');
  await userEvent.keyboard('{Enter}');
  expect(board.attributes).toMatchObject({
    type: 'ZUVO_TEMPLATE',
    documentCategoryIds: ['planning'],
    url: 'https://example.org/t',
  });

  // The failure below is logged as an error, which is expected here and kept out of the output
  // once.
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined);
  // getView is not known to give a Publishing, hence the check. The upload is not awaited, as it
  // goes on only after the answer in the next line.
  if (publishing instanceof Publishing) void publishing.upload('previewImageUrl', new File(['x'], 'a.png'));
  // A success by its status, but the empty body gives no place to upload to, so the attempt still
  // ends as failed.
  (await screen.call('upload')).answer(200, {});
  await expect.element(page.getByText('could not be uploaded')).toBeVisible();
});
