/*
 * Drives the brainstorm dialog in a browser by typing a topic and pressing Enter, once without a
 * board and once with a map and a position. It then checks where the topic landed and that the
 * last message sent asks for ideas about that same item.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openDialog } from '../../base/overlay/dialog';
import { startScreen } from '../../test_screen';
import { CreateBrainstorm } from './create_brainstorm';

test.each([
  ['a new map', false],
  ['a main branch of the given map', true],
])('the topic becomes %s, and ideas are asked for it', async (_name, isGiven) => {
  const screen = await startScreen({ abilities: ['AI'] });
  const { entityManager } = screen;
  const { paper, idea } = screen.aMap();
  const position = { x: -300, y: 40 };
  // Spreading false adds nothing, so the first case passes neither boardId nor position.
  const made = openDialog(new CreateBrainstorm({ entityManager, ...(isGiven && { boardId: paper.id, position }) }));
  await page.getByLabelText('What is the map about?').fill('Street party');
  await userEvent.keyboard('{Enter}');
  const paperId = (await made)?.paperId;
  const topic = entityManager.getCollection('PAPER_ITEM').models.find((item) => item.getText() === 'Street party');
  expect(paperId === paper.id).toBe(isGiven);
  expect(topic?.attributes).toMatchObject({
    paperId,
    ...(isGiven ? { parentId: idea.id, relative: position } : { type: 'mainidea' }),
  });
  expect(screen.sent.at(-1)).toMatchObject({ type: 'AI', data: { prompt: 'Street party', entityId: topic?.id } });
});
