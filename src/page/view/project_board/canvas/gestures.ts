import { limits } from '../../../../shared/protocol/limits';
import { isInside } from '../../../canvas/scroller/idea_scroller';
import { outlineOf, type StrokePoint } from '../../sketch/drawing';
import {
  fitsInCollection,
  isCollection,
  isSection,
  type Item,
  kindOf,
  plainInk,
  takesMore,
  traitsOf,
} from '../elements';
import type { Canvas } from './canvas';
import { penWidth } from './element_template';
import {
  between,
  byReadingOrder,
  centreOf,
  covers,
  distance,
  grown,
  moved,
  overlaps,
  type Point,
  type Rect,
  resized,
  snap,
  union,
} from './geometry';
import { shownAt, stand, storedCorner } from './scene';
import { refitText } from './shape_text';

/** What a drag does. Until its end it changes only what is seen. Points are in units of the board. */
export interface Gesture {
  /** Let go beside the board, it is given up: nobody would see what has become of it. */
  isMove?: true;
  step(point: Point, event: PointerEvent): void;
  end(isCancelled: boolean): void;
}

const snapReachPx = 6;
const mostSnapped = 80;

/** Moves the selection: over the board, into a section or out of it, to a place in a collection. */
export function beginMove(canvas: Canvas, start: Point): Gesture | undefined {
  const { scene, edits, overlay, scroller } = canvas;
  const held = canvas.actions.unlocked
    .map((item) => ({ item, rect: scene.rectOf(item) }))
    .toSorted((a, b) => byReadingOrder(a.rect, b.rect));
  const items = held.map(({ item }) => item);
  const bounds = union(held.map(({ rect }) => rect));
  if (!bounds || !edits.check('update/position', items)) return undefined;
  const moving = new Set(canvas.actions.withContents(items));
  const seen = scroller.getVisibleRect();
  const neighbours = scene.items
    .filter((item) => !moving.has(item) && !scene.collectionOf(item) && kindOf(item.attributes) !== 'stroke')
    .map((item) => scene.rectOf(item))
    .filter((rect) => overlaps(rect, seen))
    .toSorted((a, b) => distance(centreOf(a), start) - distance(centreOf(b), start))
    .slice(0, mostSnapped);
  const areCards = items.every((item) => fitsInCollection(item.attributes));
  const gap = Object.assign(document.createElement('div'), { className: 'gap' });
  gap.style.height = `${Math.min(bounds.height, 140)}px`;
  const giveBack = scene.take(items);
  for (const { item, rect } of held) {
    const el = scene.elOf(item);
    if (!el) continue;
    stand(el, { ...item.attributes, ...rect, position: rect });
    scene.hand.append(el);
  }

  let by: Point = { x: 0, y: 0 };
  let target: Item | undefined;
  let index = 0;
  let behindGap: Element | null = null;
  const aim = (holder: Item | undefined): void => {
    if (holder === target) return;
    if (target) scene.elOf(target)?.classList.remove('is-target');
    if (holder) scene.elOf(holder)?.classList.add('is-target');
    target = holder;
    gap.remove();
  };
  const othersIn = (list: Item): Item[] => edits.rowsOf(list).filter((row) => !moving.has(row));
  const openGap = (list: Item, point: Point): void => {
    // Others have moved the rows: no place is to be measured from where it has come to stand.
    if (gap.nextSibling !== behindGap) gap.remove();
    const rows = othersIn(list);
    const isAcross = kindOf(list.attributes) === 'group';
    const isBefore = (rect: Rect): boolean =>
      isAcross
        ? point.y > rect.y + rect.height || (point.y > rect.y && point.x > centreOf(rect).x)
        : point.y > centreOf(rect).y;
    index = rows.filter((row) => isBefore(scene.rectOf(row))).length;
    const next = rows[index];
    behindGap = (next && scene.elOf(next)) ?? null;
    if (!gap.isConnected || gap.nextSibling !== behindGap) scene.heldIn(list)?.insertBefore(gap, behindGap);
  };

  return {
    isMove: true,
    step(point, { shiftKey, altKey }) {
      by = { x: point.x - start.x, y: point.y - start.y };
      if (shiftKey) by = Math.abs(by.x) > Math.abs(by.y) ? { x: by.x, y: 0 } : { x: 0, y: by.y };
      const list = areCards ? scene.holderAt(point, takesMore) : undefined;
      const snapped = snap(moved(bounds, by), altKey || list ? [] : neighbours, snapReachPx / scroller.zoom);
      by = { x: Math.round(by.x + snapped.by.x), y: Math.round(by.y + snapped.by.y) };
      aim(list ?? (items.some(isSection) ? undefined : scene.holderAt(centreOf(moved(bounds, by)), isSection)));
      if (list) openGap(list, point);
      scene.hand.style.translate = `${by.x}px ${by.y}px`;
      overlay.showGuides(snapped.guides);
    },
    end(isCancelled) {
      const list = target && isCollection(target) && edits.holds(target) ? target : undefined;
      const places = held.map(({ item, rect }) => scene.placeOf(item.attributes, moved(rect, by)));
      aim(undefined);
      overlay.showGuides([]);
      scene.hand.style.translate = '';
      try {
        if (isCancelled) return;
        if (!list) return edits.step(() => items.forEach((item, at) => edits.put(item, places[at] ?? {})));
        const rows = edits.rowsOf(list);
        if (items.every((item, at) => rows[index + at] === item)) return;
        edits.step(() => {
          const positions = edits.makeRoom(othersIn(list), index, items.length);
          items.forEach((item, at) => edits.put(item, { parentId: list.id, listPosition: positions[at] ?? null }));
        });
      } finally {
        giveBack();
      }
    },
  };
}

const leastSizeOf = (item: Item): { width: number; height: number } =>
  traitsOf(item.attributes).keepsRatio ? { width: 24, height: 24 } : { width: 96, height: 56 };

/** What a pull changes in the record. A height that it leaves as it was goes on following the text. */
function pulledFields({ attributes }: Item, from: Rect, to: Rect) {
  const { position } = attributes;
  const hasHeight = traitsOf(attributes).heightIs !== 'own' && to.height !== from.height;
  const size = { width: to.width, ...(hasHeight && { height: to.height }) };
  const [before, after] = [storedCorner(attributes, from), storedCorner({ ...attributes, ...size }, to)];
  return { ...size, position: { x: position.x + after.x - before.x, y: position.y + after.y - before.y } };
}

/** Writes a new size. What a section holds stays where it is on the board; it takes in and lets go by its new edges. */
export function resize({ scene, edits }: Canvas, item: Item, from: Rect, to: Rect): void {
  const changes = pulledFields(item, from, to);
  if (!isSection(item)) return edits.resize(item, changes);
  const concerned = scene.items.flatMap((other) => {
    const parent = scene.parentOf(other);
    const isHeld = parent === item;
    if (!isHeld && (parent || isSection(other) || other.get('locked'))) return [];
    return [{ other, isHeld, rect: scene.rectOf(other) }];
  });
  edits.step(() => {
    edits.resize(item, changes);
    for (const { other, isHeld, rect } of concerned) {
      const position = storedCorner(other.attributes, rect);
      if (isHeld ? covers(to, centreOf(rect)) : isInside(rect, to)) {
        edits.moveAlong(other, { parentId: item.id, position: { x: position.x - to.x, y: position.y - to.y } });
      } else if (isHeld) edits.moveAlong(other, { parentId: null, position });
    }
  });
}

export function beginResize(canvas: Canvas, item: Item, grip: Point, start: Point): Gesture | undefined {
  const { scene, edits, overlay } = canvas;
  const [el, held] = [scene.elOf(item), isSection(item) ? scene.heldIn(item) : undefined];
  if (!el || !edits.check('update/width', [item])) return undefined;
  const { heightIs, keepsRatio = false } = traitsOf(item.attributes);
  const from = scene.rectOf(item);
  const giveBack = scene.take([item]);
  let pulled: ((rect: Rect) => Rect) | undefined;
  return {
    step(point, { shiftKey }) {
      const by = { x: point.x - start.x, y: point.y - start.y };
      const pull = (rect: Rect): Rect =>
        resized(rect, grip, by, leastSizeOf(item), heightIs !== 'own' && keepsRatio !== shiftKey);
      const show = (to: Rect): Rect => {
        const { attributes } = item;
        const content = { ...attributes, ...pulledFields(item, from, to) };
        stand(el, content);
        const corner = storedCorner(attributes, from);
        const y = corner.y + content.position.y - attributes.position.y;
        return shownAt(content, { x: to.x, y }, { width: to.width, height: el.offsetHeight });
      };
      const wished = pull(from);
      refitText(canvas, item, wished.width);
      const needed = heightIs === 'least' ? show(wished).height : 0;
      // Its text keeps it from getting lower, and the edge that is not in the hand stays.
      pulled = (rect) => {
        const to = pull(rect);
        const lack = to.height === rect.height ? 0 : Math.max(0, needed - to.height);
        return { ...to, y: grip.y < 0 ? to.y - lack : to.y, height: to.height + lack };
      };
      const to = pulled(from);
      if (held) held.style.translate = `${from.x - to.x}px ${from.y - to.y}px`;
      overlay.showFrame(show(to));
    },
    end(isCancelled) {
      if (held) held.style.translate = '';
      giveBack();
      if (isCancelled || !pulled || !edits.holds(item)) return;
      // Somebody else may have moved it meanwhile.
      const now = scene.rectOf(item);
      resize(canvas, item, now, pulled(now));
    },
  };
}

/** Selects what the box touches; a section only when it is wholly inside, or nothing in it could be picked. */
export function beginMarquee(canvas: Canvas, start: Point, isAdding: boolean): Gesture {
  const { scene, overlay, selected: before } = canvas;
  const candidates = scene.items
    .filter((item) => !scene.collectionOf(item) && !item.get('locked'))
    .map((item) => ({ item, rect: scene.rectOf(item), isArea: isSection(item) }));
  return {
    step(point) {
      const box = between(start, point);
      const hit = candidates.filter(({ rect, isArea }) => (isArea ? isInside(rect, box) : overlaps(rect, box)));
      overlay.showMarquee(box);
      canvas.select([...(isAdding ? before : []), ...scene.outermost(hit.map(({ item }) => item))]);
    },
    end: () => overlay.showMarquee(undefined),
  };
}

const tenths = (value: number): number => Math.round(value * 10) / 10;

/** One line of the pen becomes one element. */
export function beginStroke(canvas: Canvas, start: Point): Gesture {
  const { scene, edits, scroller, ink } = canvas;
  const points: StrokePoint[] = [[start.x, start.y, 0.5]];
  const [drawing, line] = (['svg', 'path'] as const).map((name) =>
    document.createElementNS('http://www.w3.org/2000/svg', name),
  );
  if (drawing && line) {
    drawing.classList.add('wet-ink');
    drawing.style.fill = ink === plainInk ? 'var(--board-text)' : ink;
    drawing.append(line);
    scene.root.append(drawing);
  }
  return {
    step(_, event) {
      const moves = event.getCoalescedEvents();
      for (const move of moves.length ? moves : [event]) {
        const { x, y } = scroller.toMap(move);
        const [lastX = x, lastY = y] = points.at(-1) ?? [];
        const isNew = Math.hypot(x - lastX, y - lastY) * scroller.zoom >= 2;
        if (isNew) points.push([x, y, move.pointerType === 'pen' ? move.pressure : 0.5]);
        // A line drawn for minutes on end does with half of them.
        if (points.length === limits.list) points.splice(0, Infinity, ...points.filter((_, index) => index % 2 === 0));
      }
      line?.setAttribute('d', outlineOf({ points, colour: ink, width: penWidth, hasPressure: true }, false));
    },
    end(isCancelled) {
      drawing?.remove();
      const bounds = union(points.map(([x, y]) => ({ x, y, width: 0, height: 0 })));
      if (isCancelled || !bounds) return;
      const rect = grown(bounds, penWidth);
      const size = { width: Math.ceil(rect.width), height: Math.ceil(rect.height) };
      const data = { ...size, points: points.map(([x, y, force]) => [x - rect.x, y - rect.y, force].map(tenths)) };
      const name = 'Annotation';
      const look = { type: 'flowchart', boxShape: 'stroke', stroke: ink, name } as const;
      edits.add({ ...look, ...size, data, ...scene.placeOf(look, rect), zIndex: edits.nextZIndex });
    },
  };
}
