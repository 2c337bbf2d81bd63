import { lastOpenedViewsKey, readLastOpenedViews } from '../../collection/project';
import type { Project } from '../../model/project';
import type { LocalStorage } from '../../sync/storage/local_storage';

type ModeStorage = Pick<LocalStorage, 'getObj' | 'setObj'>;

/** The history and the archive are looked at for a moment: a board does not open in them again. */
const passingModes = ['feed', 'archived'];

interface Wish {
  board: Project;
  storage: ModeStorage;
  /** What the request names. */
  projectView?: string | undefined;
  /** What the person has set for all boards. */
  defaultProjectView?: string | undefined;
}

/** The mode in which a task board opens. */
export function findFirstMode({ board, storage, projectView, defaultProjectView }: Wish): string {
  const lastOpened = readLastOpenedViews(storage).get(board.id);
  return (
    projectView ??
    board.getDefaultView(true) ??
    (typeof lastOpened === 'string' ? lastOpened : defaultProjectView) ??
    'visual'
  );
}

export function rememberMode(storage: ModeStorage, boardId: string, mode: string): void {
  if (passingModes.includes(mode)) return;
  const modes = readLastOpenedViews(storage);
  if (modes.get(boardId) === mode) return;
  storage.setObj(lastOpenedViewsKey, Object.fromEntries([...modes, [boardId, mode]]));
}
