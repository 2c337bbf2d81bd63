/*
 * Runs the members bar and the popover it opens in a real browser, against a test screen that
 * records what is sent. Each test starts from showBar, which puts five people on a task board and
 * leaves the list open, then works through visible buttons, keys and the mouse.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { generateDiscussionUuid } from '../../base/uuid/util';
import { find } from '../../base/test_page';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { MembersBar } from './members_bar';

/**
 * The name must end there or go on with a colon, so Chat does not also match Create Board Chat
 * with Members. The text goes into the pattern unescaped.
 */
const button = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}(?:$|:)`) });
const rowCount = (): number => document.querySelectorAll('.members-list > .member').length;

/**
 * The four people named here and the user of the screen make the five that the button counts.
 */
async function showBar(role: 'ADMIN' | 'READ_ONLY' = 'ADMIN', viewType?: 'column') {
  const screen = await startScreen();
  const members = ['Ben', 'Cleo', 'Dan', 'Eve'].map((name) => screen.aUser(name));
  const model = screen.aBoard('PROJECT', {}, { role, members });
  const bar = screen.show(new MembersBar({ entityManager: screen.entityManager, model, viewType }));
  bar.el.style.placeSelf = 'start';
  const opened: unknown[] = [];
  bar.listenTo(Events, 'people/sidebar/chat/open', (...args) => opened.push(args));
  await button('5 members').click();
  return { screen, bar, opened };
}

test('a member is found and removed; the list stays open and the bar follows', async () => {
  const { bar } = await showBar();
  expect(bar.el.querySelector('.more')).toHaveTextContent('+2');
  // The search ignores case and the spaces at both ends, so this finds Cleo alone.
  await userEvent.keyboard(' cle ');
  expect(rowCount()).toBe(1);
  await button('Remove from Task Board').click();
  await button('Ok').click();
  await expect.element(page.getByRole('heading', { name: 'Task Board Members (4)' })).toBeVisible();
  expect(bar.el.querySelector('.more')).toHaveTextContent('+1');
  // Escape in the field empties the search and brings back the four who are left, without closing
  // the list.
  await page.getByRole('textbox').click();
  await userEvent.keyboard('{Escape}');
  expect(rowCount()).toBe(4);
});

test('a face is dragged by the name beside it, too', async () => {
  const { bar } = await showBar('ADMIN', 'column');
  const task = Object.assign(document.createElement('p'), { textContent: 'Task' });
  task.style.cssText = 'position: fixed; left: 20px; bottom: 20px';
  document.body.append(task);
  onTestFinished(() => task.remove());
  const dropped: unknown[] = [];
  bar.own(
    makeDropTarget(task, { accept: '.member-draggable', onDrop: ({ item }) => dropped.push(item.dataset['id']) }),
  );
  // The press lands on the name, so the drag works only if the popover passes it on to the face.
  await new TestMouse().drag(find('.members-list [data-id=ben] strong'), task);
  expect(dropped).toEqual(['ben']);
});

test('a direct chat and the chat of the board are each made once', async () => {
  const { screen, opened } = await showBar();
  // Opening a chat closes the list, so the bar is pressed again after each round.
  for (const name of ['Chat', 'Chat', 'Create Board Chat with Members', 'Open Board Chat']) {
    await button(name).first().click();
    await button('5 members').click();
  }
  const [direct, ofBoard] = screen.entityManager.getCollection('DISCUSSION').models;
  // Four presses but two requests: the second press of each kind finds the chat that the first one
  // made.
  expect(screen.sent).toHaveLength(2);
  expect(direct?.id).toBe(generateDiscussionUuid(['ann', 'ben']));
  expect(opened).toEqual([[direct?.id, true], [direct?.id, true], [ofBoard?.id], [ofBoard?.id]]);
});

test('a reader can neither add people, remove others nor begin the chat', async () => {
  const { screen } = await showBar('READ_ONLY');
  expect(button('Share').elements()).toEqual([]);
  expect(button('Remove from Task Board').elements()).toEqual([]);
  // The button is there for a reader as well; the refusal comes as a message on pressing, and
  // nothing is sent.
  await button('Create Board Chat with Members').click();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent("don't have the permission");
  await button('Ok').click();
  expect(screen.sent).toEqual([]);
});
