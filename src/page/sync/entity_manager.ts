import { changesBoard } from '../../shared/derive/board';
import { isDeletion } from '../../shared/derive/deletion';
import { peopleOfTask } from '../../shared/derive/task_people';
import { withoutSurplusSigns } from '../../shared/joining_signs';
import type { EntityKind } from '../../shared/protocol/kinds';
import type {
  ClientMessageRecord,
  ClientMessageType,
  MessageResult,
  ServerMessageRecord,
} from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import type {
  AddEntityOptions,
  AnyEntity,
  CustomMessage,
  EntityStore,
  ModelOf,
  UpdateEntityOptions,
} from '../collection/entities';
import type { Discussion } from '../model/discussion';
import { boardOf } from '../model/board_of';
import { Folder } from '../model/folder';
import type { Paper } from '../model/paper';
import type { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import type { Task } from '../model/task';
import type { User } from '../model/user';
import { CascadeRemoval } from './cascade_removal';
import { checkPatches, EntityEdits } from './entity_edits';
import { Message } from './message';
import { OwnMessages } from './own_messages';
import { runSafely } from './run_safely';
import { type EntityManagerOptions, ServedEntities } from './served_entities';
import { type Outcome, ServerChanges } from './server_changes';
import type { SyncService } from './service_types';
import { DocStore } from './storage/doc_store';
import { UndoManager } from './undo_manager';

/** An edit that the service did not take, with its answer. */
export interface RefusedEdit {
  readonly message: ClientMessageRecord;
  readonly result: MessageResult;
}

type NewEntity<K extends EntityKind> = Pick<
  AddEntityOptions<K>,
  'entityType' | 'attributes' | 'populateCreatedByObject'
>;

/** The service lets others in between two messages. */
const placesAtOnce = 1000;

const undoableKinds: readonly EntityKind[] = ['PAPER_ITEM', 'PAPER', 'PROJECT_BOARD_ITEM'];

/** Owns every entity in memory, and is the one place through which entities are created and changed. */
export class EntityManager<S extends SyncService = SyncService> extends ServedEntities<S> implements EntityStore {
  static readonly BatchItemTypes = { ADD: 'ADD', UPDATE: 'UPDATE' } as const;

  user: User | undefined;
  readonly undoManager = new UndoManager({ entityManager: this });
  /** The whiteboard on screen. */
  currentProjectBoardId: string | undefined;
  /** Hears of edits that the service has not taken. Whoever waits for a result tells of it by themselves. */
  onRefused: (edits: readonly RefusedEdit[]) => void = () => undefined;
  /** Notebooks of the note service, kept by the task screens. */
  evernote: unknown;
  readonly #edits: EntityEdits;
  readonly #ownMessages: OwnMessages;
  readonly #serverChanges: ServerChanges;
  readonly #cascades = new CascadeRemoval(this, (id) => this.core.records.confirmedOf('PAPER_ITEM', id));

  constructor(options: EntityManagerOptions<S>) {
    super(options);
    const clientId = (): string => this.service.getClientId();
    this.#edits = new EntityEdits(this.core, clientId);
    this.#ownMessages = new OwnMessages(this.core, this);
    this.#serverChanges = new ServerChanges(this.core, {
      clientId,
      hasKind: (kind) => this.hasCollection(kind),
      userId: () => this.user?.id,
      undo: () => this.undoManager,
    });
    this.core.records.onGone = (entity) => {
      this.core.context.withinLoad(() => this.#cascades.clearAwayAfter(entity));
    };
    this.core.outbound.onRefused = (results) => this.finishMessages(results);
  }

  // Edits

  addEntity<K extends EntityKind>(options: AddEntityOptions<K>): ModelOf<K> {
    const { entityType, sendToServer = true, setPersisted, ...sending } = options;
    if (sendToServer) this.#edits.requireSender();
    const made = this.#make(options);
    const held = this.find(entityType, made.id);
    const model = held ?? made;
    if (setPersisted === true) model.setPersisted(true);
    if (sendToServer && 'createdByClient' in model) model.createdByClient = true;
    if (sendToServer) this.maybeUndoableEdit('CREATE_ENTITY', model);
    this.#edits.create({ ...sending, kind: entityType, model, isHeld: held !== undefined, sendToServer });
    if (sendToServer) this.#stampHomeOf(model);
    return this.find(entityType, made.id) ?? model;
  }

  updateEntity(options: UpdateEntityOptions): AnyEntity {
    const { entity, sendToServer = true, undoable = sendToServer, ...sending } = options;
    // Pasted or read from a file: the service would refuse it.
    const patches = withoutSurplusSigns(options.patches);
    const kind = entity.getEntityType();
    if (sendToServer) this.#edits.requireSender();
    checkPatches(entity, patches);
    const isDraft = this.#edits.isDraft(entity);
    if (undoable && !isDraft) this.maybeUndoableEdit('UPDATE_ENTITY', entity, patches);
    this.#edits.change({ ...sending, kind, entity, patches, sendToServer });
    if (sendToServer && !isDraft && changesBoard(patches)) this.#stampHomeOf(entity);
    return entity;
  }

  /** Whether what changes now follows from an edit of this client, not from what the service tells. */
  get isWithinOwnEdit(): boolean {
    return this.core.context.owner !== undefined;
  }

  /** Offers an edit to the undo manager while the entity still holds its old values. */
  maybeUndoableEdit(
    editType: 'CREATE_ENTITY' | 'UPDATE_ENTITY',
    entity: AnyEntity,
    patches: readonly Patch[] = [],
  ): void {
    if (undoableKinds.includes(entity.getEntityType())) this.undoManager.addEdit(editType, entity, patches);
  }

  /** What the message changes on the items of a map is shown at once, and belongs to the message. */
  queueCustomMessage<T extends ClientMessageType>(custom: CustomMessage<T>): void {
    const { messageType, data, processedCallback, wantedFor, follows } = custom;
    this.#edits.requireSender();
    const places: unknown = 'paperItems' in data ? data.paperItems : undefined;
    if (Array.isArray(places) && places.length > placesAtOnce) {
      for (let start = 0; start < places.length; start += placesAtOnce) {
        this.queueCustomMessage({
          ...custom,
          data: { ...data, paperItems: places.slice(start, start + placesAtOnce) },
        });
      }
      return;
    }
    const message = Message.BuildBaseMessage(this.service.getClientId(), messageType, data) as ClientMessageRecord;
    Object.assign(message, { ...(wantedFor && { wantedFor }), ...(follows?.length && { follows }) });
    this.#edits.queue(message, processedCallback, () => this.#ownMessages.showForwarded(message, false));
  }

  /** Shows an entity that is neither stored nor sent until `keepDraft` makes an ordinary one of it. */
  addDraft<K extends EntityKind>(options: NewEntity<K>): ModelOf<K> {
    const model = this.#make(options);
    this.#edits.addDraft(options.entityType, model);
    return model;
  }

  keepDraft(
    entity: AnyEntity,
    options: { processedCallback?: (result: MessageResult) => void; batchId?: string } = {},
  ): void {
    if (!this.#edits.isDraft(entity)) return;
    this.#edits.requireSender();
    this.maybeUndoableEdit('CREATE_ENTITY', entity);
    this.#edits.keepDraft(entity.getEntityType(), entity, options);
    this.#stampHomeOf(entity);
  }

  /** The draft vanishes without a trace. */
  dropDraft(entity: AnyEntity): void {
    this.#edits.dropDraft(entity);
  }

  beginBatch(): string {
    return this.#edits.beginBatch();
  }

  addBatchItemOrRollback({ batchId, addItem }: { batchId: string; addItem: () => unknown }): boolean {
    try {
      addItem();
      return true;
    } catch (error) {
      console.error('EM: an edit of a batch failed', error);
      this.rollbackBatch(batchId);
      return false;
    }
  }

  commitBatch({
    batchId,
    persistToDbCallback,
  }: {
    batchId: string;
    persistToDbCallback?: () => void;
  }): readonly string[] {
    return this.#edits.commitBatch(batchId, persistToDbCallback);
  }

  rollbackBatch(batchId: string): void {
    if (this.#edits.rollbackBatch(batchId) && this.undoManager.isCompoundEdit()) this.undoManager.clear();
  }

  beginCompoundUpdate(): void {
    this.undoManager.beginEdit();
  }

  endCompoundUpdate(): void {
    this.undoManager.endEdit();
  }

  /** Makes one undo step of all that `run` does, also when it throws. */
  compound<T>(run: () => T): T {
    this.beginCompoundUpdate();
    try {
      return run();
    } finally {
      this.endCompoundUpdate();
    }
  }

  maybeUpdateUndoEntities(entityId: string, version: number | undefined, isRemote: boolean): void {
    this.undoManager.maybeUpdateUndoEntities(entityId, version, isRemote);
  }

  // What the service tells

  /** Applies a message of the service; the outcome says what must be done before the next may be taken. */
  applyServerMessage(message: Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>): Outcome {
    const outcome = this.#serverChanges.apply(message);
    const isOutOfSight = message.type === 'DELETE_ENTITY' && outcome.kind !== 'reload';
    if (isOutOfSight && message.data.type === 'TASK') this.removeBesideTask(message.data.id);
    return outcome;
  }

  /** The service has done or refused these messages. What came of them has been applied before. */
  finishMessages(results: readonly MessageResult[]): void {
    const { outbound, databases, context, records } = this.core;
    const known = results.filter(({ messageId }) => outbound.getMessage(messageId));
    if (!known.length) return;
    const ids = known.map(({ messageId }) => messageId);
    const callbacks = known.map((result) => [outbound.getMessageProcessedCallback(result.messageId), result] as const);
    const refused = known.flatMap((result): RefusedEdit[] => {
      const message = result.status < 300 ? null : outbound.getMessage(result.messageId);
      // Whoever sends a message of its own and asks for the answer tells of it.
      const isTold = message?.type !== 'UPDATE_ENTITY' && outbound.getMessageProcessedCallback(result.messageId);
      return message && !isTold ? [{ message, result }] : [];
    });
    // What goes with a deletion the service tells by itself; of what a person no longer sees it says nothing.
    const accepted = known.filter(({ status }) => status < 300).map(({ messageId }) => outbound.getMessage(messageId));
    const hiding = accepted.flatMap((message) => (message && !deletedBy(message) ? message._id : []));
    const isRefused = ({ status }: MessageResult): boolean => status >= 300;
    const refusedIds = known.filter(isRefused).map(({ messageId }) => messageId);
    const hidden = context.withinResult(() => records.finish(ids, new Set(hiding), new Set(refusedIds)));
    for (const { kind, id } of hidden) databases.write(kind, [id]);
    for (const deleted of accepted.map((message) => message && deletedBy(message))) {
      // An undo may have brought it back already.
      if (deleted && !this.find(deleted.type, deleted.id)) this.removeContents(deleted.type, deleted.id);
    }
    for (const { type, id } of ids.flatMap((messageId) => outbound.getMessage(messageId)?.followUps ?? [])) {
      this.removeHomeless(type, id);
    }
    for (const message of accepted) this.#letGo(message);
    // The entities first: a message that has left the disk before its change stands there would be lost.
    outbound.removeMessages(ids, databases.written());
    for (const [callback, result] of callbacks) runSafely(() => callback?.(result));
    if (refused.length) runSafely(() => this.onRefused(refused));
  }

  /** After the person saw only their own there: an edit from that time must not take the others away once it is answered. */
  showTasksOf(project: Project): void {
    this.core.context.withinResult(() => this.core.records.showTasksOf(project.id));
  }

  /** Puts the stored messages without a result on top again, as they were before a restart. */
  showQueuedMessages(): void {
    const { outbound } = this.core;
    if (outbound.user) this.#ownMessages.showAll(outbound.getUnansweredMessagesForUser(outbound.user.id));
  }

  /**
   * Ends a run of server messages on disk: the changed entities, then the answered messages, then the number of the last message
   * taken. Whatever moment a crash comes at, the next start misses nothing.
   */
  async saveRun(sequenceNumber: number, id?: string): Promise<void> {
    DocStore.setDbUpdateInProgress();
    try {
      await this.core.databases.written();
      await this.core.outbound.written();
      await Promise.all([
        DocStore.set('sequenceNumber', sequenceNumber),
        id !== undefined && DocStore.set('lastMessage', { number: sequenceNumber, id }),
      ]);
    } finally {
      DocStore.unsetDbUpdateInProgress();
    }
  }

  countUnsafeEdits(): number {
    return this.core.outbound.countUnsafeMessages();
  }

  // Removal

  /** Takes entities away on this client. If that follows from an own edit, they come back should it be refused. */
  removeEntities(kind: EntityKind, ids: readonly string[], callback?: () => void): void {
    this.#edits.remove(kind, ids, callback);
  }

  removeProjectBoardRelatedEntities(projectBoard: ProjectBoard): void {
    this.#cascades.removeProjectBoardRelatedEntities(projectBoard);
  }

  removeProjectRelatedEntities(project: Project): void {
    this.#cascades.removeProjectRelatedEntities(project);
  }

  updateLinkedEntityTasks(project: Project): void {
    this.#cascades.updateLinkedEntityTasks(project);
  }

  removePaperRelatedEntities(paper: Paper): void {
    this.#cascades.removePaperRelatedEntities(paper);
  }

  removeDiscussionRelatedEntities(discussion: Discussion): void {
    this.#cascades.removeDiscussionRelatedEntities(discussion);
  }

  removeTaskRelatedEntities(tasks: { task?: Task; taskIds?: readonly string[] }, done?: () => void): void {
    this.#cascades.removeTaskRelatedEntities(tasks, done);
  }

  /** Of a task on no board that the person has given away by themselves the service tells nothing more. */
  #letGo(message: ClientMessageRecord | null): void {
    if (message?.type !== 'UPDATE_ENTITY' || message.data.type !== 'TASK') return;
    const task = this.find('TASK', message.data.id);
    if (!task || !this.user || task.get('projectId') || peopleOfTask(task.attributes).includes(this.user.id)) return;
    this.removeEntities('TASK', [task.id]);
  }

  /** Whatever is sent changes the board or folder in which it stands. The service notes that on its side, too. */
  #stampHomeOf(entity: AnyEntity): void {
    const home = entity instanceof Folder ? entity : boardOf(this, entity);
    if (home && !home.isDeleted()) home.updateLocalLastUpdatedValues(this);
  }

  #make<K extends EntityKind>({ entityType, attributes, populateCreatedByObject }: NewEntity<K>): ModelOf<K> {
    const createdByObject = populateCreatedByObject && this.#creatorOf(attributes);
    return this.attributesToModel({
      entityType,
      attributes: { ...attributes, ...(createdByObject && { createdByObject }) },
    });
  }

  #creatorOf(attributes: object): object | undefined {
    const createdBy = 'createdBy' in attributes && attributes.createdBy;
    const user = typeof createdBy === 'string' ? this.find('USER', createdBy) : undefined;
    if (!user) return undefined;
    const { avatarUrl, avatarPalette } = user.attributes;
    return { _id: user.id, fullname: user.getDisplayName(), avatarUrl, avatarPalette };
  }
}

/** The entity that the message deletes. */
function deletedBy(message: ClientMessageRecord): { type: EntityKind; id: string } | undefined {
  if (message.type !== 'UPDATE_ENTITY') return undefined;
  return isDeletion(message.data.patches) ? message.data : undefined;
}
