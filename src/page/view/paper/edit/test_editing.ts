import { vi } from 'vitest';
import { cdp } from 'vitest/browser';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { Events } from '../../../base/halvoran/events';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { MindMap } from '../mindmap';
import { openMap } from '../test_map';

/** The map as it is laid out, as in "Garden(Shelves(Boards) <Permit)"; "<" marks a main branch on the left. */
export function outlineOf(map: MindMap): string {
  const write = ({ model, allChildren, depth }: LayoutTreeNode): string =>
    `${depth === -1 ? '<' : ''}${model.getText()}${allChildren.length ? `(${allChildren.map(write).join(' ')})` : ''}`;
  map.flushLayout();
  return map.layout.node ? write(map.layout.node) : '';
}

/** Where each branch is stored, by its id. */
export const storedOn = ({ model, paperItems }: MindMap): ReadonlyMap<string, string> =>
  new Map(
    paperItems
      .filterByPaperIdAndType(model.id, 'node')
      .filterOutOrphans()
      .models.map(({ id, attributes }) => [id, `${attributes.text} ${JSON.stringify(attributes.relative)}`]),
  );

/** Where each branch is seen. What was laid out before must make no difference: a window that is opened now shows the same. */
export function seenOn(map: MindMap): ReadonlyMap<string, string> {
  const { layout } = map;
  const read = (): ReadonlyMap<string, string> =>
    new Map(layout.visibleNodes.map(({ id, model, x, y }) => [id, `${model.getText()} ${x} ${y}`]));
  map.flushLayout();
  const seen = read();
  layout.invalidateAll();
  map.runLayout({ animate: false });
  holdPlaces(read(), seen);
  return seen;
}

/** The outline tells what is there; this, whether it is where it was. */
function holdPlaces(now: ReadonlyMap<string, string>, before: ReadonlyMap<string, string> | undefined): void {
  const moved = [...now].filter(([id, place]) => (before?.get(id) ?? place) !== place);
  if (moved.length) throw new Error(moved.map(([id, place]) => `${place} stood at ${before?.get(id)}`).join('\n'));
}

export const editorEl = (): HTMLElement | null => document.querySelector('#paper-item-input-root');

/** Undoes or redoes one step, and answers the map as it is then. */
export const travelOn =
  (map: MindMap) =>
  async (direction: 'undo' | 'redo'): Promise<string> => {
    const { undoManager } = map.entityManager;
    const steps = undoManager.undoStack.length;
    undoManager[direction]();
    await vi.waitUntil(() => undoManager.undoStack.length !== steps);
    return outlineOf(map);
  };

/** "Garden(Shelves(Boards Paint) Permit <Books)" in the middle of the window, with the keys on the map and undo switched on. */
export async function openGarden(...given: Parameters<typeof openMap>) {
  const { screen, map, idea, add } = await openMap(...given);
  const shelves = add(idea, 'Shelves', { relative: { x: 260, y: -90 } });
  const boards = add(shelves, 'Boards', { relative: { x: 180, y: -40 } });
  const paint = add(shelves, 'Paint', { relative: { x: 180, y: 40 } });
  const permit = add(idea, 'Permit', { relative: { x: 260, y: 90 } });
  const books = add(idea, 'Books', { relative: { x: -260, y: 0 } });
  const { width, height } = map.scroller.size;
  map.setScrollerValues({ left: 100 - width / 2, top: -height / 2, zoom: 1 });
  Events.trigger('undo_manager/enable', map.model.id);
  map.focus();
  const { undoManager } = screen.entityManager;
  const nodeOf = (item: PaperItem): LayoutTreeNode => {
    const node = map.layout.lookupNode(item.id);
    if (!node) throw new Error(`"${item.getText()}" is not shown`);
    return node;
  };
  const travel = travelOn(map);
  const beginEdit = undoManager.beginEdit.bind(undoManager);
  /** What was stored when the step began. */
  const storedBefore = new Map<unknown, ReturnType<typeof storedOn>>();
  undoManager.beginEdit = () => {
    const isOuter = !undoManager.isCompoundEdit();
    const stored = storedOn(map);
    beginEdit();
    if (isOuter) storedBefore.set(undoManager.currentEdit, stored);
  };
  /** Wherever an edit has moved something, undo and redo must find the way back. */
  const thereAndBack = async (): Promise<string[]> => {
    const before = storedBefore.get(undoManager.undoStack.at(-1));
    const [outline, after, seen] = [outlineOf(map), storedOn(map), seenOn(map)];
    const undone = await travel('undo');
    holdPlaces(storedOn(map), before);
    const redone = await travel('redo');
    holdPlaces(storedOn(map), after);
    holdPlaces(seenOn(map), seen);
    return [outline, undone, redone];
  };
  return {
    screen,
    map,
    add,
    idea,
    shelves,
    boards,
    paint,
    permit,
    books,
    nodeOf,
    undoManager,
    select: (...items: PaperItem[]): void => map.selectionHandler.selectModels(items),
    /** In the window, so far from the middle of the item. */
    at: (item: PaperItem, dx = 0, dy = 0): Point =>
      map.scroller.toClient({ x: nodeOf(item).cx + dx, y: nodeOf(item).y + dy }),
    /** The messages about the items of the map. */
    written: () => screen.sent.filter(({ data }) => 'type' in data && data.type === 'PAPER_ITEM'),
    /** The map as it stands, after one undo, and after the redo. */
    thereAndBack,
    travel,
  };
}

export const garden = 'Garden(Shelves(Boards Paint) Permit <Books)';

export const oneStepTo = (outline: string): string[] => [outline, garden, outline];

declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(
      method: 'Input.imeSetComposition' | 'Input.insertText' | 'Input.dispatchKeyEvent',
      params: object,
    ): Promise<unknown>;
  }
}

/** All at once, as no hand could: nothing waits for a frame or for the answer to the key before. */
export async function hammer(keys: readonly string[]): Promise<unknown> {
  // The message that opens the line to the browser would be overtaken by those behind it.
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Shift' });
  const codes: Record<string, number> = { Tab: 9, Enter: 13, 'Shift+Enter': 13 };
  return Promise.all(
    keys
      .flatMap((word) => (codes[word] ? [word] : word.split('')))
      .flatMap((pressed) => {
        const [key = '', shift] = codes[pressed] ? pressed.split('+').toReversed() : [pressed];
        const code = codes[key] ?? key.toUpperCase().charCodeAt(0);
        const press = { key, windowsVirtualKeyCode: code, ...(shift && { modifiers: 8 }) };
        const text = key === 'Enter' ? '\r' : codes[key] ? '' : key;
        return [
          cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', ...press, text }),
          cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', ...press }),
        ];
      }),
  );
}
