import type { UserDate } from './user_date';

/** Which date of its task a reminder follows. */
export const DateReminderTypes = {
  TASK_START: 'TASK_START',
  TASK_DUE: 'TASK_DUE',
  TASK_IMPORTANT_DATE: 'TASK_IMPORTANT_DATE',
} as const;
export type DateReminderType = keyof typeof DateReminderTypes;

export const RemindBeforeTypes = { MINUTES: 'MINUTES', HOURS: 'HOURS', DAYS: 'DAYS' } as const;
export type RemindBeforeType = keyof typeof RemindBeforeTypes;

/** The only unit for a date without a time. */
export const RemindBeforeAllDayTypes = { DAYS: 'DAYS' } as const;

export interface DateReminderData {
  importantDateId?: string;
}

export interface DateReminderFields {
  createdBy?: string;
  /** Null only in a bad record, whose reminder follows nothing. */
  type: DateReminderType | null;
  /** The task. */
  entityId: string;
  userId: string;
  data: DateReminderData;
  remindBeforeDuration: number;
  remindBeforeType: RemindBeforeType;
  /** "HH:mm": when to remind on the day, for dates without a time. */
  remindBeforeAtTime: string | null;
  processed: boolean;
  /** Written by the service. */
  remindAt?: UserDate | null;
}

export const dateReminderDefaults = (): DateReminderFields => ({
  type: null,
  entityId: '',
  userId: '',
  data: {},
  remindBeforeDuration: 10,
  remindBeforeType: 'MINUTES',
  remindBeforeAtTime: null,
  processed: false,
});
