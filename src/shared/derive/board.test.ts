import { expect, test } from 'vitest';
import { taskPositionPatches } from './board';

test('tasks of a branch get their order when the map begins to list them, unless one has a place already', () => {
  const links = [
    { entityId: 'a', entityType: 'TASK' },
    { entityId: 'b', entityType: 'PAPER_ITEM' },
    { entityId: 'c', entityType: 'TASK' },
  ];
  const [first, link, second] = links;
  expect(taskPositionPatches(links)).toMatchObject([
    { path: '/linkedEntities', value: [{ ...first, listPosition: 0 }, link, { ...second, listPosition: 1024 }] },
  ]);
  expect(taskPositionPatches([...links, { entityId: 'd', entityType: 'TASK', listPosition: 5 }])).toEqual([]);
});
