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

export const editorEl = (): HTMLElement | null => document.querySelector('#paper-item-input-root');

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
  Events.trigger('undo_manager/enable');
  map.focus();
  const { undoManager } = screen.entityManager;
  const nodeOf = (item: PaperItem): LayoutTreeNode => {
    const node = map.layout.lookupNode(item.id);
    if (!node) throw new Error(`"${item.getText()}" is not shown`);
    return node;
  };
  const travel = async (direction: 'undo' | 'redo'): Promise<string> => {
    const steps = undoManager.undoStack.length;
    undoManager[direction]();
    await vi.waitUntil(() => undoManager.undoStack.length !== steps);
    return outlineOf(map);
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
    thereAndBack: async (): Promise<string[]> => [outlineOf(map), await travel('undo'), await travel('redo')],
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
  const codes: Record<string, number> = { Tab: 9, Enter: 13 };
  return Promise.all(
    keys
      .flatMap((word) => (codes[word] ? [word] : word.split('')))
      .flatMap((key) => {
        const press = { key, windowsVirtualKeyCode: codes[key] ?? key.toUpperCase().charCodeAt(0) };
        const text = key === 'Enter' ? '\r' : codes[key] ? '' : key;
        return [
          cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', ...press, text }),
          cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', ...press }),
        ];
      }),
  );
}
