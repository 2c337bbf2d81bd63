import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { textsOf } from '../../base/test_page';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { Folder } from '../../model/folder';
import { getDefaultPermissions } from '../../model/permissions/permissions';
import { startScreen, type TestScreen } from '../../test_screen';
import type { AnyBoard } from '../board/kinds';
import { refOf } from '../folder/boards';
import { Home } from './home';

async function start(): Promise<{ screen: TestScreen; home: Home }> {
  await page.viewport(1300, 800);
  const screen = await startScreen();
  const home = screen.show(new Home({ entityManager: screen.entityManager }));
  // As the shell does.
  home.listenTo(Events, 'controller/load/view', (typeId, options) => home.loadView(typeId, options));
  home.loadView('all');
  return { screen, home };
}

const aFolder = (screen: TestScreen, name: string, boards: AnyBoard[] = [], folders: Folder[] = []): Folder =>
  screen.put('FOLDER', {
    name,
    permissions: getDefaultPermissions(screen.user, 'folder'),
    documents: [...boards.map(refOf), ...folders.map(({ id }) => ({ entityType: 'FOLDER' as const, entityId: id }))],
  });
const boards = (): string[] => textsOf('[data-list=boards] .name');
const find = (selector: string): Promise<HTMLElement> =>
  vi.waitUntil(() => document.querySelector<HTMLElement>(selector));
const rowOf = ({ id }: { id: string }, part = ''): Promise<HTMLElement> => find(`[data-entity-id="${id}"] ${part}`);
const press = (name: string | RegExp): Promise<void> => page.getByRole('button', { name, exact: true }).last().click();

test('each address of the home shows its own boards', async () => {
  const { screen, home } = await start();
  await find('.home-beginning');
  const filed = screen.aBoard('PAPER', { name: 'Filed', ownerUserId: 'ann' });
  screen.aBoard('PROJECT', { name: 'Old', archived: true });
  screen.aBoard('PROJECT', { name: 'Pattern', type: 'TEMPLATE' });
  screen.aBoard('PROJECT_BOARD', { name: 'Theirs', ownerUserId: 'ben' }, { role: 'DEFAULT' });
  screen.changeElsewhere(screen.user, { paperSettings2: { [filed.id]: { lastOpenedAt: '2024-06-01T00:00:00.000Z' } } });
  const { id: folderId } = aFolder(screen, 'Orchard', [filed]);
  for (const [typeId, options, title, names] of [
    ['shared-with-me', {}, 'Shared With Me', ['Theirs']],
    ['recent', {}, 'Recently Opened', ['Filed']],
    ['archive', {}, 'Archived Boards', ['Old']],
    ['templates', {}, 'Templates', ['Pattern']],
    ['folders', {}, 'Folders', ['Theirs']],
    ['folder', { folderId }, 'Orchard', ['Filed']],
    ['all', {}, expect.stringContaining('Ann'), ['Filed', 'Theirs']],
  ] as const) {
    home.loadView(typeId, options);
    expect([textsOf('h1')[0], boards()]).toEqual([title, names]);
  }
  expect(textsOf('[data-place=shared-with-me] .badge')).toEqual(['1']);
  expect(screen.user.getFolderSettings2(folderId)?.lastOpenedAt).toBeTruthy();

  await page.getByRole('radio', { name: 'Task Boards' }).click();
  await expect.poll(() => textsOf('.list-placeholder h2')).toEqual(['No boards of this kind']);
});

test('the faces of a row list its members without opening it, and the keys go on when the row has gone', async () => {
  const { screen, home } = await start();
  const board = screen.aBoard('PAPER', { name: 'Ours' }, { members: [screen.aUser('Ben')] });
  const opened = vi.fn();
  home.listenTo(Events, 'controller/load/view', opened);
  await press('2 members');
  screen.changeElsewhere(board, { name: 'Renamed' });
  await expect.poll(boards).toEqual(['Renamed']);
  expect(textsOf('.members-popover h3')).toEqual(['Mind Map Members (2)']);
  expect(opened).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  screen.changeElsewhere(board, { archived: true });
  await expect.poll(() => document.activeElement?.className).toBe('home-content');
});

test('boards are ticked into a new folder, dragged out and to the archive, and outlive the folder', async () => {
  const { screen } = await start();
  const [a, b, c] = [
    screen.aBoard('PAPER', { name: 'A' }),
    screen.aBoard('PROJECT', { name: 'B' }),
    screen.aBoard('PROJECT_BOARD', { name: 'C' }),
  ] as const;
  await press('New folder');
  await userEvent.keyboard('  {Enter}');
  expect(screen.sent).toEqual([]);
  await userEvent.keyboard('R&D ');
  const form = document.querySelector('form');
  form?.requestSubmit();
  form?.requestSubmit();
  await expect.poll(() => textsOf('h1')).toEqual(['R&D']);
  const folders = screen.entityManager.getCollection('FOLDER');
  expect(folders.pluck('name')).toEqual(['R&D']);

  await press('All boards');
  for (const board of [a, b, c]) (await rowOf(board, '.check')).click();
  await press('Move to...');
  expect(textsOf('.entity-tree-picker .menu-item')).toEqual(['R&D']);
  await userEvent.keyboard('r&{Enter}');
  await expect.poll(() => textsOf('.item-count')).toEqual(['3 items']);
  expect(document.querySelector('.folder-selection .tray')).toBeNull();

  const mouse = new TestMouse();
  await mouse.drag(await rowOf(a), await find('.folder-root'));
  await expect.poll(() => textsOf('.item-count')).toEqual(['2 items']);
  await mouse.drag(await rowOf(b), await find('[data-drop=archive]'));
  await press('Ok');
  await expect.poll(() => document.querySelector('.modal')).toBeNull();
  await expect.poll(() => boards().toSorted()).toEqual(['A', 'C']);

  (await find('.folder-picker-item')).click();
  await expect.poll(boards).toEqual(['C']);
  await press('Folder settings');
  await press('Delete Folder');
  await press('Yes, delete Folder');
  await expect.poll(() => [textsOf('h1'), boards().toSorted()]).toEqual([['Folders'], ['A', 'C']]);
});

test('a ticked board takes the others along when it is dragged, each to where it can go', async () => {
  const { screen } = await start();
  const [a, b] = [screen.aBoard('PAPER', { name: 'A' }), screen.aBoard('PAPER', { name: 'B' })] as const;
  const theirs = screen.aBoard('PAPER', { name: 'Theirs', ownerUserId: 'ben' }, { role: 'READ_ONLY' });
  screen.aBoard('PAPER', { name: 'C' });
  const folder = aFolder(screen, 'Orchard', [b]);
  const tick = async (): Promise<void> => {
    for (const board of [a, b, theirs]) (await rowOf(board, '.check')).click();
  };
  await tick();
  await new TestMouse().drag(await rowOf(b), await find('.folder-picker-item'));
  expect(folder.getDocumentIds('PAPER')).toEqual([b.id, a.id, theirs.id]);
  await expect.poll(() => document.querySelector('.folder-selection .tray')).toBeNull();
  await tick();
  await new TestMouse().drag(await rowOf(theirs), await find('[data-drop=archive]'));
  expect(textsOf('.modal p')).toEqual(['Are you sure you want to archive 2 boards?']);
  await press('Ok');
  await expect.poll(() => boards().toSorted()).toEqual(['C', 'Theirs']);
});

test('a folder lists archived boards and templates when asked to, and takes none that are dropped on it', async () => {
  const { screen, home } = await start();
  const old = screen.aBoard('PROJECT', { name: 'Old', archived: true });
  const loose = screen.aBoard('PROJECT', { name: 'Loose', archived: true });
  const { id: folderId } = aFolder(screen, 'Orchard', [old]);
  const list = async (view: string): Promise<void> => {
    await press('Show: All');
    await page.getByRole('menuitemradio', { name: view }).click();
  };
  home.loadView('folder', { folderId });
  expect(textsOf('.list-placeholder h2')).toEqual(['No active boards here']);
  await list('Archived');
  await expect.poll(boards).toEqual(['Old']);
  home.loadView('folders', {});
  await list('Archived');
  await expect.poll(boards).toEqual(['Loose']);
  await new TestMouse().drag(await rowOf(loose), await find('.folder-picker-item'));
  expect(loose.getFolder(screen.entityManager)).toBeUndefined();
});

test('a rename from elsewhere neither closes a popover nor breaks a drag', async () => {
  const { screen } = await start();
  screen.changeElsewhere(screen.user, { settings: { folderSortBy: 'ALPHABETICAL' } });
  const inner = aFolder(screen, 'Inner');
  const [first, second] = [aFolder(screen, 'First', [], [inner]), aFolder(screen, 'Second')];
  const board = screen.aBoard('PAPER', { name: 'A' });
  screen.aBoard('PAPER', { name: 'B' });

  (await rowOf(first, '.cover-image')).click();
  screen.changeElsewhere(first, { name: 'Third' });
  await expect.poll(() => textsOf('[data-list=folders] .name')).toEqual(['Second', 'Third']);
  expect(document.querySelector('.cover-image-chooser')).not.toBeNull();
  await userEvent.keyboard('{Escape}');

  const mouse = new TestMouse();
  await mouse.press(await rowOf(board));
  await mouse.move(await rowOf(second));
  screen.changeElsewhere(board, { name: 'Z' });
  await mouse.release();
  await expect.poll(boards).toEqual(['B', 'Z']);
  expect(second.getDocuments()).toEqual([refOf(board)]);

  // Into what it holds itself a folder doesn't go.
  (await find('.expand-arrow > i')).click();
  const below = await find(`.folder-picker-item[data-folder-id="${inner.id}"]`);
  await mouse.press(await rowOf(first));
  await mouse.move(below);
  expect(textsOf('.menu-panel .droppable-active .name')).toEqual(['Second']);
  await mouse.release();
  expect(inner.getDocuments()).toEqual([]);
});

test('the tree and the search are worked by keys', async () => {
  const { screen, home } = await start();
  aFolder(screen, 'Garden', [], [aFolder(screen, 'Orchard', [screen.aBoard('PROJECT', { name: 'Plain' })])]);
  const plan = screen.aBoard('PAPER', { name: 'PLANNING' });
  (await find('.folder-picker-item')).focus();
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}');
  expect([textsOf('h1'), textsOf('.folder-picker-item.active .name')]).toEqual([['Orchard'], ['Orchard']]);

  const opened = vi.fn<() => void>();
  home.listenTo(Events, 'controller/load/view', opened);
  (await find('.home-search input')).focus();
  await userEvent.keyboard(' plan ');
  await expect.poll(() => textsOf('.search-result')).toEqual(['PLANNING']);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(opened.mock.calls).toEqual([['paper', expect.objectContaining({ paperId: plan.id })]]);
});

test('a long list is drawn as far as it is scrolled, and its order is kept for other devices', async () => {
  const { screen } = await start();
  for (let at = 1000; at < 1060; at++) screen.aBoard('PAPER', { name: String(at) });
  await expect.poll(() => boards().length).toBe(40);
  // The keys scroll it from its first picture on.
  await expect.poll(() => document.activeElement?.className).toBe('home-content');
  (await find('.home-content')).scrollTop = 1e6;
  await expect.poll(() => boards().length).toBe(60);
  await press(/^Order/);
  await page.getByRole('menuitemradio', { name: 'Oldest first' }).click();
  await expect.poll(() => boards()[0]).toBe('1059');
  expect(screen.user.getSetting('folderSortDirection')).toBe('DESC');

  const content = await find('.home-content');
  content.focus();
  await userEvent.keyboard('{End}');
  await expect.poll(() => content.scrollHeight - content.scrollTop - content.clientHeight).toBeLessThan(2);
  expect(boards()).toHaveLength(60);
});

test('only a picture that was stored becomes a cover', async () => {
  const { screen } = await start();
  const folder = aFolder(screen, 'Orchard');
  (await rowOf(folder, '.cover-image')).click();
  const drop = async (type: string): Promise<void> => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['x'], 'apple', { type }));
    (await find('.cover-drop-zone')).dispatchEvent(
      new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }),
    );
  };
  await drop('text/plain');
  await expect.poll(() => textsOf('.cover-image-chooser [role=alert]')).toEqual(['Please select an image to continue']);
  expect(screen.calls).toEqual([]);
  await drop('image/png');
  (await screen.call('upload-locations')).answer(200, {
    url: 'http://files.test/a',
    form: { url: 'http://127.0.0.1:1/' },
  });
  await expect.poll(() => textsOf('.cover-image-chooser [role=alert]')[0]).toContain('could not be uploaded');
  expect(folder.getCoverImage()).toBeNull();
});
