/*
 * Runs the sidebar of a map item in a real browser, with a test screen in place of the server.
 * `openSidebar` builds a small map and mounts the sidebar. The tests then press and type as a user
 * would, let changes arrive through `changeElsewhere`, and answer requests by hand through
 * `screen.call`. What they check is the page, the model and the messages in `screen.sent`. Much of
 * it concerns notes that are edited by several people at once.
 */
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Cache } from '../../base/cache/cache';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { find } from '../../base/test_page';
import type { PaperItem } from '../../model/paper_item';
import { startScreen } from '../../test_screen';
import { readMapLink } from '../entity/attachments/map_link_list_item';
import { editorCode } from '../input/input';
import { TaskList } from '../list/task_list';
import { AttachmentPreview } from '../paper/node/attachment_preview';
import { findBranchHit } from '../search/hits';
import { readCitation, writeCitation } from '../widgets/edit_citation';
import { makeSidebar } from './sidebar';

const all = (selector: string): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(selector)];
const textsOf = (selector: string): string[] => all(selector).map(({ textContent }) => textContent.trim());
/**
 * The name must match exactly here, whereas `choose` accepts a part of it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const choose = (name: string) => page.getByRole('option', { name }).click();

/** The sidebar of "Bench" in "Garden / Corner", whose map is not open. */
async function openSidebar(editorTabId?: EntityTab, given: Partial<PaperItem['attributes']> = {}, role?: 'READ_ONLY') {
  // Loaded before the sidebar is shown, so that a test can look for the text field right after
  // switching to the notes.
  await editorCode.load();
  const screen = await startScreen();
  const { entityManager } = screen;
  const { idea, paper } = screen.aMap({}, role);
  const model = screen.aBranch(screen.aBranch(idea, 'Corner'), 'Bench', given);
  const show = (tab?: EntityTab) => screen.show(makeSidebar({ entityManager, model, editorTabId: tab }));
  /** Who is writing is told as well. */
  const written = () => screen.sent.filter(({ data }) => JSON.stringify(data).includes('"/description"'));
  return { screen, paper, model, show, written, sidebar: show(editorTabId) };
}

/**
 * The text doubles as the id, so the order on the page can be compared with a list of ids.
 * Comments without a date of their own all share one instant.
 */
const aComment = (text: string, addedAt = '2024-05-02T09:00:00.000Z') => ({
  _id: text,
  text,
  addedAt,
  addedBy: 'ben',
  attachments: [],
  notifiedUsers: [],
});
/**
 * A day older than the default comments, so it comes first in the history.
 */
const aFile = {
  _id: 'plan',
  addedAt: '2024-05-01T09:00:00.000Z',
  addedBy: 'ben',
  filename: 'Plan.png',
  url: 'plan',
  filesize: 1,
  thumbnailUrl: null,
  type: 'UPLOAD',
};

test('comments of one instant are paged through without a gap or a twin, also while others come and go', async () => {
  const comments = Array.from({ length: 50 }, (_, index) => aComment(`c${index}`));
  const { screen, model } = await openSidebar('comment', { comments, attachments: [aFile] });
  const shown = (): (string | undefined)[] => all('.chat-comment').map(({ dataset }) => dataset['id']);
  const ids = comments.map(({ _id }) => _id);
  // A page holds 20 entries: of c0 to c49 the last 20 are shown, from c30 on.
  expect(shown()).toEqual(ids.slice(30));
  screen.changeElsewhere(model, { comments: [...comments, aComment('late', '2024-05-03T09:00:00.000Z')] });
  await vi.waitFor(() => expect(shown()).toEqual([...ids.slice(30), 'late']));
  all('.older')[0]?.click();
  // The late comment has shifted the count from the end by one. A page reckoned from that count
  // would bring c30 twice; the right one starts at c10.
  expect(shown()).toEqual([...ids.slice(10), 'late']);
  all('.older')[0]?.click();
  expect(shown()).toEqual(['plan', ...ids, 'late']);
  // The file, the fifty comments and the late one fall on three different days.
  expect(all('.comment-date-marker')).toHaveLength(3);
  screen.changeElsewhere(model, { comments: [], attachments: [] });
  await vi.waitFor(() => expect(textsOf('.chat-history')).toEqual(['Comment on this branch']));
});

test('the newest comment stays in sight when a scroll is told only after the list has grown', async () => {
  await openSidebar('comment', { comments: Array.from({ length: 30 }, (_, index) => aComment(`c${index}`)) });
  const [history, list] = [find('.chat-history'), find('.chat-comments-list')];
  const left = (): number => Math.round(history.scrollHeight - history.clientHeight - history.scrollTop);
  await expect.poll(() => [history.scrollTop > 100, left()]).toEqual([true, 0]);
  // The list grows by 100 pixels before the scroll event is told. If the handler took that gap for
  // a reader who had scrolled up, it would stop following the newest comment.
  list.append(Object.assign(document.createElement('p'), { style: 'height: 100px' }));
  history.dispatchEvent(new Event('scroll'));
  await expect.poll(left).toBe(0);
});

test('the tabs are hidden when the comments were asked for; they are shown, with the comments open, when no tab was', async () => {
  const { sidebar, show, paper } = await openSidebar('comment');
  expect(all('[role="tab"]')).toHaveLength(0);
  sidebar.openTab('more');
  expect(textsOf('.task-sidebar-tab.active, .view-paper')).toEqual([`${paper.getName()} / Corner`, 'More']);
  sidebar.showTab('style');
  // The first sidebar goes before the second is shown, as the selectors search the whole document.
  // `style` was its last tab, so finding the comments open shows that the choice isn't carried
  // over.
  sidebar.remove();
  show();
  expect(textsOf('.task-sidebar-tab.active')).toEqual(['Comments']);
});

const writeNotes = async ({ enterField }: ReturnType<typeof makeSidebar>) => {
  enterField?.();
  // Keys go to whatever has the focus, so typing has to wait until the field has it.
  await expect.poll(() => document.activeElement?.matches('.text-editor')).toBe(true);
  await userEvent.keyboard('Larch');
};

test('notes that can no longer be saved are handed back to whoever wrote them', async () => {
  const { screen, sidebar, paper } = await openSidebar('notes');
  await writeNotes(sidebar);
  // The permissions are borrowed from a second map made for a reader. They arrive while "Larch" is
  // still unsaved, so leaving the tab can't store it.
  screen.changeElsewhere(paper, { permissions: screen.aMap({}, 'READ_ONLY').paper.get('permissions') });
  sidebar.showTab('more');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('You wrote:Larch');
  await press('Ok');
});

test.each(['Enter', 'another tab', 'the end of the window'])('notes are written once at %s', async (end) => {
  const { screen, sidebar, model, written } = await openSidebar('notes');
  await writeNotes(sidebar);
  // Arrives while the field is open, so the save has to join both texts instead of overwriting
  // "Oak".
  screen.changeElsewhere(model, { description: 'Oak' });
  if (end === 'Enter') await userEvent.keyboard('{Enter}');
  else if (end === 'another tab') sidebar.showTab('more');
  else Events.trigger('app:closing');
  // Removing the sidebar is another occasion to save. The count of one message below shows that
  // what has been written already isn't sent again.
  sidebar.remove();
  expect(model.getDescription()).toBe('Oak\nLarch');
  const notes = (): unknown[] => written().filter((message) => JSON.stringify(message).includes('/description'));
  await expect.poll(notes).toHaveLength(1);
});

test('whoever types on after Enter goes on in the notes, on a new line, and loses no letter', async () => {
  const { screen, sidebar, model } = await openSidebar('notes', { description: 'Oak\nElm' });
  await press('Edit notes');
  // The caret starts at the end of "Elm", and ArrowUp takes it to the end of "Oak", so the letter
  // makes "Oaks". Enter saves and puts the plain text back in place of the field.
  await userEvent.keyboard('{ArrowUp}s{Enter}');
  expect(all('.notes-text')).toHaveLength(1);
  await userEvent.keyboard('Ash tree{Enter}');
  expect(model.getDescription()).toBe('Oaks\nAsh tree\nElm');
  // This text lacks "Oaks" and "Ash tree", yet both are expected to survive: only the added "Yew"
  // is taken over.
  screen.changeElsewhere(model, { description: 'Oak\nElm\nYew' });
  // As a dead key or an input method does.
  await cdp().send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 });
  // The composition alone must bring the field back. If it waited for the finished letter, the
  // start of the composition would be lost.
  expect(all('.notes-text')).toHaveLength(0);
  await cdp().send('Input.insertText', { text: 'É' });
  await userEvent.keyboard('lan{Enter}{Enter}s{Enter}');
  expect(model.getDescription()).toBe('Oaks\nAsh tree\nElm\nYew\nÉlan\ns');
  const closed = vi.fn();
  sidebar.on('view:closed', closed);
  // The field is already closed after the last Enter, so Escape reaches the sidebar, which asks to
  // be closed and leaves the notes alone.
  await userEvent.keyboard('{Escape}');
  expect(closed).toHaveBeenCalledOnce();
  expect(model.getDescription()).toBe('Oaks\nAsh tree\nElm\nYew\nÉlan\ns');
});

test.each([
  ['Escape saves them', '{Escape}', 'Oak and larch\nElm\nYew'],
  ['"Cancel" drops only them', '{Tab}{Tab}{Enter}', 'Oak\nElm\nYew'],
])(
  'notes that a crash has cut off are in their field again, beside what others wrote since; %s',
  async (_, keys, saved) => {
    const { screen, sidebar, model } = await openSidebar('more', { description: 'Oak\nElm' });
    const drafts = new Cache(screen);
    // The draft is stored with the text it began from. Draft and base differ in the first line,
    // base and present text in the added "Yew", so both changes can be joined in the field.
    drafts.updateTaskAddNoteCache(model.id, 'Oak and larch\nElm', 'Oak\nElm');
    screen.changeElsewhere(model, { description: 'Oak\nElm\nYew' });
    sidebar.showTab('notes');
    expect(textsOf('.text-editor p')).toEqual(['Oak and larch', 'Elm', 'Yew']);
    sidebar.enterField?.();
    await expect.poll(() => document.activeElement?.matches('.text-editor')).toBe(true);
    await userEvent.keyboard(keys);
    expect(model.getDescription()).toBe(saved);
    // Each line has its own element, so `textContent` joins them without breaks.
    await expect.poll(() => textsOf('.notes-text')).toEqual([saved.replaceAll('\n', '')]);
    // The draft must be gone after saving and after cancelling alike, or it would come back the
    // next time the notes are opened.
    expect(drafts.getTaskAddNoteCache(model.id)).toBe('');
  },
);

test('formatted notes that others have begun meanwhile show what was typed into the plain ones', async () => {
  const { screen, sidebar, model } = await openSidebar('notes');
  await writeNotes(sidebar);
  // The notes turn into formatted ones while a plain field is open. What was typed there has to
  // end up as a paragraph after "Oak".
  screen.changeElsewhere(model, { richNotes: '<p>Oak</p>' });
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(textsOf('.rich-notes p')).toEqual(['Oak', 'Larch']));
});

test.each(['description', 'richNotes'])('an empty field for notes gives way to the %s of others', async (name) => {
  const { screen, sidebar, model, written } = await openSidebar('notes');
  await vi.waitFor(() => expect(sidebar.enterField).toBeDefined());
  sidebar.enterField?.();
  await vi.waitFor(() => expect(document.activeElement).toHaveClass('text-editor'));
  screen.changeElsewhere(model, { [name]: name === 'richNotes' ? '<p>Oak</p>' : 'Oak' });
  // The selector asks for the focus too, so the writer can type on without clicking again.
  await vi.waitFor(() => expect(textsOf('.text-editor:focus')).toEqual(['Oak']));
  await userEvent.keyboard(' and larch');
  sidebar.showTab('more');
  await vi.waitFor(() => expect(model.getRichNotes()).toContain('Oak and larch'));
  // `written` counts only messages that hold the path of the plain notes. Text added to formatted
  // notes goes elsewhere, hence 0.
  expect(written()).toHaveLength(name === 'description' ? 1 : 0);
});

test('an item with formatted notes edits those', async () => {
  await openSidebar('notes', { richNotes: '<h2>Wood</h2>', description: 'old' });
  expect(textsOf('.rich-notes h2')).toEqual(['Wood']);
});

test('a new name is written in both forms; Escape writes nothing', async () => {
  const { model } = await openSidebar('more');
  await press('Bench');
  await userEvent.keyboard('Stool{Escape}');
  // Finding the button "Bench" again shows that Escape has dropped "Stool". Typing replaces the
  // old name, as the result is "Swing" alone.
  await press('Bench');
  await userEvent.keyboard('Swing{Enter}');
  expect(model.attributes).toMatchObject({ text: 'Swing', richText: { blocks: [{ text: 'Swing' }] } });
});

test('an item is deleted with what hangs on it although its map is not open, and the sidebar asks to be closed', async () => {
  const { screen, model, sidebar } = await openSidebar('more');
  const child = screen.aBranch(model, 'Screws');
  const closed = vi.fn();
  sidebar.on('view:closed', closed);
  // Copy, cut and paste are disabled in this sidebar, while deleting works and takes the child
  // along.
  expect(all('.more-actions :disabled').map(({ dataset }) => dataset['action'])).toEqual([
    'branch-copy',
    'branch-cut',
    'branch-paste',
  ]);
  await press('Delete');
  await press('Yes, delete Branch');
  await vi.waitFor(() => expect([model.isDeleted(), child.isDeleted()]).toEqual([true, true]));
  expect(closed).toHaveBeenCalledOnce();
});

test('a map that fails to load is told and blocks nothing, and a late answer does not take the newer choice away', async () => {
  const { screen, model } = await openSidebar('more');
  const [far, slow, near] = ['Far', 'Slow', 'Near'].map((name) => screen.aMap({ name }));
  // A map that counts as not loaded has to be fetched when it is chosen, which lets the test
  // decide when and how the request ends.
  for (const each of [far, slow]) if (each) each.paper.loaded = false;
  const chooseMap = async (name: string): Promise<void> => {
    all('.map-chooser')[0]?.click();
    await choose(name);
  };
  await press('Add link');
  await chooseMap('Far');
  // Status 0 stands for a request that got no response at all. The message and the disabled button
  // make up the two elements expected next.
  (await screen.call(far?.paper.id ?? '')).answer(0);
  await vi.waitFor(() => expect(all('.link-failure, .confirm-button:disabled')).toHaveLength(2));
  await chooseMap('Slow');
  await chooseMap('Near');
  // The answer for "Slow" comes after "Near" was chosen, and it is a failure. It must neither
  // replace the choice nor disable the button.
  (await screen.call(slow?.paper.id ?? '')).answer(500);
  await press('Add link');
  expect(model.getLinkIds()).toEqual([near?.idea.id]);
  // The link is stored on the item it was added to, not on its target.
  expect(near?.idea.getLinkIds()).toEqual([]);
  expect(textsOf('.follow-link')).toEqual(['Near']);
});

test('somebody who may only read finds nothing to change', async () => {
  const { sidebar } = await openSidebar('style', {}, 'READ_ONLY');
  expect(all('.item-style button:enabled, .item-name button')).toEqual([]);
  sidebar.showTab('notes');
  expect(all('.text-editor, .edit-notes')).toEqual([]);
  sidebar.showTab('more');
  expect(all('.add-link-button')).toEqual([]);
});

test('an idea that the map hides is told nowhere else, until the map shows it again', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const { idea, paper } = screen.aMap({ captureMode: true }, 'DEFAULT');
  const task = screen.aTask();
  const model = screen.aBranch(idea, 'Polka', {
    createdBy: 'cem',
    description: 'Polka notes',
    linkedEntities: [{ entityType: 'TASK', entityId: task.id }],
  });
  const cards = new TaskList({ entityManager, showPaperBreadcrumb: true });
  screen.show(cards).show([task]);
  screen.show(makeSidebar({ entityManager, model, editorTabId: 'notes' }));
  const { name } = readMapLink(entityManager, { entityType: 'PAPER_ITEM', entityId: model.id });
  // Gathers the places that could give the text away: the task card and the sidebar on the screen,
  // the name of a link to the item, and the search hit.
  const told = (): string => `${screen.el.textContent} ${name} ${findBranchHit(entityManager, model.id)?.text}`;
  expect(told()).not.toContain('Polka');
  expect(told()).toContain('Text Hidden');
  screen.changeElsewhere(paper, { captureMode: false });
  // The sidebar and the search follow the change without being opened again.
  await vi.waitFor(() => expect(textsOf('.item-name, .notes-text')).toEqual(['Polka', 'Polka notes']));
  expect(findBranchHit(entityManager, model.id)?.text).toBe('Polka');
});

test('the address of a preview is asked for and never stored', async () => {
  const { screen, model } = await openSidebar('more', { attachments: [aFile] });
  const [attachment = aFile] = model.get('attachments');
  const preview = screen.show(new AttachmentPreview({ entityManager: screen.entityManager, model, attachment }));
  // The null thumbnail makes the preview ask for an address. The answer is used for the image,
  // while the model must still hold null afterwards.
  (await screen.call('attachments/plan/url')).answer(200, { url: 'data:,signed' });
  await vi.waitFor(() => expect(preview.el.querySelector('img')?.src).toBe('data:,signed'));
  expect(model.get('attachments')).toEqual([{ ...aFile, thumbnailUrl: null }]);
});

test('a citation keeps what its form does not show', () => {
  const csl = {
    title: 'Trees',
    publisher: 'Elm',
    author: [{ family: 'Lee', given: 'Ann' }],
    issued: { 'date-parts': [[2020, 5]] },
  };
  const data = { csl, type: 'harvard' };
  // The publisher and the month are absent from the written reference but must survive in `csl`.
  // The reference is put together anew from the changed title, and the form adds its empty `URL`.
  expect(writeCitation(data, { ...readCitation(data), title: 'Woods' })).toEqual({
    csl: { ...csl, title: 'Woods', URL: '' },
    references: { harvard: { full: 'Lee, Ann (2020). Woods' } },
    type: 'harvard',
  });
});
