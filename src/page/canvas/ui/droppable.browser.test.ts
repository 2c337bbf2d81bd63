/*
 * Drives Droppable in a real page with a simulated mouse, and checks what it tells the rest of the
 * program. Before each test a fresh column and three buttons are laid out, with one drag source
 * over them; `take` then makes targets of parts of the column. Events from the shared bus are
 * gathered in `told` as pairs of name and argument, which the tests compare. Whatever has to be
 * undone goes into `ends`, while the store and its entities serve all tests.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { MemoryStore } from '../../collection/memory_store';
import { makeDraggable } from '../../kit/drag/drag';
import { TestMouse } from '../../kit/drag/test_mouse';
import { type DropAttributes, Droppable } from './droppable';

const mouse = new TestMouse();
const accept = '.create-task, .create-group, .pill-task-wrapper';
const yes = { value: 'YES' } as const;
const store = new MemoryStore();
/**
 * Without `project/group/create` no category form would open, and without `project/task/create`
 * the task form would open with no `groupId` or `dueAt`.
 */
const project = store.put('PROJECT', {
  _id: 'board',
  permissions: { 'project/task/create': yes, 'project/group/create': yes },
});
// The styles differ, so that a test can tell whether a colour came from `sub` or from `top`, its
// outermost parent.
store.put('GROUP', { _id: 'top', projectId: 'board', style: 'STYLE_3', listPosition: 10 });
const group = store.put('GROUP', { _id: 'sub', projectId: 'board', parentId: 'top', style: 'STYLE_5' });

let place: HTMLElement;
let told: unknown[][];
let ends: (() => void)[];

const find = (selector: string): HTMLElement => {
  const el = place.querySelector<HTMLElement>(selector);
  if (!el) throw new Error(`No ${selector}`);
  return el;
};

// The column spans 200 to 500 px across, clear of the buttons on its left; its head takes the
// first 100 px down and the list the next 200.
beforeEach(() => {
  place = document.createElement('div');
  place.innerHTML = `
    <div class="column" style="position: fixed; left: 200px; top: 0; width: 300px; height: 500px">
      <div class="column-header-content" style="height: 100px"></div>
      <ul class="list" style="height: 200px; margin: 0"></ul>
    </div>
    ${['create-task', 'create-group', 'pill-task-wrapper']
      .map((name, i) => `<div class="${name}" style="position: fixed; top: ${i * 50}px; width: 40px">${i}</div>`)
      .join('')}`;
  document.body.append(place);
  told = [];
  ends = [makeDraggable(place, { items: accept })];
  for (const name of ['task/create/view', 'group/create/view', 'task:create:updateStyle'] as const) {
    // Reads `told` at each call, so a test may assign a new array and go on recording into that.
    const tell = (options: unknown): unknown => told.push([name, options]);
    Events.on(name, tell);
    ends.push(() => Events.off(name, tell));
  }
});
afterEach(() => {
  // Runs in the order of pushing: the drag source ends first, then the listeners go, then the
  // targets, so a preview sent by `destroy` is not recorded.
  for (const end of ends) end();
  place.remove();
});

function take(selector: string, attributes: DropAttributes): Droppable {
  const droppable = new Droppable(store, find(selector), { accept }, attributes);
  ends.push(() => droppable.destroy());
  return droppable;
}
const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

// In the last row `parentId` is the category dropped on, `sub`, but the style is `STYLE_3` from
// `top`, because `allowSubCategories` makes the target look up the outermost parent.
test.each<[string, string, DropAttributes, unknown]>([
  [
    'a task with its category and day',
    '.create-task',
    { project, group, dueAtUtc: '2026-05-12T00:00:00.000Z', urgency: 'HIGH' },
    {
      attributes: {
        projectId: 'board',
        groupId: 'sub',
        urgency: 'HIGH',
        dueAt: { date: '2026-05-12T00:00:00.000Z', hasTime: false },
      },
      type: 'NORMAL',
      label: 'Task Board',
    },
  ],
  ['a task without a board, which the form asks for', '.create-task', {}, { attributes: {}, type: 'NORMAL' }],
  [
    'a category within the one it is dropped on',
    '.create-group',
    { project, group, allowSubCategories: true },
    { attributes: { projectId: 'board', parentId: 'sub', style: 'STYLE_3' }, type: 'NORMAL' },
  ],
])('begins %s', async (_, button, attributes, expected) => {
  take('.column', { project: undefined });
  take('.list', { greedy: true, ...attributes });
  await mouse.drag(find(button), find('.list'));
  // Hovering with a task may also record style updates, which are left out here. A single form
  // shows that the column around the list did not take the drop as well.
  const forms = told.filter(([name]) => String(name).endsWith('view'));
  expect(forms).toEqual([[expect.any(String), expect.objectContaining(expected as object)]]);
});

test('puts a new category after the one it is dropped on where they are not nested', async () => {
  const last = store.getCollection('GROUP').get('top');
  take('.list', { project, group: last });
  // The hover sends `group:create:updateStyle`, which nobody records here, so `told` holds the
  // form alone.
  await mouse.drag(find('.create-group'), find('.list'));
  const attributes = { projectId: 'board', listPosition: expect.any(Number) };
  expect(told).toEqual([['group/create/view', expect.objectContaining({ attributes })]]);
});

test('shows a new task in the colours of the place under it, and in none once it has left', async () => {
  take('.column', { project, group, allowSubCategories: true, outerWrapper: true });
  take('.list', { project, group, allowSubCategories: true, innerWrapper: true, greedy: true });
  await mouse.press(find('.create-task'));
  await mouse.move(find('.list'));
  const styles = (): unknown[] => told.map(([, style]) => style);
  // The greedy list sends null after 150 ms and its colours after 200. Only the last two are
  // compared, as the column may have sent its own after 100.
  await expect.poll(() => styles().slice(-2)).toEqual([null, 'STYLE_3']);
  // Longer than the longest delay of 200 ms, so that no hover timer fires into the emptied list.
  await pause(250);
  told = [];
  await mouse.move({ x: 700, y: 20 }, 1);
  await expect.poll(styles).toEqual(['STYLE_3', null]);
  await mouse.move(find('.list'), 1);
  // Dropping clears the timers that the hover has just set; if one were left, it would show up
  // within the 250 ms below.
  await mouse.release();
  told = [];
  await pause(250);
  expect(told).toEqual([]);
});

test('hands tasks to whoever takes them, and colours the head of the column meanwhile', async () => {
  const taken: unknown[] = [];
  // The column has no option for taking tasks, so it refuses the pill task and leaves it to its
  // head.
  take('.column', { project });
  const head = find('.column-header-content');
  const onSortableDrop: DropAttributes['onSortableDrop'] = (_, { item, helper }) =>
    taken.push([item.className, helper.dataset['overSortableDrop']]);
  const droppable = take('.column-header-content', { project, greedy: true, acceptPillTasks: true, onSortableDrop });
  store.texts.set('taskBeingDragged', 'task');
  await mouse.press(find('.pill-task-wrapper'));
  await mouse.move(head);
  // Empty would mean that the head was never hovered, and white that the hover had ended.
  expect(head.style.backgroundColor).not.toBe('');
  expect(head.style.backgroundColor).not.toBe('rgb(255, 255, 255)');
  await mouse.release();
  expect(head.style.backgroundColor).toBe('rgb(255, 255, 255)');
  // The callback already finds the helper marked `overSortableDrop`, the stored `taskBeingDragged`
  // is gone, and a pill task causes neither a preview nor a form.
  expect([taken, store.texts.size, told]).toEqual([[['pill-task-wrapper', 'true']], 0, []]);

  droppable.disable();
  await mouse.drag(find('.pill-task-wrapper'), head);
  expect(taken).toHaveLength(1);
});
