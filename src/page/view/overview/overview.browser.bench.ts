/*
 * Measures how long three planner modes take to draw 5,000 tasks, and then to show the new name of
 * one. The modes run one after another on the same data, each in a view that is removed at the
 * end. Besides the times it checks that the renaming touches nothing but the one card.
 */
import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { addDays } from '../../../shared/days';
import { userDateOfDay } from '../../../shared/user_dates';
import { today } from '../../base/date/today';
import { nextFrame } from '../../kit/drag/test_mouse';
import { plannerModes } from './modes';
import { assignedTo, modeOptions, startPlanner } from './test_planner';

test('figures of a planner of 5,000 own tasks', async () => {
  const screen = await startPlanner();
  const { entityManager } = screen;
  const boards = Array.from({ length: 20 }, () => screen.aBoard('PROJECT'));
  // Every fourth task has no zone and every fifth no date, as spreading 0 adds nothing; due days
  // run from 5 before today to 55 after.
  const tasks = Array.from({ length: 5000 }, (_, at) => ({
    _id: crypto.randomUUID(),
    version: 1,
    name: `Measure the space under pear tree number ${at}`,
    projectId: boards[at % 20]?.id,
    projectListPosition: at,
    urgencyListPosition: at,
    urgency: (['NORMAL', 'HIGH', 'VHIGH'] as const)[at % 3],
    ...assignedTo('ann'),
    ...(at % 4 && { zones: { ann: { zone: (['NOW', 'NEXT', 'LATER'] as const)[at % 3], listPosition: at } } }),
    ...(at % 5 && {
      dueAt: userDateOfDay(addDays(today(), (at % 61) - 5)),
      schedule: { ann: { dueAtListPosition: at } },
    }),
  }));
  entityManager.loadEntities({ data: { tasks } });
  await entityManager.whenWritten();

  for (const id of ['zones', 'calendar', 'list'] as const) {
    // Loaded before the clock starts, so that the import doesn't count.
    const make = await plannerModes[id]?.load();
    if (!make) throw new Error(`There is no mode ${id}`);
    let start = performance.now();
    const view = screen.show(make(modeOptions(screen, { sidePanel: { isOpen: true } })));
    await nextFrame();
    await nextFrame();
    report({ name: `${id}: first picture`, value: performance.now() - start, unit: 'ms', limit: 500 });

    // Lets late drawing settle, or the observer would take it for part of the change.
    for (let frame = 0; frame < 20; frame++) await nextFrame();
    const card = view.el.querySelector<HTMLElement>('.pill-task-wrapper');
    const task = entityManager.getCollection('TASK').get(card?.dataset['id']);
    if (!task) throw new Error('No card is drawn');
    const touched = new Set<unknown>();
    const changes = new MutationObserver((records) => {
      for (const { target } of records) {
        // A text node has no `closest`, so its parent is asked; a change outside a card adds null
        // and fails the check below.
        touched.add((target instanceof Element ? target : target.parentElement)?.closest('.pill-task-wrapper'));
      }
    });
    changes.observe(view.el, { subtree: true, childList: true, characterData: true });
    start = performance.now();
    screen.changeElsewhere(task, { name: `Renamed in ${id}` });
    await Promise.resolve();
    // Forces the layout, so that its cost is within the figure.
    document.body.getBoundingClientRect();
    report({ name: `${id}: one change`, value: performance.now() - start, unit: 'ms', limit: 50 });
    await nextFrame();
    expect([...touched]).toEqual([card]);
    view.remove();
  }
});
