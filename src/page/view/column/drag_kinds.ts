import { dragKind } from '../../kit/drag/drag_data';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';

/** What a new task starts with: a chat message brings its text and its files. */
export interface NewTask {
  name?: string | undefined;
  discussionMessageId?: string | undefined;
}

/** A card out of a column group. */
export const taskDrag = dragKind<Task>();
/** Makes a task where it is dropped. */
export const createTaskDrag = dragKind<NewTask>();
/** Makes a category of this board where it is dropped. */
export const createGroupDrag = dragKind<Project>();
