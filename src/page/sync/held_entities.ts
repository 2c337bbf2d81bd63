import { type EntityKind, entityKinds, payloadKeys } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { mended } from '../../shared/protocol/shapes';
import type { AnyEntity, Entities, ModelOf } from '../collection/entities';
import type { Discussion } from '../model/discussion';
import type { Paper } from '../model/paper';
import type { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import { EditContext } from './edit_context';
import type { EntityCore } from './entity_core';
import { EntityLoading, type LoadOptions } from './entity_loading';
import { EntityRecords } from './entity_records';
import { LoadedMarks } from './loaded_marks';
import type { OutboundMessageManager } from './outbound_message_manager';
import { RecordDatabases } from './record_databases';
import { runAfter } from './run_after';
import { DocStore } from './storage/doc_store';
import type { LocalStore } from './storage/local_store';
import { storedForm } from './stored_form';

const boardKinds = ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const;
const openedKinds = [...boardKinds, 'DISCUSSION'] as const;
type BoardKind = (typeof boardKinds)[number];
type OpenedKind = (typeof openedKinds)[number];
const loadedKeys = {
  PROJECT: 'loadedProjectIds',
  PAPER: 'loadedPaperIds',
  PROJECT_BOARD: 'loadedProjectBoardIds',
} as const;
const itemKinds = { PROJECT: 'TASK', PAPER: 'PAPER_ITEM', PROJECT_BOARD: 'PROJECT_BOARD_ITEM' } as const;

/** The collections with their local databases, and which boards and chats they hold in full. */
export class HeldEntities {
  /** Hears that some of what was stored can't be read, when the rest is in use already. */
  onLoss: () => void = () => undefined;
  protected readonly core: EntityCore;
  protected readonly loading: EntityLoading;
  readonly #collections = new Map<EntityKind, unknown>();
  readonly #makers = new Map<EntityKind, (attributes: Attributes) => AnyEntity>();
  readonly #marks = new LoadedMarks(DocStore, () => this.core.databases.written());
  /**
   * What was opened on this machine, and stays here from then on. After a loss, and while everything is loaded anew, its contents are
   * still to come.
   */
  readonly #opened: Readonly<Record<OpenedKind, Set<string>>> = {
    PROJECT: new Set(),
    PAPER: new Set(),
    PROJECT_BOARD: new Set(),
    DISCUSSION: new Set(),
  };

  constructor(outbound: OutboundMessageManager, storeOf?: (kind: EntityKind) => LocalStore) {
    const records = new EntityRecords();
    const databases = new RecordDatabases<EntityKind>({
      recordOf: (kind, id) => storedForm(kind, records.storedRecord(kind, id)),
      marks: DocStore,
      onFailure: () => DocStore.set('fullLoadNeeded', true),
      ...(storeOf && { storeOf }),
    });
    const context = new EditContext();
    this.core = { records, databases, outbound, context, noteAnswer: (number) => noteAnswer(context, number) };
    this.loading = new EntityLoading(
      this.core,
      () => this.getCollectionKeys(),
      () => this.onLoss(),
    );
  }

  addCollection<K extends EntityKind>(
    entityType: K,
    collection: Entities[K],
    make: (attributes: Attributes) => ModelOf<K>,
  ): void {
    if (this.hasCollection(entityType)) {
      throw new Error(`Collection entityType=${entityType} already resgistered`);
    }
    this.#collections.set(entityType, collection);
    // Older versions and other services have let in values that would take a whole screen away.
    const makeSound = (attributes: Attributes): ModelOf<K> => make(mended(entityType, attributes));
    this.#makers.set(entityType, makeSound);
    this.core.records.addKind(entityType, { collection, make: makeSound });
  }

  hasCollection(entityType: EntityKind): boolean {
    return this.#collections.has(entityType);
  }

  getCollection<K extends EntityKind>(entityType: K): Entities[K] {
    // `addCollection` has put the collection of this kind here.
    return this.#collections.get(entityType) as Entities[K];
  }

  getCollectionKeys(): EntityKind[] {
    return [...this.#collections.keys()];
  }

  attributesToModel<K extends EntityKind>(options: { entityType: K; attributes: object }): ModelOf<K> {
    const make = this.#makers.get(options.entityType);
    if (!make) throw new Error(`There is no collection for entityType=${options.entityType}`);
    return make({ ...options.attributes }) as ModelOf<K>;
  }

  getEntityMappings(): { entityType: EntityKind; singular: string; plural: string }[] {
    return Object.entries(payloadKeys).map(([entityType, { one, many }]) => ({
      entityType: entityType as EntityKind,
      singular: one,
      plural: many,
    }));
  }

  mapEntityTypeToPlural(entityType: string): string {
    const mapping = this.getEntityMappings().find((entry) => entry.entityType === entityType);
    if (!mapping) throw new Error(`enable to find entityType=${entityType} in mapping`);
    return mapping.plural;
  }

  /** Rejects when a database can't be opened; calling it again tries again. */
  async setupDatabases(): Promise<void> {
    const { databases } = this.core;
    const kinds = this.getCollectionKeys();
    try {
      await databases.load(kinds);
    } catch (error) {
      console.error('EM: unable to open a database', error);
      await DocStore.set('fullLoadNeeded', true);
      // A damaged one has begun anew by now.
      await databases.load(kinds);
    }
    const before = await DocStore.get('openedBefore');
    for (const kind of openedKinds) {
      const marked = await (kind === 'DISCUSSION' ? this.#marks.chatIds() : this.#marks.idsOf(loadedKeys[kind]));
      for (const id of [...marked, ...(before?.[kind] ?? [])]) this.#opened[kind].add(id);
    }
  }

  /** Some of what was stored could not be read, and the service has not been asked for it yet. */
  get lacksRecords(): boolean {
    return this.core.databases.hasLosses;
  }

  get databaseNames(): EntityKind[] {
    return this.core.databases.names;
  }

  /** Whoever was not asked to do this copies first what the service may lack (`copyStoresAside`). */
  async emptyEntityDatabases(): Promise<void> {
    console.log('EM: emptying entity databases');
    await Promise.all([...this.databaseNames.map((kind) => this.core.databases.empty(kind)), this.#marks.clearAll()]);
  }

  /** Before everything is loaded anew: however that ends, what was opened here belongs here, and nothing that has gone since. */
  keepOpened(): void {
    const lists = openedKinds.map((kind): [string, string[]] => [kind, this.idsHeldInFull(kind)]);
    void DocStore.set('openedBefore', Object.fromEntries(lists));
  }

  /** What is still changed here stays in memory: the stores are there for whoever comes next. */
  closeDatabases(): void {
    this.core.databases.close();
    this.core.outbound.closeDatabase();
  }

  /** Whether the task has gone since an answer with this number, which was taken without it. */
  hasGoneSince(answeredAt: number, taskId: string): boolean {
    return this.core.context.passedOver.hasGone(taskId, answeredAt);
  }

  /** Adds what is not held yet; only messages of the service change what is. */
  loadEntities(options: LoadOptions): void {
    this.loading.load(options);
  }

  /** Makes the collections hold exactly what the payload does; the databases must have been emptied before. */
  updateEntities(options: LoadOptions): void {
    for (const kind of boardKinds) {
      for (const board of this.getCollection(kind)?.models ?? []) board.loaded = false;
    }
    for (const discussion of this.getCollection('DISCUSSION')?.models ?? []) discussion.tasksLoaded = false;
    this.loading.replace(options);
    for (const kind of openedKinds) {
      for (const id of this.#opened[kind]) if (!this.getCollection(kind)?.get(id)) this.#forget(kind, id);
    }
  }

  /** Spares `loadEntitiesFromDatabase` the wait for the stores. */
  readDatabasesAhead(): void {
    for (const kind of entityKinds) this.core.databases.readAhead(kind);
  }

  /** Once everything that was stored is at hand. Whoever asks for it before gets it, too, but holds up the page meanwhile. */
  whenWhole({ isUrgent = false } = {}): Promise<void> {
    if (isUrgent) this.loading.hurry();
    return this.loading.whole;
  }

  /** Fills the collections from the databases and marks again what is held in full. */
  async loadEntitiesFromDatabase(): Promise<void> {
    this.core.context.aheadUntil = (await DocStore.get('newestAnswer')) ?? 0;
    await this.loading.loadFromDatabases();
    for (const kind of boardKinds) {
      if (this.core.databases.lossOf(itemKinds[kind])) continue;
      for (const id of await this.#marks.idsOf(loadedKeys[kind])) markLoaded(this.getCollection(kind)?.get(id));
    }
    for (const id of await this.#marks.idsOf('discussionIdsWithLoadedTasks')) {
      const discussion = this.getCollection('DISCUSSION')?.get(id);
      if (discussion) discussion.tasksLoaded = true;
    }
  }

  /** The boards whose contents belong here, whatever has become of them, and the chats with what was written last. */
  idsHeldInFull(kind: OpenedKind): string[] {
    return [...this.#opened[kind]];
  }

  /** The boards that were opened here and whose contents have not come back yet. */
  get missingBoards(): { kind: BoardKind; id: string }[] {
    return boardKinds.flatMap((kind) =>
      this.idsHeldInFull(kind).flatMap((id) =>
        this.getCollection(kind).get(id)?.loaded === false ? { kind, id } : [],
      ),
    );
  }

  /** Once everything that was changed until now is on disk. */
  async whenWritten(): Promise<void> {
    await Promise.all([this.core.databases.written(), this.core.outbound.written()]);
  }

  /** Once what is held in full now is known to the next start. */
  whenMarked(): Promise<void> {
    return this.#marks.written();
  }

  /** The number of local writes in progress; the callback runs when all have ended, if they haven't. */
  getDbUpdatesInProgress(callback: () => void): number {
    return DocStore.getDbUpdatesInProgress(callback);
  }

  setBoardLoaded(kind: BoardKind, board: ModelOf<BoardKind>, isPersisted: boolean, done?: () => void): void {
    console.log('EM: board loaded', kind, board.id);
    board.loaded = true;
    this.#opened[kind].add(board.id);
    this.#mark(loadedKeys[kind], board.id, isPersisted, done);
  }

  setProjectLoaded(project: Project, isPersisted: boolean, done?: () => void): void {
    this.setBoardLoaded('PROJECT', project, isPersisted, done);
  }

  setPaperLoaded(paper: Paper, isPersisted: boolean, done?: () => void): void {
    this.setBoardLoaded('PAPER', paper, isPersisted, done);
  }

  setProjectBoardLoaded(projectBoard: ProjectBoard, isPersisted: boolean, done?: () => void): void {
    this.setBoardLoaded('PROJECT_BOARD', projectBoard, isPersisted, done);
  }

  /** The chat's messages are held from this time on. */
  setDiscussionLoaded(discussion: Discussion, heldFrom: string, isPersisted: boolean, done?: () => void): void {
    console.log('EM: setDiscussionLoaded', discussion.id, heldFrom);
    discussion.lastDiscussionMessageCreatedAt = heldFrom;
    this.#opened.DISCUSSION.add(discussion.id);
    if (isPersisted) this.#marks.setDate(discussion, heldFrom, done);
    else done?.();
  }

  setDiscussionTasksLoaded(discussion: Discussion, isPersisted: boolean, done?: () => void): void {
    console.log('EM: setDiscussionTasksLoaded', discussion.id);
    discussion.tasksLoaded = true;
    this.#mark('discussionIdsWithLoadedTasks', discussion.id, isPersisted, done);
  }

  setProjectNotLoaded(projectId: string): void {
    console.log('EM: setProjectNotLoaded', projectId);
    this.#forget('PROJECT', projectId);
  }

  setPaperNotLoaded(paperId: string): void {
    console.log('EM: setPaperNotLoaded', paperId);
    this.#forget('PAPER', paperId);
  }

  setProjectBoardNotLoaded(projectBoardId: string): void {
    console.log('EM: setProjectBoardNotLoaded', projectBoardId);
    this.#forget('PROJECT_BOARD', projectBoardId);
  }

  setDiscussionNotLoaded(discussionId: string): void {
    console.log('EM: setDiscussionNotLoaded', discussionId);
    this.#forget('DISCUSSION', discussionId);
  }

  setDiscussionTasksNotLoaded(discussionId: string): void {
    console.log('EM: setDiscussionTasksNotLoaded', discussionId);
    this.#marks.clear('discussionIdsWithLoadedTasks', discussionId);
  }

  protected find<K extends EntityKind>(kind: K, id: string): ModelOf<K> | undefined {
    // The compiler can't follow the kind from its collection to its model.
    return this.getCollection(kind)?.get(id) as ModelOf<K> | undefined;
  }

  #forget(kind: OpenedKind, id: string): void {
    if (this.#opened[kind].delete(id)) this.keepOpened();
    if (kind === 'DISCUSSION') this.#marks.clearDate(id);
    else this.#marks.clear(loadedKeys[kind], id);
  }

  #mark(key: Parameters<LoadedMarks['set']>[0], id: string, isPersisted: boolean, done?: () => void): void {
    if (isPersisted) this.#marks.set(key, id, done);
    else done?.();
  }
}

/** Boards know whether their contents are held; other entities have no such mark. */
export function markLoaded(entity: object | undefined): void {
  if (entity && 'loaded' in entity) entity.loaded = true;
}

/** Counts as a local write: a start that trusts the stored entities must know how new they are. */
function noteAnswer(context: EditContext, sequenceNumber: number): void {
  if (sequenceNumber !== 0 && sequenceNumber <= context.aheadUntil) return;
  context.aheadUntil = sequenceNumber;
  DocStore.setDbUpdateInProgress();
  void runAfter(DocStore.set('newestAnswer', sequenceNumber), () => DocStore.unsetDbUpdateInProgress());
}
