import { join, type Span } from './scale';

export interface GanttRow {
  id: string;
  kind: 'task' | 'milestone' | 'parent' | 'placeholder' | 'spacer';
  /** Null at the top level. */
  parentId: string | null;
  /** None without dates, of no length with only one. A parent spans what it holds by itself. */
  span?: Span | undefined;
}

/** From the end of one bar to the start of another. */
export interface GanttLink {
  id: string;
  source: string;
  target: string;
}

/** A row at its place in the tree. */
export interface RowNode<R extends GanttRow> {
  row: R;
  parent: RowNode<R> | undefined;
  children: RowNode<R>[];
  depth: number;
  /** Among the rows that show; -1 inside a closed parent. */
  index: number;
  /** The index that follows it and all that it holds. */
  nextIndex: number;
  isOpen: boolean;
  /** What its bar covers. */
  extent: Span | undefined;
}

/** Where a dragged row would go. Its neighbours are of its own sort: tasks for a task, parents for a parent. */
export interface Landing {
  parentId: string | null;
  previousId: string | undefined;
  nextId: string | undefined;
  /** The row above which the line is drawn. */
  index: number;
}

export const isTaskOrMilestone = ({ kind }: GanttRow): boolean => kind === 'task' || kind === 'milestone';

/** One date alone covers its day. */
const extentOf = (span: Span | undefined): Span | undefined =>
  span && span.end <= span.start ? { start: Math.floor(span.start), end: Math.floor(span.start) + 1 } : span;

/** Rows in the order in which they show. Those of one parent keep the order in which they are given. */
export class RowTree<R extends GanttRow> {
  readonly shown: RowNode<R>[] = [];
  /** Of all bars. */
  readonly extent: Span | undefined;
  readonly #nodes = new Map<string, RowNode<R>>();
  readonly #top: RowNode<R>[] = [];

  constructor(
    readonly rows: readonly R[] = [],
    closedIds: ReadonlySet<string> = new Set(),
  ) {
    for (const row of rows) {
      const isOpen = !closedIds.has(row.id);
      const extent = extentOf(row.span);
      this.#nodes.set(row.id, {
        row,
        parent: undefined,
        children: [],
        depth: 0,
        index: -1,
        nextIndex: -1,
        isOpen,
        extent,
      });
    }
    for (const node of this.#nodes.values()) {
      const parent = this.find(node.row.parentId);
      // Two people may have moved two parents into each other: the ring opens where it would close.
      node.parent = isWithin(parent, node) ? undefined : parent;
      (node.parent?.children ?? this.#top).push(node);
    }
    this.extent = this.#place(this.#top, 0, true);
  }

  find(id: string | null | undefined): RowNode<R> | undefined {
    return id ? this.#nodes.get(id) : undefined;
  }

  /** The row that takes new tasks for the place where this one stands. Below all rows that is the last one. */
  placeholderFor(node: RowNode<R>): RowNode<R> | undefined {
    const isPlaceholder = ({ row }: RowNode<R>): boolean => row.kind === 'placeholder';
    if (node.row.kind === 'parent') return node.children.findLast(isPlaceholder);
    if (node.row.kind !== 'spacer') return (node.parent?.children ?? this.#top).findLast(isPlaceholder);
    let last = this.#top;
    for (let parent = last.findLast(isParent); parent; parent = last.findLast(isParent)) last = parent.children;
    return last.findLast(isPlaceholder);
  }

  /** `at` counts rows from the top: 2.5 is the middle of the third one. */
  findLanding(dragged: RowNode<R>, at: number): Landing | undefined {
    const place = Math.min(Math.max(at, 0), this.shown.length - 0.25);
    return isParent(dragged) ? this.#landParent(dragged, place) : this.#landTask(dragged, place);
  }

  #landTask(dragged: RowNode<R>, at: number): Landing | undefined {
    let above = this.shown[Math.round(at) - 1];
    if (above?.row.kind === 'spacer') above = this.shown[above.index - 1];
    // Tasks stand only where new ones can be made.
    if (!this.#top.some(({ row }) => row.kind === 'placeholder')) above ??= this.#top[0];
    if (!above) return this.#landIn(undefined, dragged, () => false);
    const { index, isOpen } = above;
    if (isParent(above)) return this.#landIn(above, dragged, () => !isOpen);
    return this.#landIn(above.parent, dragged, (sibling) => sibling.index <= index);
  }

  /** On the upper half of a parent it goes before that one, on the lower half into it, and on its tasks behind it. */
  #landParent(dragged: RowNode<R>, at: number): Landing | undefined {
    const over = this.shown[Math.floor(at)];
    if (!over || isWithin(over, dragged)) return undefined;
    if (isParent(over) && at % 1 >= 0.5) return this.#landIn(over, dragged, () => true);
    const parent = isParent(over) ? over.parent : over.parent?.parent;
    return this.#landIn(parent, dragged, ({ index }) => index < over.index);
  }

  #landIn(parent: RowNode<R> | undefined, dragged: RowNode<R>, isAbove: (sibling: RowNode<R>) => boolean): Landing {
    const children = parent?.children ?? this.#top;
    const isOfSort = isParent(dragged) ? isParent : ({ row }: RowNode<R>) => isTaskOrMilestone(row);
    const siblings = children.filter((node) => node !== dragged && isOfSort(node));
    const previous = siblings.findLast(isAbove);
    const next = siblings.find((node) => !isAbove(node));
    const first = isParent(dragged) ? (parent?.nextIndex ?? this.shown.length - 1) : (parent?.index ?? -1) + 1;
    const index = parent?.isOpen === false ? parent.nextIndex : (previous?.nextIndex ?? next?.index ?? first);
    return { parentId: parent?.row.id ?? null, previousId: previous?.row.id, nextId: next?.row.id, index };
  }

  /** Whether the row stands there already. */
  isAt(node: RowNode<R>, { parentId, previousId }: Landing): boolean {
    const siblings = (node.parent?.children ?? this.#top).filter((other) => isParent(other) === isParent(node));
    return parentId === node.row.parentId && previousId === siblings[siblings.indexOf(node) - 1]?.row.id;
  }

  #place(nodes: readonly RowNode<R>[], depth: number, isShown: boolean): Span | undefined {
    let all: Span | undefined;
    for (const node of nodes) {
      node.depth = depth;
      if (isShown) node.index = this.shown.push(node) - 1;
      if (isParent(node)) node.extent = this.#place(node.children, depth + 1, isShown && node.isOpen);
      node.nextIndex = this.shown.length;
      if (node.extent) all = join(all, node.extent);
    }
    return all;
  }
}

const isParent = ({ row }: RowNode<GanttRow>): boolean => row.kind === 'parent';

function isWithin(node: RowNode<GanttRow> | undefined, ancestor: RowNode<GanttRow>): boolean {
  for (let at = node; at; at = at.parent) if (at === ancestor) return true;
  return false;
}
