export const UserTaskDataServices = { EVERNOTE: 'EVERNOTE' } as const;
export type UserTaskDataService = keyof typeof UserTaskDataServices;

/** What an outside service knows about a task for the signed-in user. */
export interface UserTaskDataFields {
  taskId?: string;
  service?: UserTaskDataService;
  data?: { noteLink?: string; noteGuid?: string };
}
