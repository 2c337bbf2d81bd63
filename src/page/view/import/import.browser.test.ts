/*
 * Checks the import of maps and tasks in a real browser, from the sorting of a cloud listing to
 * whole dialogs. Most tests start a screen whose requests are held until the test answers them, so
 * the order of the screen.call lines is the order in which the program is expected to ask. Dialogs
 * give their result as a promise, which is kept at the start and awaited at the end, after the
 * clicks and answers that settle it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { openDialog } from '../../base/overlay/dialog';
import { endDialogs } from '../../base/overlay/modal';
import { startScreen, type TestScreen } from '../../test_screen';
import { importMaps } from '../board/import_flow';
import { Import } from '../tavorell/import';
import { ImportingMindmapsProgress } from './importing_mindmaps_progress';
import { folderLine, listedMaps } from './tavorell_cloud/cloud';

/**
 * The order b, a, c matches neither the names nor the dates, so a list that was not sorted at all
 * would fail. Only the first map lies in a folder.
 */
const mindmaps = [
  { id: 'b', filename: 'Banana', lastModified: '2024-03-01T10:00:00Z', folderId: 'inner' },
  { id: 'a', filename: 'apple v1.2', lastModified: '2024-01-01T10:00:00Z' },
  { id: 'c', filename: 'Cherry v132', lastModified: '2024-02-01T10:00:00Z' },
];
/**
 * The two folders are each other's parent on purpose: following the parents without remembering
 * them would not end.
 */
const folders = [
  { id: 'inner', name: 'B', parentFolderId: 'outer' },
  { id: 'outer', name: 'A', parentFolderId: 'inner' },
];
const signedOut = { error: { reasonCode: 'LOGIN_REQUIRED' } };

/**
 * Both abilities are granted, so files and cloud are on offer. Open dialogs are ended after each
 * test, even a failed one, so that none is left for the next.
 */
async function start(): Promise<TestScreen> {
  onTestFinished(endDialogs);
  return startScreen({ abilities: ['TVX_IMPORT', 'TAVORELL_IMPORT'] });
}

// Names are compared without regard to case: otherwise 'Banana' would come before 'apple'. By
// lastModified, 'asc' means the newest first: March, February, January gives b, c, a. The search
// 'V1.2' finds 'apple v1.2' but not 'Cherry v132', so case is ignored and the dot is an ordinary
// character.
test.for([
  ['', 'name', 'asc', 'abc'],
  ['', 'name', 'desc', 'cba'],
  ['', 'lastModified', 'asc', 'bca'],
  ['V1.2', 'name', 'asc', 'a'],
] as const)('Cloud maps with "%s" by %s, %s, are %s', ([searchText, sortBy, sortOrder, ids]) => {
  expect(listedMaps(mindmaps, { searchText, sortBy, sortOrder }).map(({ id }) => id)).toEqual(ids.split(''));
});

test('The folders of a map are named from the inside, each once', () => {
  const byId = new Map(folders.map((folder) => [folder.id, folder]));
  // Map b starts in 'B', goes on to its parent 'A', and stops there because the next parent is 'B'
  // again. The other two have no folder and get an empty line.
  expect(mindmaps.map((map) => folderLine(map, byId))).toEqual(['B / A', '', '']);
});

test('Dropped files go five at a time; those that were stored are imported in order, the others named', async () => {
  const screen = await start();
  // The storage keeps whatever it is given.
  const status = vi.spyOn(XMLHttpRequest.prototype, 'status', 'get').mockReturnValue(204);
  // The getter is replaced for every request of the page, so it has to be put back even when the
  // test fails.
  onTestFinished(() => status.mockRestore());
  const done = importMaps(screen.entityManager);
  const zone = page.getByRole('button', { name: /Drop Tavorell files/ });
  await expect.element(zone).toBeVisible();
  const dataTransfer = new DataTransfer();
  for (let index = 0; index < 7; index++) dataTransfer.items.add(new File(['map'], `${index}.tvx`));
  zone.element().dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  // Seven files are dropped, and five requests go out before any has been answered.
  await expect.poll(() => screen.calls.filter(({ url }) => url.pathname.includes('upload')).length).toBe(5);
  // Each answer makes room for the next file, which is how the sixth and seventh get their turn.
  // Only the first and the last are given a place to be stored.
  for (let index = 0; index < 7; index++) {
    const call = await screen.call('upload-locations');
    if (index === 0 || index === 6) call.answer(200, { url: `stored-${index}`, form: { url: 'data:,' } });
    else call.answer(0);
  }
  // The files keep the order in which they were dropped, and each keeps its own name beside its
  // stored address.
  expect((await screen.call('import/tvx')).body).toEqual({
    tvxFiles: [
      { url: 'stored-0', name: '0.tvx' },
      { url: 'stored-6', name: '6.tvx' },
    ],
  });
  await expect.element(page.getByText(/1\.tvx, 2\.tvx.*5\.tvx could not be uploaded/)).toBeVisible();
  Alert.close();
  expect(await done).toBe(true);
});

test('Signing in leads to the list, where all maps can be chosen; the password is neither logged nor stored', async () => {
  const screen = await start();
  const log = vi.spyOn(console, 'log');
  onTestFinished(() => log.mockRestore());
  // A finished job that names map 'c' is what makes the list mark Cherry as imported.
  screen.put('IMPORT_JOB', { status: 'COMPLETED', items: [{ status: 'COMPLETED', data: { mindmapId: 'c' } }] });
  const done = importMaps(screen.entityManager);
  // The refusal of the first listing is what brings up the form for signing in.
  (await screen.call('cloud/mindmaps')).answer(422, signedOut);
  await page.getByLabelText('Username').fill('ann');
  await page.getByLabelText('Password').fill('open sesame');
  await page.getByRole('button', { name: 'Sign In' }).click();
  (await screen.call('cloud/login')).answer(422, { error: { reasonCode: 'INCORRECT_USERNAME_OR_PASSWORD' } });
  await expect.element(page.getByText('Incorrect username or password.')).toBeVisible();
  // The fields are not filled again: the form has to keep both values after the wrong password, as
  // the body below shows.
  await page.getByRole('button', { name: 'Sign In' }).click();
  const login = await screen.call('cloud/login');
  expect(login.body).toEqual({ username: 'ann', password: 'open sesame' });
  login.answer(204);
  const answer = { accountInfo: { username: 'ann' }, mindmaps, folders: { folders } };
  (await screen.call('cloud/mindmaps')).answer(200, answer);
  await expect.element(page.getByRole('button', { name: /Cherry.*\(Imported\)/ })).toBeVisible();

  // Leaving the list leads back.
  await page.getByRole('button', { name: 'Close' }).click();
  // Back in the first dialog the account asks for the maps anew, and opening the list asks once
  // more, so the same answer is given twice.
  (await screen.call('cloud/mindmaps')).answer(200, answer);
  await page.getByRole('button', { name: 'View Mind Maps' }).click();
  (await screen.call('cloud/mindmaps')).answer(200, answer);

  await page.getByLabelText('Select all (3)').click();
  // The search hides all maps, but the choice made before it must survive. All three are sent in
  // the order of the listing, including the one already imported.
  await page.getByRole('searchbox').fill('nothing');
  await expect.element(page.getByText('No Mind Maps found')).toBeVisible();
  await page.getByRole('button', { name: 'Import 3 Mind Maps' }).click();
  expect((await screen.call('import-mindmaps')).body).toEqual({ mindmapIds: ['b', 'a', 'c'] });
  expect(await done).toBe(true);
  // One word of the password is enough to find it, whether it was kept whole or within a longer
  // text.
  expect(JSON.stringify([log.mock.calls, localStorage])).not.toContain('sesame');
});

test('The finished maps wait behind a control, and the first map of an item is opened', async () => {
  const screen = await start();
  const panel = screen.show(new ImportingMindmapsProgress(screen));
  const data = { mindmapFilename: 'Plan', tvxFileName: 'plan.tvx' };
  // The second item has no data, so the panel has to cope with a map it cannot name. For the
  // first, the text shows 'Plan' and not the name of the file.
  const job = screen.put('IMPORT_JOB', { items: [{ status: 'NOT_STARTED', data }, { status: 'NOT_STARTED' }] });
  await expect.element(page.getByRole('status')).toHaveTextContent('Importing 1 of 2 Mind Maps Plan');
  screen.changeElsewhere(job, {
    status: 'COMPLETED',
    items: [{ status: 'COMPLETED', data, result: { paperIds: ['one', 'two'] } }, { status: 'COMPLETED' }],
  });
  // The spy is attached through the panel, so the request to load a view is observed without a
  // controller that would act on it.
  const load = vi.fn();
  panel.listenTo(Events, 'controller/load/view', load);
  await page.getByRole('button', { name: 'Show Mind Maps' }).click();
  await page.getByRole('button', { name: 'Open' }).click();
  // The item produced the papers 'one' and 'two'; a single click opens only the first.
  expect(load).toHaveBeenCalledWith('paper', { paperId: 'one' });
});

test('A board that takes no tasks holds back only the choice of that board', async () => {
  const screen = await start();
  // The role READ_ONLY is what keeps tasks from being added to this board; the other board has no
  // such limit.
  const locked = screen.aBoard('PROJECT', { name: 'Locked' }, { role: 'READ_ONLY' });
  const own = screen.aBoard('PROJECT', { name: 'Own' });
  const result = openDialog(new Import(screen));
  await page.getByLabelText('Into an existing Task Board').click();
  await page.getByRole('combobox').selectOptions(locked.id);
  await expect.element(page.getByRole('alert')).toHaveTextContent('add tasks to Locked');
  await expect.element(page.getByRole('button', { name: 'Done' })).toBeDisabled();
  // The warning concerns the existing board only, so choosing a new one must free the button at
  // once.
  await page.getByLabelText('Into a new Task Board').click();
  await expect.element(page.getByRole('button', { name: 'Next' })).toBeEnabled();
  await page.getByLabelText('Into an existing Task Board').click();
  // The chosen board is archived elsewhere while the dialog is open. The choice must then fall to
  // 'Own', which is why Done can be clicked and its id is returned.
  screen.changeElsewhere(locked, { archived: true });
  await page.getByRole('button', { name: 'Done' }).click();
  expect(await result).toEqual({ createNewProject: false, existingProject: own.id });
});
