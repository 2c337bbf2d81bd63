import type { Presentation } from '../../../../shared/protocol/fields/entries';
import { Events } from '../../../base/halvoran/events';
import { debounce } from '../../../base/timing/debounce';
import { updateLiveShare } from '../../board/live_share';
import { showLiveShare } from '../../presentation/controls';
import { openPublicSharing } from '../../public_sharing/button';
import { isIdea } from '../menus/item_entries';
import type { PaperView } from '../paper';

const pauseMs = 50;

/** The presenter's map writes what it shows into the record of the share, and the maps of the followers show the same. */
export function shareLive(map: PaperView): void {
  const { model, entityManager, commands } = map;
  if (entityManager.user?.isRenderer()) return;
  /** What the person had chosen before somebody else led the way. */
  let own: { zoom: number; hasAutoFocus: boolean } | undefined;
  const showRole = (): void => {
    const isFollowing = bar.isFollowingPresenter();
    if (isFollowing) {
      const zoom = map.modelLoaded ? map.scroller.zoom : (map.settings.lastZoom ?? 1);
      own ??= { zoom, hasAutoFocus: map.autoCollapse };
    } else if (own) {
      commands.setAutoFocus?.(own.hasAutoFocus);
      // At once: what unfolds now moves the map, and would stop a zoom on its way.
      map.scroller.zoomTo(own.zoom, false);
      own = undefined;
    }
    commands.setDimmed?.(isFollowing || bar.isCurrentUserPresenting());
    if (!isFollowing && !map.presentingBookmarks) commands.showOnly?.([]);
  };
  const bar = showLiveShare(map, {
    model,
    entityManager,
    updateFromPresenterOptions: (presentation) => follow(map, presentation),
    onRoleChange: showRole,
  });
  if (model.isPresentationActive()) showRole();

  const publish = debounce(() => {
    const selected = map.paperItems.presentedBy(map.getSelectionModels()).filter((item) => !item.marks.localAdd);
    updateLiveShare(entityManager, model, {
      selected: selected.map(({ id }) => id),
      ...(commands.getFocus?.() ?? { focused: null, depth: null }),
      autohide: map.autoCollapse,
    });
  }, pauseMs);
  const maybePublish = (): void => {
    if (bar.isCurrentUserPresenting()) publish();
  };
  map.own(() => publish.cancel());
  // A new branch is not known to others before it has a text.
  map.on('selectionChanged', ({ new: [first] }) => first && !first.marks.localAdd && maybePublish());
  map.on('editingChanged', (item) => !item && map.getSelectedModel() && maybePublish());
  map.on('autoCollapseChanged', maybePublish);
  map.on('focusChanged', maybePublish);

  map.listenTo(map.paperItems, 'settled', ({ added, origin }) => {
    if (origin !== 'live' || !bar.isFollowingPresenter()) return;
    const branch = added.findLast((item) => item.getPaperId() === model.id && item.isNode() && item.getParentId());
    if (branch) map.after(0, () => branch.isDeleted() || map.selectionHandler.selectModel(branch, { animated: true }));
  });

  map.provide({
    isFollowing: () => bar.isFollowingPresenter(),
    onPresentationStart: (presentation) => Object.assign(presentation, commands.getFocus?.()),
    showPublicSharing: () => void openPublicSharing({ model, entityManager }),
  });
}

function follow(map: PaperView, presentation: Presentation): void {
  const { commands, paperItems } = map;
  const { autohide, autozoom = false } = presentation;
  // A record may come without a list.
  const selected = Array.isArray(presentation.selected) ? presentation.selected : undefined;
  const items = (selected ?? []).flatMap((id) => paperItems.get(id) ?? []).filter(isIdea);
  commands.showFocus?.(presentation);
  if (typeof autohide === 'boolean') commands.setAutoFocus?.(autohide);
  commands.unfoldTo?.(items);
  commands.showOnly?.(autozoom ? items : []);
  if (!selected) {
    map.deselectAllModels();
    Events.trigger('close/entity/details');
  }
  if (!items.length) return;
  map.selectionHandler.selectModels(items, { centre: !autozoom, animated: !autozoom, pan: !autozoom });
  if (autozoom || items.length > 1) map.bringNodesIntoView(items, true, autozoom);
}
