/*
 * Drives the category dialog and the category list in a browser with real clicks and keys, then
 * checks the visible text, the events and the stored entities. The cases share a set-up with one
 * board, a top-level category and Oak below it. Changes made through the screen's changeElsewhere
 * reach the model without the view under test, which shows that an open view follows its data.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { find, textsOf } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { Column } from '../project/column';
import { toursSeen, watchWrites } from '../project/test_board';
import { Edit } from './edit';
import { CategoriesButton } from './list';

/**
 * The top-level category gets no name here; the expected texts show that it is called Shelves. Its
 * STYLE_7 matters to the cases about colour.
 */
async function aBoard() {
  const screen = await startScreen({ user: toursSeen });
  const board = screen.aBoard('PROJECT');
  const shelves = screen.aGroup(board, { style: 'STYLE_7' });
  const oak = screen.aGroup(board, { name: 'Oak', parentId: shelves.id });
  return { screen, entityManager: screen.entityManager, board, shelves, oak };
}
const button = (name: string | RegExp) => page.getByRole('button', { name });

test('the list shows the tree, folds it, goes to a category, hides its column and closes at a click beside it', async () => {
  const { screen, entityManager, board, shelves, oak } = await aBoard();
  screen.aGroup(board, { name: 'Boards', parentId: oak.id });
  screen.aGroup(board, { name: 'Old', archived: true });
  const columnView = screen.show(new Column({ entityManager, model: board }));
  const opener = screen.show(new CategoriesButton({ entityManager, model: board, columnView }));
  // Pinned to the top right, the button stays clear of the click near the bottom left that has to
  // land beside the list.
  opener.el.style.cssText = 'position: fixed; top: 0; right: 0';
  const picked = vi.fn();
  opener.on('action:pan-to-group', picked);
  // The first round clicks beside a list that is not open yet. The second closes the list opened
  // by the first and opens it again, so it stands open after the loop.
  for (let round = 0; round < 2; round++) {
    await userEvent.click(screen.el, { position: { x: 5, y: innerHeight - 5 } });
    expect(textsOf('.group-item')).toEqual([]);
    await userEvent.click(opener.el);
  }
  // Old is archived and therefore missing, while Boards shows that a third level is drawn.
  expect(textsOf('.group-item')).toEqual(['Shelves', 'Oak', 'Boards']);
  // One step down reaches Oak, the second row, so the focus must start on Shelves.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(picked.mock.calls).toEqual([[{ groupId: oak.id }]]);
  await button('Sub-categories').click();
  // Folding Shelves hides Oak and Boards with it. The new category forces a redraw, which must
  // keep the fold.
  screen.aGroup(board, { name: 'Paths' });
  await expect.poll(() => textsOf('.group-item')).toEqual(['Shelves', 'Paths']);
  await page.getByLabelText('Show Shelves').click();
  expect(screen.user.getProjectSettings2(board.id)?.groupsHiddenInWorkflow).toEqual([shelves.id]);
});

test('the dialog renames and recolours with one write each, and refuses an empty name', async () => {
  const { screen, entityManager, shelves } = await aBoard();
  screen.show(new Edit({ entityManager, model: shelves }));
  screen.changeElsewhere(shelves, { name: 'Cases' });
  expect(find('.group-edit > header').textContent).toContain('Cases');
  // Watching starts after the rename from elsewhere, so the list of writes holds what the dialog
  // itself does.
  const writes = watchWrites(screen);
  await userEvent.click(find('.edit-name'));
  // Two blanks count as an empty name. The field stays open after the refusal, so the next keys go
  // into it, and the blank after Racks is dropped.
  await userEvent.keyboard('  {Enter}');
  expect(find('.group-edit').textContent).toContain('Category name cannot be empty');
  await userEvent.keyboard('Racks {Enter}');
  // Colour 7 is the present one and the second click on 3 changes nothing, so three clicks leave a
  // single write to the style.
  for (const colour of [7, 3, 3]) await page.getByLabelText(`Color ${colour}`).click();
  expect([shelves.getName(), shelves.get('style'), writes()]).toEqual(['Racks', 'STYLE_3', [['/name'], ['/style']]]);
});

test('a half-typed name is kept when the dialog closes', async () => {
  const { screen, entityManager, shelves } = await aBoard();
  const dialog = screen.show(new Edit({ entityManager, model: shelves }));
  await userEvent.click(find('.edit-name'));
  await userEvent.keyboard('Rac');
  // Neither Enter nor a button is used: hiding the modal is what submits the typed text.
  dialog.modal.hide();
  expect(shelves.getName()).toBe('Rac');
});

test('deleting goes by the right to archive, asks first and closes the dialog', async () => {
  const { screen, entityManager, board, oak } = await aBoard();
  const below = screen.aGroup(board, { parentId: oak.id });
  // Index 0 is falsy, so the first task is archived and the other two are completed. Those two
  // make up the count in the question, one of them from the category below.
  const tasks = [oak, oak, below].map(({ id }, index) =>
    screen.aTask({ projectId: board.id, groupId: id, status: index ? 'COMPLETED' : 'ARCHIVED' }),
  );
  const dialog = screen.show(new Edit({ entityManager, model: oak }));
  // Oak has a parent, so it gets a single block with the colour of Shelves instead of a choice.
  expect([...document.querySelectorAll('.style-block')].map((el) => el.ariaLabel)).toEqual(['Color 7']);
  const permissions = board.get('permissions');
  screen.changeElsewhere(board, { permissions: { ...permissions, 'project/group/update/archived': { value: 'NO' } } });
  await expect.element(find('.delete-group')).toBeDisabled();
  // Spreading the first permissions again gives the right to archive back. Refusing 'deleted' in
  // its place must leave the button usable.
  screen.changeElsewhere(board, { permissions: { ...permissions, 'project/group/update/deleted': { value: 'NO' } } });
  await userEvent.click(find('.delete-group'));
  // The click alone changes nothing; the category is archived after the answer.
  expect(oak.get('archived')).toBe(false);
  await expect.element(page.getByText('2 tasks go to the archive.')).toBeVisible();
  await button(/Yes, delete/).click();
  await expect.poll(() => [oak.get('archived'), dialog.modal.isOpen]).toEqual([true, false]);
  expect(tasks.every((task) => task.isArchived())).toBe(true);
});

test('a list that is for choosing closes at the choice', async () => {
  const { screen, entityManager, board, oak } = await aBoard();
  const opener = screen.show(new CategoriesButton({ entityManager, model: board, action: 'select' }));
  // One spy hears both events, so the single call also proves that choosing does not go to the
  // category as well.
  const heard = vi.fn();
  opener.on('action:select-group', heard).on('action:pan-to-group', heard);
  opener.el.click();
  await button('Oak').click();
  expect(heard.mock.calls).toEqual([[oak.id]]);
  await expect.poll(() => textsOf('.group-item')).toEqual([]);
});
