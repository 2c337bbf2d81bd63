/*
 * Drives the whole pulse view in a real browser against a simulated service: which messages a
 * route shows, how older pages arrive, and what happens to half-written words when a pulse or a
 * membership changes. Tests begin with start(), which fixes the clock and fills the store, then
 * show the view and answer its requests by hand. A request left unanswered is deliberate in many
 * places, since held records have to appear without it. Most waiting is done by polling the page,
 * because redraws follow store changes with a delay.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Cache } from '../../base/cache/cache';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { setClock } from '../../base/test_page';
import { type ServiceCall, startScreen, type TestScreen } from '../../test_screen';
import { holdUploads, aFile, drop } from '../attachment/test_uploads';
import { tellUnsentPlaces } from '../common/unsent_words';
import { editorCode } from '../input/input';
import { aPulse, daysAgo, membersOf, recordOf, showPulse } from './test_pulse';
import type { PulseRoute } from './util';

const all = (selector: string): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(selector)];
const texts = (): string[] => all('.pulse-message .discussion-message-content').map(({ textContent }) => textContent);
/**
 * The parameter "limit" tells the feed's request from that of the menu, which asks for today's
 * messages without one.
 */
const feedCall = (screen: TestScreen): Promise<ServiceCall> =>
  vi.waitUntil(() => screen.calls.find(({ url }) => url.searchParams.has('limit')));

async function start(): Promise<TestScreen> {
  // The clock has to stand before any record is made, as their times are counted back from now. In
  // the evening, a record made at noon today already lies in the past.
  setClock('2026-05-06T18:00');
  // The editor's code is loaded beforehand, so that tests which look for the form right away find
  // it.
  const [screen] = await Promise.all([startScreen(), editorCode.load()]);
  aPulse(screen);
  // With Ben alone in the team, Ann and Cy make up "Other".
  screen.put('USER_GROUP', { _id: 'crew', name: 'Crew', visibility: 'PLAN_MEMBERS', members: membersOf('ben') });
  // The text doubles as the id, which makes "Nice" a comment on "Sawing". It is written today, yet
  // must not count as a pulse of Cy's.
  for (const record of [
    recordOf('ben', 'Sawing'),
    recordOf('ann', 'Resting', 1),
    recordOf('ben', 'Planning', 3),
    recordOf('cy', 'Nice', 0, 'Sawing'),
  ]) {
    screen.put('DISCUSSION_MESSAGE', record);
  }
  return screen;
}

// An unknown filter acts like none and shows today. The feed of one person ignores the filter:
// Ben's shows "Planning" from three days ago although yesterday is stored. A user in the route
// outweighs a team. The form is missing where Ann's own pulse would not appear, in a team without
// her or in the feed of somebody else.
test.each<[PulseRoute, stored: string | undefined, shown: string[], hasForm: boolean]>([
  [{}, undefined, ['Sawing'], true],
  [{}, 'nonsense', ['Sawing'], true],
  [{}, 'yesterday', ['Resting'], true],
  [{}, 'all', ['Sawing', 'Resting', 'Planning'], true],
  [{ teamId: 'crew' }, 'all', ['Sawing', 'Planning'], false],
  [{ teamId: 'other' }, 'all', ['Resting'], true],
  [{ userId: 'ben', teamId: 'other' }, 'yesterday', ['Sawing', 'Planning'], false],
  [{ userId: 'ann' }, undefined, ['Resting'], true],
  [{ discussionMessageId: 'Sawing' }, undefined, ['Sawing', 'Nice'], true],
])('%j with the filter %s shows %j', async (route, stored, shown, hasForm) => {
  const screen = await start();
  if (stored) localStorage.setItem('pulse.team-feed.filterBy', stored);
  // No request is answered in this test, so what is shown comes from the records held.
  showPulse(screen, route);
  expect([texts(), all('.pulse-form').length > 0]).toEqual([shown, hasForm]);
});

// The first two ids belong to nothing in the store; "Nice" exists, but is a comment and has no
// page of its own.
test.each<PulseRoute>([{ userId: 'nobody' }, { teamId: 'gone' }, { discussionMessageId: 'Nice' }])(
  "%j leads to everyone's feed",
  async (route) => {
    const screen = await start();
    const opened = vi.fn<(...told: unknown[]) => void>();
    Events.on('controller/load/view', opened);
    // Events is shared by the tests of this page, so the listener must not stay behind.
    onTestFinished(() => void Events.off('controller/load/view', opened));
    showPulse(screen, route);
    await expect.poll(() => opened.mock.calls).toEqual([['pulse', {}]]);
  },
);

test('older pulses come in without a jump, and a live one does not start the pages again', async () => {
  const screen = await start();
  // pageOf(1) reaches from "Day 1" to "Day 20", pageOf(21) from "Day 21" to "Day 40", each a day
  // older than the one before.
  const pageOf = (from: number): object[] =>
    Array.from({ length: 20 }, (_, at) => recordOf('cy', `Day ${from + at}`, from + at));
  showPulse(screen, { userId: 'cy' });
  (await feedCall(screen)).answer(200, { discussionMessages: pageOf(1), more: true });
  await expect.poll(() => texts().length).toBe(20);
  // The live pulse arrives between two pages, where it could upset the place from which the next
  // one is fetched.
  screen.put('DISCUSSION_MESSAGE', recordOf('cy', 'Live'));
  await expect.poll(() => texts()[0]).toBe('Live');

  const last = all('.pulse-message').at(-1);
  last?.scrollIntoView();
  const older = await feedCall(screen);
  // Measured while the request is still open, as the answer puts twenty pulses below this one.
  const top = last?.getBoundingClientRect().top;
  // The next page starts from the oldest pulse fetched, "Day 20", and the live one has not moved
  // that bound.
  expect(older.url.searchParams.get('lt')).toBe(daysAgo(20));
  older.answer(200, { discussionMessages: pageOf(21), more: false });
  // Twenty, the live one, and twenty more.
  await expect.poll(() => texts().length).toBe(41);
  // With 0 digits toBeCloseTo allows a difference of less than half a pixel.
  await expect.poll(() => last?.getBoundingClientRect().top).toBeCloseTo(top ?? 0, 0);
});

test('offline the held pulses stay, with a way to try again', async () => {
  const screen = await start();
  showPulse(screen);
  // Status 0 plays the part of a connection that failed.
  (await feedCall(screen)).answer(0);
  await page.getByRole('button', { name: 'Retry' }).click();
  expect(texts()).toEqual(['Sawing']);
  // A fresh request proves that the button asked again. Its empty answer takes away the notice and
  // leaves the held pulse alone.
  (await feedCall(screen)).answer(200, { discussionMessages: [], more: false });
  await expect.poll(() => all('.pulse-state')).toEqual([]);
});

test('a half-written comment outlives a change of members, and Enter does not send it', async () => {
  const screen = await start();
  showPulse(screen, { discussionMessageId: 'Sawing' });
  await page.getByRole('textbox').click();
  await userEvent.keyboard('Well{Enter}');
  const pulse = screen.entityManager.getCollection('DISCUSSION').get('pulse');
  // The change comes between the two halves of the typing. If it rebuilt the field, the focus or
  // the first word would be lost and "done" would go astray.
  if (pulse) screen.changeElsewhere(pulse, { members: membersOf('ann', 'ben') });
  await userEvent.keyboard('done');
  await page.getByRole('button', { name: 'Send' }).click();
  // toMatchObject also compares the length of the list, so a comment sent early by Enter would
  // fail here. The line break in the text is what Enter did instead.
  expect(screen.sent.filter(({ type }) => type === 'CREATE_ENTITY')).toMatchObject([
    { data: { attributes: { text: 'Well\ndone', replyDiscussionMessageId: 'Sawing' } } },
  ]);
});

test.each([true, false])(
  'a half-written comment is given back when somebody deletes the pulse (in its field: %s)',
  async (isThere) => {
    const screen = await start();
    showPulse(screen, { discussionMessageId: 'Sawing' });
    await page.getByRole('textbox').click();
    await userEvent.keyboard('Well done');
    // The click outside takes the focus from the field, so that the words have to be given back in
    // that case too.
    if (!isThere) await userEvent.click(document.body);
    const message = screen.entityManager.getCollection('DISCUSSION_MESSAGE').get('Sawing');
    // What arrives together is settled together.
    settle(() => message && screen.changeElsewhere(message, { deleted: true }));
    const notice = page.getByRole('alertdialog');
    await expect.element(notice).toHaveTextContent('You wrote:Well done Copy');
    await notice.getByRole('button', { name: 'Ok' }).click();
    // Waits until the notice is gone, so a second one that stayed open would fail the test.
    await vi.waitUntil(() => !notice.query());
  },
);

test.each([
  [403, 'no longer have the right'],
  [404, 'has been deleted'],
])('a comment that waited for a pulse is given back once when that proves to be gone (%i)', async (status, reason) => {
  const screen = await start();
  const drafts = new Cache(screen);
  // The draft is there before the view opens, under the id of a pulse that is not in the store and
  // has to be asked for.
  drafts.updateTaskAddCommentCache('gone', 'Well done');
  showPulse(screen, { discussionMessageId: 'gone' });
  (await screen.call('gone')).answer(status);
  const notice = page.getByRole('alertdialog');
  await expect.element(notice).toHaveTextContent(new RegExp(`${reason}.*Well done`));
  await notice.getByRole('button', { name: 'Ok' }).click();
  await vi.waitUntil(() => !notice.query());
  // An emptied draft keeps the words from being given back again at the next visit.
  expect(drafts.getTaskAddCommentCache('gone')).toBe('');
});

test('the pulses of whoever has left stay among those of everyone', async () => {
  const screen = await start();
  showPulse(screen);
  const pulse = screen.entityManager.getCollection('DISCUSSION').get('pulse');
  // Ben, who wrote "Sawing", is no longer among the members.
  if (pulse) screen.changeElsewhere(pulse, { members: membersOf('ann', 'cy') });
  // Waiting for this pulse makes sure that the feed has been redrawn since the change; "Sawing"
  // might otherwise be a leftover of the earlier drawing.
  screen.put('DISCUSSION_MESSAGE', recordOf('cy', 'Live'));
  await expect.poll(texts).toContain('Live');
  expect(texts()).toContain('Sawing');
});

test('a half-written pulse stays with whoever gets another one, as after leaving a team, and is named at the sign-out', async () => {
  const screen = await start();
  new Cache(screen).updateTaskAddCommentCache('pulse', 'Back');
  const home = showPulse(screen);
  await page.getByRole('textbox').click();
  // End moves the cursor behind the restored "Back", so the field then holds "Back soon".
  await userEvent.keyboard('{End} soon');
  const pulses = screen.entityManager.getCollection('DISCUSSION');
  const pulse = pulses.get('pulse');
  if (pulse) screen.changeElsewhere(pulse, { deleted: true });
  // Nothing is lost.
  expect(all('[role=alertdialog]')).toEqual([]);
  home.remove();
  // The new pulse has an id under which no draft was stored, so the words must have been carried
  // over.
  screen.put('DISCUSSION', { _id: 'other', type: 'PULSE', members: membersOf('ann') });
  showPulse(screen);
  await expect.element(page.getByRole('textbox')).toHaveTextContent('Back soon');
  expect(tellUnsentPlaces(screen.entityManager)).toHaveLength(1);
});

test('a file without words is a pulse too, and is shown although yesterday was chosen, also next time', async () => {
  const screen = await start();
  // Uploads have to be held before the file is dropped, so that the test itself decides when this
  // one ends.
  const nextUpload = holdUploads(screen);
  localStorage.setItem('pulse.team-feed.filterBy', 'yesterday');
  const home = showPulse(screen);
  for (const zone of all('.composer-zone')) drop(zone, aFile('plan.txt'));
  (await nextUpload()).end();
  await page.getByRole('button', { name: 'Send' }).click();
  await expect.poll(() => all('.pulse-message .message-file').length).toBe(1);
  // Opening the view a second time shows that the switch to today was stored, and not just made in
  // the first view.
  home.remove();
  showPulse(screen);
  await expect.element(page.getByRole('tab', { name: 'Today' })).toHaveAttribute('aria-selected', 'true');
});

test('the menu fades those without a pulse today, and remembers what is unfolded', async () => {
  const screen = await start();
  const faded = (): (string | undefined)[] => all('.pulse-team-member.faded .face').map(({ dataset }) => dataset['id']);
  const home = showPulse(screen);
  await page.getByRole('button', { name: 'Members of Everyone' }).click();
  // Cy did write today, but a comment, which leaves Ben as the one with a pulse.
  expect(faded()).toEqual(['ann', 'cy']);
  home.remove();
  // Nothing is unfolded by hand this time: without the remembered state no member would be in the
  // page, and the list of faded ones would be empty.
  showPulse(screen);
  screen.put('DISCUSSION_MESSAGE', recordOf('cy', 'Baking'));
  await expect.poll(faded).toEqual(['ann']);
});
