import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageData, ClientMessageType, MessageResult } from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import type { Emitter } from '../base/halvoran/emitter';
import type { User } from '../model/user';
import type { Needs } from '../sync/needs';
import type { CollectionDateReminder } from './date_reminder';
import type { CollectionDependency } from './dependency';
import type { CollectionDiscussion } from './discussion';
import type { CollectionDiscussionMessage } from './discussion_message';
import type { CollectionExportJob } from './export_job';
import type { CollectionFolder } from './folder';
import type { CollectionFrog } from './frog';
import type { CollectionGroup } from './group';
import type { CollectionImportJob } from './import_job';
import type { CollectionNotification } from './notification';
import type { CollectionPaper } from './paper';
import type { CollectionPaperItem } from './paper_item';
import type { CollectionProject } from './project';
import type { CollectionProjectBoard } from './project_board';
import type { CollectionProjectBoardItem } from './project_board_item';
import type { CollectionReminder } from './reminder';
import type { CollectionTask } from './task';
import type { CollectionTaskFeedItem } from './task_feed_item';
import type { CollectionUser } from './user';
import type { CollectionUserGroup } from './user_group';
import type { CollectionUserTaskData } from './user_task_data';
import type { CollectionVideoMeeting } from './video_meeting';

/** The collection that owns all loaded entities of each kind. */
export interface Entities {
  USER: CollectionUser;
  USER_GROUP: CollectionUserGroup;
  VIDEO_MEETING: CollectionVideoMeeting;
  PROJECT: CollectionProject;
  PAPER: CollectionPaper;
  PROJECT_BOARD: CollectionProjectBoard;
  DISCUSSION: CollectionDiscussion;
  DISCUSSION_MESSAGE: CollectionDiscussionMessage;
  GROUP: CollectionGroup;
  TASK: CollectionTask;
  NOTIFICATION: CollectionNotification;
  TASK_FEED_ITEM: CollectionTaskFeedItem;
  REMINDER: CollectionReminder;
  DATE_REMINDER: CollectionDateReminder;
  DEPENDENCY: CollectionDependency;
  USER_TASK_DATA: CollectionUserTaskData;
  PAPER_ITEM: CollectionPaperItem;
  IMPORT_JOB: CollectionImportJob;
  EXPORT_JOB: CollectionExportJob;
  FOLDER: CollectionFolder;
  PROJECT_BOARD_ITEM: CollectionProjectBoardItem;
  FROG: CollectionFrog;
}

export type ModelOf<K extends EntityKind> = Entities[K]['models'][number];
export type AnyEntity = ModelOf<EntityKind>;

interface Sending {
  /** Told to the service; true when not given. */
  sendToServer?: boolean;
  /** Written to the local store of its kind; true when not given. */
  persistToDb?: boolean;
  persistToDbCallback?: () => void;
  /** Hears how the service answered, refusals too, unless the program is started again before. */
  processedCallback?: (result: MessageResult) => void;
  /** Message and write wait until this batch is committed. */
  batchId?: string;
}

export interface AddEntityOptions<K extends EntityKind> extends Sending {
  entityType: K;
  attributes: Partial<ModelOf<K>['attributes']>;
  setPersisted?: boolean;
  populateCreatedByObject?: boolean;
}

export interface UpdateEntityOptions extends Sending {
  entity: AnyEntity;
  patches: readonly Patch[];
  /** An undo step; what is sent can be undone when not given. */
  undoable?: boolean;
  /** Without change events. */
  silent?: boolean;
}

export interface CustomMessage<T extends ClientMessageType> {
  messageType: T;
  data: ClientMessageData[T];
  processedCallback?: (result: MessageResult) => void;
  /** An entity's id that is stored with the message and not sent. */
  wantedFor?: string;
  /** The messages that it follows from: it counts only with them. */
  follows?: readonly string[];
}

/** What models, collections and rules need of the entity manager, which alone writes entities. */
export interface EntityStore {
  /** The signed-in user; none before sign-in. */
  readonly user: User | undefined;
  /** What screens show besides what is held. */
  readonly needs: Emitter<{ changed: [] }> & Pick<Needs, 'tasks' | 'branchesOf' | 'contentsOf' | 'isCutOff'>;
  getCollection<K extends EntityKind>(kind: K): Entities[K];
  addEntity<K extends EntityKind>(options: AddEntityOptions<K>): ModelOf<K>;
  updateEntity(options: UpdateEntityOptions): void;
  beginBatch(): string;
  /** Runs an edit of the batch. When it throws, the whole batch is taken back and the answer is false. */
  addBatchItemOrRollback(options: { batchId: string; addItem: () => unknown }): boolean;
  /** Answers the ids of its messages. */
  commitBatch(options: { batchId: string; persistToDbCallback?: () => void }): readonly string[];
  /** Everything between these two is one undo step. */
  beginCompoundUpdate(): void;
  endCompoundUpdate(): void;
  queueCustomMessage<T extends ClientMessageType>(message: CustomMessage<T>): void;
}
