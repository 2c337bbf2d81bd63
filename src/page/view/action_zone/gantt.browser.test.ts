/*
 * Tests the planner's timeline in a browser: dragging a row to another zone, following changes
 * from elsewhere, and asking for a new task. `start` sets the clock and fills the zones, and the
 * tests compare the rows, the stored plan or the event that was sent.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Zone } from '../../../shared/protocol/fields/task';
import { Events } from '../../base/halvoran/events';
import { TestMouse } from '../../kit/drag/test_mouse';
import { setClock } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { inDays, partOf, pointIn, rowNames, tourSeen } from '../gantt/test_chart';
import { PlannerGantt } from './gantt';

async function start() {
  setClock('2026-05-06T12:00');
  const screen = await startScreen({ user: tourSeen });
  const board = screen.aBoard('PROJECT');
  const assigned = [{ userId: 'ann', byUserId: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }];
  const aTask = (name: string, zone?: Zone, listPosition = 1000) =>
    screen.aTask({ name, projectId: board.id, assigned, zones: zone ? { ann: { zone, listPosition } } : {} });
  // "Later" starts with Nails at 1000 and Paint at 2000, which leaves room between them. The
  // unplanned task made below must not appear as a row.
  const [wood, nails] = [aTask('Wood', 'NOW'), aTask('Nails', 'LATER')];
  aTask('Paint', 'LATER', 2000);
  aTask('Unplanned');
  screen.show(new PlannerGantt({ entityManager: screen.entityManager }));
  return { screen, board, wood, nails };
}

test('a row that is dragged into another zone is planned between its new neighbours', async () => {
  const { screen, board, wood, nails } = await start();
  await new TestMouse().drag(partOf(wood, '.name'), pointIn(partOf(nails, '.gantt-cells'), 0.8));
  // Wood lands behind Nails and before Paint, half way between 1000 and 2000.
  expect(wood.getZones('ann')).toMatchObject({ zone: 'LATER', listPosition: 1500 });
  await expect.poll(rowNames).toEqual(['Now', 'Next', 'Later', 'Nails', 'Wood', 'Paint']);
  // As in the planner's lists.
  screen.changeElsewhere(nails, { assigned: [] });
  await expect.poll(rowNames).not.toContain('Nails');
  // Archiving the project takes its tasks out of the chart, while the three headings stay.
  screen.changeElsewhere(board, { archived: true });
  await expect.poll(rowNames).toEqual(['Now', 'Next', 'Later']);
});

test('a new task goes into the inbox, at the end of its zone', async () => {
  const { screen } = await start();
  const inbox = screen.aBoard('PROJECT', { type: 'INBOX' });
  const asked = vi.fn<(options: unknown) => void>();
  Events.on('task/create/view', asked);
  // Events are shared by the whole page, so the listener has to go even if the test fails.
  onTestFinished(() => void Events.off('task/create/view', asked));
  await userEvent.dblClick(partOf({ id: 'LATER-placeholder' }, '.gantt-cells'));
  // Paint is the last in the zone at 2000, so the end of the list is any position above that.
  const zones = { ann: { zone: 'LATER', listPosition: expect.toSatisfy((position: number) => position > 2000) } };
  expect(asked.mock.calls).toMatchObject([
    [{ attributes: { projectId: inbox.id, startAt: inDays(0), dueAt: inDays(1), zones } }],
  ]);
});
