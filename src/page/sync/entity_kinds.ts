import type { EntityKind, EntityRecord } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { CollectionDateReminder } from '../collection/date_reminder';
import { CollectionDependency } from '../collection/dependency';
import { CollectionDiscussion } from '../collection/discussion';
import { CollectionDiscussionMessage } from '../collection/discussion_message';
import type { Entities, ModelOf } from '../collection/entities';
import { CollectionExportJob } from '../collection/export_job';
import { CollectionFolder } from '../collection/folder';
import { CollectionFrog } from '../collection/frog';
import { CollectionGroup } from '../collection/group';
import { CollectionImportJob } from '../collection/import_job';
import { CollectionNotification } from '../collection/notification';
import { CollectionPaper } from '../collection/paper';
import { CollectionPaperItem } from '../collection/paper_item';
import { CollectionProject } from '../collection/project';
import { CollectionProjectBoard } from '../collection/project_board';
import { CollectionProjectBoardItem } from '../collection/project_board_item';
import { CollectionReminder } from '../collection/reminder';
import { CollectionTask } from '../collection/task';
import { CollectionTaskFeedItem } from '../collection/task_feed_item';
import { CollectionUser } from '../collection/user';
import { CollectionUserGroup } from '../collection/user_group';
import { CollectionUserTaskData } from '../collection/user_task_data';
import { CollectionVideoMeeting } from '../collection/video_meeting';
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
import type { HeldEntities } from './held_entities';

type ModelClass<K extends EntityKind> = new (attributes?: Partial<EntityRecord<K>>) => ModelOf<K>;

/** Every kind with the class of its collection and of its models. */
const classes: { [K in EntityKind]: [collection: new () => Entities[K], model: ModelClass<K>] } = {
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

/** Gives the entity manager the collections of all kinds. */
export function addAllCollections(entityManager: HeldEntities): void {
  for (const kind of Object.keys(classes) as EntityKind[]) addKind(entityManager, kind);
}

function addKind<K extends EntityKind>(entityManager: HeldEntities, kind: K): void {
  const [CollectionClass, ModelClass] = classes[kind];
  const collection = new CollectionClass();
  const modelClassFor = (attributes: Attributes): ModelClass<K> => {
    const own = collection instanceof CollectionPaperItem ? collection.getModelForType(attributes) : undefined;
    return (own ?? ModelClass) as ModelClass<K>;
  };
  entityManager.addCollection(kind, collection, (attributes) => {
    const Class = modelClassFor(attributes);
    return new Class(attributes as Partial<EntityRecord<K>>);
  });
}
