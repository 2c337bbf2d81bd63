import { addDays, startOfDay, toInstant } from '../../../../shared/days';
import { feedFilters, type FeedKind } from '../../../../shared/derive/feed_filters';
import type { TaskFeedItemsRequest } from '../../../../shared/protocol/routes';
import { localTimeZone, today } from '../../../base/date/today';
import type { TaskFeedItem } from '../../../model/task_feed_item';

/** Calendar days, both included. Without an end it reaches until now. */
export interface DayRange {
  start: string;
  end: string | undefined;
}

/** What the history is narrowed to; the history and its filter share it. */
export interface FeedChoice {
  userId: string | undefined;
  /** All of them when empty. */
  kinds: readonly FeedKind[];
  range: DayRange | undefined;
}

export const everything: FeedChoice = { userId: undefined, kinds: [], range: undefined };

export const isNarrowed = ({ userId, kinds, range }: FeedChoice): boolean =>
  Boolean(userId ?? range) || kinds.length > 0;

export function queryOf({ userId, kinds, range }: FeedChoice): TaskFeedItemsRequest {
  const zone = localTimeZone();
  const endOf = (day: string): string => toInstant(Date.parse(startOfDay(addDays(day, 1), zone)) - 1);
  return {
    ...(userId && { userId }),
    ...(kinds.length > 0 && { filter: [...kinds] }),
    ...(range && { gte: startOfDay(range.start, zone), lte: endOf(range.end ?? today()) }),
  };
}

/** Whether the service would list the record. */
export function isChosen(choice: FeedChoice, { attributes }: TaskFeedItem): boolean {
  const { userId, gte = '', lte } = queryOf(choice);
  const { user, createdAt } = attributes;
  const isOfKind = !choice.kinds.length || choice.kinds.some((kind) => feedFilters[kind](attributes));
  return isOfKind && (!userId || user._id === userId) && createdAt >= gte && (!lte || createdAt <= lte);
}

/** The range after one of its ends was picked or cleared. It stays within the life of the board, and the picked end gives way. */
export function pickEnd(
  range: DayRange | undefined,
  which: keyof DayRange,
  day: string | undefined,
  life: { start: string; end: string },
): DayRange {
  const first = (which === 'start' ? day : range?.start) ?? life.start;
  const last = (which === 'end' ? day : range?.end) ?? life.end;
  const start = first < life.start ? life.start : first;
  const end = last > life.end ? life.end : last;
  const inOrder = start <= end ? { start, end } : which === 'start' ? { start: end, end } : { start, end: start };
  return { start: inOrder.start, end: inOrder.end < life.end ? inOrder.end : undefined };
}
