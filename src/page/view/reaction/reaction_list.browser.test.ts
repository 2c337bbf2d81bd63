import { expect, test } from 'vitest';
import { startScreen } from '../../test_screen';
import { ReactionList } from './reaction_list';

test('chips are grouped in order, leave votes out, show unknown names as text and write only with the right', async () => {
  const screen = await startScreen();
  const given = [
    ['ben', '🌱'],
    ['ben', '👍🏽'],
    ['ben', ':trowel:'],
    ['ann', '🌱'],
  ];
  const reactions = given.map(([addedBy = '', emoji = '']) => ({
    addedBy,
    emoji,
    addedAt: '2024-05-02T12:00:00.000Z',
  }));
  const model = screen.aBranch(screen.aMap().idea, 'Bench', { reactions });
  const options = { entityManager: screen.entityManager, model, hideThumbsUp: true, hideSingleCount: true };
  const list = screen.show(new ReactionList({ ...options, hasUpdateReactionsPermission: false }));
  const counts: number[] = [];
  list.on('view:rendered', (count) => counts.push(count));
  const chips = (): HTMLButtonElement[] => [...list.el.querySelectorAll('button')];
  expect(chips().map(({ textContent, title }) => [textContent.trim(), title])).toEqual([
    ['2', 'You and Someone reacted with :seedling:'],
    [':trowel:', 'Someone reacted with :trowel:'],
  ]);
  chips()[0]?.click();
  list.addReaction('❤️');
  expect(screen.sent).toEqual([]);

  list.setHasUpdateReactionsPermission(true);
  list.addReaction('❤️');
  list.addReaction('❤️');
  chips()[0]?.click();
  expect(model.get('reactions').map(({ addedBy, emoji }) => addedBy + emoji)).toEqual([
    'ben🌱',
    'ben👍🏽',
    'ben:trowel:',
    'ann❤️',
  ]);
  expect(counts.at(-1)).toBe(3);
});
