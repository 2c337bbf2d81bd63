import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { throttle } from '../../base/timing/throttle';
import type { EntityStore } from '../../collection/entities';
import { followFaces } from '../avatar/face_template';
import { boardKinds } from './boards';

const pauseMs = 100;
const userFields = [
  'folderSettings2',
  'paperSettings2',
  'projectSettings2',
  'projectBoardSettings2',
  'paperSettings',
  'projectSettings',
  'publicPapers',
  'publicProjects',
  'publicProjectBoards',
] as const;

/** Draws a view of boards and folders anew when these may look different: at once, but a burst of changes only now and then. */
export function followBoardsAndFolders(
  view: Pick<View, 'own' | 'listenTo' | 'requestRender'>,
  entityManager: EntityStore,
): void {
  const redraw = throttle(() => view.requestRender(), pauseMs);
  const changed = (): void => redraw();
  view.own(() => redraw.cancel());
  for (const kind of ['FOLDER', ...boardKinds] as const)
    view.listenTo(entityManager.getCollection(kind), 'settled', changed);
  const { user } = entityManager;
  if (user) for (const field of userFields) view.listenTo(user, `change:${field}`, changed);
  view.listenTo(Events, 'day:changed', changed);
  followFaces(view, entityManager, changed);
}
