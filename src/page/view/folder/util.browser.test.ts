import { expect, test } from 'vitest';
import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import { startScreen, type TestScreen } from '../../test_screen';
import { refOf } from './boards';
import { buildFolderTree, buildFolderTreeFlat, type FolderTreeEntry, isValidFolderDrop, linkFolders } from './tree';
import {
  boardsOfPlace,
  type Filter,
  filterModels,
  isValidDocumentDrop,
  type Sort,
  type SortDirection,
  sortModels,
} from './util';

const day = (date: number): string => `2024-05-${String(date).padStart(2, '0')}T00:00:00.000Z`;
const namesOf = (models: readonly { getName(): string }[]): string => models.map((model) => model.getName()).join(' ');

/** "a:bc" is the folder a that lists b and c. */
function putFolders(screen: TestScreen, text: string): void {
  for (const [_id = '', listed = ''] of text.split(' ').map((word) => word.split(':'))) {
    const documents = listed.split('').map((entityId): FolderDocumentRef => ({ entityType: 'FOLDER', entityId }));
    screen.put('FOLDER', { _id, name: _id, documents });
  }
}
const spell = (entries: readonly FolderTreeEntry[] = []): string =>
  entries.map(({ entityId, children }) => entityId + (children?.length ? `(${spell(children)})` : '')).join(' ');

test.each<[Sort, SortDirection, string]>([
  ['ALPHABETICAL', 'ASC', 'Star Plain alpha Alpha Äste Beta'],
  ['ALPHABETICAL', 'DESC', 'Star Plain Beta Äste Alpha alpha'],
  ['RECENTLY_OPENED', 'ASC', 'Star Plain Alpha Beta alpha Äste'],
  ['RECENTLY_OPENED', 'DESC', 'Star Plain Äste alpha Beta Alpha'],
  ['RECENTLY_CREATED', 'ASC', 'Star Plain Äste alpha Beta Alpha'],
  ['RECENTLY_UPDATED', 'ASC', 'Star Plain Beta alpha Alpha Äste'],
])('sorted %s %s, favourites come before folders and these before boards', async (sortBy, direction, names) => {
  const screen = await startScreen({
    user: {
      folderSettings2: { star: { favorite: true }, plain: { lastOpenedAt: day(1) } },
      paperSettings2: { b: { lastOpenedAt: day(3) } },
      projectBoardSettings2: { c: { lastOpenedAt: day(4) } },
    },
  });
  const models = [
    screen.aBoard('PAPER', { _id: 'b', name: 'Beta', createdAt: day(2), lastUpdatedAt: day(9) }),
    screen.aBoard('PROJECT', { name: 'alpha', createdAt: day(3) }),
    screen.aBoard('PROJECT_BOARD', { _id: 'c', name: 'Alpha', createdAt: day(1) }),
    screen.aBoard('PAPER', { name: 'Äste', createdAt: day(4) }),
    screen.put('FOLDER', { _id: 'plain', name: 'Plain' }),
    screen.put('FOLDER', { _id: 'star', name: 'Star' }),
  ];
  expect(namesOf(sortModels(screen.entityManager, models, sortBy, direction))).toBe(names);
});

test.each<[Filter, string]>([
  [{}, 'folder map tasks white'],
  [{ filterBy: 'MIND_MAPS' }, 'folder map'],
  [{ filterBy: 'PROJECT' }, 'folder tasks'],
  [{ filterBy: 'TASK_BOARDS', showArchived: true }, 'folder tasks old'],
  [{ filterBy: 'NEW' }, 'folder tasks white'],
  [{ filterBy: 'ARCHIVED' }, 'folder'],
  [{ filterBy: 'ARCHIVED', showArchived: true }, 'folder old'],
  [{ filterBy: 'TEMPLATE', showTemplates: true }, 'folder pattern'],
  [{ filterBy: 'PARENT', showTemplates: true, showArchived: true }, 'folder map tasks white old pattern'],
])('the filter %j keeps: %s', async (filter, names) => {
  const screen = await startScreen({ user: { paperSettings2: { map: { lastOpenedAt: day(1) } } } });
  const models = [
    screen.put('FOLDER', { name: 'folder' }),
    screen.aBoard('PAPER', { _id: 'map', name: 'map' }),
    screen.aBoard('PROJECT', { name: 'tasks' }),
    screen.aBoard('PROJECT_BOARD', { name: 'white' }),
    screen.aBoard('PROJECT', { name: 'old', archived: true }),
    screen.aBoard('PAPER', { name: 'pattern', type: 'TEMPLATE' }),
    screen.aBoard('PROJECT', { name: 'inbox', type: 'INBOX' }),
  ];
  expect(namesOf(filterModels(screen.entityManager, models, filter))).toBe(names);
});

test.each([
  ['a tree', 'a:bc b:d c d e', 'a(b(d) c) e'],
  ['a folder that two list', 'a:c b:c c', 'a(c) b(c)'],
  ['a folder listed twice, and one that is gone', 'a:bbx b', 'a(b)'],
  ['a ring', 'a:b b:a', 'a(b)'],
  ['a ring, after a folder that hangs in it', 'c a:b b:ac', 'a(b(c))'],
  ['a ring inside another folder', 't:a a:b b:a', 't(a(b))'],
  ['a folder in itself', 'a:a', 'a'],
])('no folder vanishes: %s', async (_name, folders, tree) => {
  const screen = await startScreen();
  putFolders(screen, folders);
  expect(spell(buildFolderTree(screen.entityManager, true))).toBe(tree);
});

test('a folder goes anywhere but where it is, into itself or below itself', async () => {
  const screen = await startScreen();
  putFolders(screen, 'a:be b:c c:d d e f:d');
  const folders = linkFolders(screen.entityManager);
  const targetsOf = (id: string): unknown[] =>
    [...folders.keys(), undefined].filter((target) => isValidFolderDrop(folders, id, target));
  expect(targetsOf('b')).toEqual(['e', 'f', undefined]);
  expect(targetsOf('a')).toEqual(['f']);
  expect(targetsOf('unknown')).toEqual([]);
});

test('each place has its boards, and only active ones are offered other folders', async () => {
  const screen = await startScreen({ user: { projectSettings2: { loose: { lastOpenedAt: day(1) } } } });
  const { entityManager } = screen;
  const own = { ownerUserId: 'ann' };
  const filed = screen.aBoard('PAPER', { _id: 'filed', name: 'filed', ...own });
  const old = screen.aBoard('PROJECT', { _id: 'old', name: 'old', archived: true, ...own });
  screen.aBoard('PROJECT', { _id: 'loose', name: 'loose', ...own });
  screen.aBoard('PROJECT', { name: 'of-a-map', parentBoardId: 'x', ownerUserId: 'ben' }, { role: 'DEFAULT' });
  screen.aBoard('PROJECT_BOARD', { _id: 'bens', name: 'bens', ownerUserId: 'ben' }, { role: 'DEFAULT' });
  screen.aBoard('PAPER', { name: 'pattern', type: 'TEMPLATE', ...own });
  screen.aBoard('PAPER', { name: 'unsent' });
  screen.put('FOLDER', { _id: 'f', documents: [refOf(filed), refOf(old)] });

  const places = ['all', 'folders', 'shared-with-me', 'recent', 'archive', 'templates'];
  expect(places.map((place) => namesOf(boardsOfPlace(entityManager, place)))).toEqual([
    'bens loose filed unsent',
    'bens loose unsent',
    'bens',
    'loose',
    'old',
    'pattern',
  ]);
  expect(spell(buildFolderTree(entityManager).slice(0, 3))).toBe('f(filed old) bens loose');
  expect(buildFolderTreeFlat(entityManager).find(({ entityId }) => entityId === 'filed')?.parentId).toBe('f');
  const drops = [
    isValidDocumentDrop(entityManager, filed, 'f'),
    isValidDocumentDrop(entityManager, filed, 'g'),
    isValidDocumentDrop(entityManager, old, 'g'),
  ];
  expect(drops).toEqual([false, true, false]);
});
