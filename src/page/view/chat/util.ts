import type { BoardKind } from '../../../shared/derive/permissions';
import type { Right } from '../../../shared/protocol/rights';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { hasPermission } from '../../model/permissions/permissions';
import type { ContentRecord } from '../app/contracts';

export interface DragPlace {
  /** What the main area shows. */
  currentAppContent: ContentRecord | undefined;
  entityManager: EntityStore;
}

/** What a message becomes where it is dropped. */
export type DropKind = 'task' | 'branch' | 'note';

const dropKinds: Readonly<Record<string, DropKind>> = {
  project: 'task',
  'overview-action-zone': 'task',
  'overview-calendar': 'task',
  paper: 'branch',
  'project-board': 'note',
  'project-board-item': 'note',
};

export const dropKindOf = (content: ContentRecord | undefined): DropKind | undefined =>
  dropKinds[content?.typeId ?? ''];

const projectModes: ReadonlySet<string | undefined> = new Set(['column', 'visual', 'gantt']);

function canDrag({ currentAppContent, entityManager }: DragPlace, action: 'create' | 'update'): boolean {
  const { typeId, viewName, opts = {} } = currentAppContent ?? {};
  const idOf = (key: string): string | undefined => (typeof opts[key] === 'string' ? opts[key] : undefined);
  const may = (kind: BoardKind, id: string | null | undefined, right: Right): boolean => {
    const board = entityManager.getCollection(kind).get(id);
    return board !== undefined && hasPermission(right, board.attributes.permissions);
  };
  // A chart takes files for its tasks, but makes no tasks of messages.
  const isChart = viewName === 'gantt' || opts['plannerView'] === 'gantt';
  if (isChart && action === 'create') return false;
  switch (typeId) {
    case 'project':
      return projectModes.has(viewName) && may('PROJECT', idOf('projectId'), `project/task/${action}`);
    case 'paper':
      return may('PAPER', idOf('paperId'), `paper/paperItem/${action}`);
    case 'project-board':
    case 'project-board-item': {
      const item = entityManager.getCollection('PROJECT_BOARD_ITEM').get(idOf('projectBoardItemId'));
      return may(
        'PROJECT_BOARD',
        idOf('projectBoardId') ?? item?.get('projectBoardId'),
        'projectBoard/projectBoardItem/create',
      );
    }
    case 'overview-calendar': {
      const shownUserId = entityManager.user?.getSetting('allTasksUserFilter');
      return !shownUserId || shownUserId === entityManager.user?.id;
    }
    case undefined:
    default:
      return typeId === 'overview-action-zone';
  }
}

export const canDragMessage = (place: DragPlace): boolean => canDrag(place, 'create');

export const canDragAttachment = (place: DragPlace): boolean => canDrag(place, 'update');

/** Keeps the content of a place up to date, and calls whenever the rules may answer differently. */
export function followDragPlace(host: Pick<View, 'listenTo'>, place: DragPlace, run: () => void): void {
  const { entityManager } = place;
  host.listenTo(Events, 'app/content/updated', (content) => {
    place.currentAppContent = content;
    run();
  });
  if (entityManager.user) host.listenTo(entityManager.user, 'change:settings', run);
  host.listenTo(entityManager.getCollection('PROJECT'), 'change:permissions', run);
  host.listenTo(entityManager.getCollection('PAPER'), 'change:permissions', run);
  host.listenTo(entityManager.getCollection('PROJECT_BOARD'), 'change:permissions', run);
}
