import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { onScreen } from '../../base/on_screen';
import { create as withScrolling } from '../../canvas/autoscroll/util';
import { type DragSession, tellTooLate } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { findNeighbour } from '../../kit/drag/row_move';
import { makeSortable, type SortOptions } from '../../kit/drag/sortable';
import { cardSelector, taskAt } from '../list/task_drops';
import type { ColumnGroup, ColumnGroupOptions, ListPlace, TaskDrop } from './column_group';
import { taskDrag } from './drag_kinds';
import { columnScrolling } from './util';

/** By their lists and by their areas. */
const groups = new WeakMap<Element, ColumnGroup>();
const headers = new WeakMap<ColumnGroup, HTMLElement>();
/** Where the cards of a list may go. */
const links = new WeakMap<ColumnGroup, string | null>();
const origins = new WeakMap<DragSession, ColumnGroup>();

/** The list that a dragged card came from. */
export const originOf = (drag: DragSession): ColumnGroup | undefined => origins.get(drag);

/** Marks a target while a drag is over it. */
export const markingOver = {
  onOver: (_drag: DragSession, target: Element): void => target.classList.add('drop-hover'),
  onOut: (_drag: DragSession, target: Element): void => target.classList.remove('drop-hover'),
};

/** Lets the cards of one list be moved within it, into linked lists and onto headers. */
export class CardDragging {
  #endSorting: (() => void) | undefined;

  constructor(
    private readonly group: ColumnGroup,
    private readonly options: Pick<ColumnGroupOptions, 'sortable' | 'connectWithSelectors' | 'scrollOpts'>,
  ) {
    groups.set(group.list, group).set(group.area, group);
    group.own(() => this.#endSorting?.());
  }

  get #maySort(): boolean {
    const hasRight = this.group.project?.checkPermission('project/task/update/projectListPosition') ?? true;
    return hasRight && this.options.sortable !== false;
  }

  /** Rights and collapsing are read anew at each drawing. */
  update(): void {
    if (this.#maySort && !this.group.collapsedInView) {
      this.#endSorting ??= makeSortable(this.group.list, this.#sortOptions());
      return;
    }
    const end = this.#endSorting;
    this.#endSorting = undefined;
    end?.();
  }

  /** The first header also marks what is dropped on the list while that opens no gap. */
  takeHeader(header: HTMLElement): void {
    const { group } = this;
    this.#takeDrops(header, header, () => true);
    if (headers.has(group)) return;
    headers.set(group, header);
    this.#takeDrops(group.el, header, (drag) => !opensGap(drag, group));
  }

  #takeDrops(host: HTMLElement, header: HTMLElement, isOpen: (drag: DragSession) => boolean): void {
    const { group } = this;
    const end = makeDropTarget(host, {
      accept: taskDrag,
      keepsRows: true,
      canDrop: (drag) => isOpen(drag) && this.#maySort && (origins.get(drag) === group || isLinked(drag, group)),
      onOver: (drag) => markingOver.onOver(drag, header),
      onOut: (drag) => markingOver.onOut(drag, header),
      onDrop: (drag) => this.#tell(drag, { isOnHeader: true }),
    });
    group.own(end);
  }

  #sortOptions(): SortOptions {
    const { group } = this;
    const { connectWithSelectors = '.sortables', scrollOpts = columnScrolling } = this.options;
    const options: SortOptions = {
      items: `${cardSelector}:not(.readonly, .fade-out)`,
      area: group.area,
      connectWith: connectWithSelectors ?? undefined,
      isScrolling: false,
      canDrop: (target, drag) => {
        const other = groups.get(target);
        return !other || (opensGap(drag, other) && (other === group || isLinked(drag, other, group)));
      },
      findScreen: () => group.el.closest<HTMLElement>('.planner') ?? group.cards.place,
      isThere: (card) => {
        const task = taskAt(group.entityManager, card);
        return task?.isDeleted() === false && (!group.project || task.get('projectId') === group.project.id);
      },
      canDrag: (card) => {
        const task = taskAt(group.entityManager, card);
        return this.#maySort && (!task || !group.isTaskReadOnly(task));
      },
      hasLeft: (card) => {
        const task = taskAt(group.entityManager, card);
        return task !== undefined && !group.filterTasks().includes(task);
      },
      onStart: (drag) => {
        const task = taskAt(group.entityManager, drag.item);
        if (task) taskDrag.carry(drag, task);
        origins.set(drag, group);
        group.trigger('event:sortableStarted', drag);
      },
      onUpdate: (drag) => {
        if (drag.item.parentElement !== group.list) return;
        this.#tell(drag, { isOnHeader: false, ...this.#placeOf(drag.item) });
      },
      onStep: ({ item }) => item.classList.toggle('without-gap', !hasRoom(item, group)),
      onEnd: (drag) => {
        drag.item.classList.remove('without-gap');
        // Brings the card back, or takes it away, as its task says.
        group.requestRender();
        group.trigger('event:sortableStopped', drag);
      },
    };
    links.set(group, connectWithSelectors);
    return scrollOpts ? withScrolling(scrollOpts, options) : options;
  }

  /** Its neighbours, without those that others have taken away since the list was drawn. */
  #placeOf(card: Element): ListPlace {
    const ids = new Set(this.group.filterTasks().map(({ id }) => id));
    const find = (row: Element): string | undefined => {
      const id = row.getAttribute('data-id');
      return id !== null && ids.has(id) ? id : undefined;
    };
    return { previousTaskId: findNeighbour(card, 'previous', find), nextTaskId: findNeighbour(card, 'next', find) };
  }

  #tell(drag: DragSession, place: Omit<TaskDrop, 'task' | 'isHere'>): void {
    const { group } = this;
    const task = taskDrag.of(drag);
    if (!task || task.isDeleted()) return;
    const isHere = group.filterTasks().includes(task);
    if (!isHere && !group.canReceive(task)) return tellTooLate();
    settle(() => group.onTaskDrop({ ...place, task, isHere }));
    if (onScreen.details) Events.trigger('entity/details/view', task, { takesFocus: false });
  }
}

/** In an empty list above others a gap would push their headers away, from under a pointer that is on its way to them. */
const opensGap = ({ item }: DragSession, group: ColumnGroup): boolean =>
  !headers.has(group) ||
  !group.isFollowed ||
  group.list.childElementCount > (item.parentElement === group.list ? 1 : 0);

/** From another column, so would a gap among the cards of a list. Within its column the card only takes its own room along. */
function hasRoom(item: Element, home: ColumnGroup): boolean {
  const group = item.parentElement && groups.get(item.parentElement);
  return !group?.isFollowed || group.el.parentElement === home.el.parentElement;
}

function isLinked(drag: DragSession, to: ColumnGroup, from = origins.get(drag)): boolean {
  const selector = from && links.get(from);
  const task = taskAt(to.entityManager, drag.item);
  return Boolean(selector && task && to.list.matches(selector) && to.canReceive(task));
}
