import { Events } from '../../base/halvoran/events';

export interface Selection {
  taskId: string | null;
  /** On some maps several branches can be selected. */
  paperItemIds: readonly string[];
  projectBoardItemId: string | null;
  groupId: string | null;
}

const nothing: Selection = { taskId: null, paperItemIds: [], projectBoardItemId: null, groupId: null };
let current = nothing;

/** What is selected at this moment, for whoever was not there when it was selected. */
export const getSelection = (): Selection => current;

/** Categories are selected by their screens. */
export function selectGroup(groupId: string | null): void {
  current = { ...current, groupId };
}

/** Answers how to stop. */
export function followSelection(): () => void {
  const owner = {};
  current = nothing;
  Events.on('task:select', ({ taskId }) => (current = { ...current, taskId }), owner);
  Events.on(
    'paperItem:select',
    ({ paperItemId }) => (current = { ...current, paperItemIds: paperItemId === null ? [] : [paperItemId].flat() }),
    owner,
  );
  Events.on(
    'projectBoardItem:select',
    ({ projectBoardItemId }) => (current = { ...current, projectBoardItemId }),
    owner,
  );
  return () => {
    Events.off(undefined, undefined, owner);
    current = nothing;
  };
}
