import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { drags, type DragSession, tellTooLate } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { Folder } from '../../model/folder';
import { lookupPermission } from '../../model/permissions/permissions';
import type { ShellEntityManager } from '../app/contracts';
import { saveAsTemplate } from '../board/actions';
import { archiveBoards, mayArchive } from '../board/changes';
import { type AnyBoard, kindOf, pathOn } from '../board/kinds';
import { moveToFolder } from '../board/move_to_folder';
import { isValidFolderDrop, linkFolders } from '../folder/tree';
import { type Filed, filedDrag, isValidDocumentDrop } from '../folder/util';

/** `data-drop` is "archive", "templates" or "folder"; a folder without `data-folder-id` is the top of the tree. */
const targets = '[data-drop]';

/** Carries out what is dropped on folders, the archive and the templates within the view, and shows beforehand who would take it. */
export function followDrops(view: Pick<View, 'el' | 'own' | 'listenTo'>, entityManager: ShellEntityManager): void {
  const { el } = view;
  const taken = (drag: DragSession): readonly Filed[] => filedDrag.of(drag) ?? [];
  view.listenTo(drags, 'start', (drag) => {
    const models = taken(drag);
    const isFit = judgeTargets(entityManager, models);
    for (const target of models.length ? el.querySelectorAll<HTMLElement>(targets) : [])
      target.classList.toggle(
        'droppable-active',
        models.some((model) => isFit(model, target)),
      );
  });
  view.listenTo(drags, 'end', () => {
    for (const target of el.querySelectorAll('.droppable-active')) target.classList.remove('droppable-active');
  });
  view.own(
    makeDropTarget(el, {
      accept: filedDrag,
      targets,
      // Judged anew: it may have come onto the screen, or things may have moved, since the drag began.
      onOver: (drag, target) => {
        const isFit = judgeTargets(entityManager, taken(drag));
        const isTaken = target instanceof HTMLElement && taken(drag).some((model) => isFit(model, target));
        target.classList.toggle('droppable-hover', isTaken);
      },
      onOut: (_drag, target) => target.classList.remove('droppable-hover'),
      onDrop: (drag, target) => target instanceof HTMLElement && handleDrop(entityManager, taken(drag), target),
    }),
  );
}

/** Of several boards each goes where it can. */
function judgeTargets(
  entityManager: EntityStore,
  models: readonly Filed[],
): (model: Filed, target: HTMLElement) => boolean {
  const folders = models.some((model) => model instanceof Folder) ? linkFolders(entityManager) : undefined;
  return (model, { dataset: { drop, folderId } }) => {
    if (model.isDeleted()) return false;
    if (model instanceof Folder)
      return drop === 'folder' && folders !== undefined && isValidFolderDrop(folders, model.id, folderId);
    if (drop === 'archive') return !model.isArchived() && mayArchive(model);
    // Each template is named in a dialog.
    if (drop === 'templates') return models.length === 1 && model.attributes.type !== 'TEMPLATE';
    return folderId
      ? isValidDocumentDrop(entityManager, model, folderId)
      : model.getFolder(entityManager) !== undefined;
  };
}

function handleDrop(entityManager: ShellEntityManager, models: readonly Filed[], target: HTMLElement): void {
  const { drop, folderId } = target.dataset;
  const isFit = judgeTargets(entityManager, models);
  const fit = models.filter((model) => isFit(model, target));
  const boards = fit.filter((model): model is AnyBoard => !(model instanceof Folder));
  const [board] = boards;
  if (drop === 'folder') {
    const folder = entityManager.getCollection('FOLDER').get(folderId);
    if (fit.length && (folder !== undefined || !folderId)) {
      if (models.length > 1) Events.trigger('folders:clear:selection');
      moveToFolder(entityManager, fit, folder);
    } else if (target.classList.contains('droppable-active')) tellTooLate();
  } else if (drop === 'templates') {
    if (board) void saveAsTemplate(entityManager, board);
  } else if (board) void archiveBoards(entityManager, boards);
  else if (models.some(isOfProduct))
    Alert.error(i18n.getSingular('This is an Zuvo Template which cannot be archived.'));
}

const isOfProduct = (model: Filed): boolean =>
  !(model instanceof Folder) &&
  lookupPermission(pathOn(model, 'update/archived'), model.attributes.permissions).reason === `${kindOf(model)}_TYPE`;
