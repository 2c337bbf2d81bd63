/*
 * Runs the tours in a real browser, with true key presses and clicks on a map shown by the test
 * screen. Most tests open a map for a user with chosen seen messages, act as a person would, and
 * compare the title of the bubble with the expected step. Since bubbles appear some time after the
 * action, titles are polled instead of read once.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { conf } from '../../../base/conf';
import type { PaperItem } from '../../../model/paper_item';
import { startScreen, type TestScreen } from '../../../test_screen';
import { editorEl, outlineOf } from '../edit/test_editing';
import { MindMap } from '../mindmap';

const key = 'WEBAPP_ONBOARDING_MINDMAP';
const title = (): string | null | undefined => document.querySelector('.onboarding-bubble h2')?.textContent;
const click = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
const expectStep = (text: string): Promise<void> => expect.poll(title).toBe(text);

/**
 * The branches are grown before the map view exists, so the tours meet them at their first check.
 */
async function open(screen: TestScreen, grow?: (idea: PaperItem) => void, themeId = 'box'): Promise<MindMap> {
  const { paper, idea } = screen.aMap({ themeId, layoutType: 'FULL' });
  grow?.(idea);
  const map = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager, isGuided: true }));
  await vi.waitUntil(() => map.modelLoaded);
  return map;
}

/**
 * Waits for the editor between the keys, as text typed before it opens would go to the map
 * instead.
 */
async function typeBranch(text: string): Promise<void> {
  await userEvent.keyboard('{Tab}');
  await vi.waitUntil(editorEl);
  await userEvent.keyboard(`${text}{Enter}`);
}

test('the first map leads through its tour as the person does each step, and the second map does not', async () => {
  const screen = await startScreen();
  const first = await open(screen);
  await expect.element(page.getByText('Use the Tab and Enter shortcut keys')).toBeVisible();
  await click('Show me');
  await typeBranch('Food');
  await expectStep('Go one level deeper');
  // The shortcut hint goes with the first branch, although the tour is still running.
  expect(document.querySelector('.map-hint')).toBeNull();
  await typeBranch('Cakes');
  // One button for each remaining step of a tree map: EDIT, INVITE and END.
  for (const name of ['Next', 'Later', 'Got it']) await click(name);
  // The first map has to go before the second opens, so that no leftover of its tour is counted.
  first.remove();
  await open(screen);
  expect([screen.user.hasSeenInfoMessage(key), document.querySelector('.onboarding-container')]).toEqual([true, null]);
});

test('the tour leaves the keys with the map', async () => {
  const map = await open(await startScreen());
  map.focus();
  await expect.element(page.getByRole('button', { name: 'Show me' })).toBeVisible();
  await vi.waitUntil(() => document.querySelector('.onboarding-bubble.show'));
  // The first Enter after a word closes its editor and the second adds a branch beside it, which
  // is why the outline shows three siblings.
  await userEvent.keyboard('{Tab}Shelves{Enter}{Enter}Permit{Enter}{Enter}Books{Enter}');
  expect(outlineOf(map)).toMatch(/\(Shelves Permit Books\)$/);
});

test('the organic tour leaves out what the other one has shown', async () => {
  const screen = await startScreen({ user: { seenInfoMessages: [key] } });
  await open(screen, undefined, 'organic');
  await click('Show me');
  await typeBranch('Food');
  await expectStep('Go one level deeper');
  await typeBranch('Cakes');
  // Leaves MOVE_BRANCH. With the tree key already seen, this leads to END and not to EDIT.
  await click('Next');
  await expect.poll(title).toBe('That is all you need');
});

test.each([
  { seen: [], expected: 'Add categories' },
  { seen: ['CATEGORIES'], expected: 'Need some space?' },
  { seen: ['CATEGORIES', 'COLLAPSE'], expected: 'Autohide' },
])('a large map offers one tour at a time: $expected', async ({ seen, expected }) => {
  const screen = await startScreen({ user: { seenInfoMessages: seen.map((name) => `${key}_${name}`) } });
  await open(screen, (idea) => {
    // The idea, three nested branches and 26 leaves make 30 nodes, just enough for Autohide. They
    // satisfy the other two tours as well, so only the seen keys decide which one comes up.
    const third = ['A', 'B', 'C'].reduce((parent, text) => screen.aBranch(parent, text), idea);
    for (let count = 0; count < 26; count++) screen.aBranch(third, 'Leaf');
  });
  await expect.poll(title).toBe(expected);
});

// The single branch would rule out the usual introduction, which is for empty maps.
test('the build for AI has its own introduction, whatever the map holds', async () => {
  const screen = await startScreen();
  Object.assign(conf, { isBrindlewick: true });
  // The configuration object is shared, so the flag is put back even if the test fails.
  onTestFinished(() => void Object.assign(conf, { isBrindlewick: false }));
  await open(screen, (idea) => screen.aBranch(idea, 'Food'));
  await click('Next');
  await expectStep('Accessing the AI on the fly');
  await click('Next');
  await expect.poll(() => screen.user.hasSeenInfoMessage('WEBAPP_ONBOARDING_BRINDLEWICK')).toBe(true);
});
