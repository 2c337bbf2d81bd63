/*
 * Helpers for tests that build dates relative to today, find rows of the chart and drag their
 * parts with a simulated mouse.
 */
import { addDays } from '../../../shared/days';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { today } from '../../base/date/today';
import { find } from '../../base/test_page';
import type { Point } from '../../kit/drag/picture';
import { nextFrame, TestMouse } from '../../kit/drag/test_mouse';

// Reading and handling a chart in tests.

export const tourSeen = { seenInfoMessages: ['WEBAPP_ONBOARDING_GANTT'] };
export const dayWidth = 110;

export const inDays = (count: number): UserDate => ({
  date: `${addDays(today(), count)}T00:00:00.000Z`,
  hasTime: false,
});

/**
 * An empty selector leaves only a trailing space, which CSS ignores, so the row itself matches.
 */
export const partOf = ({ id }: { id: string }, selector = ''): HTMLElement =>
  find(`.gantt-row[data-id="${id}"] ${selector}`);

export const rowNames = (): string[] =>
  [...document.querySelectorAll('.gantt-row:not(.placeholder) .name')].map((el) => el.textContent.trim());

/**
 * The second argument is a share of the height: a box at y 100 with height 40 gives 120 for 0.5.
 */
export function pointIn(el: Element, down = 0.5): Point {
  const { x, y, width, height } = el.getBoundingClientRect();
  return { x: x + width / 2, y: y + height * down };
}

/** Comes over the bar first: its handles show only then. */
export async function dragPart(task: { id: string }, selector: string, to: Element | number): Promise<void> {
  const mouse = new TestMouse();
  await nextFrame();
  await mouse.hover(partOf(task, '[data-grip="move"]'));
  const from = pointIn(partOf(task, selector));
  // A number is a sideways distance in pixels from the grabbed point, and the height stays.
  await mouse.drag(from, typeof to === 'number' ? { x: from.x + to, y: from.y } : to);
  await nextFrame();
}
