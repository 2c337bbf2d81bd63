/*
 * Drives the people sidebar in a browser by its methods, the shared events, clicks and keys, and
 * checks the texts on the page, the state of the sidebar, the store and what goes to the service.
 * Nearly all tests begin with aSidebar, which mounts it over a fresh set of chats. Its code is
 * loaded late and drawn later still, so results are mostly polled; a plain expect stands where the
 * state changes within the call itself. What is told to be on screen outlives a test, which is why
 * the sketch tests take it back when they finish.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { tellOnScreen } from '../../base/on_screen';
import { setClock } from '../../base/test_page';
import { aPicture, holdUploads } from '../attachment/test_uploads';
import { EditableAvatar } from '../avatar/avatar_editable';
import { Edit } from './edit';
import { PeopleSidebar } from './sidebar';
import { aChat, aFrame, click, recordOf, startChats, textsIn, timeAt } from './test_chat';
import { canDragAttachment, canDragMessage } from './util';

/**
 * Returns the test chats together with the mounted sidebar. The names are a function, so that a
 * poll reads the rows anew at each try.
 */
async function aSidebar() {
  const chats = await startChats();
  const sidebar = chats.screen.show(new PeopleSidebar({ entityManager: chats.store }));
  const type = async (keys: string): Promise<void> => {
    // Without the people field the focus stays where it is, and the keys go there.
    sidebar.el.querySelector<HTMLElement>('.chat-edit-input input')?.focus();
    await userEvent.keyboard(keys);
  };
  return { ...chats, sidebar, el: sidebar.el, type, names: () => textsIn(sidebar.el, '.discussions-list-item strong') };
}

test('the open board’s chat comes first, then favourites, then the most recent; a search keeps the order and the selection', async () => {
  const { screen, store, sidebar, el, names } = await aSidebar();
  const board = screen.aBoard('PROJECT');
  aChat(screen, ['ben', 'cleo'], { type: 'PROJECT', parentId: board.id, members: [] });
  // The chat "Old" gets no mark of its own: its id is skipped, and it has to end up last.
  const [, club, walk] = ['Old', 'Club', 'Walk'].map((name) => aChat(screen, ['ben', 'cleo'], { name }).id);
  screen.user.setDiscussionFavourite(store, club ?? '', true);
  screen.user.setDiscussionLastInteractedAt(store, walk ?? '');
  sidebar.selectDiscussion(walk ?? '');
  sidebar.setOpenEntity('PROJECT', board.id);
  await expect.poll(names).toEqual(['Garden', 'Club', 'Walk', 'Old']);
  const field = el.querySelector('.people-sidebar-controls input');
  // Setting a value from code fires no event, so one is sent by hand. The letter is in Club, Walk
  // and Old but not in Garden, which is why just that row goes.
  Object.assign(field ?? el, { value: 'l' }).dispatchEvent(new Event('input'));
  await expect.poll(names).toEqual(['Club', 'Walk', 'Old']);
  expect(textsIn(el, '.selected strong')).toEqual(['Walk']);
});

test('a chat that is begun without the service shows its own messages, also when opened again', async () => {
  const { screen, sidebar, el, names } = await aSidebar();
  // Goes the way of the other parts of the app: the event carries the user, and the sidebar opens
  // the direct chat from it.
  Events.trigger('people/sidebar/chat/addOrOpen', screen.aUser('Dan'));
  await expect.poll(() => document.activeElement?.className).toContain('text-editor');
  await userEvent.keyboard('Hello{Enter}');
  // Closing drops the content view, so the click below builds a new one and "Hello" has to come
  // out of the store.
  sidebar.closeSidebar();
  await expect.poll(names).toEqual(['Dan']);
  click(el, '.discussions-list-item');
  await expect.poll(() => textsIn(el)).toEqual(['Hello']);
  // Shows that the whole course, from the new chat to the second opening, asked nothing of the
  // service.
  expect(screen.calls).toEqual([]);
});

test('a row follows the name of whom its last message mentions', async () => {
  const { screen, sidebar, el } = await aSidebar();
  sidebar.openSidebar();
  const eve = screen.put('USER', { _id: 'eve', fullname: 'eve.adams', status: 'PENDING' });
  const text = 'Ask <entity type="USER" id="eve" mention="true">@Invited person</entity>';
  screen.put('DISCUSSION_MESSAGE', recordOf(aChat(screen, ['ben']), 1, { text }));
  await expect.poll(() => textsIn(el, '.discussions-list-item .small')).toEqual(['Ask @eve.adams']);
  screen.changeElsewhere(eve, { fullname: 'Eve', status: 'ACTIVE' });
  await expect.poll(() => textsIn(el, '.discussions-list-item .small')).toEqual(['Ask @Eve']);
});

test('hiding the person closes their chat and takes its row; re-adding brings it back', async () => {
  const { screen, store, sidebar, el, names } = await aSidebar();
  const { id } = aChat(screen, ['ben']);
  sidebar.selectDiscussion(id);
  screen.user.hideContact(store, 'ben');
  // Mode and rows are read together, as the closing and the shorter list need not come in the same
  // moment.
  await expect.poll(() => [sidebar.mode, names()]).toEqual([undefined, []]);
  // Closing has cleared the selection, so this opens the chat anew instead of merely entering it.
  // The contact is still hidden, which brings up the view with the button to add the person again.
  sidebar.selectDiscussion(id);
  click(el, '.contact-is-hidden .btn-primary');
  await expect.poll(() => textsIn(el, '.user-name')).toEqual(['Ben']);
  // No chat has this id. The content code has long been loaded, so the text is expected at once.
  sidebar.selectDiscussion('unknown');
  expect(el.textContent).toContain('Chat not found');
});

test('while a button stands in its place the list rests; called back, it is up to date', async () => {
  const { screen, sidebar, names } = await aSidebar();
  sidebar.openSidebar();
  Events.trigger('people/sidebar/hidden', false);
  aChat(screen, ['ben']);
  // A fixed wait, since polling for an empty list would succeed at the first look and prove
  // nothing.
  await new Promise((done) => setTimeout(done, 50));
  expect(names()).toEqual([]);
  Events.trigger('people/sidebar/shown', false);
  await expect.poll(names).toEqual(['Ben']);
});

test('the tour beside a person is that of the open tab; a group has none', async () => {
  // Starts its own chats because the user needs a message that counts as seen from the beginning.
  const { screen, store } = await startChats({ user: { seenInfoMessages: ['WEBAPP_ONBOARDING_CHAT'] } });
  const sidebar = screen.show(new PeopleSidebar({ entityManager: store }));
  const titles = (): string[] => textsIn(document.body, '.onboarding-bubble h2');
  sidebar.selectDiscussion(aChat(screen, ['ben']).id);
  await expect.poll(titles).toEqual(['Direct Message']);
  click(sidebar.el, '.tab[data-id="sent"]');
  await expect.poll(titles).toEqual(['Show completed tasks']);
  sidebar.selectDiscussion(aChat(screen, ['ben', 'cleo']).id);
  // The timer that ends the animation also tells the tours that the change is over. Looking
  // earlier could find no bubble just because the change was still under way.
  await vi.waitUntil(() => !sidebar.sidebarAnimating);
  expect(titles()).toEqual([]);
});

// Three ways out of a chat that must all pass the same question. "other" need not exist: the
// selection is set before the content looks for the chat.
test.each<[string, (sidebar: PeopleSidebar) => void]>([
  ['another chat', (sidebar) => sidebar.selectDiscussion('other')],
  ['a new chat', (sidebar) => sidebar.addDiscussion()],
  ['minimising', (sidebar) => sidebar.minimizeSidebar()],
])('%s waits for the answer about an unsaved sketch', async (_way, leave) => {
  const { screen, sidebar } = await aSidebar();
  const { id } = aChat(screen, ['ben']);
  sidebar.selectDiscussion(id);
  tellOnScreen({ unsavedSketch: sidebar.el });
  onTestFinished(() => tellOnScreen());
  // The first attempt is refused and the second agreed to.
  const answers = [false, true];
  sidebar.listenTo(Events, 'alert/actionWillCloseView', (answer) => answer(answers.shift() ?? false));
  leave(sidebar);
  // Read without waiting, as the listener answers within the call and a refusal leaves the
  // selection untouched.
  expect(sidebar.selectedDiscussionId).toBe(id);
  leave(sidebar);
  expect(sidebar.selectedDiscussionId).not.toBe(id);
});

test.each(['Close chat', 'Hide contact'])('"%s" changes nothing while a sketch is kept', async (entry) => {
  const { screen, sidebar, el } = await aSidebar();
  const { id } = aChat(screen, ['ben']);
  sidebar.selectDiscussion(id);
  tellOnScreen({ unsavedSketch: el });
  onTestFinished(() => tellOnScreen());
  const answers = [false, true];
  // A spy, so that the end of the test can tell that two picks led to two questions and not more.
  const answer = vi.fn((goOn: (isAgreed: boolean) => void) => goOn(answers.shift() ?? false));
  sidebar.listenTo(Events, 'alert/actionWillCloseView', answer);
  const pick = (): void => {
    click(el, '.toggle-more-popover');
    // Searched for in the whole document, by its visible text, and not just inside the sidebar.
    [...document.querySelectorAll<HTMLElement>('.menu-item')]
      .find((item) => item.textContent.trim() === entry)
      ?.click();
  };
  // Covers both entries: one hides the contact, the other sets the time at which the chat was
  // closed.
  const isEnded = (): boolean =>
    screen.user.getContact('ben')?.hidden === true || screen.user.getDiscussionClosedAt(id) !== null;
  pick();
  // Gives a wrong change the time to show before the test states that there was none.
  await aFrame();
  expect([isEnded(), sidebar.selectedDiscussionId]).toEqual([false, id]);
  pick();
  await aFrame();
  expect([isEnded(), sidebar.mode, answer.mock.calls.length]).toEqual([true, undefined, 2]);
});

test('who hides the person in another window is asked about the sketch in this one', async () => {
  const { screen, sidebar, el } = await aSidebar();
  const { id } = aChat(screen, ['ben']);
  sidebar.selectDiscussion(id);
  tellOnScreen({ unsavedSketch: el });
  onTestFinished(() => tellOnScreen());
  const asked = vi.fn((answer: (isAgreed: boolean) => void) => answer(false));
  sidebar.listenTo(Events, 'alert/actionWillCloseView', asked);
  // The contact is already hidden when this window hears of it, so the question can no longer
  // prevent that. It decides just whether the chat on screen closes, and the refusal keeps it
  // selected.
  screen.changeElsewhere(screen.user, { contacts: [{ userId: 'ben', status: 'CURRENT', hidden: true }] });
  await expect.poll(() => asked.mock.calls.length).toBe(1);
  expect(sidebar.selectedDiscussionId).toBe(id);
});

test('a typed address, in any case, opens the chat that one has with its person', async () => {
  const { screen, store, sidebar, el, type } = await aSidebar();
  const { id } = aChat(screen, ['ben']);
  sidebar.addDiscussion();
  await type('BEN@Example.org{Enter}');
  click(el, '.start-chat');
  await expect.poll(() => sidebar.selectedDiscussionId).toBe(id);
  // A second chat with Ben would make this 2.
  expect(store.getCollection('DISCUSSION').length).toBe(1);
});

test('what is typed after a click on a person leaves them picked', async () => {
  const { sidebar, el } = await aSidebar();
  sidebar.addDiscussion();
  // A real click through the browser, since the test is about where the focus goes: the keys that
  // follow are sent to whatever holds it. The row is waited for because the dialog is loaded late.
  await userEvent.click(await vi.waitUntil(() => el.querySelector('.contacts [data-id="ben"] .add')));
  await userEvent.keyboard('Hi there');
  expect(textsIn(el, '.picked bdi')).toEqual(['Ben']);
  expect(el.querySelector<HTMLInputElement>('.chat-edit-input input')?.value).toBe('Hi there');
});

// Sentences move into the message, with "&" and "<" as plain characters and also when they end in
// an address. The bare "be" does not.
test.each([
  ['Hi there & <3', 'Hi there & <3'],
  ['Write to ben@new.example', 'Write to ben@new.example'],
  ['be', ''],
])('starting a chat while "%s" stands in the people field leaves "%s" in its message', async (typed, message) => {
  const { sidebar, el } = await aSidebar();
  sidebar.addDiscussion();
  await userEvent.click(await vi.waitUntil(() => el.querySelector('.contacts [data-id="ben"] .add')));
  await userEvent.keyboard(typed);
  click(el, '.start-chat');
  await expect.poll(() => el.querySelector('.rich-input .text-editor')?.textContent.trim()).toBe(message);
});

test('two presses make one group, with the name that was still being typed', async () => {
  const { store, sidebar, el } = await aSidebar();
  sidebar.addDiscussion();
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  for (const id of ['ben', 'cleo']) click(el, `.contacts [data-id="${id}"] .add`);
  // While no name is given the members stand for it, the signed-in Ann among them.
  expect(textsIn(el, '.chat-name')).toEqual(['Ann, Ben and Cleo']);
  click(el, '.chat-name button');
  // Never confirmed with Enter, so the press on the start button has to take it over, without the
  // spaces around it.
  await userEvent.keyboard(' Club ');
  click(el, '.start-chat');
  // Follows in the same turn, before the first press can have led to the open chat.
  click(el, '.start-chat');
  await expect.poll(() => sidebar.mode).toBe('SELECTED_CHAT');
  const chats = store.getCollection('DISCUSSION').models;
  expect(chats.map((chat) => [chat.get('name'), chat.getMemberUserIds(store)])).toEqual([
    ['Club', ['ann', 'ben', 'cleo']],
  ]);
});

test('a group begins with the picture that was chosen last, also while another one goes up', async () => {
  const { screen, store, sidebar, el } = await aSidebar();
  // Keeps uploads waiting until the test ends them, which lets the order of the two choices be set
  // exactly.
  const nextUpload = holdUploads(screen);
  sidebar.addDiscussion();
  await vi.waitUntil(() => el.querySelector('.contacts [data-id="ben"] .add'));
  for (const id of ['ben', 'cleo']) click(el, `.contacts [data-id="${id}"] .add`);
  const content = sidebar.getView('people-content');
  const avatar = content instanceof Edit ? content.getView('avatar') : undefined;
  // Also narrows the type for the calls below.
  if (!(avatar instanceof EditableAvatar)) throw new Error('The picture can not be chosen');
  avatar.trigger('event:avatar-changed', await aPicture());
  click(el, '.start-chat');
  const upload = await nextUpload();
  // Chosen while the first picture is still on its way. That upload ends afterwards and must not
  // replace the later choice.
  avatar.onSelectEmoji({ native: '🌱', colons: ':seedling:' });
  upload.end();
  await expect.poll(() => sidebar.mode).toBe('SELECTED_CHAT');
  expect(store.getCollection('DISCUSSION').models.map((chat) => chat.get('avatarUrl'))).toEqual([
    expect.stringContaining('1f331'),
  ]);
});

test('changes of members wait for Done; one that was taken back writes nothing', async () => {
  const { screen, store, el: side, type } = await aSidebar();
  const model = aChat(screen, ['ben', 'cleo']);
  side.append(screen.show(new Edit({ entityManager: store, model })).el);
  // Ann is the one signed in and gets no button to remove herself here.
  expect(side.querySelector('.picked [data-id="ann"] .remove')).toBeNull();
  for (const id of ['ben', 'cleo']) click(side, `.picked [data-id="${id}"] .remove`);
  // Takes back the removal of Ben, so that just Cleo's removal and Dan's invitation are left to
  // write.
  click(side, '.contacts [data-id="ben"] .add');
  await type('dan@example.org{Enter}');
  expect(screen.sent).toEqual([]);
  click(side, 'footer .btn-primary');
  // Cleo is gone and Ben has stayed. Dan, invited by address, is not among the ids at this point.
  expect(model.getMemberUserIds(store)).toEqual(['ann', 'ben']);
  // The member list has to match in length too, so a request that also added Ben again would fail.
  expect(screen.sent[0]).toMatchObject({
    type: 'ADD_DISCUSSION_MEMBERS',
    data: { members: [{ email: 'dan@example.org' }] },
  });
});

test('a task sent to a person stands under Today, an old one that was completed today too', async () => {
  // Set before anything is built, so that "Today" means the same day whenever the test runs.
  setClock('2026-05-06T12:00');
  const { screen, sidebar, el } = await aSidebar();
  const assigned = [{ userId: 'ben', byUserId: 'ann', addedAt: timeAt(0) }];
  screen.aTask({ name: 'Old', assigned });
  // Nine in the morning of the set day; months count from 0, so 4 is May. "Done" was assigned at
  // the same time as "Old", and this alone lifts it from May 2024 to Today.
  const completedAt = new Date(2026, 4, 6, 9).toISOString();
  screen.aTask({ name: 'Done', assigned, status: 'COMPLETED', completedAt });
  sidebar.selectDiscussion(aChat(screen, ['ben']).id);
  click(el, '.tab[data-id="sent"]');
  click(el, '.add-task');
  await userEvent.keyboard('Saw{Enter}');
  await expect
    .poll(() => textsIn(el, '.period-label, .pill-task .title'))
    .toEqual(['Today', 'Saw', 'Done', 'May, 2024', 'Old']);
  // The tab ends in 3 for Saw, Done and Old.
  expect([textsIn(el, '.tab[data-id="sent"]'), textsIn(el, '.task-counter')]).toEqual([
    [expect.stringMatching(/3$/)],
    ['2'],
  ]);
});

test('archived tasks come page by page, and a failed page can be tried again', async () => {
  const { screen, sidebar, el } = await aSidebar();
  sidebar.selectDiscussion(aChat(screen, ['ben']).id);
  click(el, '.tab[data-id="received"]');
  click(el, '.toggle-show-archived');
  const time = timeAt(1440);
  const assigned = [{ userId: 'ann', byUserId: 'ben', addedAt: timeAt(0) }];
  const task = {
    _id: 'task',
    version: 1,
    name: 'Paint',
    assigned,
    status: 'ARCHIVED',
    completedAt: time,
    archivedAt: time,
  };
  // Says that there is more, and the next page is asked for without a click.
  (await screen.call('people-archived')).answer(200, { tasks: [task], more: true });
  const second = await screen.call('people-archived');
  // The next page starts below the time of the last task received, here that of "Paint".
  expect(second.url.searchParams.get('lt')).toBe(time);
  // Stands for a request that failed, after which the button to try again must appear.
  second.answer(0);
  (await vi.waitUntil(() => el.querySelector<HTMLElement>('.unable-to-load-tasks button'))).click();
  // An empty last page: the task of the first one stays, and nothing offers more.
  (await screen.call('people-archived')).answer(200, { tasks: [], more: false });
  await expect
    .poll(() => textsIn(el, '.period-label, .pill-task .title, .more-tasks'))
    .toEqual(['Archived May, 2024', 'Paint']);
});

// The last two values are gathered into one pair, first for messages, then for files. The Gantt
// view takes files but no messages, and a reader may drop neither, even onto columns that accept
// both from an admin.
test.each([
  ['project', 'column', 'ADMIN', true, true],
  ['project', 'visual', 'ADMIN', true, true],
  ['project', 'gantt', 'ADMIN', false, true],
  ['project', 'list', 'ADMIN', false, false],
  ['project', 'column', 'READ_ONLY', false, false],
  ['overview-calendar', '', 'ADMIN', true, true],
  ['all', '', 'ADMIN', false, false],
] as const)('a message may be dragged onto %s %s as %s: %s, a file: %s', async (typeId, viewName, role, ...allowed) => {
  const { screen, store: entityManager } = await startChats();
  const opts = { projectId: screen.aBoard('PROJECT', {}, { role }).id };
  const place = { entityManager, currentAppContent: { typeId, viewName, opts } };
  expect([canDragMessage(place), canDragAttachment(place)]).toEqual(allowed);
});
