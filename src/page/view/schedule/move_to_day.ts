import { shownDates } from '../../../shared/derive/task_dates';
import { onDay, userDateOfDay } from '../../../shared/user_dates';
import { localTimeZone } from '../../base/date/today';
import { getMomentDateFromUserDate } from '../../base/date/util';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import type { DateAttribute } from '../../model/task_reader';
import type { ListPlace } from '../column/column_group';

export interface DayMove extends ListPlace {
  entityManager: EntityStore;
  viewBy: DateAttribute;
  /** Null takes the date away. */
  day: string | null;
}

/** A time of day stays what the clocks show, and a repeat rule follows its due date. */
export function moveToDay(task: Task, { viewBy, day, ...place }: DayMove): void {
  // The start that a milestone has kept may have another time than its date.
  const held = task.isMilestone() ? shownDates(task.attributes).dueAt : task.get(viewBy);
  const date = day === null ? null : onDay(held ?? userDateOfDay(day), day, localTimeZone());
  const picked = date && { date: getMomentDateFromUserDate(date), hasTime: date.hasTime, repeats: task.get('repeats') };
  if (viewBy === 'startAt') task.updateStartAt({ ...place, startAt: picked });
  else task.updateDueAt({ ...place, dueAt: picked });
}
