import { expect, test } from 'vitest';
import { dayMs } from '../../../shared/days';
import { fit, fitPage, Scale, type Span, zoomLevels } from './scale';

const span = (start: string, end: string): Span => ({ start: Date.parse(start) / dayMs, end: Date.parse(end) / dayMs });

test.each([
  ['2025-03-01', '2025-03-02', 'day', 1100],
  ['2025-03-01', '2025-03-11', 'day', 110],
  ['2025-03-01', '2025-03-12', 'week', 550],
  ['2025-01-01', '2025-11-01', 'month', 110],
  ['2025-01-01', '2025-12-01', 'quarter', 100],
  ['2025-01-01', '2030-01-01', 'year', 220],
  ['2025-01-01', '2045-01-01', undefined, undefined],
])('%s until %s fills 1100 pixels at the level %s', (start, end, level, columnWidth) => {
  const scale = fit(span(start, end), 1100);
  expect([scale?.level.name, scale?.columnWidth]).toEqual([level, columnWidth]);
});

test('a page shows whole units, and even a span that is too long for the screen', () => {
  expect(fitPage(span('2025-03-12', '2025-04-02'), 1100).range).toEqual(span('2025-03-10', '2025-04-07'));
  expect(fitPage(span('2025-06-01', '2045-01-01'), 1100).width).toBeCloseTo(1100);
});

test.each(zoomLevels)('a place at the level $name tells the time that lies there', (level) => {
  const days = span('2023-12-30', '2024-03-02');
  const scale = new Scale(level, days);
  for (let time = days.start; time < days.end; time += 0.75) expect(scale.timeAt(scale.xOf(time))).toBeCloseTo(time);
});

test('only the end that is reached grows, by the step of its level', () => {
  const months = new Scale(zoomLevels[2] ?? zoomLevels[0], span('2025-03-01', '2025-07-01'));
  expect(months.around(span('2025-03-01', '2025-04-01')).range).toEqual(span('2024-12-01', '2025-07-01'));
  expect(months.around(span('2025-08-01', '2025-09-01')).range).toEqual(span('2025-03-01', '2025-12-01'));
});

test('a mistyped year does not make the timeline wider than can be laid out', () => {
  const now = span('2025-03-01', '2025-03-02').start;
  const scale = new Scale(zoomLevels[0], span('2025-01-01', '9025-01-01')).within(now);
  expect(scale.width).toBeLessThan(8_000_000);
  expect(scale.xOf(now)).toBe(59 * 110);
});
