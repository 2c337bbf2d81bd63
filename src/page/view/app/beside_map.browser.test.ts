import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { boardPermissions } from '../../../shared/derive/permissions';
import { Alert } from '../../base/alert/alert';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import { find } from '../../base/test_page';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { PaperItem } from '../../model/paper_item';
import { startScreen } from '../../test_screen';
import { writeBoardSetting } from '../board/board_settings';
import { editorCode } from '../input/input';
import { branchSidebar } from '../paper_item/panel';
import { TaskBoardPanel } from '../task_bar/panel';
import { maps } from './map_screen';

/** The whole window with the map "Garden(Bench Pond)"; pointer and keys are real ones. */
async function openWindow(given: Partial<PaperItem['attributes']> = {}) {
  await Promise.all([maps.load(), editorCode.load(), branchSidebar.load()]);
  const screen = await startScreen();
  const { paper, idea } = screen.aMap();
  const bench = screen.aBranch(idea, 'Bench', given);
  const pond = screen.aBranch(idea, 'Pond', { relative: { x: 200, y: 90 } });
  const app = screen.showShell();
  app.renderContent('paper', { paperId: paper.id });
  const map = await vi.waitUntil(() => {
    const shown = app.content && 'content' in app.content ? app.content.content : undefined;
    return shown instanceof maps.now.MindMap && shown.modelLoaded && shown;
  });
  const openSidebar = async (item: PaperItem, editorTabId: EntityTab): Promise<void> => {
    map.selectionHandler.selectModel(item, {});
    Events.trigger('newSidebar/show', item, { editorTabId, runAnimation: false });
    await vi.waitUntil(() => onScreen.sidebar?.tab === editorTabId);
  };
  return { screen, app, map, idea, bench, pond, openSidebar };
}
const press = (role: 'tab' | 'button', name: string) => page.getByRole(role, { name, exact: true }).click();

test.each<[string, string | null, () => Promise<void>]>([
  ['a press on the tab of empty notes', null, () => press('tab', 'Notes')],
  [
    'a press on the notes',
    'Larch',
    async () => {
      await press('tab', 'Notes');
      await userEvent.click(find('.notes-text'));
    },
  ],
  [
    '"Edit notes"',
    'Larch',
    async () => {
      await press('tab', 'Notes');
      await press('button', 'Edit notes');
    },
  ],
])('after %s the keys write notes, and leave the branch alone', async (_way, description, open) => {
  const { bench, openSidebar } = await openWindow({ description });
  await openSidebar(bench, 'more');
  await open();
  await userEvent.keyboard('x{Backspace} oak{Enter}');
  expect([bench.getDescription(), bench.getText(), bench.isDeleted()]).toEqual([
    description ? 'Larch oak' : 'oak',
    'Bench',
    false,
  ]);
});

test('what opens the comments puts the caret into their field, and a press on the free part of any panel takes the keys', async () => {
  const { bench, map, app } = await openWindow();
  map.selectionHandler.selectModel(bench, {});
  map.focus();
  map.commands.showDetails?.(bench);
  await userEvent.keyboard('How many?{Enter}');
  const comments = (): string[] => bench.get('comments').map(({ text }) => text);
  expect([comments(), bench.getText()]).toEqual([['How many?'], 'Bench']);
  app.sidePanels.showPeopleSidebar(true, false);
  const { sidebarMount, peopleSidebar } = app.regions;
  for (const panel of [sidebarMount, peopleSidebar]) {
    map.focus();
    const { left, top } = panel.getBoundingClientRect();
    await new TestMouse().click({ x: left + 6, y: top + 300 });
    await userEvent.keyboard('x{Delete}{Enter}');
  }
  expect([comments(), bench.getText(), bench.isDeleted()]).toEqual([['How many?'], 'Bench', false]);
});

test('whoever has looked at something of the header goes on with the map', async () => {
  const { screen, map, bench } = await openWindow();
  map.selectionHandler.selectModel(bench, {});
  map.focus();
  for (const leave of ['{Escape}', '']) {
    await press('button', 'Search');
    await vi.waitUntil(() => document.activeElement?.matches('input'));
    if (leave) await userEvent.keyboard(leave);
    else await press('button', 'Search');
    await vi.waitUntil(() => map.el.contains(document.activeElement));
  }
  await userEvent.keyboard('{Tab}Oak{Enter}');
  const items = screen.entityManager.getCollection('PAPER_ITEM').models;
  expect(items.map((item) => item.getText())).toContain('Oak');
});

test('a comment is given back to whoever is taken off the map meanwhile', async () => {
  const { screen, map, bench } = await openWindow();
  map.selectionHandler.selectModel(bench, {});
  map.commands.showDetails?.(bench);
  await userEvent.keyboard('How many');
  screen.changeElsewhere(map.model, { members: [] });
  const notice = page.getByRole('alertdialog');
  await expect.element(notice).toHaveTextContent(/no longer have the right.*You wrote:How many/);
  await notice.getByRole('button', { name: 'Ok', exact: true }).click();
});

test('a comment on a branch that somebody else deletes is given back, and its end goes to no other branch', async () => {
  const { screen, map, bench, pond } = await openWindow();
  map.selectionHandler.selectModel(pond, {});
  map.selectionHandler.selectModel(bench, {});
  map.commands.showDetails?.(bench);
  await userEvent.keyboard('How many');
  screen.changeElsewhere(bench, { deleted: true });
  await userEvent.keyboard(' rooms{Enter}');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('How many');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Ok', exact: true }).click();
  expect([map.getSelectionModels(), pond.getText()]).toEqual([[], 'Pond']);
});

test('so do the notes in the panel of a relationship', async () => {
  const { map, bench, pond } = await openWindow();
  map.commands.addRelationship?.(bench, pond);
  const [line] = map.paperItems.filterByPaperIdAndType(map.model.id, 'relationship').models;
  if (!line) throw new Error('No relationship');
  map.commands.showDetails?.(line, 'text');
  await userEvent.click(find('#mindmap-editor .notes-text'));
  await userEvent.keyboard('needs{Enter}');
  expect([line.getDescription(), line.isDeleted()]).toEqual(['needs', false]);
});

test('Delete after a press beside the fields of the sidebar deletes nothing; on the map it does', async () => {
  const { bench, pond, openSidebar } = await openWindow();
  await openSidebar(bench, 'more');
  await userEvent.click(find('.task-sidebar-footer'));
  await userEvent.keyboard('{Delete}{Backspace}');
  expect([bench.isDeleted(), document.querySelector('[role="alertdialog"]')]).toEqual([false, null]);
  await userEvent.click(find(`#node-${pond.id}`));
  await userEvent.keyboard('{Delete}');
  expect(pond.isDeleted()).toBe(true);
});

test('one Escape ends the typing in a relationship, and leaves its panel with the first comment to write', async () => {
  const { map, bench, pond } = await openWindow();
  map.commands.addRelationship?.(bench, pond);
  const [line] = map.paperItems.filterByPaperIdAndType(map.model.id, 'relationship').models;
  if (!line) throw new Error('No relationship');
  map.selectionHandler.selectModel(line, {});
  map.commands.showDetails?.(line, 'text');
  map.commands.edit?.(line);
  await userEvent.keyboard('needs{Escape}');
  expect(document.querySelector('#paper-item-input-root')).toBeNull();
  await userEvent.click(find('#mindmap-editor [data-tab="comment"]'));
  await userEvent.keyboard('Why?{Enter}');
  await vi.waitFor(() => expect(line.get('comments').map(({ text }) => text)).toEqual(['Why?']));
});

test('the shell knows of a sketch until it is saved or given up, whatever it was opened from', async () => {
  const { bench, openSidebar } = await openWindow();
  const mouse = new TestMouse();
  for (const tab of ['files', 'style'] as const) {
    await openSidebar(bench, tab);
    if (tab === 'files') await press('button', 'Attach');
    await page.getByRole(tab === 'files' ? 'menuitem' : 'button', { name: 'Sketch' }).click();
    expect(onScreen.unsavedSketch).toBeUndefined();
    await mouse.drag({ x: 400, y: 300 }, { x: 500, y: 350 });
    expect(onScreen.unsavedSketch).toBe(find('.sketch-editor'));
    await userEvent.keyboard('{Escape}');
    await press('button', 'Ok');
    await vi.waitFor(() => expect(onScreen.unsavedSketch).toBeUndefined());
  }
});

test('a bar round the map takes no sketch away unasked, and one whose branch others delete can be kept as a file', async () => {
  const { screen, bench, openSidebar } = await openWindow();
  await openSidebar(bench, 'style');
  await press('button', 'Sketch');
  await new TestMouse().drag({ x: 400, y: 300 }, { x: 500, y: 350 });
  await press('button', 'Comments and notes');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
  await vi.waitFor(() => expect(document.querySelector('[role="alertdialog"]')).toBeNull());
  expect(onScreen.unsavedSketch).toBe(find('.sketch-editor'));
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  onTestFinished(() => saved.mockRestore());
  screen.changeElsewhere(bench, { deleted: true });
  await press('button', 'Ok');
  await vi.waitFor(() => expect(saved.mock.contexts[0]).toHaveProperty('download', expect.stringMatching(/^Sketch/)));
  expect(onScreen.unsavedSketch).toBeUndefined();
});

test('a task that is opened from the sidebar of its branch takes its place, and Delete means the task', async () => {
  const { screen, app, map, bench, openSidebar } = await openWindow();
  const task = screen.put('TASK', { _id: 'saw', name: 'Saw', projectId: screen.aBoard('PROJECT').id });
  await openSidebar(bench, 'tasks');
  await press('tab', 'Tasks');
  app.entityDetailsOpen(task);
  await vi.waitUntil(() => !onScreen.sidebar && app.panel.isOpen);
  await userEvent.keyboard('{Delete}');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('Delete task?');
  await press('button', 'No, keep task');
  expect([bench.isDeleted(), map.getSelectionModels()]).toEqual([false, [bench]]);
});

test('slides stand beside the details of a branch, and can be pressed', async () => {
  const { bench, openSidebar } = await openWindow();
  await openSidebar(bench, 'more');
  await press('button', 'Present');
  await press('button', 'Add slide');
  await expect.element(page.getByRole('button', { name: 'Start presenting' })).toBeEnabled();
});

test.each(['details', 'slides'])('in a small window the menu gives way when %s come beside the other', async (last) => {
  const former = [innerWidth, innerHeight] as const;
  onTestFinished(() => page.viewport(...former));
  await page.viewport(1024, 700);
  const { app, bench, openSidebar } = await openWindow();
  app.sidePanels.openSidebarMenu(true);
  const steps = [() => openSidebar(bench, 'more'), () => press('button', 'Present')];
  const [first, second] = last === 'slides' ? steps : steps.toReversed();
  await first?.();
  expect(app.regions.menuSidebar.hidden).toBe(false);
  await second?.();
  expect(app.regions.menuSidebar.hidden).toBe(true);
});

test('undo leaves alone what an open question is about', async () => {
  const { bench, map } = await openWindow();
  bench.updateProperty(map.entityManager, 'text', 'Stool');
  Alert.confirm('Delete the stool?', () => {});
  Events.trigger('undo_manager/undo');
  await new Promise((done) => setTimeout(done, 200));
  expect(bench.getText()).toBe('Stool');
  await press('button', 'Cancel');
  Events.trigger('undo_manager/undo');
  await vi.waitFor(() => expect(bench.getText()).toBe('Bench'));
});

test('a board that somebody archives offers no undo, and has it again once it is back', async () => {
  const { screen, bench, map } = await openWindow();
  const { model, entityManager } = map;
  const { undoManager } = entityManager;
  const rename = (text: string): void => bench.updateProperty(entityManager, 'text', text);
  const archive = (archived: boolean): void => {
    const permissions = boardPermissions('PAPER', { ...model.attributes, archived }, screen.user.id);
    screen.changeElsewhere(model, { archived, permissions });
  };
  rename('Stool');
  expect(undoManager.hasUndo()).toBe(true);
  archive(true);
  expect(undoManager.hasUndo()).toBe(false);
  archive(false);
  rename('Chair');
  expect(undoManager.hasUndo()).toBe(true);
});

test('what arrives on a map that one has left is no step of the next one, but a move between both is', async () => {
  const { screen, bench, map } = await openWindow();
  const { entityManager } = map;
  const shed = screen.aBranch(screen.aMap().idea, 'Shed');
  shed.updateProperty(entityManager, 'sticker', 'star');
  expect(entityManager.undoManager.hasUndo()).toBe(false);

  const { id } = screen.aTask();
  shed.addTask(entityManager, id);
  entityManager.compound(() => {
    bench.addTask(entityManager, id);
    shed.removeTask(entityManager, id);
  });
  Events.trigger('undo_manager/undo');
  await vi.waitFor(() => expect([bench, shed].map((item) => item.getTaskIds())).toEqual([[], [id]]));
  expect(shed.get('sticker')).toBe('star');
});

test('whoever makes a category in the task board beside the map stays there, where undo leaves the map alone', async () => {
  const { screen, bench, map } = await openWindow();
  const { entityManager } = map;
  const project = screen.aBoard('PROJECT');
  entityManager.setProjectLoaded(project, false);
  writeBoardSetting(entityManager, map.model, 'taskBarProjectId', project.id);
  const panel = screen.show(new TaskBoardPanel({ parentBoard: map.model, entityManager, side: 'foot' }).open());
  bench.updateProperty(entityManager, 'text', 'Stool');
  await press('button', 'Create a category');
  await page.getByPlaceholder('Category name').fill('Shed');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(panel.el.contains(document.activeElement)).toBe(true));
  await userEvent.keyboard('{Control>}z{/Control}');
  await new Promise((done) => setTimeout(done, 200));
  expect(bench.getText()).toBe('Stool');
});
