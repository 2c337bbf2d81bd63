/*
 * Checks the text, the due mark and the fitted name of a task's circle, and then a whole circle in
 * a list that is given a member by mouse. The first two tests call plain functions; the later ones
 * depend on real fonts, boxes and pointer events and so need a browser.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { today } from '../../../base/date/today';
import { loadFonts } from '../../../base/measure/text_width';
import { makeDraggable } from '../../../kit/drag/drag';
import { TestMouse } from '../../../kit/drag/test_mouse';
import { Task } from '../../../model/task';
import { startScreen } from '../../../test_screen';
import { canvasFont } from '../drawing';
import { dueMark, tagsText } from './circle_labels';
import { Task as ColumnTask } from './column_task';
import { fitName } from './name';

// In the second row both long tags shrink to 22 characters. Together they would take 46, so the
// second is passed over; `short` still fits, and the one left out is counted as +1.
test.each([
  [['wood', 'paint'], 'wood, paint'],
  [['a'.repeat(30), 'b'.repeat(30), 'short'], `${'a'.repeat(19)}..., short, +1`],
])('the tags %j read "%s"', (tags, text) => expect(tagsText(tags)).toBe(text));

test('a due day is today until local midnight, and a due time is late once it has passed', () => {
  // Only `Date` is replaced, so real timers go on running. The time is local, half an hour before
  // midnight.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2031, 4, 20, 23, 30) });
  onTestFinished(() => void vi.useRealTimers());
  // The default status is one that isn't completed, as completion would hide every mark.
  const markOf = (date: string, hasTime: boolean, status: 'COMPLETED' | 'ON_HOLD' = 'ON_HOLD'): string =>
    dueMark(new Task({ dueAt: { date, hasTime }, status }));
  // Builds the moment from local time, so the expectations hold in any time zone.
  const at = (hour: number, minute: number): string => new Date(2031, 4, 20, hour, minute).toISOString();
  expect(markOf(`${today()}T00:00:00.000Z`, false)).toBe('today');
  expect(markOf('2031-05-19T00:00:00.000Z', false)).toBe('late');
  expect(markOf('2031-05-21T00:00:00.000Z', false)).toBe('');
  // The same day in three ways: fifteen minutes ahead, long past, and past but completed.
  expect([markOf(at(23, 45), true), markOf(at(9, 0), true), markOf(at(9, 0), true, 'COMPLETED')]).toEqual([
    'today',
    'late',
    '',
  ]);
});

test('a name is written smaller before a word is torn or anything is cut off', async () => {
  // Widths measured with a fallback font could break the lines elsewhere.
  await loadFonts([{ family: canvasFont }]);
  expect(fitName('Buy wood', { mostLines: 4 })).toMatchObject({ size: 14, isCut: false });
  expect(fitName('Choose weatherproof cushions', { mostLines: 4 }).lines).toEqual([
    'Choose',
    'weatherproof',
    'cushions',
  ]);
  // Forty words are too many for four lines even in small letters, so the rest is cut.
  const long = fitName('word '.repeat(40), { mostLines: 4 });
  expect([long.isCut, long.lines.length]).toEqual([true, 4]);
});

test('a circle in a list shows its task as text, and takes a member', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT', {}, { members: [screen.aUser('Ben')] });
  // Each has 19 letters, so neither is shortened, and joined they take 40 characters: a label long
  // enough to bend well up the sides.
  const tags = ['abcdefghijklmnopqrs', 'tuvwxyz abcdefghijk'];
  const day = (text: string) => ({ date: `2031-${text}T00:00:00.000Z`, hasTime: false });
  // The start is set too, yet the label below is expected to name only the due date, since this is
  // a milestone.
  const dates = { milestone: true, startAt: day('05-01'), dueAt: day('05-20') };
  const model = screen.aTask({ projectId: board.id, name: '<b>R&D</b>', tags, ...dates });
  const { el } = screen.show(new ColumnTask({ entityManager: screen.entityManager, model }));
  expect(el.querySelector('.name')?.textContent).toContain('R&D');
  expect(el.querySelector('.dates text')?.textContent).toBe('Due 20 May 2031');
  // A long label keeps its tab below it: both end equally far up the sides.
  const [tab, text] = ['.tab', 'text'].map((part) => el.querySelector(`.tags > ${part}`)?.getBoundingClientRect());
  // A missing element gives NaN, which fails the comparison instead of passing unnoticed.
  expect(Math.abs((tab?.top ?? NaN) - (text?.top ?? NaN))).toBeLessThan(10);

  const face = Object.assign(document.createElement('div'), { className: 'member-draggable', textContent: 'Ben' });
  face.dataset['id'] = 'ben';
  // Keeps the face within the window, where the mouse can reach it.
  face.style.cssText = 'position: fixed; right: 0; bottom: 0';
  screen.el.append(face);
  // `makeDraggable` returns its own undoing, which is run when the test ends.
  onTestFinished(makeDraggable(face));
  await new TestMouse().drag(face, el.querySelector('svg') ?? el);
  // The face appears some time after the drop, hence the polling. The letter is the initial of the
  // member.
  await expect.poll(() => el.querySelector('.assignee')?.textContent.trim()).toBe('B');
  // The effect shown during the drag has to be gone as well.
  expect(el.querySelector('.indicate-drop')).toBeNull();
});
