/*
 * Checks avatars in a real browser: initials and pictures, presence, tooltips, tapping and
 * dragging, and the sign on a board's chat. The tests share one in-memory store whose user plays
 * the person looking at the screen. `aPerson` puts someone into that store and `show` draws their
 * avatar and registers it, so that `afterEach` can remove it. After a change to a model,
 * `flushViews` draws at once what would otherwise come later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../css/index.css';
import { flushViews } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { MemoryStore } from '../../collection/memory_store';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { User } from '../../model/user';
import { Avatar, type AvatarOptions } from './avatar';
import { AvatarGroup } from './avatar_group';

/**
 * Carries its own data, so it loads without a network.
 */
const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACADs=';
const store = new MemoryStore({ fullname: 'Maya Lindt', lastActiveAt: serverNow() });
/**
 * Views that a test has drawn; whatever is put here is removed after it.
 */
const views: { remove(): void }[] = [];
afterEach(() => {
  // `splice(0)` empties the list as it hands over the views, so none is removed again after the
  // next test.
  for (const view of views.splice(0)) view.remove();
  // The store outlives each test, and contacts left in it would give later people a presence.
  store.user?.set({ contacts: [] });
});

/**
 * Later attributes win: `aPerson({ lastActiveAt: null })` overrides the default of being active
 * just now.
 */
const aPerson = (attributes: Partial<User['attributes']> = {}): User =>
  store.put('USER', { fullname: 'Lena Marsh', lastActiveAt: serverNow(), ...attributes });

function show(model: User, options: Partial<AvatarOptions> = {}): Avatar {
  const avatar = new Avatar({ model, entityManager: store, ...options });
  views.push(avatar);
  document.body.append(avatar.render().el);
  return avatar;
}
const initials = ({ el }: { el: HTMLElement }): HTMLElement | null => el.querySelector('.initials');
/**
 * Undefined means that no presence is drawn at all, which differs from 'offline'.
 */
const presence = ({ el }: { el: HTMLElement }): string | undefined =>
  el.querySelector<HTMLElement>('.presence')?.dataset['status'];

// Two names give two letters, one name gives one, and an empty name still shows a sign.
test.each([
  ['Lena Marsh', 'LM'],
  ['Lena', 'L'],
  ['', '?'],
])('a person called "%s" without a picture shows "%s"', (fullname, expected) => {
  expect(initials(show(aPerson({ fullname })))?.textContent).toBe(expected);
});

test('a picture takes the place of the initials once it has loaded; one that fails leaves them in their colours', async () => {
  const user = aPerson({ avatarPalette: 'PINK', avatarUrl: 'data:image/png,broken' });
  const avatar = show(user);
  // A picture that fails leaves no change to wait for, so the test gives it a fixed time.
  await new Promise((done) => setTimeout(done, 50));
  // The background belongs to the 'PINK' palette and shows that the failed picture hasn't taken
  // the colours away. Falling back to the avatar's own element makes missing initials fail on the
  // colour.
  expect(getComputedStyle(initials(avatar) ?? avatar.el).backgroundColor).toBe('rgb(240, 189, 232)');

  user.set({ avatarUrl: pixel });
  // Loading takes time even for a data address, so the picture is waited for rather than flushed.
  await vi.waitFor(() => expect(avatar.el.querySelector('img')?.src).toBe(pixel));
  expect(initials(avatar)).toBeNull();
  user.set({ avatarUrl: null });
  flushViews();
  expect(initials(avatar)?.textContent).toBe('LM');
});

test('the tooltip of one avatar stays when another avatar goes', async () => {
  const [shown, other] = [show(aPerson()), show(aPerson())];
  await userEvent.hover(shown.el.querySelector('.avatar') ?? shown.el);
  await vi.waitFor(() => expect(document.querySelector('.tooltip')).not.toBeNull());
  // The pointer still rests on the first avatar, so its tooltip must outlive the other one.
  // Removing the first then takes the tooltip along.
  other.remove();
  expect(document.querySelector('.tooltip')).not.toBeNull();
  shown.remove();
  expect(document.querySelector('.tooltip')).toBeNull();
});

test('presence is known of oneself and of visible contacts', () => {
  // The four differ in one respect each: a plain contact, a hidden contact, no contact at all, and
  // a contact without any last activity.
  const [friend, hidden, stranger, asleep] = [aPerson(), aPerson(), aPerson(), aPerson({ lastActiveAt: null })];
  store.user?.set({
    contacts: [
      { userId: friend.id, status: 'CURRENT' },
      { userId: hidden.id, status: 'CURRENT', hidden: true },
      { userId: asleep.id, status: 'CURRENT' },
    ],
  });
  const people = [store.user ?? stranger, friend, hidden, stranger, asleep];
  // In order: oneself is online without being a contact, the friend is online, the hidden contact
  // and the stranger show nothing, and the sleeper is offline.
  expect(people.map((user) => presence(show(user)))).toEqual(['online', 'online', undefined, undefined, 'offline']);
  expect(presence(show(friend, { showPresence: false }))).toBeUndefined();
});

test('somebody who becomes a contact gets a presence; a mere favourite draws nothing anew', () => {
  const user = aPerson();
  const avatar = show(user);
  // Listening starts after the first drawing, so that one isn't counted.
  const drawn = vi.fn();
  avatar.on('render', drawn);
  store.user?.set({ contacts: [{ userId: user.id, status: 'CURRENT' }] });
  flushViews();
  expect(presence(avatar)).toBe('online');
  store.user?.set({ contacts: [{ userId: user.id, status: 'CURRENT', favourite: true }] });
  flushViews();
  // Two changes of the contacts, one drawing: becoming a contact counts, the added favourite
  // doesn't.
  expect(drawn).toHaveBeenCalledOnce();
});

test('the tooltip takes its title from the screen and shows it as text', async () => {
  // If the name were read as markup, the tags would vanish from the text content compared below.
  const user = aPerson({ fullname: '<b>Lena</b>' });
  const avatar = show(user, { tooltipTitleCallback: (name) => `Seen by ${name}` });
  // The pointer may rest there already, which shows nothing.
  await userEvent.hover(document.documentElement);
  await userEvent.hover(avatar.el.querySelector('.avatar') ?? avatar.el);
  await vi.waitFor(() => expect(document.querySelector('.tooltip')?.textContent).toBe('Seen by <b>Lena</b>'));
  avatar.remove();
  expect(document.querySelector('.tooltip')).toBeNull();
});

test('a member of a board is tapped by pointer and by key', async () => {
  const avatar = show(aPerson(), { draggable: true, project: store.put('PROJECT', {}), viewType: 'feed' });
  const tapped = vi.fn();
  avatar.on('tap', tapped);
  const button = avatar.el.querySelector<HTMLElement>('.member-draggable');
  await userEvent.click(button ?? avatar.el);
  button?.focus();
  await userEvent.keyboard('{Enter}');
  // One tap from the click and one from Enter on the focused element.
  expect(tapped).toHaveBeenCalledTimes(2);
});

test('over a canvas an avatar stays where it was dropped until it is sent back, and is dragged only by who may assign people', async () => {
  const project = store.put('PROJECT', { permissions: { project: { value: 'YES' } } });
  const avatar = show(aPerson(), { draggable: true, project, viewType: 'visual' });
  const told: string[] = [];
  for (const name of ['tap', 'drag:start', 'drag:cancel', 'drag:end'] as const) avatar.on(name, () => told.push(name));
  const mouse = new TestMouse();
  const el = avatar.el.querySelector('.avatar') ?? avatar.el;
  const picture = (): Element | null => document.querySelector('.drag-picture');
  // On a canvas the picture stays after the mouse is let go, until `revert` takes it away.
  await mouse.drag(el, { x: 300, y: 300 });
  expect(picture()).not.toBeNull();
  avatar.revert(false);
  expect(picture()).toBeNull();

  project.set({ permissions: { project: { value: 'NO', reason: 'PROJECT_ARCHIVED' } } });
  await mouse.drag(el, { x: 300, y: 300 });
  expect(document.querySelector('.modal.alert')?.textContent).toContain('read only');
  // The alert has to be closed and gone before the mouse goes back to the avatar.
  document.querySelector<HTMLElement>('.modal.alert .btn')?.click();
  await vi.waitFor(() => expect(document.querySelector('.modal.alert')).toBeNull());
  // Ends where it began, which counts as a tap.
  await mouse.drag(el, el);
  // Only the first drag reaches 'drag:end'; the one without permission ends in the alert.
  expect(told).toEqual(['drag:start', 'drag:end', 'drag:start', 'tap']);
});

test('in columns an avatar is dropped on tasks, unless its person may not be assigned', async () => {
  const project = store.put('PROJECT', { permissions: { project: { value: 'YES' } } });
  const user = aPerson();
  const avatar = show(user, { draggable: true, project, viewType: 'column' });
  const told: string[] = [];
  for (const name of ['tap', 'drag:start', 'drag:cancel', 'drag:end'] as const) avatar.on(name, () => told.push(name));
  const task = document.createElement('div');
  // Fills the window from 300 pixels down, which makes it easy to hit.
  task.style.cssText = 'position: fixed; inset: 300px 0 0 0';
  document.body.append(task);
  const end = makeDropTarget(task, {
    accept: '.member-draggable',
    // Tells apart a drop of this person from a drop of any other element.
    onDrop: ({ item }) => told.push(item.dataset['id'] === user.id ? 'assigned' : 'wrong'),
  });
  const mouse = new TestMouse();
  const el = avatar.el.querySelector('.avatar') ?? avatar.el;
  await mouse.drag(el, task);
  await mouse.drag(el, el);
  project.set({ permissions: { project: { value: 'NO' } } });
  await mouse.drag(el, task);
  // The first three belong to the allowed drop, with the assignment before 'drag:end'. The drag
  // onto itself gives 'tap' alone. Without permission the drag still starts, but is cancelled
  // before it ends and assigns nobody.
  expect(told).toEqual(['drag:start', 'assigned', 'drag:end', 'tap', 'drag:start', 'drag:cancel', 'drag:end']);
  // The target and its element aren't in `views`, so `afterEach` wouldn't clear them away.
  end();
  task.remove();
});

test('the chat of a board shows the sign of its view and follows it', () => {
  const board = store.put('PAPER', { themeId: 'organic' });
  // The chat refers to its board by `parentId`; the theme is stored on the board, not on the chat.
  const chat = store.put('DISCUSSION', { type: 'PAPER', parentId: board.id });
  const avatar = new AvatarGroup({ model: chat, entityManager: store, modelGetName: () => 'Fair' });
  views.push(avatar);
  avatar.render();
  const sign = (): string | undefined => avatar.el.querySelector('img')?.className;
  // The theme 'organic' gives the class of the sign and the words "Mind Map" in the title, after
  // the name from `modelGetName`.
  expect([sign(), avatar.renderTooltipTitle()]).toEqual(['organic', 'Fair | Mind Map']);
  // Only the board changes here, so the avatar must be listening to it and not just to its own
  // model.
  board.set({ themeId: 'radial' });
  flushViews();
  expect(sign()).toBe('radial');
});
