/*
 * Checks the header of an open board in a browser: which limit on the rights it names, when the
 * explanation opens by itself, how the name leads to other boards and what the options menu
 * offers. The first table asks the function behind the label directly, while the other cases show
 * a view and work through roles, clicks and keys.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import '../../styles';
import { startScreen } from '../../test_screen';
import { BoardOptions } from '../component_kit/board_options';
import { findLimitedAccess } from '../component_kit/limited_access';
import { BoardHeader } from './board_header';

// Archived goes before the role, so even an admin is told of it. An archived template has no
// label, and a board without members names a limit as a PROJECT but none as a PAPER.
test.each([
  ['PAPER', {}, 'DEFAULT', undefined],
  ['PAPER', {}, 'READ_ONLY', 'Read Only'],
  ['PAPER', { archived: true }, 'READ_ONLY', 'Archived'],
  ['PAPER', { archived: true, type: 'TEMPLATE' }, 'READ_ONLY', undefined],
  ['PAPER', { members: [] }, 'READ_ONLY', undefined],
  ['PROJECT', {}, 'ASSIGNED_TASKS', 'Assigned Tasks'],
  ['PROJECT', { members: [] }, 'READ_ONLY', 'Limited Access'],
  ['PROJECT_BOARD', { archived: true }, 'ADMIN', 'Archived'],
] as const)('a %s with %j tells %s: %s', async (kind, given, role, label) => {
  const screen = await startScreen();
  const board = screen.aBoard(kind, 'members' in given ? { members: [] } : given, { role });
  // The role is given to the screen's user, so 'ann' has to be that user's id.
  expect(findLimitedAccess(board, 'ann')?.label).toBe(label);
});

test('the limit explains itself once each time the rights fall', async () => {
  const screen = await startScreen();
  const model = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' });
  // The flag is read from the user's stored settings, not from the header, because it has to
  // outlast the view.
  const wasShown = () => screen.user.getProjectSettings2(model.id)?.hasAutoShownLimitedAccessTooltip;
  screen.show(new BoardHeader({ model, entityManager: screen.entityManager }));
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('this Task Board is Read-Only');
  expect(wasShown()).toBe(true);
  // Raising all members to DEFAULT ends the limit. The flag must then fall back to false, or the
  // next loss of rights would pass without an explanation.
  const members = model.get('members').map((member) => ({ ...member, permissionGroup: 'DEFAULT' as const }));
  screen.changeElsewhere(model, { members });
  await expect.poll(wasShown).toBe(false);
  await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument();
});

test('the name leads to a search over all boards', async () => {
  const screen = await startScreen();
  const model = screen.aBoard('PAPER');
  const shed = screen.aBoard('PROJECT', { name: 'Shed' });
  const opened = vi.fn();
  screen
    .show(new BoardHeader({ model, entityManager: screen.entityManager }))
    .listenTo(Events, 'controller/load/view', opened);
  await page.getByRole('button', { name: 'Garden' }).click();
  // The open board is a PAPER and the one found is a PROJECT, so the search crosses kinds. Three
  // letters and Enter are enough to open it.
  await userEvent.keyboard('she{Enter}');
  expect(opened.mock.calls).toEqual([['project', { projectId: shed.id }]]);
});

test.each([
  ['ADMIN', ['Settings', 'Export', 'Archive']],
  ['DEFAULT', ['Settings', 'Export']],
] as const)('the menu offers %s what a view answers and the rights allow', async (role, expected) => {
  const screen = await startScreen();
  const entity = screen.aBoard('PROJECT', {}, { role });
  const host = screen.show(new View());
  const onExport = vi.fn();
  // The host answers the export event alone. The expected items therefore hold nothing for
  // duplicating or saving as a template, which other views answer.
  host.listenTo(entity, 'boardOptions:export', onExport);
  host.renderComponent({
    container: host.el,
    component: BoardOptions,
    props: { entity, entityManager: screen.entityManager },
  });
  await page.getByRole('button', { name: 'Board options' }).click();
  expect(
    page
      .getByRole('menuitem')
      .elements()
      .map((item) => item.textContent.trim()),
  ).toEqual(expected);
  await page.getByRole('menuitem', { name: 'Export' }).click();
  // The menu does not export by itself: it triggers an event on the board, and the listening view
  // does the work.
  expect(onExport).toHaveBeenCalledOnce();
});
