/*
 * Ties each entity kind to its two classes and builds a model from a plain record. The table is
 * typed by kind, so a kind that is left out fails to compile. For most records the model class
 * comes straight from that table; a map item first asks one shared collection for a class that
 * fits its type, and takes the table's class when there is none. The models made here belong to no
 * collection yet: adding them is up to the caller.
 */
import type { EntityKind, EntityRecord } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { CollectionDateReminder } from './date_reminder';
import { CollectionDependency } from './dependency';
import { CollectionDiscussion } from './discussion';
import { CollectionDiscussionMessage } from './discussion_message';
import type { Entities, ModelOf } from './entities';
import { CollectionExportJob } from './export_job';
import { CollectionFolder } from './folder';
import { CollectionFrog } from './frog';
import { CollectionGroup } from './group';
import { CollectionImportJob } from './import_job';
import { CollectionNotification } from './notification';
import { CollectionPaper } from './paper';
import { CollectionPaperItem } from './paper_item';
import { CollectionProject } from './project';
import { CollectionProjectBoard } from './project_board';
import { CollectionProjectBoardItem } from './project_board_item';
import { CollectionReminder } from './reminder';
import { CollectionTask } from './task';
import { CollectionTaskFeedItem } from './task_feed_item';
import { CollectionUser } from './user';
import { CollectionUserGroup } from './user_group';
import { CollectionUserTaskData } from './user_task_data';
import { CollectionVideoMeeting } from './video_meeting';
import { DateReminder } from '../model/date_reminder';
import { Dependency } from '../model/dependency';
import { Discussion } from '../model/discussion';
import { DiscussionMessage } from '../model/discussion_message';
import { ExportJob } from '../model/export_job';
import { Folder } from '../model/folder';
import { Frog } from '../model/frog';
import { Group } from '../model/group';
import { ImportJob } from '../model/import_job';
import { Notification } from '../model/notification';
import { Paper } from '../model/paper';
import { PaperItem } from '../model/paper_item';
import { Project } from '../model/project';
import { ProjectBoard } from '../model/project_board';
import { ProjectBoardItem } from '../model/project_board_item';
import { Reminder } from '../model/reminder';
import { Task } from '../model/task';
import { TaskFeedItem } from '../model/task_feed_item';
import { User } from '../model/user';
import { UserGroup } from '../model/user_group';
import { UserTaskData } from '../model/user_task_data';
import { VideoMeeting } from '../model/video_meeting';

/**
 * One constructor shape for the models of all kinds, so that they can share a table. The record
 * may be partial or absent.
 */
type ModelClass<K extends EntityKind> = new (attributes?: Partial<EntityRecord<K>>) => ModelOf<K>;

/** Every kind with the class of its collection and of its models. */
export const entityClasses: { [K in EntityKind]: [collection: new () => Entities[K], model: ModelClass<K>] } = {
  GROUP: [CollectionGroup, Group],
  NOTIFICATION: [CollectionNotification, Notification],
  PROJECT: [CollectionProject, Project],
  DISCUSSION: [CollectionDiscussion, Discussion],
  DISCUSSION_MESSAGE: [CollectionDiscussionMessage, DiscussionMessage],
  TASK: [CollectionTask, Task],
  USER: [CollectionUser, User],
  USER_GROUP: [CollectionUserGroup, UserGroup],
  VIDEO_MEETING: [CollectionVideoMeeting, VideoMeeting],
  TASK_FEED_ITEM: [CollectionTaskFeedItem, TaskFeedItem],
  REMINDER: [CollectionReminder, Reminder],
  DATE_REMINDER: [CollectionDateReminder, DateReminder],
  DEPENDENCY: [CollectionDependency, Dependency],
  USER_TASK_DATA: [CollectionUserTaskData, UserTaskData],
  PAPER: [CollectionPaper, Paper],
  PAPER_ITEM: [CollectionPaperItem, PaperItem],
  IMPORT_JOB: [CollectionImportJob, ImportJob],
  EXPORT_JOB: [CollectionExportJob, ExportJob],
  FOLDER: [CollectionFolder, Folder],
  PROJECT_BOARD: [CollectionProjectBoard, ProjectBoard],
  PROJECT_BOARD_ITEM: [CollectionProjectBoardItem, ProjectBoardItem],
  FROG: [CollectionFrog, Frog],
};

/** The model of one record; the items of maps have a class for each of their types. */
export function makeEntity<K extends EntityKind>(kind: K, attributes: Attributes): ModelOf<K> {
  // For any kind but PAPER_ITEM the left side is false, and index 1 of the table gives the model
  // class: GROUP makes a Group. A PAPER_ITEM whose type has no class of its own ends up as a
  // PaperItem.
  const Class = (kind === 'PAPER_ITEM' && itemClasses.getModelForType(attributes)) || entityClasses[kind][1];
  // The casts only tell the compiler that class and record belong to K. Nothing compares them
  // here, so the caller has to pair the kind with a record of that kind.
  return new (Class as ModelClass<K>)(attributes as Partial<EntityRecord<K>>);
}

/**
 * Stays empty, as it serves only to look up item classes. It is built while the module loads,
 * after the table, so makeEntity can't be called for a map item before loading has finished.
 */
const itemClasses = new CollectionPaperItem();
