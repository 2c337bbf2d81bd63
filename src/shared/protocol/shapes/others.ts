import {
  anything,
  type Checks,
  fields,
  flag,
  id,
  listOf,
  number,
  oneOf,
  optional,
  orNull,
  relied,
  text,
} from '../check';
import { DateReminderTypes, RemindBeforeTypes } from '../fields/date_reminder';
import { JobStatuses } from '../fields/export_job';
import { TaskFeedItemTypes } from '../fields/task_feed_item';
import { UserTaskDataServices } from '../fields/user_task_data';
import type { EntityFields } from '../kinds';
import { clock, dateOrNull, filled, instantOrNull, pictureOrNull, reactions, textOrNull, texts } from './entries';

const jobStatus = oneOf(JobStatuses, 'NOT_STARTED');

export const taskFeedItem: Checks<EntityFields['TASK_FEED_ITEM']> = {
  type: orNull(oneOf(TaskFeedItemTypes)),
  taskId: textOrNull,
  projectId: textOrNull,
  data: filled(
    fields({
      value: optional(anything),
      oldValue: optional(anything),
      userEntitiesXml: optional(texts),
      hasAttachment: optional(flag),
    }),
    {},
  ),
  user: filled(
    fields({
      _id: text,
      fullname: optional(text),
      email: optional(text),
      avatarUrl: optional(pictureOrNull),
      avatarPalette: optional(textOrNull),
    }),
    { _id: '' },
  ),
  text: relied(text),
  reactions,
  likes: optional(listOf(anything)),
};

export const frog: Checks<EntityFields['FROG']> = {
  taskId: optional(id),
  completedAt: instantOrNull,
  completedBy: textOrNull,
  createdBy: optional(text),
};

export const reminder: Checks<EntityFields['REMINDER']> = {
  taskId: relied(id),
  userId: relied(id),
  createdBy: text,
  remindAt: relied(dateOrNull),
  notes: text,
};

export const dateReminder: Checks<EntityFields['DATE_REMINDER']> = {
  createdBy: optional(text),
  type: relied(orNull(oneOf(DateReminderTypes))),
  entityId: relied(id),
  userId: relied(id),
  data: relied(filled(fields({ importantDateId: optional(text) }), {})),
  remindBeforeDuration: relied(number(0, 1e6)),
  remindBeforeType: relied(oneOf(RemindBeforeTypes, 'MINUTES')),
  remindBeforeAtTime: orNull(clock),
  processed: flag,
  remindAt: optional(dateOrNull),
};

export const userTaskData: Checks<EntityFields['USER_TASK_DATA']> = {
  taskId: optional(text),
  service: optional(oneOf(UserTaskDataServices)),
  data: optional(fields({ noteLink: optional(text), noteGuid: optional(text) })),
};

export const importJob: Checks<EntityFields['IMPORT_JOB']> = {
  createdBy: optional(text),
  type: optional(text),
  status: jobStatus,
  items: listOf(
    fields({
      status: jobStatus,
      error: optional(anything),
      data: optional(
        fields({ mindmapId: optional(text), mindmapFilename: optional(text), tvxFileName: optional(text) }),
      ),
      result: optional(fields({ paperIds: optional(texts) })),
    }),
  ),
};

export const exportJob: Checks<EntityFields['EXPORT_JOB']> = {
  createdBy: optional(text),
  type: optional(text),
  status: jobStatus,
  items: listOf(
    fields({
      exportJobItemId: text,
      status: jobStatus,
      error: optional(anything),
      data: optional(
        fields({
          exportProjectBoardId: optional(text),
          pdfFileName: optional(text),
          imageFileName: optional(text),
          fileName: optional(text),
          filename: optional(text),
          exportedProjectBoardName: optional(text),
        }),
      ),
      result: optional(
        fields({
          fileName: optional(text),
          url: optional(text),
          entityType: optional(oneOf(['PROJECT', 'PAPER'])),
          entityId: optional(text),
        }),
      ),
    }),
  ),
};
