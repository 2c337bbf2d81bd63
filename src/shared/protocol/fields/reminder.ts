/*
 * Types one user's reminder about one task, whose date may be null.
 */
import type { UserDate } from './user_date';

export interface ReminderFields {
  taskId: string;
  userId: string;
  createdBy: string;
  remindAt: UserDate | null;
  notes: string;
}
