import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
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

/** The files of a message go with the task that is made of it. */
export function copyAttachments(store: EntityStore, discussionMessageId: string | undefined, entity: Task): void {
  const message = store.getCollection('DISCUSSION_MESSAGE').get(discussionMessageId);
  message?.duplicateAttachments(store, (copies) => {
    const builder = new PatchBuilder();
    for (const copy of copies) builder.add('attachments', copy);
    if (copies.length) store.updateEntity({ entity, patches: builder.getPatches() });
  });
}

/** What the floating form needs of a dragged new task. */
export const formOptionsOf = (store: EntityStore, { name, discussionMessageId }: NewTask = {}) => ({
  value: name,
  successCallback: (task: Task): void => copyAttachments(store, discussionMessageId, task),
});
