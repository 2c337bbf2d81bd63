import { i18n } from '../../../shared/i18n/current';
import { folderDocumentTypes } from '../../../shared/protocol/fields/folder';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { drags, type DragSession, tellTooLate } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { Folder } from '../../model/folder';
import { lookupPermission } from '../../model/permissions/permissions';
import type { ShellEntityManager } from '../app/contracts';
import { saveAsTemplate } from '../board/actions';
import { archiveBoard, mayArchive } from '../board/changes';
import { type AnyBoard, kindOf, pathOn } from '../board/kinds';
import { moveToFolder } from '../board/move_to_folder';
import type { FolderSelection } from '../folder/bus_events';
import { isValidFolderDrop, linkFolders } from '../folder/tree';
import { type Filed, getModelsFromEntities, isValidDocumentDrop } from '../folder/util';

const sources = '.folder-list-item, .document-list-item';
/** `data-drop` is "archive", "templates" or "folder"; a folder without `data-folder-id` is the top of the tree. */
const targets = '[data-drop]';

/** Carries out what is dropped on folders, the archive and the templates within the view, and shows beforehand who would take it. */
export function followDrops(view: Pick<View, 'el' | 'own' | 'listenTo'>, entityManager: ShellEntityManager): void {
  const { el } = view;
  let ticked: FolderSelection['documents'] = [];
  view.listenTo(Events, 'folders:change:selection', ({ documents }) => (ticked = documents));
  view.listenTo(drags, 'start', (drag) => {
    const model = findDragged(entityManager, drag);
    if (!model) return;
    const isFit = judgeTargets(entityManager, model);
    for (const target of el.querySelectorAll<HTMLElement>(targets))
      target.classList.toggle('droppable-active', isFit(target));
  });
  view.listenTo(drags, 'end', () => {
    for (const target of el.querySelectorAll('.droppable-active')) target.classList.remove('droppable-active');
  });
  view.own(
    makeDropTarget(el, {
      accept: sources,
      targets,
      // Judged anew: it may have come onto the screen, or things may have moved, since the drag began.
      onOver: (drag, target) => {
        const model = findDragged(entityManager, drag);
        const isFit =
          model !== undefined && target instanceof HTMLElement && judgeTargets(entityManager, model)(target);
        target.classList.toggle('droppable-hover', isFit);
      },
      onOut: (_drag, target) => target.classList.remove('droppable-hover'),
      onDrop: (drag, target) => {
        const model = findDragged(entityManager, drag);
        if (!model || !(target instanceof HTMLElement)) return;
        // A ticked board takes the others along.
        const isTicked = drag.item.matches('.selected');
        handleDrop(entityManager, model, target, isTicked ? getModelsFromEntities(entityManager, ticked) : [model]);
      },
    }),
  );
}

function findDragged(entityManager: EntityStore, { item }: DragSession): Filed | undefined {
  const { entityType, entityId } = item.dataset;
  const kind = folderDocumentTypes.find((each) => each === entityType);
  return kind && item.matches(sources) ? entityManager.getCollection(kind).get(entityId) : undefined;
}

function judgeTargets(entityManager: EntityStore, model: Filed): (target: HTMLElement) => boolean {
  if (model instanceof Folder) {
    const folders = linkFolders(entityManager);
    return ({ dataset }) => dataset['drop'] === 'folder' && isValidFolderDrop(folders, model.id, dataset['folderId']);
  }
  return ({ dataset: { drop, folderId } }) => {
    if (drop === 'archive') return !model.isArchived() && mayArchive(model);
    if (drop === 'templates') return model.attributes.type !== 'TEMPLATE';
    return folderId
      ? isValidDocumentDrop(entityManager, model, folderId)
      : model.getFolder(entityManager) !== undefined;
  };
}

function handleDrop(
  entityManager: ShellEntityManager,
  model: Filed,
  target: HTMLElement,
  carried: readonly Filed[],
): void {
  const { drop, folderId } = target.dataset;
  if (drop === 'folder') {
    const folder = entityManager.getCollection('FOLDER').get(folderId);
    const isFit = judgeTargets(entityManager, model)(target) && (folder !== undefined || !folderId);
    if (isFit) {
      if (carried.length > 1) Events.trigger('folders:clear:selection');
      moveToFolder(entityManager, carried, folder);
    } else if (target.classList.contains('droppable-active')) tellTooLate();
  } else if (model instanceof Folder) return;
  else if (drop === 'archive' && carried.length > 1) archiveAll(entityManager, carried);
  else if (drop === 'archive') archive(entityManager, model);
  else if (model.attributes.type !== 'TEMPLATE') void saveAsTemplate(entityManager, model);
}

function archive(entityManager: EntityStore, board: AnyBoard): void {
  const { reason } = lookupPermission(pathOn(board, 'update/archived'), board.attributes.permissions);
  if (reason === `${kindOf(board)}_TYPE`)
    Alert.error(i18n.getSingular('This is an Zuvo Template which cannot be archived.'));
  else if (!board.isArchived()) void archiveBoard(entityManager, board, true);
}

function archiveAll(entityManager: EntityStore, models: readonly Filed[]): void {
  const boards = models.filter(
    (model): model is AnyBoard => !(model instanceof Folder) && !model.isArchived() && mayArchive(model),
  );
  const { length: count } = boards;
  const question = i18n.getPlural(
    'Are you sure you want to archive 1 board?',
    'Are you sure you want to archive {{count}} boards?',
    { count },
  );
  const answer = (isConfirmed: boolean): void => {
    if (isConfirmed) settle(() => boards.forEach((board) => board.updateArchived(entityManager, true)));
  };
  if (count) Alert.confirm(question, answer);
}
