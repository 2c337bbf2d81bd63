import { type DragHandlers, type DragOptions, type DragSession, followPresses } from './drag';
import { letRowsMove } from '../still_rows';
import { type DropOptions, makeDropTarget } from './drop_target';
import { scrollAtEdge } from './edge_scroll';
import { findBeside, findNext, type Flow, RowMove } from './row_move';
import { followKeys, type KeyMove, tellPlace } from './sort_keys';

type Shared =
  | 'makeHelper'
  | 'grip'
  | 'delayMs'
  | 'distance'
  | 'canDrag'
  | 'canDrop'
  | 'findScreen'
  | 'isThere'
  | 'findPoint';

export interface SortOptions extends DragHandlers, Pick<DragOptions, Shared> {
  /** A selector for the rows that can be dragged; all children of the list when not given. */
  items?: string | undefined;
  /** A selector for the part of a row that drags it. */
  handle?: string | undefined;
  /** A selector for further lists that a row may be dragged into. */
  connectWith?: string | undefined;
  /** What counts as the list under the pointer, where its column reaches further. */
  area?: HTMLElement | undefined;
  /** How the rows follow each other. */
  flow?: Flow | undefined;
  /** Rows move along the flow only and never leave the list. */
  isBound?: boolean | undefined;
  /** Whether what the list stands in scrolls near its edges; not wanted where something else scrolls. */
  isScrolling?: boolean | undefined;
  /** Carried by the dragged row, which keeps its place in the list, besides "dragged". */
  placeholderClass?: string | undefined;
  /** Others have taken the row out of this list during its drag: then it is moved also where it was. */
  hasLeft?: ((row: HTMLElement) => boolean) | undefined;
  /** The row stands at another place for now. */
  onChange?: ((drag: DragSession) => void) | undefined;
  /**
   * The row was released at a new place, where it now stands in the page. The list that it left is told first, then the one that
   * received it, with the former as `sender`. `drag.cancel()` puts it back.
   */
  onUpdate?: ((drag: DragSession) => void) | undefined;
}

/** All lists of the page, for the drags that come from another one. */
const lists = new WeakMap<Element, SortOptions>();
const dropsOfLists = new WeakSet<DropOptions>();
const moves = new WeakMap<DragSession, RowMove>();

/**
 * Lets the rows of a list be put in order by hand, or by Alt and the arrow keys, also into linked lists. For the keys a row, or
 * something in it, must take the focus. A `RowList` leaves the dragged row alone: draw it anew in `onEnd` when others may have
 * changed it. Answers how to end that.
 */
export function makeSortable(list: HTMLElement, options: SortOptions = {}): () => void {
  const { area = list, flow = 'vertical', isBound = false, isScrolling = true, placeholderClass } = options;
  const findRow = (el: Element): HTMLElement | undefined => {
    const row = rowOf(list, el);
    const isHeld = options.handle === undefined || row?.contains(el.closest(options.handle));
    return isHeld && row?.matches(options.items ?? '*') ? row : undefined;
  };
  const classes = ['dragged', ...(placeholderClass?.split(' ') ?? [])];
  const place = (drag: DragSession): void => {
    const move = moves.get(drag);
    if (!move) return;
    const next = findNext(move.row, drag.helper, list, flow);
    if (move.row.parentElement === list && findBeside(move.row) === next) return;
    move.put(list, next);
    options.onChange?.(drag);
  };
  const drop: DropOptions = {
    accept: '*',
    canDrop: (drag) => {
      const home = moves.get(drag)?.home;
      return home !== undefined && (home === list || isLinked(home, list));
    },
    onMove: place,
  };

  lists.set(list, options);
  dropsOfLists.add(drop);
  const ends = [
    makeDropTarget(area, drop),
    followKeys(list, flow, {
      canMove(el) {
        const row = findRow(el);
        return row !== undefined && options.canDrag?.(row) !== false;
      },
      move(el, way) {
        const row = findRow(el);
        if (row) moveByKeys(row, list, way);
      },
    }),
    followPresses(list, findRow, {
      ...options,
      axis: isBound ? (flow === 'vertical' ? 'y' : 'x') : undefined,
      canDrop: isBound ? () => false : options.canDrop,
      onStart(drag) {
        const move = new RowMove(drag.item, list);
        moves.set(drag, move);
        drag.placeholder = drag.item;
        drag.putBack = () => move.undo();
        drag.findPlace = () => move.findRow();
        drag.item.classList.add(...classes);
        options.onStart?.(drag);
      },
      onStep(drag) {
        // Another kind of target takes the row as it is: in the lists it is back at its place, at the latest when it is dropped.
        const isElsewhere = drag.drop !== undefined && !dropsOfLists.has(drag.drop.options);
        if (isElsewhere && !drag.drop?.options.keepsRows) moves.get(drag)?.goHome();
        drag.placeholder = isElsewhere ? undefined : drag.item;
        if (isBound) place(drag);
        if (isScrolling && drag.placeholder?.parentElement) scrollAtEdge(drag.placeholder.parentElement, drag, flow);
        options.onStep?.(drag);
      },
      onEnd(drag, outcome) {
        // From now on its list puts it in order again.
        drag.item.classList.remove(...classes);
        const move = moves.get(drag);
        // Beside all lists it stays where it was shown last.
        const isPlaced = outcome !== 'cancelled' && drag.placeholder !== undefined;
        if (move && isPlaced) tellLists(drag, move);
        options.onEnd?.(drag, isPlaced ? (move?.isUndone ? 'cancelled' : 'dropped') : outcome);
      },
    }),
  ];
  return () => {
    for (const end of ends) end();
    lists.delete(list);
  };
}

function isLinked(home: Element, list: Element): boolean {
  const { connectWith, isBound } = lists.get(home) ?? {};
  return connectWith !== undefined && !isBound && list.matches(connectWith);
}

function tellLists(drag: DragSession & { sender: HTMLElement | undefined }, move: RowMove): void {
  const { home, list } = move;
  if (!move.isMoved && !lists.get(home)?.hasLeft?.(move.row)) return;
  lists.get(home)?.onUpdate?.(drag);
  if (list === home || move.isUndone) return;
  drag.sender = home;
  lists.get(list)?.onUpdate?.(drag);
  drag.sender = undefined;
}

/** One step within the list, or to the list beside it. Told like a drag, in the same turn. */
function moveByKeys(row: HTMLElement, home: HTMLElement, { isAcross, step }: KeyMove): void {
  const options = lists.get(home) ?? {};
  const list = isAcross ? findLinked(home, step) : home;
  const beside = findBeside(row, step > 0 ? 'next' : 'previous');
  if (!list || (!isAcross && !beside)) return;
  const move = new RowMove(row, home);
  const { left, top } = row.getBoundingClientRect();
  const drag = {
    item: row,
    helper: row,
    placeholder: row,
    sender: undefined,
    start: { x: left, y: top },
    point: { x: left, y: top },
    hit: null,
    drop: undefined,
    isByKeys: true,
    cancel: () => move.undo(),
    revert: () => undefined,
  };
  if (options.canDrop?.(list, drag) === false) return;
  letRowsMove();
  const focused = document.activeElement;
  options.onStart?.(drag);
  const place = isAcross ? (list.children[[...home.children].indexOf(row)] ?? null) : beside;
  move.put(list, !isAcross && step > 0 ? findBeside(place ?? row) : place);
  tellLists(drag, move);
  options.onEnd?.(drag, move.isUndone ? 'cancelled' : 'dropped');
  // By then the lists have drawn what the move has changed.
  requestAnimationFrame(() => {
    const moved = move.findRow();
    if (moved) tellPlace(moved, focused);
  });
}

/** The next linked list of the page in this direction. */
function findLinked(home: HTMLElement, step: number): HTMLElement | undefined {
  const { connectWith } = lists.get(home) ?? {};
  if (connectWith === undefined) return undefined;
  const linked = [...document.querySelectorAll<HTMLElement>(connectWith)];
  const known = linked.filter((list) => list === home || (lists.has(list) && list.getClientRects().length));
  return known[known.indexOf(home) + step];
}

/** The child of the list that holds an element. */
function rowOf(list: Element, el: Element): HTMLElement | undefined {
  for (let at: Element | null = el; at; at = at.parentElement) {
    if (at.parentElement === list) return at instanceof HTMLElement ? at : undefined;
  }
  return undefined;
}
