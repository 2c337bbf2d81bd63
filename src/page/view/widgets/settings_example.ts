/*
 * Turns one reminder setting into two example lines, a due date and the moment its reminder rings.
 * A null remindBeforeAtTime selects a task due at a clock time, from which the duration is counted
 * back; otherwise the task is due on a whole day and the reminder rings at the given time.
 */
import dayjs from 'dayjs';
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { defaultRemindBefore } from '../../../shared/derive/date_reminder';

const day = 'ddd D MMM';
const units = { MINUTES: 'minute', HOURS: 'hour', DAYS: 'day' } as const;

/** Says with the date of a task in the coming week when its reminder would ring. */
export function drawReminderExample(before: ReturnType<typeof defaultRemindBefore>): TemplateResult {
  const { remindBeforeDuration, remindBeforeType, remindBeforeAtTime } = before;
  const hasTime = remindBeforeAtTime === null;
  const [hour = 0, minute = 0] = (remindBeforeAtTime ?? '').split(':').map(Number);
  // Between 6 and 12 days ahead: from a Saturday, day(5) steps back within the week already added;
  // from a Sunday it steps forward.
  const friday = dayjs().add(1, 'week').day(5).startOf('day');
  const due = hasTime ? friday.hour(17) : friday;
  const rings = due.subtract(remindBeforeDuration, units[remindBeforeType]);
  const dueText = due.format(hasTime ? `${day}, HH:mm` : day);
  // One day before at 09:00 gives Thursday 09:00, as the days are counted from midnight; 30
  // minutes before gives Friday 16:30.
  const ringsText = (hasTime ? rings : rings.hour(hour).minute(minute)).format(`${day}, HH:mm`);
  return html`<p class="small muted"><i class="icon-due"></i>${i18n.getSingular('Due {{date}}', { date: dueText })}</p>
    <p class="small rings"><i class="icon-reminder"></i>${ringsText}</p>`;
}
