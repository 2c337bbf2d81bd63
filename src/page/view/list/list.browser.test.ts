/*
 * Shows a List on a test screen and works it by dragging, clicking and typing, then checks the
 * order of the names, the tasks' fields and the writes. Each test starts from the same three tasks
 * made by start, and adds the project or an assigned user to the options itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { find } from '../../base/test_page';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { cardOf, expectNames, namesIn, pointAt, toursSeen, watchWrites } from '../project/test_board';
import { List } from './list';

/**
 * B and C stand under VHIGH at 2 and 3, A alone under NORMAL. Only B is assigned, to ann, on which
 * the test without a board relies.
 */
async function start() {
  const screen = await startScreen({ user: toursSeen });
  const project = screen.aBoard('PROJECT');
  const assigned = [{ userId: 'ann', byUserId: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }];
  const given = { projectId: project.id, urgency: 'VHIGH' } as const;
  // The urgency after the spread replaces the VHIGH from given.
  const a = screen.aTask({ ...given, name: 'A', urgency: 'NORMAL', urgencyListPosition: 1 });
  screen.aTask({ ...given, name: 'B', urgencyListPosition: 2, assigned });
  const c = screen.aTask({ ...given, name: 'C', urgencyListPosition: 3 });
  return { screen, project, a, c, options: { entityManager: screen.entityManager, filterState: {} } };
}

test('a card dragged between two of another urgency takes both in one write', async () => {
  const { screen, project, a, c, options } = await start();
  screen.show(new List({ ...options, project, sortable: true }));
  // Begun after the list is shown, so that just the drag is counted.
  const writes = watchWrites(screen);
  await new TestMouse().drag(cardOf(a), pointAt(cardOf(c), 'top'));
  await expectNames('VHIGH', ['B', 'A', 'C']);
  // The one inner list is one write with both paths; two writes would show as two lists.
  expect([namesIn('NORMAL'), writes()]).toEqual([[], [['/urgency', '/urgencyListPosition']]]);
});

test('a card that is let go on a header gets its urgency, whatever list it came through', async () => {
  const { screen, project, a, c, options } = await start();
  screen.show(new List({ ...options, project, sortable: true }));
  const headerOf = (urgency: string): HTMLElement => find(`.list-column[data-id="${urgency}"] > .column-header`);
  const mouse = new TestMouse();
  await mouse.press(cardOf(a));
  // Passes over the VHIGH list on the way, so that A could have been left with that urgency; B and
  // C must keep their places there.
  await mouse.move(cardOf(c), 10);
  await mouse.move(headerOf('HIGH'), 20);
  await mouse.release();
  await expectNames('HIGH', ['A']);
  expect([namesIn('VHIGH'), a.get('urgency')]).toEqual([['B', 'C'], 'HIGH']);
});

test('"Add" makes a task of that urgency at the top', async () => {
  const { screen, project, options } = await start();
  screen.show(new List({ ...options, project, sortable: true }));
  await userEvent.click(find('.list-column[data-id="VHIGH"] > .column-header > .btn'));
  await userEvent.keyboard('Fire{Enter}');
  await expectNames('VHIGH', ['Fire', 'B', 'C']);
  expect(screen.entityManager.getCollection('TASK').last()?.get('groupId')).toBeNull();
});

// Nobody has taken A and C, so they come up under 'nobody'. With no project given, the headers
// have no button for adding.
test.each([
  ['ann', ['B']],
  ['nobody', ['A', 'C']],
])('without a board the tasks of %s show, and none can be added', async (assignedUserId, names) => {
  const { screen, options } = await start();
  screen.show(new List({ ...options, assignedUserId }));
  expect([namesIn(), document.querySelector('.column-header > .btn')]).toEqual([names, null]);
});

test('a task that can not be drawn is marked, opens all the same, and the others are shown', async () => {
  const { screen, project, a, c, options } = await start();
  // Silenced, and looked at below: the failure has to be reported, not just hidden.
  const error = vi.spyOn(console, 'error').mockReturnValue();
  // Past the door through which all records come in.
  c.set({ percentComplete: 50, assigned: [null] } as never, { isSilent: true });
  screen.show(new List({ ...options, project }));
  expect(cardOf(c).textContent).toContain("This can't be shown");
  expect(cardOf(a).textContent).toContain('A');
  expect(error).toHaveBeenCalled();
  const opened = vi.fn();
  // The function stands in the third place too, because off names the listener by that one.
  Events.on('entity/details/view', opened, opened);
  onTestFinished(() => void Events.off('entity/details/view', undefined, opened));
  await userEvent.click(cardOf(c));
  expect(opened).toHaveBeenCalledWith(c);
});
