/*
 * Switches the live share of a map on or off for the current user, and does nothing without a user
 * or the right to switch. A running presentation is stopped; otherwise a new one is stored on the
 * model, starting from the selected branches.
 */
import { updatePatch } from '../../../../shared/derive/change';
import type { Presentation } from '../../../../shared/protocol/fields/entries';
import { maySwitchLiveShare, stopLiveShare } from '../../board/live_share';
import { isBranchOrCentre } from '../menus/item_entries';
import type { PaperView } from '../paper';

export function toggleLiveShare(map: PaperView): void {
  const { model, entityManager } = map;
  const { user } = entityManager;
  if (!user || !maySwitchLiveShare(model, user.id)) return;
  if (model.isPresentationActive()) return stopLiveShare(entityManager, model);
  const presentation: Presentation = {
    presenter: user.id,
    selected: map.paperItems
      .presentedBy(map.getSelectionModels())
      .filter(isBranchOrCentre)
      .map(({ id }) => id),
    focused: null,
    depth: null,
    autohide: map.autoCollapse,
    followers: [],
    fullscreen: false,
    autozoom: false,
  };
  // The command runs before the model holds the presentation. The update is kept out of the undo
  // history, so undoing an edit doesn't end the share.
  map.commands.onPresentationStart?.(presentation);
  entityManager.updateEntity({ entity: model, patches: [updatePatch('presentation', presentation)], undoable: false });
}
