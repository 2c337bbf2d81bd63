/*
 * Runs the welcome and invite screens in a real browser against a test screen whose service calls
 * are answered by hand. Where a screen leads is read from the 'controller/load/view' events that
 * watchWay gathers. The long invite test holds back the answers, so that it can look at the button
 * and add people between two batches.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { startScreen } from '../../test_screen';
import { addressUser } from '../members/invites';
import { Invite } from './invite';
import { Welcome } from './welcome';

/**
 * Returns the array at once and fills it as events arrive, so a test can look at the same array
 * again later.
 */
function watchWay(view: Pick<View, 'listenTo'>): unknown[] {
  const asked: unknown[] = [];
  view.listenTo(Events, 'controller/load/view', (...content) => asked.push(content));
  return asked;
}
/**
 * `to` is left out: people(0, 45) gives p0 to p44, and people(45, 46) gives p45 alone.
 */
const people = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => addressUser(`p${from + at}@example.org`));

test('the welcome counts as seen once it shows, and leads home by its button or, the next time, by itself', async () => {
  await page.viewport(1000, 700);
  const screen = await startScreen();
  const welcome = screen.show(new Welcome(screen));
  const asked = watchWay(welcome);
  // Seen before any press, which shows that displaying the greeting is enough.
  await vi.waitUntil(() => screen.user.hasSeenInfoMessage('WEBAPP_ONBOARDING_WELCOME'));
  await page.getByText('Get Started').click();
  expect([asked, document.body.classList.contains('onboarding-shown')]).toEqual([[['all']], false]);
  // The user now has the mark, so this second screen has to move on without a click.
  screen.show(new Welcome(screen));
  await expect.poll(() => asked).toEqual([['all'], ['all']]);
});

test('invites go out in twenties; what has failed, and what was added meanwhile, stays in the list', async () => {
  const screen = await startScreen();
  const invite = screen.show(new Invite(screen));
  const asked = watchWay(invite);
  // Waits for the next contacts request, answers it with the given status and returns what was
  // sent.
  const answer = async (status: number): Promise<unknown> => {
    const call = await screen.call('contacts');
    call.answer(status);
    return call.body;
  };
  const button = (): string | undefined => invite.el.querySelector('.invite-users')?.textContent.trim();
  // p0 comes twice among the 46 entries, so 45 remain.
  invite.addEmailContacts([...people(0, 45), ...people(0, 1)]);
  await expect.poll(button).toBe('Send 45 Invites');
  await page.getByLabelText('Personal message').fill('  Hello ');
  // Not awaited yet: the sending can't end before the answers below are given.
  const sending = invite.onClickInviteUsers();
  expect(await answer(204)).toMatchObject({ contactEmails: { length: 20 }, customInviteMessage: 'Hello' });
  await expect.poll(button).toBe('20 invites sent ...');
  invite.addEmailContacts(people(45, 46));
  // The second batch, p20 to p39, fails, as 0 is not 204; the third still goes out.
  await answer(0);
  expect(await answer(204)).toMatchObject({ contactEmails: { length: 5 } });
  await sending;
  // The 20 that failed and p45, who was added during the sending, make 21.
  await expect.poll(button).toBe('Send 21 Invites');
  expect([invite.el.querySelector('[role=alert].messages')?.textContent, asked]).toEqual([
    expect.stringContaining('The 20 emails'),
    [],
  ]);

  // The 21 go in two requests, p20 to p39 and then p45 alone. With nothing left over, the screen
  // leads home and counts as seen.
  const again = invite.onClickInviteUsers();
  expect(await answer(204)).toMatchObject({ contactEmails: people(20, 40).map((user) => user.get('email')) });
  await answer(204);
  await again;
  expect([asked, screen.user.hasSeenInfoMessage('WEBAPP_ONBOARDING_INVITE')]).toEqual([
    [['all', { invited: true }]],
    true,
  ]);
});

test('more than a hundred addresses are refused before anything is sent', async () => {
  const screen = await startScreen();
  const invite = screen.show(new Invite(screen));
  invite.addEmailContacts(people(0, 101));
  await invite.onClickInviteUsers();
  await expect.element(page.getByText(/You are trying to add 101 emails/)).toBeInTheDocument();
  await page.getByRole('button', { name: 'Ok' }).click();
  // The warning came before the first request, so no call was recorded.
  expect(screen.calls).toEqual([]);
});
