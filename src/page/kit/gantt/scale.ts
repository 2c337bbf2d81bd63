import dayjs from 'dayjs';
import { dayMs } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';

/**
 * A stretch of the timeline; the end is not part of it. Times on the chart are days since 1970 as the clocks here show them, the
 * time of day being the fraction: so each day is as long as any other, also when the clocks change.
 */
export interface Span {
  start: number;
  end: number;
}

export type Unit = 'day' | 'week' | 'month' | 'quarter' | 'year';

export interface ZoomLevel {
  name: Unit;
  /** The lines of the head, from the top. The cells of the last one are the columns. */
  scales: readonly [Unit] | readonly [Unit, Unit];
  leastColumnWidth: number;
  /** By so many columns the range grows at a time. */
  step: number;
}

const days: ZoomLevel = { name: 'day', scales: ['day'], leastColumnWidth: 110, step: 7 };
const quarters: ZoomLevel = { name: 'quarter', scales: ['quarter', 'month'], leastColumnWidth: 90, step: 3 };
const years: ZoomLevel = { name: 'year', scales: ['year'], leastColumnWidth: 100, step: 3 };

/** The most detailed first. */
export const zoomLevels: readonly [ZoomLevel, ...ZoomLevel[]] = [
  days,
  { name: 'week', scales: ['week'], leastColumnWidth: 180, step: 3 },
  { name: 'month', scales: ['month'], leastColumnWidth: 110, step: 3 },
  quarters,
  years,
];

const monthsIn = { month: 1, quarter: 3, year: 12 };
/** The first day of 1970 was a Thursday. */
const daysSinceMonday = 3;
/** Browsers lay out nothing that is much wider. */
const mostPixels = 8_000_000;

const startOfMonth = (month: number): number => new Date(0).setUTCFullYear(0, month, 1) / dayMs;

/** How many of a unit have passed until a time. */
function countAt(unit: Unit, time: number): number {
  if (unit === 'day') return time;
  if (unit === 'week') return (time + daysSinceMonday) / 7;
  const date = new Date(Math.floor(time) * dayMs);
  const month = date.getUTCFullYear() * 12 + date.getUTCMonth();
  const first = startOfMonth(month);
  return (month + (time - first) / (startOfMonth(month + 1) - first)) / monthsIn[unit];
}

function timeAt(unit: Unit, count: number): number {
  if (unit === 'day') return count;
  if (unit === 'week') return count * 7 - daysSinceMonday;
  const months = count * monthsIn[unit];
  const month = Math.floor(months);
  const first = startOfMonth(month);
  return first + (months - month) * (startOfMonth(month + 1) - first);
}

/** From the beginning of the unit in which it starts to the end of the one in which it ends. */
export function widen({ start, end }: Span, unit: Unit): Span {
  const first = Math.floor(countAt(unit, start));
  return { start: timeAt(unit, first), end: timeAt(unit, Math.max(first + 1, Math.ceil(countAt(unit, end)))) };
}

export const join = (a: Span | undefined, b: Span): Span =>
  a ? { start: Math.min(a.start, b.start), end: Math.max(a.end, b.end) } : b;

export const isWeekend = (time: number): boolean => [0, 6].includes(new Date(Math.floor(time) * dayMs).getUTCDay());

const columnUnit = ({ scales }: ZoomLevel): Unit => scales[1] ?? scales[0];

/** Where times lie on the timeline, whose columns are all of one width. It never changes: another one takes its place. */
export class Scale {
  /** Whole columns. */
  readonly range: Span;
  readonly unit: Unit;
  readonly #first: number;

  constructor(
    readonly level: ZoomLevel,
    range: Span,
    readonly columnWidth = level.leastColumnWidth,
  ) {
    this.unit = columnUnit(level);
    this.range = widen(range, this.unit);
    this.#first = countAt(this.unit, this.range.start);
  }

  get width(): number {
    return this.xOf(this.range.end);
  }

  xOf(time: number): number {
    return (countAt(this.unit, time) - this.#first) * this.columnWidth;
  }

  timeAt(x: number): number {
    return timeAt(this.unit, this.#first + x / this.columnWidth);
  }

  /** With an end that the span reaches or passes moved to one step beyond it. */
  around({ start, end }: Span): Scale {
    const { range, unit, level } = this;
    if (start > range.start && end < range.end) return this;
    const beyond = (time: number, columns: number): number => timeAt(unit, countAt(unit, time) + columns);
    const grown = {
      start: start > range.start ? range.start : beyond(start, -level.step),
      end: end < range.end ? range.end : beyond(end, level.step),
    };
    return new Scale(level, grown, this.columnWidth);
  }

  /** Without what lies too far from the time to be laid out, such as a date with a mistyped year. */
  within(time: number): Scale {
    if (this.width <= mostPixels) return this;
    const x = this.xOf(time);
    const start = this.timeAt(Math.max(0, x - mostPixels / 3));
    const end = this.timeAt(Math.min(this.width, x + mostPixels / 3));
    return new Scale(this.level, { start, end }, this.columnWidth);
  }

  /** The days, weeks or other units that show between two places. */
  cells(unit: Unit, fromX: number, toX: number): Span[] {
    const end = Math.min(this.timeAt(toX), this.range.end);
    const cells: Span[] = [];
    let count = Math.floor(countAt(unit, this.timeAt(Math.max(0, fromX))));
    for (; timeAt(unit, count) < end; count++) cells.push({ start: timeAt(unit, count), end: timeAt(unit, count + 1) });
    return cells;
  }
}

function scaleOver(level: ZoomLevel, span: Span, width: number): Scale {
  const unit = columnUnit(level);
  const columns = Math.ceil(countAt(unit, span.end) - countAt(unit, span.start) - 1e-6);
  return new Scale(level, span, width / Math.max(1, columns));
}

const isReadable = ({ columnWidth, level }: Scale): boolean => columnWidth >= level.leastColumnWidth;

/** The most detailed scale on which the span fills the width; none when it is too long even for years. */
export const fit = (span: Span, width: number): Scale | undefined =>
  zoomLevels.map((level) => scaleOver(level, span, width)).find(isReadable);

/** The same for a page: in whole units of its level, and with narrow years rather than cut short. */
export function fitPage(span: Span, width: number): Scale {
  const over = (level: ZoomLevel): Scale => scaleOver(level, widen(span, level.name), width);
  return zoomLevels.map(over).find(isReadable) ?? over(years);
}

/** The least width at which a page still shows the months of a span. */
export const leastWidthOfMonths = (span: Span): number => new Scale(quarters, widen(span, 'quarter')).width;

export const formatTime = (time: number, format: string): string => i18n.formatDate(dayjs.utc(time * dayMs), format);

export function labelOf(unit: Unit, { start, end }: Span): string {
  const ends = (format: string): Record<string, string> => ({
    startDate: formatTime(start, format),
    endDate: formatTime(end - 1, format),
  });
  if (unit === 'quarter') return i18n.getSingular('{{startDate}} - {{endDate}}', ends('MMMM, YYYY'));
  if (unit !== 'week') return formatTime(start, { day: 'D MMM', month: 'MMMM, YYYY', year: 'YYYY' }[unit]);
  const weekNumber = formatTime(start, 'WW');
  return i18n.getSingular('Week {{weekNumber}}, {{startDate}} - {{endDate}}', { weekNumber, ...ends('D MMM') });
}
