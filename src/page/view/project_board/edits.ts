import { changedPatches, updatePatch, updatePatches, withFrom } from '../../../shared/derive/change';
import { deletion } from '../../../shared/derive/deletion';
import { LIST_POSITION_INCREMENT, listItemOf, makePlaces, partOfTyped } from '../../../shared/derive/list_position';
import { pullsOf } from '../../../shared/derive/project_board_item';
import { i18n } from '../../../shared/i18n/current';
import { isEqual, namesIn } from '../../../shared/json';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Deed } from '../../../shared/protocol/rights';
import { settle } from '../../base/halvoran/settle';
import { getPermissionReason, hasPermission, hasProjectBoardItemPermission } from '../../model/permissions/permissions';
import type { ProjectBoard } from '../../model/project_board';
import { storedNameOfNew } from '../../model/project_board_item';
import type { ShellEntityManager } from '../app/contracts';
import { showPermissionAlert } from '../common/permission_alerts';
import { signedInUser } from '../common/signed_in';
import { type Content, type Item, type Looks, type Place, wordsOf } from './elements';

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

  /** Writes what differs. Where the element stands is told by what moves it. */
  update(item: Item, changes: Looks): void {
    this.#write(item, changedPatches(item.attributes, changes));
  }

  updateAll(items: readonly Item[], changesOf: (item: Item, index: number) => Looks): void {
    this.step(() => items.forEach((item, index) => this.update(item, changesOf(item, index))));
  }

  /** For what the edit is about: it goes there, whoever has moved it meanwhile. */
  put(item: Item, to: Partial<Place>): void {
    this.#move(item, to, (patch) => patch);
  }

  /**
   * For what an edit moves besides: it gives way to whoever has moved that meanwhile. A new position is only that in another section, or
   * in one whose corner has moved: on the board the element stays where it is.
   */
  moveAlong(item: Item, to: Partial<Place>, { undoable = true } = {}): void {
    const { parentId, position } = item.attributes;
    const isTakenIn = !!to.parentId && to.parentId !== parentId;
    const yielding = (patch: Patch): Patch => {
      const guarded = withFrom(patch, Reflect.get(item.attributes, patch.path.slice(1)));
      if (patch.path !== '/position' || !to.position) return guarded;
      return isTakenIn ? { ...guarded, isStill: true } : { ...patch, base: position, isStill: true };
    };
    this.#move(item, to, yielding, undoable);
  }

  #move(item: Item, to: Partial<Place>, finish: (patch: Patch) => Patch, undoable = true): void {
    const place = newPlace(item, to);
    if (!place) return;
    // What has gone to another board stays there.
    const here = withFrom(updatePatch('projectBoardId', this.board.id), this.board.id);
    const pulled = pullsOf((id) => this.#items.get(id)?.attributes, item.get('parentId'), place.parentId);
    const patches = updatePatches(place).map(finish);
    const measured = patches.map((patch) => (patch.path === '/position' ? { ...patch, pulled } : patch));
    this.#write(item, [here, ...measured], undoable);
  }

  /**
   * Each side goes as far as it was pulled, whatever others have done to the element meanwhile. What a section holds stays where it is:
   * its new places must be written, too, for other services than ours.
   */
  resize(item: Item, to: Partial<Pick<Place & Looks, 'position' | 'width' | 'height'>>): void {
    const builder = new PatchBuilder();
    for (const name of namesIn(to)) {
      if (!isEqual(to[name], item.get(name))) builder.rewrite(name, to[name] ?? null, item.get(name));
    }
    const { type, position: from, pulled } = item.attributes;
    if (type === 'section' && to.position && !isEqual(to.position, from)) {
      const [x, y] = [pulled.x + to.position.x - from.x, pulled.y + to.position.y - from.y];
      builder.rewrite('pulled', { x, y }, pulled);
    }
    this.#write(item, builder.getPatches());
  }

  #write(item: Item, patches: readonly Patch[], undoable = true): void {
    if (!patches.length || !this.holds(item)) return;
    this.step(() => this.entityManager.updateEntity({ entity: item, patches, undoable, ...this.#batch }));
  }

  /** Not when the board that it was deleted from is gone since, or closed to this person. */
  canBringBack(item: Item): boolean {
    const from = this.entityManager.getCollection('PROJECT_BOARD').get(item.getProjectBoardId());
    return item.isDeleted() && from !== undefined && this.may('update/deleted', item, from);
  }

  /** Something deleted, also from another board: that is no step to undo, which would leave it on neither. */
  bringBack(item: Item, { zIndex, ...place }: Partial<Place> & Looks): void {
    const patches = [
      updatePatch('deleted', false),
      ...updatePatches(newPlace(item, place) ?? {}),
      ...changedPatches(item.attributes, { ...(zIndex !== undefined && { zIndex }), projectBoardId: this.board.id }),
    ];
    const undoable = item.getProjectBoardId() === this.board.id;
    this.step(() => this.entityManager.updateEntity({ entity: item, patches, undoable, ...this.#batch }));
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

  /** List positions for so many rows before `rows[index]`. Where there is no room, those in the way move on. */
  makeRoom(rows: readonly Item[], index: number, count = 1, part = 1, options?: { undoable: boolean }): number[] {
    const items = rows.map(({ attributes }) => listItemOf(attributes));
    const { places, moved } = makePlaces(items, index, count, part);
    const inTheWay = rows.filter(({ id }) => moved.has(id));
    if (inTheWay.length) {
      this.step(() =>
        inTheWay.forEach((row) => this.moveAlong(row, { listPosition: moved.get(row.id) ?? null }, options)),
      );
    }
    return places;
  }

  addToCollection(collection: Item, content: Content): Item {
    return this.step(() => {
      const rows = this.rowsOf(collection);
      const [listPosition = null] = this.makeRoom(rows, rows.length, 1, partOfTyped());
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
      this.moveAlong(existing, { parentId: collection.id, listPosition: LIST_POSITION_INCREMENT });
      return this.addToCollection(collection, content);
    });
  }

  get #batch(): { batchId?: string } {
    return this.#batchId ? { batchId: this.#batchId } : {};
  }
}

/** A place counts only as a whole: a position says nothing without what it is measured from. Nothing when it is the same. */
function newPlace({ attributes }: Item, to: Partial<Place>): Place | undefined {
  const { parentId, position, listPosition } = attributes;
  const place = { parentId, position, listPosition };
  return isEqual({ ...place, ...to }, place) ? undefined : { ...place, ...to };
}
