/*
 * Drives the AddMembers dialog in a real browser, from typed, pasted or picked people to the
 * message that is sent. Each test starts its own screen, makes a board on it and shows the dialog.
 * The helpers enter or paste text into the one address field and read the names off the cards,
 * while the tests compare screen.sent with the messages they expect. The cases cover duplicates,
 * the limit on pasted addresses, half-typed addresses, members who join meanwhile, templates, and
 * role changes of present members.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startScreen, type TestScreen } from '../../test_screen';
import type { AnyBoard } from '../board/kinds';
import { AddMembers } from './add_members';

/**
 * The ids are those by which the invitations below name Ben and Cleo, so they must match the users
 * that a test makes.
 */
const contacts = ['ben', 'cleo'].map((userId) => ({ userId, status: 'CURRENT' as const }));
const field = () => page.getByLabelText('Name or email address');
/**
 * Reads the page at once, without waiting, so an expectation on it holds only if the list has been
 * drawn by then.
 */
const cards = (): string[] =>
  [...document.querySelectorAll('.pending-people strong')].map((el) => el.textContent.trim());
const show = ({ entityManager }: TestScreen, model: AnyBoard): AddMembers => new AddMembers({ entityManager, model });

async function enter(text: string): Promise<void> {
  await field().fill(text);
  await userEvent.keyboard('{Enter}');
}

/**
 * A synthetic paste event does not put text into the field by itself: what comes of it is the work
 * of the field's own handler. It bubbles and can be cancelled, as a real one.
 */
function paste(text: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  field()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

test('contacts, addresses and teams become one message, each person once and with their role', async () => {
  const screen = await startScreen({ user: { contacts } });
  // Cleo is made too, though her record is not needed by name: the group and the contacts refer to
  // her.
  const [ben, , dan] = [screen.aUser('Ben'), screen.aUser('Cleo'), screen.aUser('Dan')];
  const members = ['ann', 'ben', 'cleo', 'dan'].map((userId) => ({
    userId,
    addedBy: 'ann',
    addedAt: '2024-05-01T00:00:00.000Z',
  }));
  screen.put('USER_GROUP', { name: 'Gardeners', members });
  const board = screen.aBoard('PROJECT', {}, { members: [dan] });
  screen.show(show(screen, board));
  for (const text of ['Ben', 'ida@elm.example please', 'BEN@example.org', 'dan@example.org']) await enter(text);
  await field().click();
  // Of the four in the group only Cleo is left to add: Ben is listed, Dan is a member, and Ann is
  // not counted either.
  await page.getByRole('option', { name: 'Gardeners 1 member will be added' }).click();
  expect(cards()).toEqual(['Ben', 'ida@elm.example', 'Cleo']);

  await page.getByRole('button', { name: 'Permissions' }).click();
  await page.getByLabelText('Role of Ben').selectOptions('Assigned Tasks');
  await page.getByRole('button', { name: 'Set permissions' }).click();
  await page.getByRole('button', { name: 'Invite 3 people to Task Board' }).click();
  // Contacts go by their id alone. An address goes with a null userId and with the part before the
  // @ as its name, here "ida".
  const invites = [
    { userId: 'ben', permissionGroup: 'ASSIGNED_TASKS' },
    { userId: null, email: 'ida@elm.example', fullname: 'ida', permissionGroup: 'DEFAULT' },
    { userId: 'cleo', permissionGroup: 'DEFAULT' },
  ];
  expect(screen.sent).toMatchObject([{ type: 'ADD_PROJECT_MEMBERS', data: { projectId: board.id, members: invites } }]);
  // The chosen role belongs to the invitation, so the shared user record must not carry it.
  expect(ben.marks.permissionGroup).toBeUndefined();
});

test('twenty pasted addresses are taken, and twenty-one are refused', async () => {
  const screen = await startScreen();
  screen.show(show(screen, screen.aBoard('PAPER')));
  const list = (length: number): string => Array.from({ length }, (_, n) => `P ${n} <p${n}@example.org>`).join('; ');
  paste(list(21));
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(/more than 20 emails.* add 21 emails/);
  await page.getByRole('button', { name: 'Ok' }).click();
  // A paste over the limit is refused as a whole: not even the first 20 are taken.
  expect(cards()).toEqual([]);
  paste(list(20));
  expect(cards()).toHaveLength(20);
});

test('whoever is taken off the list leaves the next one under the pointer', async () => {
  const screen = await startScreen();
  screen.show(show(screen, screen.aBoard('PAPER')));
  paste(Array.from({ length: 20 }, (_, n) => `p${n}@example.org`).join(' '));
  const list = page.getByRole('list', { name: 'People to add' });
  const { height } = list.element().getBoundingClientRect();
  const remove = page.getByRole('button', { name: /^Remove person/ });
  const { top } = remove.first().element().getBoundingClientRect();
  const heightOfCard = list.getByRole('listitem').first().element().getBoundingClientRect().height;
  // Takes away the first card 19 times. The loop ends only because the list is redrawn within each
  // click; a delayed render would leave the count as it was.
  while (cards().length > 1) {
    const button = remove.first().element();
    if (button instanceof HTMLElement) button.click();
  }
  // The list keeps its height, the last card is not stretched to fill it, and the button stays at
  // the same top, so that repeated clicks need no move of the pointer.
  expect([
    list.element().getBoundingClientRect().height,
    list.getByRole('listitem').element().getBoundingClientRect().height,
    remove.element().getBoundingClientRect().top,
  ]).toEqual([height, heightOfCard, top]);
});

test('what was meant for an address and is none stays in the field, and nobody is invited before it is mended', async () => {
  const screen = await startScreen();
  screen.show(show(screen, screen.aBoard('PAPER')));
  // The two parts fare differently: the whole address becomes a card, and "ida@elm" stays to be
  // mended.
  await enter('ben@example.org, ida@elm');
  await expect.element(field()).toHaveValue('ida@elm');
  await page.getByRole('button', { name: 'Invite 1 person to Mind Map' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('type a whole email address');
  // Ben's card alone would do for an invitation, yet nothing is sent while the field holds
  // something unfinished.
  expect([cards(), screen.sent]).toEqual([['ben@example.org'], []]);
});

test('a change of the members drops only those who have joined; a template is shared read-only', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT_BOARD', { type: 'TEMPLATE' });
  screen.show(show(screen, board));
  paste('ben@example.org ida@elm.example');
  const [own] = board.get('members');
  // The change comes from elsewhere while the dialog is open. Ben's card goes, as he is a member
  // now, and Ida's stays, so the button counts 1 person.
  if (own) screen.changeElsewhere(board, { members: [own, { ...own, _id: 'second', userId: screen.aUser('Ben').id }] });
  await page.getByRole('button', { name: 'Share Whiteboard Template with 1 person' }).click();
  expect(screen.sent).toMatchObject([
    { data: { members: [{ email: 'ida@elm.example', permissionGroup: 'READ_ONLY' }] } },
  ]);
});

test('the role of a member is changed beside the invitation', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PAPER', { ownerUserId: 'ann' }, { members: [screen.aUser('Ben')] });
  screen.show(show(screen, board));
  await expect.element(page.getByLabelText('Role of Ann')).toBeDisabled();
  await page.getByLabelText('Role of Ben').selectOptions('Read Only');
  // The patch finds the member by userId and not by position in the list.
  expect(screen.sent).toMatchObject([
    { data: { patches: [{ value: 'READ_ONLY', _p0: { matchObject: { userId: 'ben' } } }] } },
  ]);
});
