import { updatePatch } from '../../shared/derive/change';
import { deletion, isDeletion, isRestoration } from '../../shared/derive/deletion';
import { changesAfterDeletion, patchesAfterRise } from '../../shared/derive/paper_item';
import { patchesAfterElementRise, placedAnew, pullsOf } from '../../shared/derive/project_board_item';
import { i18n } from '../../shared/i18n/current';
import { clone } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageData } from '../../shared/protocol/message';
import { type Attributes, type Patch, patchedAttributes, standingPatches } from '../../shared/protocol/patch';
import { throttle } from '../base/timing/throttle';
import { Events } from '../base/halvoran/events';
import { settle } from '../base/halvoran/settle';
import { hasOpenDialogs } from '../base/overlay/modal';
import { removeToast, showToast } from '../base/overlay/toast';
import { letterOf } from '../base/shell/letter_of';
import type { AnyEntity, EntityStore } from '../collection/entities';
import { boardIdOf, boardOf } from '../model/board_of';
import { PaperItem } from '../model/paper_item';
import { hasPaperItemPermission, hasProjectBoardItemPermission } from '../model/permissions/permissions';
import { ProjectBoardItem } from '../model/project_board_item';
import type { UndoRecorder } from './service_types';
import { inversePatches, yielding } from './undo_manager_inverse';

interface RecordOf<Change> {
  id: string;
  type: EntityKind;
  /** The board on which it stood when it was changed, or that it is. */
  boardId: string | null;
  /** Restores the state before the change. */
  before: Change;
  /** Repeats the change. */
  after: Change;
}
export type EntityUndoRecord = RecordOf<Patch[]>;
type PlacesMessage = 'SYNC_POSITIONS' | 'UPDATE_LAYOUT';
/** Places that a view has sent by itself: the message is sent again with the other ones. */
export type PlacesUndoRecord = {
  [M in PlacesMessage]: RecordOf<ClientMessageData[M]> & { customMessage: M };
}[PlacesMessage];
export type UndoRecord = EntityUndoRecord | PlacesUndoRecord;
interface Stashed {
  entity: AnyEntity;
  isDeletedHere: boolean;
  /** What held it then, the nearest first. */
  holders: readonly Item[];
  /** The ends of a relationship that were not there even then. */
  missing: readonly string[];
  /** What the place of an element on a whiteboard was measured from. */
  pulled: Patch['pulled'];
}
type Item = PaperItem | ProjectBoardItem;
type Step = UndoRecord[];
type Direction = 'undo' | 'redo';

/** Lets the start be seen before the work holds the page. */
const UNDO_REDO_OP_WAIT = 30;
const keyPauseMs = 500;
const requestPauseMs = 250;

const restoration: readonly Patch[] = [updatePatch('deleted', false)];

/** Keeps the steps that can be undone on the map or whiteboard on screen, while it is switched on. */
export class UndoManager implements UndoRecorder {
  readonly undoStack: Step[] = [];
  readonly redoStack: Step[] = [];
  /** The step being built, to which views may add records of their own; none while no edit is open. */
  currentEdit: Step | undefined;
  /** A step is being undone or redone, and the views are told of it. */
  isAtWork = false;
  readonly #entityManager: EntityStore;
  /** Every entity that was created or deleted here: bringing one back gives the same object. */
  readonly #stash = new Map<string, Stashed>();
  readonly #onKeys = throttle((direction: Direction) => this.#start(direction), keyPauseMs);
  #depth = 0;
  /** Whose steps are kept; nothing while it is switched off. */
  #boardId: string | null | undefined;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    if (!entityManager) throw new Error('entity manager is required');
    this.#entityManager = entityManager;
    Events.on('undo_manager/enable', (boardId) => this.enable(boardId), this);
    Events.on('undo_manager/disable', () => this.disable(), this);
    Events.on('undo_manager/beginEdit', () => this.beginEdit(), this);
    Events.on('undo_manager/endEdit', () => this.endEdit(), this);
    Events.on(
      'undo_manager/undo',
      throttle(() => this.undo(), requestPauseMs),
      this,
    );
    Events.on(
      'undo_manager/redo',
      throttle(() => this.redo(), requestPauseMs),
      this,
    );
    Events.on('undo_manager/clear', () => this.clear(), this);
  }

  /** Must end with the signed-in run that it belongs to: the next run has an undo manager of its own. */
  destroy(): void {
    this.disable();
    Events.off(undefined, undefined, this);
  }

  isEnabled(): boolean {
    return this.#boardId !== undefined;
  }

  /**
   * For the board on screen. What is done to others meanwhile, as by a file that arrives there late, is no step: nobody would see it
   * taken back. Where there is no screen, null stands for all boards.
   */
  enable(boardId: string | null): void {
    if (boardId === this.#boardId) return;
    this.disable();
    this.#boardId = boardId;
    pageDocument()?.addEventListener('keydown', this.onKeyDown);
    this.updateStates();
  }

  /** Forgets the steps, too: they belong to what was on screen. */
  disable(): void {
    if (!this.isEnabled()) return;
    this.#boardId = undefined;
    pageDocument()?.removeEventListener('keydown', this.onKeyDown);
    this.clear();
  }

  clear(): void {
    this.undoStack.length = 0;
    this.redoStack.length = 0;
    this.#stash.clear();
    this.#depth = 0;
    this.currentEdit = undefined;
    this.updateStates();
  }

  hasUndo(): boolean {
    return this.undoStack.length > 0;
  }

  hasRedo(): boolean {
    return this.redoStack.length > 0;
  }

  updateStates(): void {
    Events.trigger('undo_manager/undo_state', { undo: this.hasUndo(), redo: this.hasRedo() });
  }

  isCompoundEdit(): boolean {
    return this.#depth > 0;
  }

  /** Until its `endEdit`, all changes belong to one step. */
  beginEdit(): void {
    if (!this.isEnabled()) return;
    if (this.#depth++ === 0) this.currentEdit = [];
  }

  endEdit(): void {
    if (!this.isEnabled()) return;
    if (this.#depth === 0) {
      console.error('UM: Transaction end edit out of sync');
      return;
    }
    if (--this.#depth > 0) return;
    const step = this.currentEdit;
    this.currentEdit = undefined;
    // What a step has done elsewhere besides, such as the way back of a new link, goes with it.
    if (step?.some(({ boardId }) => this.#boardId === null || boardId === this.#boardId)) {
      this.undoStack.push(step);
      this.redoStack.length = 0;
    }
    this.updateStates();
  }

  /** Must be called while the entity still holds its values from before the edit. */
  addEdit(type: 'CREATE_ENTITY' | 'UPDATE_ENTITY', entity: AnyEntity, patches: readonly Patch[]): void {
    if (!this.isEnabled()) return;
    this.beginEdit();
    const records =
      type === 'CREATE_ENTITY'
        ? [this.#recordOf(entity, restoration, deletion)]
        : [...(isDeletion(patches) ? this.#recordsOfCascade(entity) : []), this.#recordOf(entity, patches)];
    this.currentEdit?.push(...records.filter(({ before }) => before.length));
    this.endEdit();
  }

  /** Must be called within the edit that the places belong to, and with the same branches on both sides. */
  addPlaces<M extends PlacesMessage>(
    customMessage: M,
    before: ClientMessageData[M],
    after: ClientMessageData[M],
  ): void {
    const [back, again] = [movedFrom(before, after), movedFrom(after, before)];
    const { paperId: id } = before;
    const record = { id, type: 'PAPER', boardId: id, customMessage, before: back, after: again };
    this.currentEdit?.push(record as PlacesUndoRecord);
  }

  undo(): void {
    this.#start('undo');
  }

  redo(): void {
    this.#start('redo');
  }

  /** The service tells of a deletion. One from elsewhere can't be reversed here. */
  maybeUpdateUndoEntities(entityId: string, version: number | undefined, isRemote: boolean): void {
    const stashed = this.#stash.get(entityId);
    if (!this.isEnabled() || !stashed) return;
    console.log('UM: Process delete message', { version, entityId, isRemote });
    // What went along with an element deleted here is told like a change from elsewhere.
    if (isRemote && !stashed.isDeletedHere) this.#stash.delete(entityId);
  }

  /** Sends the message again, which also applies it here. It counts only with the edits that it follows. */
  processCustomMessage<M extends PlacesMessage>(
    messageType: M,
    data: ClientMessageData[M],
    follows: readonly string[],
  ): void {
    this.#entityManager.queueCustomMessage({ messageType, data, follows });
  }

  notifyUser(text: string): void {
    if (pageDocument()) showToast(text);
  }

  removeNotification(): void {
    removeToast();
  }

  readonly onKeyDown = (event: KeyboardEvent): void => {
    const { ctrlKey, metaKey, shiftKey, target } = event;
    const letter = (ctrlKey || metaKey) && letterOf(event);
    if (letter !== 'y' && letter !== 'z') return;
    // Texts have an undo of their own. What is done to tasks has none: whoever is at them doesn't mean the board beside them.
    if (target instanceof Element && target.closest('input, textarea, [contenteditable], [data-without-undo]')) return;
    event.preventDefault();
    const direction = letter === 'y' || shiftKey ? 'redo' : 'undo';
    // Each press counts; only a key that is held is slowed down.
    if (event.repeat) this.#onKeys(direction);
    else {
      this.#onKeys.cancel();
      this.#start(direction);
    }
  };

  #recordOf(entity: AnyEntity, patches: readonly Patch[], before?: readonly Patch[]): EntityUndoRecord {
    this.#remember(entity, patches);
    const present = { ...entity.attributes };
    const changed = { ...present, ...patchedAttributes(present, patches) };
    const inverse = before ?? inversePatches(present, patches);
    // Not all comes back: a first place stays.
    const undone = { ...changed, ...patchedAttributes(changed, inverse) };
    const measured = this.#measuring(entity, changed);
    return {
      id: entity.id,
      type: entity.getEntityType(),
      boardId: boardIdOf(entity),
      before: clone(yielding(changed, inverse).map(measured)),
      after: clone(yielding(undone, patches).map(measured)),
    };
  }

  /** Notes with places on a whiteboard what they are measured from: somebody else may pull at the corner of the section. */
  #measuring(entity: AnyEntity, changed: Attributes): (patch: Patch) => Patch {
    if (!(entity instanceof ProjectBoardItem)) return (patch) => patch;
    const pulled = pullsOf(this.#elementOf, entity.get('parentId'), changed['parentId'] as string | null);
    return (patch) => (patch.path === '/position' ? { ...patch, pulled } : patch);
  }

  #measuredNow({ id, attributes }: ProjectBoardItem, patches: readonly Patch[]): readonly Patch[] {
    const pulled = this.#stash.get(id)?.pulled;
    const whole = patches.map((patch) => (pulled && isRestoration([patch]) ? { ...patch, pulled } : patch));
    return placedAnew(attributes, whole, this.#elementOf);
  }

  readonly #elementOf = (id: string): ProjectBoardItem['attributes'] | undefined =>
    this.#entityManager.getCollection('PROJECT_BOARD_ITEM').get(id)?.attributes;

  #remember(entity: AnyEntity, patches: readonly Patch[]): void {
    if (!changesDeleted(patches)) return;
    const [holders, missing] = isItem(entity) ? [this.#holdersOf(entity), this.#missingEnds(entity)] : [[], []];
    const pulled = entity instanceof ProjectBoardItem ? pullsOf(this.#elementOf, entity.get('parentId')) : undefined;
    this.#stash.set(entity.id, { entity, isDeletedHere: isDeletion(patches), holders, missing, pulled });
  }

  /** What goes along with a deleted element. An undo runs backwards: parents come back before their children, ties at last. */
  #recordsOfCascade(entity: AnyEntity): EntityUndoRecord[] {
    const store = this.#entityManager;
    if (entity instanceof ProjectBoardItem)
      return entity
        .getDescendantModels(store)
        .filter((child) => child.get('projectBoardId') === entity.get('projectBoardId'))
        .reverse()
        .map((child) => this.#recordOf(child, deletion));
    if (!(entity instanceof PaperItem)) return [];
    const items = store.getCollection('PAPER_ITEM');
    const below = new Set(entity.getDescendantModels(store).map(({ id }) => id));
    const changes = changesAfterDeletion(entity.id, items.sourceOf(entity.get('paperId')));
    const ties = changes.filter(({ id }) => !below.has(id));
    const branches = changes.filter(({ id }) => below.has(id)).reverse();
    return [...ties, ...branches].flatMap(({ id, patches }) => {
      const item = items.get(id);
      return item ? [this.#recordOf(item, patches)] : [];
    });
  }

  #start(direction: Direction): void {
    // A question counts what it would change.
    if (!this.#stackOf(direction).length || hasOpenDialogs()) return;
    Events.trigger('undo_manager/undo_redo_start');
    setTimeout(() => {
      this.isAtWork = true;
      try {
        // Screens draw all of it at once.
        settle(() => this.#run(direction));
      } finally {
        this.isAtWork = false;
        Events.trigger('undo_manager/undo_redo_end');
        this.updateStates();
      }
    }, UNDO_REDO_OP_WAIT);
  }

  #stackOf(direction: Direction): Step[] {
    return direction === 'undo' ? this.undoStack : this.redoStack;
  }

  #run(direction: Direction): void {
    const step = this.#stackOf(direction).pop();
    if (!step) return;
    console.log(`UM: Perform ${direction}`, { records: step.length });
    const records = direction === 'undo' ? step.toReversed() : step;
    const side = direction === 'undo' ? 'before' : 'after';
    // The words of what has to stay go back with it or not at all.
    if (records.some((record) => !('customMessage' in record) && isDeletion(record[side]) && !this.#mayDelete(record)))
      return this.notifyUser(i18n.getSingular("You don't have permission to do this. Ask an admin of this board."));
    const store = this.#entityManager;
    const batchId = store.beginBatch();
    let obstacle: string | undefined;
    let hasChanged = false;
    for (const record of records) {
      if ('customMessage' in record) continue;
      const wanted = this.#withoutLostMembers(record[side]);
      const entity = this.#findEntity(record, wanted);
      const measured = entity instanceof ProjectBoardItem ? this.#measuredNow(entity, wanted) : wanted;
      const whole = entity && isRestoration(measured) ? [...measured, ...this.#placeAgain(entity)] : measured;
      // Where somebody else has moved it since, it stays.
      const patches = entity ? standingPatches(whole, (name) => Reflect.get(entity.attributes, name)) : whole;
      const found = entity ? this.#obstacleTo(entity, patches, direction) : changedRemotely(direction);
      if (found || !entity) {
        console.log(`UM: Skip edit of ${record.type} ${record.id}`);
        obstacle = found;
      } else if (!store.addBatchItemOrRollback({ batchId, addItem: () => this.#apply(entity, patches, batchId) })) {
        console.error(`UM: Error applying ${direction} edit - history reset`);
        return;
      } else hasChanged = true;
    }
    const edits = store.commitBatch({ batchId });
    if (obstacle && !hasChanged) return this.notifyUser(obstacle);
    // What has made room goes back in any case.
    const follows = direction === 'redo' ? edits : [];
    for (const record of records) {
      if ('customMessage' in record) this.processCustomMessage(record.customMessage, record[side], follows);
    }
    this.#stackOf(direction === 'undo' ? 'redo' : 'undo').push(step);
  }

  #apply(entity: AnyEntity, patches: readonly Patch[], batchId: string): void {
    this.#remember(entity, patches);
    const edit = { entity, undoable: false, batchId };
    const mark = (value?: true): void => {
      if (entity.getEntityType() !== 'PAPER') return;
      this.#entityManager.updateEntity({
        ...edit,
        patches: [updatePatch('localUndoRedo', value)],
        sendToServer: false,
      });
    };
    mark(true);
    this.#entityManager.updateEntity({ ...edit, patches });
    mark();
  }

  /** On some boards members may make things, but delete none, not even their own. */
  #mayDelete({ type, id }: EntityUndoRecord): boolean {
    const store = this.#entityManager;
    const item = store.getCollection(type).get(id);
    const board = item && boardOf(store, item);
    // A new board has no rights until the service has answered.
    if (!item || !board?.attributes.permissions) return true;
    if (item instanceof PaperItem)
      return hasPaperItemPermission('paperItem/update/deleted', item, board, store.user?.id);
    if (!(item instanceof ProjectBoardItem)) return true;
    return hasProjectBoardItemPermission('projectBoardItem/update/deleted', item, board, store.user?.id);
  }

  /** A deleted entity is in no collection; only a change that brings it back finds it. */
  #findEntity({ type, id }: EntityUndoRecord, patches: readonly Patch[]): AnyEntity | undefined {
    return (
      this.#entityManager.getCollection(type).get(id) ??
      (changesDeleted(patches) ? this.#stash.get(id)?.entity : undefined)
    );
  }

  /** Nobody's work goes away unseen, and nothing comes back to where nobody sees it. */
  #obstacleTo(entity: AnyEntity, patches: readonly Patch[], direction: Direction): string | undefined {
    if (!patches.length) return changedRemotely(direction);
    if (!isItem(entity)) return undefined;
    if (isRestoration(patches)) {
      const missing = this.#stash.get(entity.id)?.missing ?? [];
      const isLost = this.#missingEnds(entity).some((id) => !missing.includes(id));
      return isLost ? changedRemotely(direction) : undefined;
    }
    if (!isDeletion(patches) || entity.getChildModels(this.#entityManager).isEmpty()) return undefined;
    return direction === 'undo'
      ? i18n.getSingular('Child elements have been added remotely so this change is no longer available to Undo.')
      : i18n.getSingular('Child elements have been added remotely so this change is no longer available to Redo.');
  }

  #itemsLike(item: Item): { get(id: string | null): Item | undefined } {
    return this.#entityManager.getCollection(item instanceof PaperItem ? 'PAPER_ITEM' : 'PROJECT_BOARD_ITEM');
  }

  #holdersOf(item: Item): Item[] {
    const holders: Item[] = [];
    const items = this.#itemsLike(item);
    let holder = items.get(item.attributes.parentId);
    for (; holder && !holders.includes(holder); holder = items.get(holder.attributes.parentId)) holders.push(holder);
    return holders;
  }

  /** What held it may have been deleted since: it goes to the nearest that is there, as the service would have it. */
  #placeAgain(entity: AnyEntity): Patch[] {
    const holders = this.#stash.get(entity.id)?.holders ?? [];
    if (!isItem(entity) || !holders.length) return [];
    const items = this.#itemsLike(entity);
    const nearest = holders.findIndex(({ id }) => items.get(id));
    const passed = nearest < 0 ? holders : holders.slice(0, nearest);
    if (!passed.length) return [];
    const parent = updatePatch('parentId', holders[nearest]?.id ?? null);
    return entity instanceof PaperItem
      ? [
          parent,
          ...patchesAfterRise(
            entity.attributes,
            passed.map(({ attributes }) => attributes as PaperItem['attributes']),
          ),
        ]
      : [
          parent,
          ...patchesAfterElementRise(
            entity.attributes,
            passed.map(({ attributes }) => attributes as ProjectBoardItem['attributes']),
          ),
        ];
  }

  /** What a relationship joins, as far as it is not there. */
  #missingEnds(item: Item): string[] {
    if (!(item instanceof PaperItem)) return [];
    const items = this.#entityManager.getCollection('PAPER_ITEM');
    return [item.get('sourceId'), item.get('targetId')].filter(
      (id) => id !== null && id !== '' && !items.get(id),
    ) as string[];
  }

  /** A category takes back only those that came back themselves; without any it stays away. */
  #withoutLostMembers(patches: readonly Patch[]): readonly Patch[] {
    const isMember = ({ op, path }: Patch): boolean => op === 'ADD' && path.startsWith('/categoryMembers/');
    if (!patches.some(isMember)) return patches;
    const items = this.#entityManager.getCollection('PAPER_ITEM');
    const isLost = (patch: Patch): boolean => isMember(patch) && !items.get(String(patch.value));
    const kept = patches.filter((patch) => !isLost(patch));
    return kept.some(isMember) || !isRestoration(kept) ? kept : [];
  }
}

const isItem = (entity: AnyEntity): entity is Item => entity instanceof PaperItem || entity instanceof ProjectBoardItem;

/** The places, each with the one that it is to take the branch away from. */
function movedFrom<M extends PlacesMessage>(
  to: ClientMessageData[M],
  from: ClientMessageData[M],
): ClientMessageData[M] {
  const relatives = new Map(from.paperItems.map(({ paperItemId, relative }) => [paperItemId, relative]));
  const paperItems = to.paperItems.map((place) => ({ ...place, from: relatives.get(place.paperItemId) ?? null }));
  return { ...to, paperItems };
}

const changedRemotely = (direction: Direction): string =>
  direction === 'undo'
    ? i18n.getSingular('The element was changed remotely and is no longer available to Undo.')
    : i18n.getSingular('The element was changed remotely and is no longer available to Redo.');

const changesDeleted = (patches: readonly Patch[]): boolean => patches.some(({ path }) => path === '/deleted');

/** The engine also runs where there is no page. */
const pageDocument = (): Document | undefined => globalThis.document;
