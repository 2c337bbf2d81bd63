/*
 * Tries several parts of the signed-in page together on a started test screen: news about changes,
 * undo, failing requests, missing input, the banner and abilities. Each test starts its own
 * screen, acts through the entity manager, the global events or the shell, and then looks at the
 * entities, the page or what was sent to the service.
 */
import { expect, test, vi } from 'vitest';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { hasAbility, takeAbilities } from '../../base/abilities';
import { Events } from '../../base/halvoran/events';
import { highlightMatches } from '../../base/search/util';
import { BentPaperItem } from '../../model/paper_item/bent';
import { startScreen } from '../../test_screen';

test('a round of changes tells where it came from and which attributes it touched', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const task = screen.aTask({ projectId: screen.aBoard('PROJECT').id });
  const told: unknown[] = [];
  entityManager.getCollection('TASK').on('settled', (news) => {
    // One entry for each round: its origin, whether the name changed, and whether notes or tags
    // did. One of several attributes is enough, as the second round shows: it touches only the
    // notes.
    told.push([news.origin, news.hasChanged(task, 'name'), news.hasChanged(task, 'notes', 'tags')]);
  });
  entityManager.updateEntity({ entity: task, patches: new PatchBuilder().update('name', 'Saw').getPatches() });
  screen.changeElsewhere(task, { notes: 'Oak' });
  expect(told).toEqual([
    ['own', true, false],
    ['live', false, true],
  ]);
  // Two rounds but one message: a change that came from elsewhere is not sent back.
  expect(screen.sent).toHaveLength(1);
});

test('an edit of a branch is undone on the entities of a screen', async () => {
  const screen = await startScreen();
  const { paper, idea } = screen.aMap();
  const branch = screen.aBranch(idea, 'Food');
  // Switched on for this map before the edit, so that there is a step to undo.
  Events.trigger('undo_manager/enable', paper.id);
  screen.entityManager.updateEntity({
    entity: branch,
    patches: new PatchBuilder().update('text', 'Cake').getPatches(),
  });
  Events.trigger('undo_manager/undo');
  await vi.waitFor(() => expect(branch.get('text')).toBe('Food'));
});

test('asking for a kind that the service has no path for fails each time, and leaves nobody waiting', async () => {
  const { entityManager } = await startScreen();
  // Asks for the same type and id each time. If the first failure left its request behind as
  // pending, the second could join it and wait instead of throwing.
  const ask = (): unknown => entityManager.retrieveEntity({ type: 'FROG', id: 'frog', success: vi.fn() });
  expect(ask).toThrow('not registered');
  expect(ask).toThrow('not registered');
});

test('a missing query or list of bends changes nothing', async () => {
  const screen = await startScreen();
  const branch = screen.aBranch(screen.aMap().idea, 'Food');
  // Narrows the type for the call below, and stops the test with a clear message if the branch is
  // of another class.
  if (!(branch instanceof BentPaperItem)) throw new Error('A branch has bends');
  branch.setControlPoints(screen.entityManager, undefined);
  // An empty list proves that not even a patch without content went out.
  expect(screen.sent).toEqual([]);
  expect(highlightMatches('Food', undefined)).toBe('Food');
});

test('the shell shows the notice that the service answers', async () => {
  const screen = await startScreen();
  const app = screen.showShell();
  // Waits for the shell's own request and then answers it, so the shell has to be shown first.
  (await screen.call('banners')).answer(200, { banners: [{ name: 'news', mainText: 'Maintenance on Sunday' }] });
  await vi.waitFor(() => expect(app.regions.banner.textContent).toContain('Maintenance on Sunday'));
});

test('a service without a list of abilities has all, another only those that it names', async () => {
  await startScreen({ abilities: ['AI'] });
  expect([hasAbility('AI'), hasAbility('DROPBOX')]).toEqual([true, false]);
  // An answer that names no abilities lifts the limit set at the start: DROPBOX was refused above
  // and is now there.
  takeAbilities({});
  expect(hasAbility('DROPBOX')).toBe(true);
});
