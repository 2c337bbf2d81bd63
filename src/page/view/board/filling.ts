import { Events } from '../../base/halvoran/events';
import type { AnyBoard } from './kinds';

/** Marks a new board as waiting for its contents; answers how to tell that the wait is over. */
export function awaitContents(board: AnyBoard): () => void {
  const loading = { loaded: false, loadedEventName: `import:${crypto.randomUUID()}` as const };
  board.marks.importLoading = loading;
  return () => {
    loading.loaded = true;
    Events.trigger(loading.loadedEventName);
  };
}

export const isFilling = (board: AnyBoard): boolean => board.marks.importLoading?.loaded === false;

/** Settles once the service has copied the contents of a new board, or has refused to. */
export function whenFilled(board: AnyBoard): Promise<void> {
  const loading = board.marks.importLoading;
  if (!loading || loading.loaded) return Promise.resolve();
  return new Promise((resolve) => void Events.once(loading.loadedEventName, () => resolve()));
}
