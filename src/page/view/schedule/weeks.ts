import dayjs from 'dayjs';
import { addDays, daysBetween, startOfWeek } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';

export type WeekType = 'THIS_WEEK' | 'NEXT_WEEK' | 'FUTURE_WEEK';

/** What is left of a week from Monday to Sunday. Days are written "YYYY-MM-DD". */
export interface Week {
  type: WeekType;
  days: readonly string[];
  title: string;
  /** Its first and last day, where the title doesn't name them. */
  span: string | undefined;
}

export const mondaysFrom = (today: string, count: number): string[] =>
  Array.from({ length: count }, (_, at) => addDays(startOfWeek(today), 7 * at));

export function weekOf(monday: string, today: string): Week {
  const days = Array.from({ length: 7 }, (_, at) => addDays(monday, at)).filter((day) => day >= today);
  const last = addDays(monday, 6);
  const pattern = last.slice(0, 4) === today.slice(0, 4) ? 'D MMM' : 'D MMM YYYY';
  const span = [...new Set([days[0] ?? last, last])].map((day) => i18n.formatDate(dayjs(day), pattern)).join(' - ');
  const ahead = daysBetween(startOfWeek(today), monday) / 7;
  if (ahead === 0) return { type: 'THIS_WEEK', days, title: i18n.getSingular('This Week'), span };
  if (ahead === 1) return { type: 'NEXT_WEEK', days, title: i18n.getSingular('Next Week'), span };
  return { type: 'FUTURE_WEEK', days, title: span, span: undefined };
}
