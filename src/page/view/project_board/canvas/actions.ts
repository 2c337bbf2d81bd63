import { Events } from '../../../base/halvoran/events';
import { isVote } from '../../../model/reactions';
import { openBoard } from '../../board/kinds';
import { toggleReaction } from '../../reaction/reactions';
import { byDepth, type Item, kindOf, type Looks, ownFileOf, traitsOf } from '../elements';
import type { Canvas } from './canvas';
import { moved, type Point } from './geometry';

/** What keys, tools and menus do with elements. */
export class Actions {
  constructor(private readonly canvas: Canvas) {}

  /** The selected elements that can be moved or deleted; what they hold goes along by itself. */
  get unlocked(): Item[] {
    const { scene, selected } = this.canvas;
    return scene.outermost(selected.filter((item) => !item.get('locked')));
  }

  /** Those that lie freely: in a list nothing is beside anything else, or over it. */
  get loose(): Item[] {
    return this.unlocked.filter((item) => !this.canvas.scene.collectionOf(item));
  }

  /** What a double click or Enter does. */
  open(item: Item): void {
    const { editing, entityManager, board, scene } = this.canvas;
    const referenced = item.getReferencedEntity(entityManager);
    if (editing.mayEdit(item)) editing.begin(item);
    else if (referenced) openBoard(referenced, { prevBoardId: board.id, prevBoardType: 'PROJECT_BOARD' });
    else if (kindOf(item.attributes) === 'image') this.canvas.frame(scene.rectOf(item), { mostZoom: 2 });
    else if (ownFileOf(item)) scene.elOf(item)?.querySelector<HTMLElement>(':scope > .attachment-link')?.click();
  }

  change<F extends keyof Looks>(items: readonly Item[], field: F, value: Looks[F]): void {
    const { edits } = this.canvas;
    if (edits.check(`update/${field}`, items)) edits.updateAll(items, () => ({ [field]: value }));
  }

  paint(fill: string): void {
    const items = this.canvas.selected.filter((item) => traitsOf(item.attributes).hasFill && !item.get('locked'));
    if (items.some((item) => kindOf(item.attributes) === 'note')) this.canvas.insertion.paper = fill;
    this.change(items, 'fill', fill);
  }

  toggleLock(): void {
    const { selected } = this.canvas;
    this.change(selected, 'locked', !selected.every((item) => item.get('locked')));
  }

  /** Among themselves they keep their order. */
  stack(side: 'front' | 'back'): void {
    const { edits, scene } = this.canvas;
    const items = this.loose.toSorted(byDepth);
    if (!edits.check('update/zIndex', items)) return;
    const lowest = scene.items.reduce((least, item) => Math.min(least, item.get('zIndex')), 0);
    const from = side === 'front' ? edits.nextZIndex : lowest - items.length;
    edits.updateAll(items, (_, index) => ({ zIndex: from + index }));
  }

  /** What lies freely goes so far; a single row goes up or down in its list. */
  moveBy(by: Point): void {
    const { edits, scene } = this.canvas;
    const items = this.unlocked;
    const [row] = items;
    if (!row || !edits.check('update/position', items)) return;
    const list = items.length === 1 ? scene.collectionOf(row) : undefined;
    if (list) return this.#moveRow(list, row, Math.sign(by.x + by.y));
    const places = this.loose.map(
      (item) => [item, scene.placeOf(item.attributes, moved(scene.rectOf(item), by))] as const,
    );
    edits.step(() => places.forEach(([item, place]) => edits.put(item, place)));
  }

  #moveRow(list: Item, row: Item, by: number): void {
    const { edits } = this.canvas;
    const rows = edits.rowsOf(list);
    const index = rows.indexOf(row) + by;
    if (index < 0 || index >= rows.length) return;
    const others = rows.filter((other) => other !== row);
    edits.step(() => edits.put(row, { listPosition: edits.makeRoom(others, index)[0] ?? null }));
  }

  /** Asks first. */
  remove(): void {
    const { canvas } = this;
    const items = this.unlocked;
    const all = this.withContents(items);
    if (!items.length || !canvas.edits.check('update/deleted', all)) return;
    canvas.listenToOnce(
      Events,
      'deleteConfirmation:closed',
      (isConfirmed) => isConfirmed && canvas.edits.remove(items),
    );
    canvas.options.showDeleteItemConfirmation({ multi: all.length > 1 });
  }

  withContents(items: readonly Item[]): Item[] {
    return items.flatMap((item) => [item, ...item.getDescendantModels(this.canvas.entityManager)]);
  }

  findOwnVote(item: Item): string | undefined {
    const me = this.canvas.entityManager.user?.id;
    return item.get('reactions').find((reaction) => isVote(reaction) && reaction.addedBy === me)?.emoji;
  }

  vote(item: Item): void {
    this.react(item, this.findOwnVote(item) ?? '\u{1F44D}');
  }

  react(model: Item, emoji: string): void {
    const { edits, entityManager } = this.canvas;
    if (edits.check('update/reactions', [model])) toggleReaction({ entityManager, model }, emoji);
  }

  hasSidebar(item: Item): boolean {
    return item.isTypeAllowedInEntitySidebar(this.canvas.entityManager);
  }

  /** Those that follow the selection leave the keys with the whiteboard. */
  showComments(item: Item, takesFocus?: false): void {
    if (!this.hasSidebar(item)) return;
    this.canvas.select([item]);
    Events.trigger('newSidebar/show', item, { takesFocus });
  }

  toggleComments(item: Item): void {
    if (this.canvas.sidebarItemId === item.id) Events.trigger('newSidebar/hide', true);
    else this.showComments(item);
  }
}
