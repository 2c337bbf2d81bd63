import type { EntityKind } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import type { AnswerOf, ServiceError, SyncRequest } from '../../shared/protocol/routes';
import type { AnyEntity } from '../collection/entities';

/** How every call of the service ends: never by an exception. Status 0 means that no answer came. */
export interface ApiResult<Body = unknown> {
  status: number;
  textStatus?: string;
  /** An error answer carries `error` in place of what was asked for. */
  body?: (Partial<Body> & { error?: ServiceError }) | null;
  aborted?: boolean;
}

export type Done<Body = unknown> = (result: ApiResult<Body>) => void;

/** A call that can be ended before its answer; it then completes with status 0. */
export interface RequestHandle {
  abort(): void;
}

/** What the sync engine asks of the main service client. */
export interface SyncApi {
  sync(body: SyncRequest, done: Done): RequestHandle;
  status(done: Done<{ status: string }>): unknown;
  getMessages(range: { start: number; end?: number }, done: Done<AnswerOf<'getMessages'>>): RequestHandle;
  getEntity(
    options: { entityType: EntityKind | 'ZOOM_MEETING'; entityId: string; skipDefaultErrorHandling?: boolean },
    done: Done<AnswerOf<'getEntity'>>,
  ): RequestHandle;
}

/** What the entity manager asks for besides. */
export interface ServedApi extends SyncApi {
  getTasksByIds(taskIds: string[], done: Done<AnswerOf<'getTasksByIds'>>): RequestHandle;
  getBranchesOfTasks(taskIds: string[], done: Done<AnswerOf<'getBranchesOfTasks'>>): RequestHandle;
}

/** What the entity manager asks of the service object; it hands the clients on as they are. */
export interface SyncService<Api extends ServedApi = ServedApi, Google = unknown, Auth = unknown, Evernote = unknown> {
  readonly api: Api;
  readonly google: Google;
  readonly auth: Auth;
  readonly evernote: Evernote;
  getClientId(): string;
}

/** What the entity manager tells the undo manager. */
export interface UndoRecorder {
  /** Called while the entity still holds its values from before the edit, and only for edits that can be applied. */
  addEdit(type: 'CREATE_ENTITY' | 'UPDATE_ENTITY', entity: AnyEntity, patches: readonly Patch[]): void;
  beginEdit(): void;
  endEdit(): void;
  isCompoundEdit(): boolean;
  clear(): void;
  /** The service told of a deletion: by this client's own message, or from elsewhere. */
  maybeUpdateUndoEntities(entityId: string, version: number | undefined, isRemote: boolean): void;
}
