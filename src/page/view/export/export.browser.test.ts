/*
 * Runs the exports in a real browser against a service played by the test screen. The first tests
 * put export jobs into the store and watch what the panel lists, saves and opens. Others build the
 * outline of a small map, then parse it or lay it out in a frame to check order, markup and page
 * breaks. The last two drive the export dialog of a branch and check which items a selection
 * stands for. Expected calls are taken and answered by hand, so an empty screen.calls shows that
 * nothing more was asked.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ExportJobItem } from '../../../shared/protocol/fields/export_job';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { openDialog } from '../../base/overlay/dialog';
import { startScreen } from '../../test_screen';
import type { PaperItem } from '../../model/paper_item';
import { itemsExported } from '../paper/menus/item_entries';
import type { PaperView } from '../paper/paper';
import { openMap } from '../paper/test_map';
import { takeAbilities } from '../../base/abilities';
import { ExportingProgress } from './exporting_progress';
import { outlineFile, outlineOf, outlineStem } from './outline';
import { PaperExporter } from './paper_exporter';
import { requestExport } from './requests';

const anItem = (name: string, given: Partial<ExportJobItem> = {}): ExportJobItem => ({
  exportJobItemId: name,
  status: 'COMPLETED',
  data: { filename: name },
  ...given,
});

/**
 * The panel only announces that it wants to show or hide; the two listeners play the part of its
 * surroundings, so that panel.el.hidden can be checked.
 */
async function startPanel() {
  const screen = await startScreen();
  const { entityManager } = screen;
  const panel = screen.show(new ExportingProgress({ entityManager }));
  panel.on('event:show', () => (panel.el.hidden = false));
  panel.on('event:hide', () => (panel.el.hidden = true));
  const saved: string[] = [];
  // The download ends in a click on a link that is never in the page. The spy keeps the browser
  // from saving a file and notes the name it would have had.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  onTestFinished(() => click.mockRestore());
  // Saving one file takes two calls, first for its location and then for its content. The encoded
  // blank in the address shows that the saved name is decoded.
  const serve = async (item: string): Promise<void> => {
    (await screen.call(`attachments/${item}/url`)).answer(200, {
      url: `http://service.test/files/My%20${item}?until=1`,
    });
    (await screen.call('/files/')).answer(200, 'content');
  };
  return { screen, entityManager, panel, saved, serve };
}

test('A job that is done before its request is answered is saved all the same, each file once and in order', async () => {
  const { screen, entityManager, saved, serve } = await startPanel();
  const asked = requestExport(entityManager, 'exportCSV', { projectId: 'garden' });
  // The job arrives complete while the request is still open, so the panel can't know yet that it
  // belongs to this window. Only the answer below lets the saving start.
  const job = screen.put('EXPORT_JOB', { status: 'COMPLETED', items: [anItem('a.png'), anItem('b.png')] });
  (await screen.call('export/csv')).answer(200, { exportJobId: job.id });
  await asked;
  await serve('a.png');
  // This change asks for another save while b.png is still due. Both files are marked by then, so
  // neither is fetched again.
  screen.changeElsewhere(job, { type: 'IMAGE' });
  await serve('b.png');
  await expect.poll(() => saved).toEqual(['My a.png', 'My b.png']);
  await expect.element(page.getByText('Saved to your downloads').last()).toBeVisible();
  expect(screen.calls).toEqual([]);
});

test('Offline with unsent changes, an export is refused at once', async () => {
  const { screen, entityManager } = await startPanel();
  const board = screen.aBoard('PROJECT');
  entityManager.updateEntity({ entity: board, patches: [{ op: 'UPDATE', path: '/name', value: 'Orchard' }] });
  // With the clock stopped no waiting time can run out, so the refusal has to come without one.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  expect(await requestExport(entityManager, 'exportCSV', { projectId: board.id })).toBe(false);
  expect(document.querySelector('.modal.alert')?.textContent).toContain('Please check you are online.');
  expect(screen.calls).toEqual([]);
  Alert.close();
});

test('The job of another device is counted and listed, not saved; what failed says so', async () => {
  const { screen, entityManager, panel } = await startPanel();
  const running = [anItem('a'), anItem('b', { status: 'IN_PROGRESS' }), anItem('c', { status: 'NOT_STARTED' })];
  const job = screen.put('EXPORT_JOB', { status: 'IN_PROGRESS', items: running });
  // One item is done, one is under way and one waits, which counts as 2 of 3; the name shown is
  // that of the item under way.
  await expect.element(page.getByRole('status')).toHaveTextContent('Exporting 2 of 3 Items b');
  screen.changeElsewhere(job, { status: 'COMPLETED', items: [anItem('a'), anItem('b'), anItem('c', { error: {} })] });
  await expect.element(page.getByText('1 Item failed to export')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'contact support' })).toBeVisible();
  expect(panel.el.querySelectorAll('.open')).toHaveLength(2);

  // This job does count as started here, but its only item failed, so there is no file to ask for.
  // Its error has no code, and the row shows no reason before the word Failed.
  entityManager.markExportJobAsStartedLocally('own');
  screen.put('EXPORT_JOB', { _id: 'own', status: 'COMPLETED', items: [anItem('d', { error: {} })] });
  await expect.element(page.getByRole('list')).toHaveTextContent(/^d Failed$/);
  // These two codes are the ones that reasonOf has a sentence for, and it stands in the row before
  // the word Failed.
  for (const [code, reason] of [
    ['NOT_AVAILABLE', /The service needs Chromium.*Failed$/],
    ['TOO_LARGE', /too much for one file.*Failed$/],
  ] as const) {
    screen.put('EXPORT_JOB', { _id: code, status: 'COMPLETED', items: [anItem('e', { error: { code } })] });
    await expect.element(page.getByRole('list')).toHaveTextContent(reason);
  }
  expect(screen.calls).toEqual([]);
});

test('A cancelled job hides the panel until the next one, and a converted whiteboard opens its new board', async () => {
  const { screen, panel } = await startPanel();
  const job = screen.put('EXPORT_JOB', { status: 'IN_PROGRESS', items: [anItem('a', { status: 'IN_PROGRESS' })] });
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The status changes at once, before the service has answered, and one message goes out.
  expect([job.get('status'), panel.el.hidden, screen.sent.length]).toEqual(['CANCELLED', true, 1]);

  // An item with exportProjectBoardId has no file to save. Its result names the new map, and the
  // old board goes along as the one to return to.
  const item = anItem('b', {
    data: { exportProjectBoardId: 'wall' },
    result: { entityType: 'PAPER', entityId: 'map' },
  });
  screen.put('EXPORT_JOB', { type: 'PROJECT_BOARD', status: 'COMPLETED', items: [item] });
  const load = vi.fn();
  panel.listenTo(Events, 'controller/load/view', load);
  await page.getByRole('button', { name: 'Open Whiteboard' }).click();
  expect(load).toHaveBeenCalledWith('paper', { paperId: 'map', prevBoardId: 'wall', prevBoardType: 'PROJECT_BOARD' });
});

/**
 * Left lies at x = -200, so clockwise from the top Right comes before it although it was added
 * later. Right is collapsed, which must not hide Second and Third from the outline. Left has empty
 * rich notes beside an old description, and the empty notes win; Third has a description alone,
 * which is shown.
 */
async function aSmallMap() {
  const { map, screen, idea } = await openMap();
  // Only the first paragraph and the text of the link may come through. The lone closing div must
  // not end an element of the outline around the notes.
  const richNotes =
    '<p title="🌱">Sow 🌱</p><script>alert(1)</script><img src="x" onerror="alert(1)"><a href="javascript:alert(1)">go</a></div><iframe src="file:///etc/passwd"></iframe>';
  // Two of one emoji and one of another make two counters, 2 and 1, though there are three
  // reactions.
  const reactions = ['👍', '🌱', '👍'].map((emoji, index) => ({
    _id: `${index}`,
    emoji,
    addedBy: 'ann',
    addedAt: '',
  }));
  const left = screen.aBranch(idea, 'Left', { relative: { x: -200, y: 0 }, richNotes: '', description: 'Old' });
  const right = screen.aBranch(idea, '<b>Right', {
    richNotes,
    reactions,
    collapsed: true,
    strokeColour: 'red" onclick="x',
  });
  const deep = screen.aBranch(screen.aBranch(right, 'Second'), 'Third', { description: 'One\nTwo' });
  return { map, screen, idea, left, right, deep };
}

const headingsOf = (outline: Document): string[] =>
  Array.from(outline.querySelectorAll('h2, h3, h4, h5'), ({ tagName, textContent }) => `${tagName} ${textContent}`);

test('The outline lists the map clockwise with its notes, and nothing in them runs or loads', async () => {
  const { map, screen, left, right, deep } = await aSmallMap();
  const text = await (await outlineFile(map, [])).text();
  // A document made by DOMParser runs no scripts, so the checks below look at the markup itself
  // and not at its effects.
  const outline = new DOMParser().parseFromString(text, 'text/html');
  // The centre and its own branches share H2, and each further generation goes one level down. The
  // name with a tag in it is kept as plain text.
  expect(headingsOf(outline)).toEqual(['H2 Garden', 'H2 <b>Right', 'H3 Second', 'H4 Third', 'H2 Left']);
  expect(Array.from(outline.querySelectorAll('.branch-anchors a'), (a) => a.getAttribute('href'))).toEqual([
    `#node-${right.id}`,
    `#node-${left.id}`,
  ]);
  expect(outline.body.innerHTML).not.toMatch(/<script|<iframe|onerror|onclick|javascript:|Old/);
  // The emoji in the text becomes a picture, while the one in the title attribute must stay a
  // character, as a tag there would break the attribute.
  expect(outline.querySelector('.branch-notes p')?.outerHTML).toMatch(/^<p title="🌱">.*<img class="emoji"/);
  expect(Array.from(outline.querySelectorAll('.reaction'), ({ textContent }) => textContent)).toEqual(['2', '1']);
  expect(text).toContain('One<br>Two');
  // The font is carried within the file, so the outline looks the same when it is opened away from
  // the app.
  expect(text).toMatch(/@font-face[^}]*url\("data:/);

  // A chosen branch keeps the level it has in the whole map: Third stays H4 even without Right and
  // Second above it.
  expect(headingsOf(outlineOf(map, [deep, left]))).toEqual(['H2 Garden', 'H4 Third', 'H2 Left']);
  // A floating idea hangs on no branch, so the whole outline leaves it out. Chosen by itself it
  // stands at the level of a first branch.
  const floating = screen.put('PAPER_ITEM', { type: 'floatingidea', text: 'Beside', paperId: map.model.id });
  expect(headingsOf(outlineOf(map)).join()).not.toContain('Beside');
  expect(headingsOf(outlineOf(map, [floating]))).toEqual(['H2 Garden', 'H2 Beside']);
  // The name comes from the map when nothing is chosen, from the branch when it is the only one,
  // and from the map with the word branches when there are more.
  expect([[], [deep], [deep, left]].map((chosen) => outlineStem(map, chosen))).toEqual([
    'Garden-outline',
    'Third-outline',
    'Garden-branches-outline',
  ]);
});

/**
 * Lays the outline out in a frame of fixed size, apart from the styles of the test page. Content
 * given by srcdoc has the origin of this page, so its body can be measured from here.
 */
async function openOutline(map: PaperView): Promise<HTMLElement> {
  const sheet = Object.assign(document.createElement('iframe'), { srcdoc: await (await outlineFile(map, [])).text() });
  sheet.style.cssText = 'position: fixed; inset: 0; width: 1200px; height: 800px';
  document.body.append(sheet);
  onTestFinished(() => sheet.remove());
  // The frame loads after append has returned, so the listener is still in time. Without the wait
  // the body would be that of an empty document.
  await new Promise((resolve) => sheet.addEventListener('load', resolve));
  return (sheet.contentDocument ?? document).body;
}

test('Short words in a table of the outline stay whole beside sentences', async () => {
  const { map, screen, idea } = await openMap();
  // The long neighbour claims nearly the whole width, which presses the first column together as
  // far as the styles allow.
  const richNotes = `<table><tr><td>Wednesday</td><td>${'All of us go to the lake. '.repeat(20)}</td></tr></table>`;
  screen.aBranch(idea, 'Trip', { richNotes });
  const cell = (await openOutline(map)).querySelector('td');
  const range = document.createRange();
  if (cell) range.selectNodeContents(cell);
  // A range has one rectangle for each line of its text, so a broken Wednesday would give at least
  // two.
  expect(range.getClientRects()).toHaveLength(1);
});

/** In which column these stand, while more and more text comes above them. Columns break like pages. */
function columnsOf(body: HTMLElement, selectors: readonly string[]): number[][] {
  // The first column is filled to its 600 pixels before the second begins, as with pages. Balanced
  // columns would break elsewhere.
  body.style.cssText = 'width: 1100px; height: 600px; columns: 2; column-fill: auto';
  const text = document.createElement('div');
  body.prepend(text);
  // The text above grows from 0 to 570 pixels in steps of 30, so the end of the column passes over
  // what is measured at many places.
  const columns = Array.from({ length: 20 }, (_, index) => {
    text.style.height = `${30 * index}px`;
    // A left edge below 550 gives 0, the first column, and one from 550 to 1099 gives 1. A
    // selector that finds nothing gives NaN, which equals no column.
    return selectors.map((each) => Math.floor((body.querySelector(each)?.getBoundingClientRect().left ?? NaN) / 550));
  });
  text.remove();
  return columns;
}

test('A picture stays with its branch where a page of the outline ends', async () => {
  const { map, screen, idea } = await openMap();
  const branch = screen.aBranch(idea, 'Trophy', { sticker: 'trophy', description: 'Won' });
  const body = await openOutline(map);
  const columns = columnsOf(body, [`#node-${branch.id} h2`, `#node-${branch.id} img`]);
  // What remains are the heights at which heading and picture were parted. A missing one fails
  // too, since NaN differs even from itself.
  expect(columns.filter(([heading, picture]) => heading !== picture)).toEqual([]);
  // Long notes don't take both to the next page.
  body.querySelector(`#node-${branch.id} .branch-notes`)?.append('And again. '.repeat(2000));
  // The rectangle spans the columns that the branch runs through, so its left edge tells where it
  // begins.
  expect(body.querySelector(`#node-${branch.id}`)?.getBoundingClientRect().left).toBeLessThan(550);
});

test('A name stays with its first branch and its notes where a page of the outline ends', async () => {
  const { map, screen, idea } = await openMap();
  const food = screen.aBranch(screen.aBranch(idea, 'Trip'), 'Food');
  const richNotes = '<table><tr><th>With</th></tr><tr><td>Cherries</td></tr></table>';
  screen.aBranch(food, 'Cake', { richNotes });
  // In this map h3 is Food and h4 is Cake, whose notes hold the table, so the chain from a name
  // down to a cell of the notes is followed.
  const columns = columnsOf(await openOutline(map), ['.parent-branch', 'h3', 'h4', '.branch-notes', 'td']);
  expect(columns.filter((places) => new Set(places).size > 1)).toEqual([]);
});

test('A branch is offered as PDF and picture; a refused upload is told, and the dialog is ready again', async () => {
  const { map, screen, deep } = await aSmallMap();
  takeAbilities({});
  const dialog = new PaperExporter(map, [deep]);
  onTestFinished(() => dialog.remove());
  void openDialog(dialog);
  const choose = (type: string): void => dialog.el.querySelector<HTMLElement>(`[data-type=${type}]`)?.click();
  expect(Array.from(dialog.el.querySelectorAll('.export-format strong'), (each) => each.textContent)).toEqual([
    'PDF',
    'Image',
  ]);
  choose('PDF');
  const button = dialog.el.querySelector<HTMLElement>('[data-type=document]');
  button?.click();
  // The second click comes while the first export is being prepared and must not start another
  // upload.
  button?.click();
  // Status 0 stands for a request that got no answer. No file comes of it, so the dialog stays
  // open.
  (await screen.call('upload-locations')).answer(0);
  await expect.element(page.getByText('Unable to prepare export. Please check you are online.')).toBeVisible();
  Alert.close();
  expect(screen.calls.filter(({ url }) => url.pathname.includes('upload'))).toEqual([]);

  // The button Back is drawn only while the dialog isn't busy, so finding it shows that the loader
  // has gone.
  await page.getByRole('button', { name: 'Back' }).click();
  choose('IMAGE');
  choose('jpeg');
  // A picture of one branch is asked for by the branch's id, with a file name made of its text,
  // and no page is uploaded for it.
  expect((await screen.call('export/renderer')).body).toEqual({
    entityType: 'PAPER',
    entityId: map.model.id,
    selectedBranch: deep.id,
    format: 'JPEG',
    filename: 'Third.jpeg',
    includeDescendants: true,
    includeBranchIcons: false,
  });
});

test('What is exported of a selection are its ideas, and of a category its members', async () => {
  const { map, screen, left, right } = await aSmallMap();
  const put = (type: 'relationship' | 'category', given: Partial<PaperItem['attributes']> = {}): PaperItem =>
    screen.put('PAPER_ITEM', { type, paperId: map.model.id, ...given });
  const line = put('relationship', { sourceId: left.id, targetId: right.id });
  // A category stands for its members, so the empty one exports nothing. The line between the two
  // ideas has no idea of its own and drops out, even when it is all that is selected.
  const [full, empty] = [put('category', { categoryMembers: [left.id, right.id] }), put('category')];
  const exported = (...items: PaperItem[]): string[] => itemsExported(map, items).map((item) => item.getText());
  expect([exported(full), exported(left, line), exported(line), exported(empty)]).toEqual([
    ['Left', '<b>Right'],
    ['Left'],
    [],
    [],
  ]);
});
