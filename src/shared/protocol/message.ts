import type { Point } from './fields/entries';
import type { PaperItemFields } from './fields/paper_item';
import type { EntityKind } from './kinds';
import type { Patch } from './patch';

export interface MemberInvite {
  _id: string;
  /** Absent for somebody who is not yet known. */
  userId?: string | null;
  email?: string;
  fullname?: string;
  permissionGroup?: string;
}

export interface BranchPosition {
  paperItemId: string;
  relative: Point;
  /** Where the branch stood: the new place gives way to whoever has moved it since. Former clients don't say it. */
  from?: Point | null;
}

export interface BranchLayout {
  paperItemId: string;
  from?: Point | null;
  relative: Point | null;
  controlPoints: Point[] | null;
  coverImage?: { position?: Point | null; rotation?: number | null };
}

/** How tasks come to another board. */
export interface TaskImport {
  destinationProjectId: string;
  includeCompletedTasks?: boolean;
  /** They are nobody's, whatever the person's setting says. */
  assignToNobody?: boolean;
}

/** What each type of message carries when a client sends it. */
export interface ClientMessageData {
  CREATE_ENTITY: { type: EntityKind; attributes: Record<string, unknown>; version: number };
  /** A deletion names what its author saw go `along`. All of it goes when nothing is named, as by former clients. */
  UPDATE_ENTITY: { type: EntityKind; id: string; patches: Patch[]; along?: string[] };
  ADD_PROJECT_MEMBERS: { projectId: string; members: MemberInvite[]; assignToTaskId?: string };
  ADD_PAPER_MEMBERS: { paperId: string; members: MemberInvite[] };
  ADD_PROJECT_BOARD_MEMBERS: { projectBoardId: string; members: MemberInvite[] };
  ADD_DISCUSSION_MEMBERS: { discussionId: string; members: Partial<MemberInvite>[] };
  ADD_CONTACTS: { emails: string[]; assignToTaskId?: string };
  CONVERT_TASK_TO_GROUP: { taskId: string };
  DUPLICATE_TASK: { taskId: string; projectId?: string; groupId?: string };
  IMPORT_PROJECT_INTO_PROJECT: TaskImport & { sourceProjectId: string };
  IMPORT_TEMPLATE_INTO_PROJECT: TaskImport & { templateProjectId: string };
  IMPORT_PAPER_INTO_PAPER: { destinationPaperId: string; sourcePaperId: string };
  IMPORT_TEMPLATE_INTO_PAPER: { destinationPaperId: string; templatePaperId: string };
  IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD: { destinationProjectBoardId: string; sourceProjectBoardId: string };
  IMPORT_TEMPLATE_INTO_PROJECT_BOARD: { destinationProjectBoardId: string; templateProjectBoardId: string };
  IMPORT_TAVORELL_INTO_PROJECT: { tavorellDataId: string; destinationProjectId: string };
  DISMISS_ALL_NOTIFICATIONS: { timestamp: string };
  CASCADE_STYLES: { paperItemId: string };
  SYNC_POSITIONS: { paperId: string; paperItems: BranchPosition[] };
  UPDATE_LAYOUT: { paperId: string; paperItems: BranchLayout[] };
  UPDATE_IMPORTANCE: {
    paperId: string;
    paperItemAId: string;
    paperItemAImportance: number;
    paperItemBId: string;
    paperItemBImportance: number;
  };
  UPDATE_USER_LANGUAGE: { language: string };
  AI: { prompt: string; generationType: string; entityId: string; quantity: number };
  MOVE_TASK: Record<string, unknown>;
  RETRIEVE_CONTACT_TASKS: Record<string, unknown>;
  PASTE_PAPERITEMS: Record<string, unknown>;
  /** Calls members of a board to follow its live share. */
  INVITE_TO_PRESENTATION: { entityType: 'PROJECT' | 'PAPER' | 'PROJECT_BOARD'; entityId: string; userIds: string[] };
}

/** How the service answered one message of a client. */
export interface MessageResult {
  messageId: string;
  /** 200 when it was done. */
  status: number;
  error?: { code?: string; reasonCode?: string };
}

/** Four types that the service hands on as they were sent, with the new version of every item that they changed. */
export type ForwardedType = 'SYNC_POSITIONS' | 'UPDATE_LAYOUT' | 'UPDATE_IMPORTANCE' | 'CASCADE_STYLES';

/** What the service has worked out, since a client may hold only a part of the map, or a newer state of it. */
interface WorkedOut {
  SYNC_POSITIONS: unknown;
  UPDATE_LAYOUT: unknown;
  /** The importance of every changed item. */
  UPDATE_IMPORTANCE: { importances: Record<string, number> };
  /** What every changed item takes over. */
  CASCADE_STYLES: { style: Partial<PaperItemFields> };
}

export type ServerMessageData = {
  CREATE_ENTITY: { type: EntityKind; attributes: Record<string, unknown>; version: number };
  /** Without a version the patches count as they are and the entity's version stays. */
  UPDATE_ENTITY: { type: EntityKind; id: string; patches: Patch[]; version?: number };
  DELETE_ENTITY: { type: EntityKind; id: string; version?: number };
  RELOAD_ENTITY: { type: EntityKind; id: string };
  SYNC_RESULTS: { results: MessageResult[] };
} & { [K in ForwardedType]: ClientMessageData[K] & { versions: Record<string, number> } & WorkedOut[K] };

export type ClientMessageType = keyof ClientMessageData;
export type ServerMessageType = keyof ServerMessageData;
export type MessageType = ClientMessageType | ServerMessageType;

interface MessageBase {
  _id: string;
  timestamp: string;
}

/** What a client queues, stores and sends. */
export type ClientMessageRecord<K extends ClientMessageType = ClientMessageType> = {
  [T in K]: MessageBase & {
    type: T;
    clientId: string;
    data: ClientMessageData[T];
    /** The messages before it that it follows from: if one of them was refused, so is this one. */
    follows?: readonly string[];
  };
}[K];

/** What the service tells, numbered for each user without gaps. */
export type ServerMessageRecord<K extends ServerMessageType = ServerMessageType> = {
  [T in K]: MessageBase & {
    type: T;
    sequenceNumber: number;
    clientId?: string;
    /** Who acted. */
    userId?: string;
    data: ServerMessageData[T];
  };
}[K];

/** The notice of a message too large for the stream; it is fetched whole. */
export interface PartialServerMessage extends MessageBase {
  type: ServerMessageType;
  sequenceNumber: number;
  partial: true;
}

export const clientMessageTypes = [
  'CREATE_ENTITY',
  'UPDATE_ENTITY',
  'ADD_PROJECT_MEMBERS',
  'ADD_PAPER_MEMBERS',
  'ADD_DISCUSSION_MEMBERS',
  'ADD_PROJECT_BOARD_MEMBERS',
  'CONVERT_TASK_TO_GROUP',
  'MOVE_TASK',
  'DUPLICATE_TASK',
  'IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD',
  'IMPORT_PROJECT_INTO_PROJECT',
  'IMPORT_PAPER_INTO_PAPER',
  'IMPORT_TEMPLATE_INTO_PROJECT_BOARD',
  'IMPORT_TEMPLATE_INTO_PROJECT',
  'IMPORT_TEMPLATE_INTO_PAPER',
  'IMPORT_TAVORELL_INTO_PROJECT',
  'DISMISS_ALL_NOTIFICATIONS',
  'ADD_CONTACTS',
  'RETRIEVE_CONTACT_TASKS',
  'CASCADE_STYLES',
  'SYNC_POSITIONS',
  'UPDATE_IMPORTANCE',
  'UPDATE_USER_LANGUAGE',
  'PASTE_PAPERITEMS',
  'INVITE_TO_PRESENTATION',
  'UPDATE_LAYOUT',
  'AI',
] as const satisfies readonly ClientMessageType[];

export const serverMessageTypes = [
  'CREATE_ENTITY',
  'UPDATE_ENTITY',
  'DELETE_ENTITY',
  'SYNC_RESULTS',
  'RELOAD_ENTITY',
  'SYNC_POSITIONS',
  'UPDATE_LAYOUT',
  'UPDATE_IMPORTANCE',
  'CASCADE_STYLES',
] as const satisfies readonly ServerMessageType[];

/** Every message type by its name. */
export const messageTypes = Object.fromEntries(
  [...clientMessageTypes, ...serverMessageTypes].map((type) => [type, type]),
) as { [K in MessageType]: K };
