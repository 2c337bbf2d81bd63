import { html, nothing, render } from 'lit-html';
import { drawOrMark } from '../../../base/draw_or_mark';
import type { Settled } from '../../../base/halvoran/collection';
import { isLight } from '../../../base/luminance/util';
import { isInside } from '../../../canvas/scroller/idea_scroller';
import { putBefore } from '../../../kit/put_before';
import {
  byAge,
  byDepth,
  colourOf,
  type Content,
  isCollection,
  isSection,
  type Item,
  kindOf,
  plainInk,
  sizeOf,
  titleOf,
  traitsOf,
} from '../elements';
import type { Canvas } from './canvas';
import { drawElement } from './element_template';
import { byReadingOrder, centreOf, covers, overlaps, type Point, type Rect, type Size, union } from './geometry';

interface Node {
  readonly item: Item;
  readonly el: HTMLElement;
  /** Where the elements within it stand. */
  held?: HTMLElement;
  isFilled: boolean;
}

const idPrefix = 'project-board-item-';
/** With more elements than this, notes that can't be read anyway are bare sheets. */
const crowd = 400;
const readableZoom = 0.25;
/** Sections lie under everything else. */
const sectionDepth = 1_000_000;
const alignments = ['left', 'center', 'right'];
const px = (value: number | false): string => (value === false ? '' : `${value}px`);

/** How far above its stored place a shape of this height begins: what it has grown with its text goes half up and half down. */
const riseOf = (content: Content, height: number): number =>
  kindOf(content) === 'shape' ? -Math.round(Math.min(0, sizeOf(content).height - height) / 2) : 0;

/** The stored place of an element that shows in this box. */
export const storedCorner = (content: Content, { x, y, height }: Rect): Point => ({
  x,
  y: y + riseOf(content, height),
});

/** Where an element shows that is stored so, and this high by now. */
export const shownAt = (content: Content, { x, y }: Point, size: Size): Rect => ({
  x,
  y: y - riseOf(content, size.height),
  ...size,
});

/** Stands what lies freely where its record says. */
export function stand({ style }: HTMLElement, content: Content & { position: Point }): void {
  const [{ x, y }, { width, height }, { heightIs }] = [content.position, sizeOf(content), traitsOf(content)];
  style.left = px(x);
  style.top = px(y);
  style.width = px(width);
  style.height = px(heightIs === 'fixed' && height);
  style.minHeight = px(heightIs === 'least' && height);
  // As `riseOf` reckons it, while the text is being typed, too.
  style.translate = kindOf(content) === 'shape' ? `0 round((${height}px - 100%) / 2, 1px)` : '';
  style.aspectRatio = '';
}

/** The nodes of a whiteboard's elements, nested as these are, and where they stand. */
export class Scene {
  readonly root = document.createElement('div');
  /** What is in the hand stands here, so that one transform moves all of it. */
  readonly hand = document.createElement('div');
  readonly #nodes = new Map<string, Node>();
  /** What stands in none of its places yet, or in a former one, with its new place. */
  readonly #moving = new Map<Node, HTMLElement>();
  /** Sections and collections. */
  readonly #holders = new Set<Item>();
  /** A gesture shows these as it likes: changes from elsewhere wait until it ends. */
  readonly #taken = new Set<Item>();
  /** Within it notes are written out; none while they are too small. */
  #readable: Rect | 'all' | undefined;

  constructor(private readonly canvas: Canvas) {
    this.root.id = 'project-board-canvas';
    this.hand.className = 'in-hand';
    this.root.append(this.hand);
  }

  get size(): number {
    return this.#nodes.size;
  }

  get items(): Item[] {
    return Array.from(this.#nodes.values(), ({ item }) => item);
  }

  get sections(): Item[] {
    return [...this.#holders].filter(isSection);
  }

  find(id: string | null | undefined): Item | undefined {
    return this.#nodes.get(id ?? '')?.item;
  }

  elOf(item: Item): HTMLElement | undefined {
    return this.#nodes.get(item.id)?.el;
  }

  heldIn(item: Item): HTMLElement | undefined {
    return this.#nodes.get(item.id)?.held;
  }

  itemAt(target: EventTarget | null): Item | undefined {
    const el = target instanceof Element ? target.closest('.project-board-item') : null;
    return this.find(el?.id.slice(idPrefix.length));
  }

  /** None where it is missing, and where two people have put elements into each other. */
  parentOf(item: Item): Item | undefined {
    const parent = this.find(item.get('parentId'));
    let above = parent;
    for (let depth = 0; above; depth++) {
      if (above === item || depth > 100) return undefined;
      above = this.find(above.get('parentId'));
    }
    return parent;
  }

  /** The collection that arranges it. */
  collectionOf(item: Item): Item | undefined {
    const parent = this.parentOf(item);
    return parent && isCollection(parent) ? parent : undefined;
  }

  /** Without those that are within one of the others. */
  outermost(items: readonly Item[]): Item[] {
    const all = new Set(items);
    const isWithin = (item: Item | undefined): boolean => !!item && (all.has(item) || isWithin(this.parentOf(item)));
    return items.filter((item) => !isWithin(this.parentOf(item)));
  }

  /** Each holder is followed by what it holds. */
  inReadingOrder(): Item[] {
    const loose = this.items.filter((item) => !this.parentOf(item));
    const walk = (items: readonly Item[], isArranged: boolean): Item[] =>
      (isArranged ? items : items.toSorted((a, b) => byReadingOrder(a.get('position'), b.get('position')))).flatMap(
        (item) => {
          const held = this.canvas.edits.rowsOf(item).filter((child) => this.parentOf(child) === item);
          return [item, ...walk(held, isCollection(item))];
        },
      );
    return walk(loose, false);
  }

  // Places, in units of the board

  /** Where it is seen. What is stored says less: a text may need more room than the height of its element. */
  rectOf(item: Item): Rect {
    const node = this.#nodes.get(item.id);
    const el = node?.isFilled && node.el.isConnected ? node.el : undefined;
    const size = el ? { width: el.offsetWidth, height: el.offsetHeight } : sizeOf(item.attributes);
    const corner = this.#cornerOf(item);
    return this.collectionOf(item) ? { ...corner, ...size } : shownAt(item.attributes, corner, size);
  }

  boundsOf(items: readonly Item[] = this.items): Rect | undefined {
    return union(items.map((item) => this.rectOf(item)));
  }

  /** The innermost and topmost one. */
  holderAt(point: Point, isWanted: (holder: Item) => boolean): Item | undefined {
    const isInHand = (item: Item): boolean => this.hand.contains(this.elOf(item) ?? null);
    const found = [...this.#holders].filter(
      (item) => isWanted(item) && covers(this.rectOf(item), point) && !isInHand(item),
    );
    const inner = found.filter((item) => !found.some((other) => this.parentOf(other) === item));
    return inner.toSorted(byDepth).at(-1);
  }

  /** How what shows in a box on the board is stored: it belongs to the section under its middle, or under the point given. */
  placeOf(content: Content, rect: Rect, at = centreOf(rect)): { parentId: string | null; position: Point } {
    const section = kindOf(content) === 'section' ? undefined : this.holderAt(at, isSection);
    const [{ x, y }, from] = [storedCorner(content, rect), section ? this.#cornerOf(section) : { x: 0, y: 0 }];
    return { parentId: section?.id ?? null, position: { x: Math.round(x - from.x), y: Math.round(y - from.y) } };
  }

  #cornerOf(item: Item): Point {
    const parent = this.parentOf(item);
    if (!parent) return item.get('position');
    const from = this.#cornerOf(parent);
    const el = isCollection(parent) ? this.elOf(item) : undefined;
    const { x, y } = el ? { x: el.offsetLeft, y: el.offsetTop } : item.get('position');
    return { x: from.x + x, y: from.y + y };
  }

  // Drawing

  /** Takes in what has changed among the elements of all boards. Answers whether this one is concerned. */
  follow({ added, changed, removed }: Pick<Settled<Item>, 'added' | 'changed' | 'removed'>): boolean {
    const { edits, entityManager } = this.canvas;
    const collection = entityManager.getCollection('PROJECT_BOARD_ITEM');
    const touched = new Set<Item>();
    let hasLost = false;
    for (const item of [...removed, ...added, ...changed]) {
      const [node, isHere] = [this.#nodes.get(item.id), edits.holds(item)];
      if (isHere) touched.add(item);
      if (isHere === (node?.item === item)) continue;
      if (node) this.#forget(node);
      if (isHere) this.#make(item);
      hasLost ||= !isHere;
      for (const child of collection.childrenOf(item.id)) touched.add(child);
    }
    this.redraw(touched);
    return hasLost || touched.size > 0;
  }

  redraw(items: Iterable<Item> = this.items): void {
    // How the text of a shape is set hangs on the width of its list.
    const all = new Set(
      [...items].flatMap((item) => [item, ...(isCollection(item) ? this.canvas.edits.rowsOf(item) : [])]),
    );
    const nodes = [...all].flatMap((item) => this.#nodes.get(item.id) ?? []);
    for (const node of nodes) {
      const { item, el } = node;
      drawOrMark(
        item,
        () => this.#place(node),
        () => el.isConnected || this.#moving.set(node, this.root),
      );
    }
    this.#hang();
    for (const node of nodes) this.#fill(node);
    for (const list of new Set(nodes.map(({ item }) => this.collectionOf(item)))) if (list) this.#arrange(list);
  }

  /** Writes out the notes in and around the window, and bares the others. Unless forced, only when the window has left them. */
  refine(isForced = false): void {
    const { scroller } = this.canvas;
    const known = this.#readable;
    if (known === 'all') return;
    const isReadable = scroller.zoom >= readableZoom;
    if (!isForced && (!isReadable || (known && isInside(scroller.getVisibleRect(), known)))) return;
    this.#readable = isReadable ? scroller.getVisibleRect(0.5) : undefined;
    const due = [...this.#nodes.values()].filter((node) => node.isFilled === this.#mayBeBare(node));
    for (const node of due) this.#fill(node);
  }

  /** For a picture of the whole board. */
  drawAll(): void {
    this.#readable = 'all';
    this.redraw();
  }

  /** The caller shows them from now on, until it gives them back. */
  take(items: readonly Item[]): () => void {
    for (const item of items) this.#taken.add(item);
    return () => {
      for (const item of items) this.#taken.delete(item);
      this.redraw(items);
    };
  }

  #make(item: Item): void {
    const el = document.createElement('div');
    el.id = idPrefix + item.id;
    el.className = 'project-board-item';
    el.role = 'group';
    const node: Node = { item, el, isFilled: false };
    this.#nodes.set(item.id, node);
    if (!isSection(item) && !isCollection(item)) return;
    this.#holders.add(item);
    this.#heldOf(node);
  }

  #forget({ item, el }: Node): void {
    el.remove();
    this.#nodes.delete(item.id);
    this.#holders.delete(item);
  }

  #heldOf(node: Node): HTMLElement {
    if (node.held) return node.held;
    node.held = Object.assign(document.createElement('div'), { className: 'held' });
    if (node.el.isConnected) this.#fill(node);
    return node.held;
  }

  #place(node: Node): void {
    const { item, el } = node;
    const { attributes } = item;
    const { fill, stroke, textProperties, zIndex, userIdEditing, boxShape } = attributes;
    const { style, dataset, classList } = el;
    const [kind, paper] = [kindOf(attributes), colourOf(fill)];
    dataset['kind'] = kind;
    style.setProperty('--paper', paper ?? null);
    style.setProperty('--pen', stroke === plainInk ? null : (colourOf(stroke) ?? null));
    const align = textProperties?.align;
    style.textAlign = alignments.includes(align) ? align : '';
    classList.toggle('has-paper', paper !== undefined);
    classList.toggle('is-deep', paper !== undefined && !isLight(paper));
    classList.toggle('is-folded', boxShape === 'folded');
    classList.toggle('is-written-in', !!userIdEditing && userIdEditing !== this.canvas.entityManager.user?.id);
    classList.toggle('selected', this.canvas.selection.has(item));
    if (this.#taken.has(item)) return;

    const parent = this.#nodes.get(this.parentOf(item)?.id ?? '');
    const isFree = !parent || !isCollection(parent.item);
    const isRow = !isFree && kindOf(parent.item.attributes) === 'list';
    const [{ width, height }, { heightIs }] = [sizeOf(attributes), traitsOf(attributes)];
    if (isFree) stand(el, attributes);
    else {
      style.left = style.top = style.height = style.translate = '';
      style.width = px(!isRow && width);
      style.minHeight = px(!isRow && heightIs === 'least' && height);
      style.aspectRatio = heightIs === 'fixed' ? `${width} / ${height}` : '';
    }
    const depth = Math.round(zIndex || 0);
    if (kind === 'section') style.setProperty('--depth', String(depth - sectionDepth));
    else style.zIndex = isFree ? String(depth) : '';
    const home = parent ? this.#heldOf(parent) : this.root;
    if (el.parentNode !== home) this.#moving.set(node, home);
    else this.#moving.delete(node);
  }

  /**
   * Of two that lie equally high, the browser draws the later one on top: they stand by their age. What is new is mostly the youngest,
   * and all that comes to one place is put in order there in one walk.
   */
  #hang(): void {
    const places = new Map<HTMLElement, Node[]>();
    for (const [node, home] of [...this.#moving].toSorted(([a], [b]) => byAge(a.item, b.item))) {
      const holder = home.closest('.project-board-item');
      // What held it a moment ago may now be held by it.
      if (holder && node.el.contains(holder)) putBefore(this.root, holder, null);
      putBefore(home, node.el, null);
      const coming = places.get(home);
      if (coming) coming.push(node);
      else places.set(home, [node]);
    }
    this.#moving.clear();
    for (const [home, coming] of places) {
      let older = coming[0]?.el.previousSibling ?? null;
      let younger: ChildNode | null = null;
      for (const { el, item } of coming.toReversed()) {
        for (; older; older = older.previousSibling) {
          const other = older instanceof Element ? this.find(older.id.slice(idPrefix.length)) : undefined;
          if (other && byAge(other, item) < 0) break;
          if (other) younger = older;
        }
        if (el.nextSibling !== younger) putBefore(home, el, younger);
        younger = el;
      }
    }
  }

  #arrange(list: Item): void {
    const held = this.heldIn(list);
    const rows = this.canvas.edits.rowsOf(list).flatMap((row) => this.elOf(row) ?? []);
    let next: HTMLElement | null = null;
    for (const el of rows.toReversed()) {
      if (!held || el.parentNode !== held) continue;
      if (el.nextSibling !== next) putBefore(held, el, next);
      next = el;
    }
  }

  #mayBeBare({ item, held }: Node): boolean {
    const readable = this.#readable;
    const { attributes } = item;
    if (this.size <= crowd || readable === 'all' || held || kindOf(attributes) !== 'note') return false;
    if (this.canvas.editing.item === item || this.collectionOf(item)) return false;
    if (!readable) return true;
    const { x, y } = this.#cornerOf(item);
    const { width, height } = sizeOf(attributes);
    return !overlaps({ x, y, width, height }, readable);
  }

  #fill(node: Node): void {
    const { item, el, held } = node;
    const isFilled = !this.#mayBeBare(node);
    if (!isFilled && !node.isFilled) return;
    node.isFilled = isFilled;
    el.classList.toggle('is-filled', isFilled);
    drawOrMark(
      item,
      () => {
        const [kind, title] = [item.getFriendlyTypeName(), titleOf(this.canvas.entityManager, item)];
        el.ariaLabel = title === kind ? kind : `${kind}: ${title}`;
        render(isFilled ? drawElement(this.canvas, item, held) : nothing, el);
      },
      (text) => {
        el.ariaLabel = text;
        render(
          html`<div class="words is-blank">${text}</div>
            ${held}`,
          el,
        );
      },
    );
  }
}
