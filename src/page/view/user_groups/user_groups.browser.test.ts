/*
 * Runs the teams screen in a real browser page against a test store, with the shell's part played
 * by show(). People are typed and clicked in through the page, while answers of the service are
 * played by finishing the queued messages by hand. What is checked is both the store (attributes
 * and member ids) and the page (heading, dialogs, member counts). Each test starts a screen of its
 * own, so no teams carry over.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { startScreen, type TestScreen } from '../../test_screen';
import { UserGroups } from './user_groups';
import { resumeInvitations } from './waiting_invitations';

/**
 * The name has to end there or go on with a colon. So "Beta" finds a button called just that, and
 * not the row in the list, where " (1)" follows the name.
 */
const button = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}(?:$|:)`) });
const openTeam = () => page.getByRole('heading', { level: 1 });
const members = [{ userId: 'ann', addedBy: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }];

/**
 * The view asks for a team through the event and leaves it to the listener to call loadView.
 * Without this wiring, clicking a row or naming a new team would open nothing.
 */
function show(screen: TestScreen): void {
  const view = screen.show(new UserGroups(screen.entityManager));
  view.listenTo(Events, 'controller/load/view', (mode, options) => view.loadView(mode, options));
  view.loadView('user-groups');
}

test('a team gets a name that is not blank, the visibility of its list, and opens', async () => {
  const screen = await startScreen();
  show(screen);
  // Two lists have this button. The plan's list is drawn second, so the last one leads to
  // PLAN_MEMBERS below.
  await button('Create a group').last().click();
  // Blanks alone are refused and the form stays open, so the next keys still land in its field.
  // The space after "Sales" is not part of the stored name.
  await userEvent.keyboard('  {Enter}');
  await expect.element(page.getByRole('textbox')).toBeInvalid();
  await userEvent.keyboard('Sales {Enter}');
  await expect.element(openTeam()).toHaveTextContent('Sales');
  expect(screen.entityManager.getCollection('USER_GROUP').models.map(({ attributes }) => attributes)).toMatchObject([
    { name: 'Sales', visibility: 'PLAN_MEMBERS', createdBy: 'ann', members: [{ userId: 'ann' }] },
  ]);
});

test('an address joins once the service knows it, and one that finds nobody is told', async () => {
  const screen = await startScreen();
  const team = screen.put('USER_GROUP', { name: 'Sales', createdBy: 'ann', members });
  // Ben is in the store before his address is typed, so he joins at once and the request holds
  // just the other two addresses.
  screen.aUser('Ben');
  show(screen);
  await page.getByLabelText('Name or email address').fill('ben@example.org, cleo@example.org, nobody@example.org');
  await userEvent.keyboard('{Enter}');
  const asking = screen.sent.find(({ type }) => type === 'ADD_CONTACTS');
  expect(asking?.data).toEqual({ emails: ['cleo@example.org', 'nobody@example.org'] });
  // Cleo has to be known before the message is finished. At that moment her address finds a person
  // and the third one does not, which is what the dialog tells.
  screen.aUser('Cleo');
  screen.entityManager.finishMessages([{ messageId: asking?._id ?? '', status: 200 }]);
  expect(team.getMemberUserIds()).toEqual(['ann', 'ben', 'cleo']);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('nobody@example.org could not be added');
  await button('Ok').click();
  await expect.element(page.getByText('Sales (3)')).toBeVisible();
});

test('invitations from before a restart go on: an address joins its team, and a refusal is told', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const team = screen.put('USER_GROUP', { name: 'Sales', createdBy: 'ann', members });
  const paperId = screen.aBoard('PAPER', { name: 'Trip' }).id;
  for (const name of ['ben', 'cleo']) {
    const data = { emails: [`${name}@example.org`] };
    // The team's id in wantedFor is what ties the request to "Sales" once it is picked up again.
    entityManager.queueCustomMessage({ messageType: 'ADD_CONTACTS', data, wantedFor: team.id });
  }
  entityManager.queueCustomMessage({ messageType: 'ADD_PAPER_MEMBERS', data: { paperId, members: [] } });
  // Taken in the order of queueing: two addresses, then the invitation to the paper.
  const [ben, cleo, invitation] = screen.sent.map(({ _id }) => _id);
  // No view exists yet. Ben joins all the same, so this does not depend on the screen being open.
  resumeInvitations(entityManager);
  screen.aUser('Ben');
  entityManager.finishMessages([{ messageId: ben ?? '', status: 200 }]);
  expect(team.getMemberUserIds()).toEqual(['ann', 'ben']);

  show(screen);
  await expect.element(page.getByText('Is being added…')).toBeVisible();
  screen.aUser('Cleo');
  entityManager.finishMessages([{ messageId: cleo ?? '', status: 200 }]);
  await expect.element(page.getByText('Sales (3)')).toBeVisible();
  await expect.element(page.getByText('Is being added…')).not.toBeInTheDocument();

  entityManager.finishMessages([{ messageId: invitation ?? '', status: 403 }]);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('Nobody could be added to "Trip"');
  await button('Ok').click();
});

test('the first team by name opens, also when the open one goes', async () => {
  const screen = await startScreen();
  // Put in out of order and in mixed case: the expected order is apple, Beta, Zed, and just Zed is
  // needed later.
  const [zed] = ['Zed', 'apple', 'Beta'].map((name) => screen.put('USER_GROUP', { name, createdBy: 'ann', members }));
  show(screen);
  await expect.element(openTeam()).toHaveTextContent('apple');
  await button('Delete group').first().click();
  await button('Yes, delete Group').click();
  await expect.element(openTeam()).toHaveTextContent('Beta');
  await button('Beta').click();
  await userEvent.keyboard('{Backspace}{Enter}');
  // A change from elsewhere redraws the lists while the empty name is being refused. The message
  // about the name has to survive that.
  if (zed) screen.changeElsewhere(zed, { deleted: true });
  await expect.element(page.getByText('Zed')).not.toBeInTheDocument();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Group name cannot be empty');
});
