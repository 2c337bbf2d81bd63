import { changedPatches, updatePatch } from '../../../shared/derive/change';
import { deletion } from '../../../shared/derive/deletion';
import { i18n } from '../../../shared/i18n/current';
import type { Deed } from '../../../shared/protocol/rights';
import { settle } from '../../base/halvoran/settle';
import { getPermissionReason, hasPermission, hasProjectBoardItemPermission } from '../../model/permissions/permissions';
import type { ProjectBoard } from '../../model/project_board';
import { storedNameOfNew } from '../../model/project_board_item';
import type { ShellEntityManager } from '../app/contracts';
import { showPermissionAlert } from '../common/permission_alerts';
import { signedInUser } from '../common/signed_in';
import { type Changes, type Content, type Item, wordsOf } from './elements';

const listStep = 1000;

/** All that is written to the elements of one whiteboard. It needs no screen: an upload may end after that has gone. */
export class BoardEdits {
  #batchId: string | undefined;

  constructor(
    readonly entityManager: ShellEntityManager,
    readonly board: ProjectBoard,
  ) {}

  get #items() {
    return this.entityManager.getCollection('PROJECT_BOARD_ITEM');
  }

  /** `path` lies below an element's own: "create", "update/position". */
  may(path: Deed<'PROJECT_BOARD_ITEM'>, item?: Item, board = this.board): boolean {
    if (!item) return hasPermission(`projectBoard/projectBoardItem/${path}`, board.get('permissions'));
    return hasProjectBoardItemPermission(`projectBoardItem/${path}`, item, board, this.entityManager.user?.id);
  }

  /** Says why when it is refused, on the board or for one of these elements. */
  check(path: Deed<'PROJECT_BOARD_ITEM'>, items?: readonly Item[]): boolean {
    if (items ? items.every((item) => this.may(path, item)) : this.may(path)) return true;
    const reason = getPermissionReason(`projectBoard/projectBoardItem/${path}`, this.board.get('permissions'));
    showPermissionAlert(reason ?? 'NOT_CREATED_BY');
    return false;
  }

  /** One undo step and one batch: all of it is sent, or nothing. Steps within a step join it. */
  step<T>(run: () => T): T {
    if (this.#batchId) return run();
    const { entityManager } = this;
    return settle(() =>
      entityManager.compound(() => {
        const batchId = (this.#batchId = entityManager.beginBatch());
        try {
          const result = run();
          entityManager.commitBatch({ batchId });
          return result;
        } catch (error) {
          entityManager.rollbackBatch(batchId);
          throw error;
        } finally {
          this.#batchId = undefined;
        }
      }),
    );
  }

  getProjectBoardItemAttributes(content: Content): Content & { _id: string } {
    const createdBy = signedInUser(this.entityManager).id;
    return {
      name: storedNameOfNew(content.type),
      ...content,
      _id: crypto.randomUUID(),
      createdBy,
      projectBoardId: this.board.id,
    };
  }

  add(content: Content): Item {
    return this.step(() =>
      this.entityManager.addEntity({
        entityType: 'PROJECT_BOARD_ITEM',
        attributes: this.getProjectBoardItemAttributes(content),
        ...this.#batch,
      }),
    );
  }

  /** Writes what differs. */
  update(item: Item, changes: Changes): void {
    const patches = changedPatches(item.attributes, changes);
    if (!patches.length || !this.holds(item)) return;
    this.step(() => this.entityManager.updateEntity({ entity: item, patches, ...this.#batch }));
  }

  updateAll(items: readonly Item[], changesOf: (item: Item, index: number) => Changes): void {
    this.step(() => items.forEach((item, index) => this.update(item, changesOf(item, index))));
  }

  /** Not when the board that it was deleted from is gone since, or closed to this person. */
  canBringBack(item: Item): boolean {
    const from = this.entityManager.getCollection('PROJECT_BOARD').get(item.getProjectBoardId());
    return item.isDeleted() && from !== undefined && this.may('update/deleted', item, from);
  }

  /** Something deleted, also from another board. */
  bringBack(item: Item, changes: Changes): void {
    const moved = changedPatches(item.attributes, { ...changes, projectBoardId: this.board.id });
    const patches = [updatePatch('deleted', false), ...moved];
    this.step(() => this.entityManager.updateEntity({ entity: item, patches, ...this.#batch }));
  }

  /** With all that they hold. */
  remove(items: readonly Item[]): void {
    const { entityManager } = this;
    settle(() =>
      entityManager.compound(() => {
        for (const entity of items) if (this.holds(entity)) entityManager.updateEntity({ entity, patches: deletion });
      }),
    );
  }

  /** It is still there, and on this board. */
  holds(item: Item): boolean {
    return this.#items.get(item.id) === item && item.getProjectBoardId() === this.board.id;
  }

  /** Above everything on the board. */
  get nextZIndex(): number {
    const { models } = this.#items.filterByProjectBoardId(this.board.id);
    return models.reduce((most, item) => Math.max(most, item.get('zIndex') || 0), 0) + 1;
  }

  /** What a collection holds, in its order. */
  rowsOf(collection: Item): readonly Item[] {
    return this.#items.childrenOf(collection.id);
  }

  /** List positions for so many rows before `rows[index]`. Where there is no room, the rows are numbered anew. */
  makeRoom(rows: readonly Item[], index: number, count = 1): number[] {
    const from = index > 0 ? (rows[index - 1]?.get('listPosition') ?? NaN) : undefined;
    const to = index < rows.length ? (rows[index]?.get('listPosition') ?? NaN) : undefined;
    const start = from ?? (to ?? listStep * (count + 1)) - listStep * (count + 1);
    const gap = to === undefined ? listStep : (to - start) / (count + 1);
    if (Number.isFinite(start) && gap > 1e-6) return Array.from({ length: count }, (_, at) => start + gap * (at + 1));
    this.updateAll(rows, (_, at) => ({ listPosition: listStep * (at + 1 + (at < index ? 0 : count)) }));
    return Array.from({ length: count }, (_, at) => listStep * (index + at + 1));
  }

  addToCollection(collection: Item, content: Content): Item {
    return this.step(() => {
      const rows = this.rowsOf(collection);
      const [listPosition = null] = this.makeRoom(rows, rows.length);
      return this.add({ ...content, parentId: collection.id, listPosition });
    });
  }

  /**
   * A new collection takes the place of the element, and holds it and the new one. The collection is made first: an undo runs
   * backwards, and deletes nothing that still holds something.
   */
  handleDropToExistingItem(existing: Item, content: Content): Item {
    const { parentId, position, listPosition, zIndex } = existing.attributes;
    return this.step(() => {
      const collection = this.add({
        type: content.type,
        group: true,
        ...wordsOf(i18n.getSingular('New Collection')),
        ...(content.type === 'image' && { width: 220, height: 175 }),
        parentId,
        position,
        listPosition,
        zIndex,
      });
      this.update(existing, { parentId: collection.id, listPosition: listStep });
      return this.addToCollection(collection, content);
    });
  }

  get #batch(): { batchId?: string } {
    return this.#batchId ? { batchId: this.#batchId } : {};
  }
}
