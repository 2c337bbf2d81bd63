import { lasting } from '../../base/cache/lasting';
import type { App } from './app';
import type { Board } from './lookups';

const restMs = 1000;
const keyOf = ({ id }: Board): string => `unfinished-drawing/${id}`;

/** Whether the program has ended while it was drawing this board, as one does that no longer answers. */
export const wasLeftUnfinished = (board: Board): boolean => lasting.get(keyOf(board)) !== null;

/** Marks the board until its contents have been there for a while and the page still answers. Answers how to end it earlier. */
export function markUnfinished(app: App, board: Board): () => void {
  const key = keyOf(board);
  lasting.set(key, 'true');
  const end = app.own(() => {
    lasting.remove(key);
    cancel();
    removeEventListener('pagehide', end);
  });
  addEventListener('pagehide', end);
  const check = (wasLoaded: boolean): (() => void) =>
    app.after(restMs, () => {
      if (wasLoaded) end();
      else cancel = check(board.loaded);
    });
  let cancel = check(false);
  return end;
}
