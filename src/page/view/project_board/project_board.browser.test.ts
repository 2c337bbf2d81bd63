import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import { openDialog } from '../../base/overlay/dialog';
import { holdClock } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { linkDraft } from '../attachment/sources';
import { aFile, drop, holdUploads } from '../attachment/test_uploads';
import { TaskBoardPanel } from '../task_bar/panel';
import { CreateAttachmentEntity } from './create_attachment_entity';
import { CreateUnsplashEntity } from './create_unsplash_entity';
import { entryOf } from './elements';
import { ProjectBoard } from './project_board';
import { requestExport } from '../export/requests';
import { SubHeader } from './sub_header';
import { TaskBarCategoryPicker } from './task_bar_category_picker';
import { anElement, showBoard } from './test_board';

async function start() {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT_BOARD', {}, { members: [screen.aUser('Ben')] });
  const [near, far] = [
    anElement(screen, board, 'Near', { x: 100, y: 100 }),
    anElement(screen, board, 'Far', { x: 5000, y: 100 }),
  ];
  return { screen, entityManager: screen.entityManager, board, near, far };
}

test('A board that cannot be fetched says so, and is fetched again when the connection is back', async () => {
  const { screen, entityManager, board } = await start();
  board.loaded = false;
  const host = screen.show(new ProjectBoard({ model: board, entityManager }));
  (await screen.call(board.id)).answer(0);
  await expect.element(page.getByText('This Whiteboard could not be loaded')).toBeVisible();
  Events.trigger('app:network', 'online');
  (await screen.call(board.id)).answer(200, { projectBoard: board.attributes, sequenceNumber: 0 });
  await expect.poll(() => host.canvas).toBeDefined();
  expect([board.loaded, host.el.querySelector('.cannot-load')]).toEqual([true, null]);
});

test('The last zoom and selection are written at closing, and the board opens with them', async () => {
  const { screen, entityManager, board, far } = await start();
  const { host, canvas } = showBoard(screen, board, 0.5);
  canvas.select([far]);
  host.remove();
  const again = screen.show(new ProjectBoard({ model: board, entityManager }));
  Events.trigger('projectBoardItem:select', { projectBoardItemId: null, contentId: 'project-board' });
  expect([again.canvas?.scroller.zoom, again.selection]).toEqual([0.5, [far.id]]);
  await expect.element(page.getByText('Far')).toBeInViewport();
});

test.each([
  ['presenter', { presenter: 'ann', followers: ['ben'] }, { steers: true, follows: false }],
  ['follower', { presenter: 'ben', followers: ['ann'] }, { steers: false, follows: true }],
  ['bystander', { presenter: 'ben', followers: [] }, { steers: false, follows: false }],
])('In a live share the %s steers and follows as the role says', async (_, roles, { steers, follows }) => {
  const { screen, board, near, far } = await start();
  const { host, canvas } = showBoard(screen, board);
  holdClock();
  screen.changeElsewhere(board, { presentation: { ...roles, selected: [far.id] } });
  await vi.advanceTimersByTimeAsync(10);
  expect(host.selection).toEqual(follows ? [far.id] : []);
  canvas.select([near]);
  await vi.advanceTimersByTimeAsync(50);
  const shared = board.getPresentation();
  expect(shared?.selected).toEqual([steers ? near.id : far.id]);
  // Somebody else who joins pulls nobody back.
  screen.changeElsewhere(board, { presentation: shared && { ...shared, followers: [...shared.followers, 'cy'] } });
  await vi.advanceTimersByTimeAsync(50);
  expect(host.selection).toEqual([near.id]);
});

test('For a picture the whole board is fitted to a page of its shape; a refused export is told', async () => {
  const { screen, entityManager, board } = await start();
  const { host } = showBoard(screen, board);
  const answer = vi.fn();
  host.getDimensionsForWebappRendererExport({}, answer);
  expect(answer).toHaveBeenCalledWith({ width: 3508, height: 2480 });
  await host.fitToPage();
  for (const text of ['Near', 'Far']) await expect.element(page.getByText(text)).toBeInViewport({ ratio: 1 });
  void requestExport(entityManager, 'exportWebappRenderer', { entityId: board.id, format: 'PNG' });
  (await screen.call('export/renderer')).answer(403);
  await expect.element(page.getByText('permission to export this board')).toBeVisible();
  Alert.close();
});

test.each(['their own slides', 'somebody else'])('Whoever was led by %s gets their zoom back', async (leader) => {
  const { screen, board, far } = await start();
  const { host, canvas } = showBoard(screen, board, 0.5);
  const lead = (isOn: boolean): void => {
    const presentation = { presenter: 'ben', followers: ['ann'], selected: [far.id], autozoom: true };
    if (leader === 'somebody else') screen.changeElsewhere(board, { presentation: isOn ? presentation : null });
    else host.updateSettings('presenterActive', isOn);
  };
  lead(true);
  if (leader !== 'somebody else') Events.trigger('presenter:requestSelection', { ids: [far.id], fit: true });
  await expect.poll(() => canvas.scroller.zoom).toBe(canvas.scroller.maxZoom);
  lead(false);
  await expect.poll(() => canvas.scroller.zoom).toBe(0.5);
  host.remove();
  expect(host.settings.lastZoom ?? 0.5).toBe(0.5);
});

test('Slides that somebody shows on another computer leave the zoom here alone', async () => {
  const { screen, board } = await start();
  const { host, canvas } = showBoard(screen, board, 0.5);
  host.updateSettings('presenterActive', true);
  canvas.scroller.zoomTo(0.8, false);
  host.updateSettings('presenterActive', false);
  expect(canvas.scroller.zoom).toBe(0.8);
});

test('Whoever draws the picture sees no other board, and is told what those are called that are linked here', async () => {
  const { screen, board } = await start();
  screen.changeElsewhere(screen.user, { status: 'RENDERER' });
  anElement(screen, board, '', { x: 0, y: 0 }, { type: 'paper', referencedEntityId: 'trip' });
  const { host } = showBoard(screen, board);
  await host.rendererHooks?.prepare({ linkedNames: { trip: 'Trip' } });
  await expect.element(page.getByText('Trip')).toBeVisible();
});

test('The sections are offered once there is one, and a choice fills the window with it', async () => {
  const { screen, board } = await start();
  const { host } = showBoard(screen, board);
  const strip = screen.show(new SubHeader(host));
  strip.el.style.cssText = 'position: fixed; inset: 0 0 auto';
  expect(strip.el.querySelector('.section-navigator')).toBeNull();
  const section = anElement(screen, board, 'Ideas', { x: -3000, y: 0 }, { type: 'section' });
  await page.getByRole('button', { name: 'Sections' }).click();
  await page.getByRole('menuitem', { name: 'Ideas' }).click();
  expect(host.selection).toEqual([section.id]);
  await expect.poll(() => host.canvas?.scroller.zoom).toBeGreaterThan(1.5);
});

test('However narrow the strip of tools is, it says that a board is public', async () => {
  const { screen, board } = await start();
  const { host } = showBoard(screen, board);
  const strip = screen.show(new SubHeader(host));
  strip.el.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 500px';
  const sign = page.getByRole('button', { name: /^Public/ });
  await expect.poll(() => sign.elements()).toEqual([]);
  screen.changeElsewhere(board, { visibility: 'PUBLIC' });
  await expect.element(sign).toBeVisible();
});

test('The file dialog refuses pictures, takes the first of several files and adds only what is stored', async () => {
  const { screen, entityManager } = await start();
  const next = holdUploads(screen);
  const dialog = new CreateAttachmentEntity({ entityManager });
  const closed = openDialog(dialog);
  const add = page.getByRole('button', { name: 'Add' });
  drop(dialog.el, aFile('shed.png', 'image/png'));
  await expect.element(page.getByText('This is an image')).toBeVisible();
  drop(dialog.el, aFile('guests.txt'), aFile('costs.txt'));
  await expect.element(page.getByText('only the first was taken')).toBeVisible();
  const upload = await next();
  await expect.element(add).toBeDisabled();
  upload.end();
  await add.click();
  expect((await closed)?.entry).toMatchObject({ filename: 'guests.txt', type: 'UPLOAD' });
  expect(screen.calls).toEqual([]);
});

test('A photo as the cover of a floating idea scales it and takes its sticker off, in one step', async () => {
  const { screen, entityManager } = await start();
  const model = screen.put('PAPER_ITEM', { type: 'floatingidea', paperId: screen.aMap().paper.id, sticker: 'star' });
  entityManager.undoManager.enable(model.get('paperId'));
  const urls = { thumb: 'http://photos.test/t', regular: 'http://photos.test/r', small: '', full: '', raw: '' };
  const user = { first_name: '', last_name: '', links: { html: '' } };
  const search = screen.show(new CreateUnsplashEntity({ entityManager, model, makeNodeCover: true }));
  search.onSelect({ id: 'photo', urls, user, width: 1000, height: 500 });
  const coverImage = { largeUrl: urls.regular, imageStyle: 'stretch' };
  expect(model.attributes).toMatchObject({ width: 250, height: 125, sticker: null, coverImage });
  expect(entityManager.undoManager.undoStack).toHaveLength(1);
});

test('A category of the picker gets a task named after the idea', async () => {
  const { screen, entityManager } = await start();
  const project = screen.aBoard('PROJECT');
  const group = screen.aGroup(project);
  const closePopup = vi.fn();
  const options = {
    entityManager,
    model: screen.aMap({ name: 'Bench' }).idea,
    defaultProjectId: project.id,
    closePopup,
  };
  screen.show(new TaskBarCategoryPicker(options));
  await page.getByRole('button', { name: 'Shelves' }).click();
  expect(entityManager.getCollection('TASK').first()?.attributes).toMatchObject({ name: 'Bench', groupId: group.id });
  expect(closePopup).toHaveBeenCalledOnce();
});

test('The tasks below a board begin with the task board that was made with it', async () => {
  const { screen, entityManager, board } = await start();
  const made = screen.aBoard('PROJECT');
  entityManager.setProjectLoaded(made, false);
  screen.changeElsewhere(board, { defaultProjectId: made.id });
  screen.show(new TaskBoardPanel({ parentBoard: board, entityManager, side: 'foot' }).open());
  await expect.element(page.getByRole('heading', { name: 'No Categories' })).toBeVisible();
});

test('Ctrl and Z at the tasks below a board leave the board alone', async () => {
  const { screen, entityManager, board, near } = await start();
  const { canvas } = showBoard(screen, board);
  canvas.edits.put(near, { position: { x: 300, y: 100 } });
  const panel = screen.show(new TaskBoardPanel({ parentBoard: board, entityManager, side: 'foot' }).open());
  const begun = vi.fn<() => void>();
  Events.once('undo_manager/undo_redo_start', begun);
  const undo = (): Promise<void> => userEvent.keyboard('{Control>}z{/Control}');
  await userEvent.click(panel.el.querySelector('h3') ?? panel.el);
  await undo();
  expect(begun).not.toHaveBeenCalled();
  canvas.focus();
  await undo();
  expect(begun).toHaveBeenCalled();
});

test('A board that is opened at an element shows its comments, page by page, until the element is deleted', async () => {
  const { screen, board } = await start();
  const comments = Array.from({ length: 45 }, (_, index) => ({
    _id: `comment-${index}`,
    addedBy: index % 2 ? 'ann' : 'ben',
    addedAt: new Date(2024, 4, index < 20 ? 1 : 2, 9, index).toISOString(),
    text: `Word ${index}`,
    attachments: [],
    notifiedUsers: [],
    reactions: [],
  }));
  const section = anElement(screen, board, 'x'.repeat(61), { x: 0, y: 400 }, { type: 'section' });
  // Its own file is no comment.
  const attachments = [entryOf(linkDraft({ name: 'Larch', url: 'https://example.org/larch' }), 'ann')];
  const given = { type: 'link', parentId: section.id, comments, attachments } as const;
  const note = anElement(screen, board, 'Bench', { x: 20, y: 80 }, given);
  const app = screen.showShell();
  app.renderContent('project-board', { projectBoardId: board.id, projectBoardItemId: note.id });
  const count = (selector: string): number => app.el.querySelectorAll(`.element-sidebar ${selector}`).length;
  await expect.poll(() => count('.chat-comment')).toBe(20);
  // Nobody has asked for the comments: the keys stay with the whiteboard.
  await expect.poll(() => app.regions.content.contains(document.activeElement)).toBe(true);
  await expect.element(page.getByText(`Garden / ${'x'.repeat(60)}…`)).toBeVisible();
  // Somebody goes up as soon as the newest one is in sight.
  const history = await vi.waitUntil(() => app.el.querySelector('.element-sidebar .chat-history'));
  const below = (): number => history.scrollHeight - history.clientHeight - history.scrollTop;
  await vi.waitUntil(() => history.scrollTop && below() < 1, { interval: 0 });
  history.scrollTo(0, 0);
  await expect.poll(() => [count('.chat-comment'), count('.comment-date-marker')]).toEqual([40, 2]);
  await expect.element(page.getByText('Word 25')).toBeInViewport();

  await userEvent.click(await vi.waitUntil(() => app.el.querySelector('.item-comments .text-editor')));
  await userEvent.keyboard('Oak{Enter}');
  await expect.element(page.getByText('Oak')).toBeInViewport();
  expect([note.get('comments').at(-1)?.text, count('.comment-date-marker')]).toEqual(['Oak', 3]);
  screen.changeElsewhere(note, { deleted: true });
  await expect.poll(() => onScreen.sidebar).toBeUndefined();
});
