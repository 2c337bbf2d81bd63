import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { TestMouse } from '../../../kit/drag/test_mouse';
import { garden, oneStepTo, openGarden, outlineOf } from '../edit/test_editing';
import { requestIdeaBank } from './bank_request';

const rows = (): (string | null)[] =>
  [...document.querySelectorAll('.map-quickcapture-scroll .quick-capture-idea-label')].map((el) => el.textContent);

async function openBank(...texts: string[]) {
  const opened = await openGarden();
  const { map } = opened;
  map.updateSettings('showIdeaBank', true);
  map.commands.toggleIdeaBank?.(map.el);
  for (const text of texts) await userEvent.keyboard(`${text}{Enter}`);
  const floating = () => map.paperItems.filterByPaperIdAndType(map.model.id, 'floatingidea').models;
  const row = (text: string): Element => page.getByText(text, { exact: true }).element();
  return { ...opened, floating, row };
}

test('lists the newest first, searches, and keeps the old text when an edit leaves none', async () => {
  const { row } = await openBank('  Lamp ', '   ', 'Hook', 'Low lamp');
  expect(rows()).toEqual(['Low lamp', 'Hook', 'Lamp']);
  await page.getByRole('searchbox').fill('LAMP');
  expect(rows()).toEqual(['Low lamp', 'Lamp']);
  for (const typed of ['{Backspace}{Enter}', 'Never{Escape}', 'Lamp post{Enter}']) {
    await userEvent.hover(row('Lamp'));
    await page.getByRole('button', { name: 'Edit', exact: true }).last().click();
    await userEvent.keyboard(`{Control>}a{/Control}${typed}`);
  }
  expect(rows()).toEqual(['Low lamp', 'Lamp post']);
  await page.getByRole('searchbox').click();
  await userEvent.keyboard('{Escape}');
  expect(rows()).toEqual(['Low lamp', 'Hook', 'Lamp post']);
});

test.each([
  { target: 'shelves', dx: 0, outline: 'Garden(Shelves(Boards Paint Lamp) Permit <Books)' },
  { target: 'idea', dx: 30, outline: 'Garden(Shelves(Boards Paint) Permit Lamp <Books)' },
  { target: 'idea', dx: -30, outline: 'Garden(Shelves(Boards Paint) Permit <Books <Lamp)' },
] as const)('dropped on $target at $dx, an idea gives $outline', async ({ target, dx, outline }) => {
  const bank = await openBank('Lamp');
  await new TestMouse().drag(bank.row('Lamp'), bank.at(bank[target], dx));
  await expect.poll(rows).toEqual([]);
  expect(await bank.thereAndBack()).toEqual(oneStepTo(outline));
});

test('floats on the empty map, goes back from a floating idea, and leaves no mark where it has passed', async () => {
  const { map, row, at, idea, permit, floating, travel } = await openBank('Lamp', 'Hook');
  const mouse = new TestMouse();
  const free = at(idea, 0, 220);
  await mouse.press(row('Lamp'));
  await mouse.move(at(permit));
  expect(map.scene.getState(permit).isDropTarget).toBe(true);
  await mouse.move(free);
  expect(map.scene.getState(permit).isDropTarget).toBeUndefined();
  await mouse.release();
  await expect.poll(rows).toEqual(['Hook']);

  await vi.waitUntil(() => floating().every(({ id }) => map.scene.getView(id)));
  await mouse.drag(row('Hook'), free);
  expect([rows(), floating().map((item) => item.getText()), outlineOf(map)]).toEqual([['Hook'], ['Lamp'], garden]);
  await travel('undo');
  await expect.poll(() => [rows().length, floating().length]).toEqual([2, 0]);
});

test('what the map shows stays where it is when the bank opens and closes', async () => {
  const { screen, map, at, permit, select } = await openGarden();
  select();
  screen.el.id = 'content-wrapper';
  const content = Object.assign(document.createElement('div'), { id: 'content' });
  content.append(map.el);
  screen.el.append(content);
  map.scroller.reflow();
  const { x, y } = at(permit);
  for (let times = 0; times < 2; times++) {
    map.commands.toggleIdeaBank?.(map.el);
    expect(at(permit)).toEqual({ x: expect.closeTo(x, 0), y });
  }
});

test('a request opens the bank although its button is hidden, and a second one leaves it open', async () => {
  const { map } = await openGarden();
  requestIdeaBank(map.model.id);
  requestIdeaBank(map.model.id);
  expect([map.hasView('quick-capture'), map.settings.showIdeaBank]).toEqual([true, true]);
});

test('in Brainstorm Solo mode members neither read nor change the ideas of others', async () => {
  const { screen, map } = await openGarden({}, 'DEFAULT');
  const idea = { type: 'node', paperId: map.model.id, parentId: null } as const;
  screen.put('PAPER_ITEM', { ...idea, text: 'Lamp', createdBy: 'somebody' });
  screen.put('PAPER_ITEM', { ...idea, text: 'Hook', createdBy: screen.user.id });
  map.commands.toggleIdeaBank?.(map.el);
  const editable = (): number =>
    page.getByRole('button', { name: 'Edit', exact: true, includeHidden: true }).elements().length;
  await expect.poll(() => [rows(), editable()]).toEqual([['Hook', 'Lamp'], 2]);
  screen.changeElsewhere(map.model, { captureMode: true });
  await expect.poll(() => [rows(), editable()]).toEqual([['Hook', 'Text Hidden'], 1]);
});
