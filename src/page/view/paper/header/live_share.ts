import { i18n } from '../../../../shared/i18n/current';
import type { Presentation } from '../../../../shared/protocol/fields/entries';
import { isBranchOrCentre } from '../menus/item_entries';
import type { PaperView } from '../paper';

/** A live share that runs is its presenter's alone to stop. */
export function canUpdatePresenterMode(map: PaperView): boolean {
  const presenter = map.model.getPresentation()?.presenter;
  return map.may('update/presentation') && (!presenter || presenter === map.entityManager.user?.id);
}

export function getPresenterMessage({ model, entityManager }: PaperView): string | undefined {
  const presenter = model.getPresentation()?.presenter;
  if (!presenter) return undefined;
  if (presenter === entityManager.user?.id) return i18n.getSingular('You are live sharing');
  const userName = entityManager.getCollection('USER').get(presenter)?.getDisplayName();
  return userName
    ? i18n.getSingular('{{userName}} is live sharing', { userName })
    : i18n.getSingular('Someone is live sharing');
}

export function toggleLiveShare(map: PaperView): void {
  const { model, entityManager } = map;
  const { user } = entityManager;
  if (!user || !canUpdatePresenterMode(map)) return;
  if (model.isPresentationActive()) return model.updateProperty(entityManager, 'presentation', null);
  const presentation: Presentation = {
    presenter: user.id,
    selected: map
      .getSelectionModels()
      .filter(isBranchOrCentre)
      .map(({ id }) => id),
    focused: null,
    depth: null,
    autohide: map.autoCollapse,
    followers: [],
    fullscreen: false,
    autozoom: false,
  };
  map.commands.onPresentationStart?.(presentation);
  model.updateProperty(entityManager, 'presentation', presentation);
}
