import { debounce } from '../../base/timing/debounce';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from './paper';

const pauseMs = 1000;
export const firstSelection = { centre: true, animated: false, pan: true, isInitialising: true };

const isBranch = (item: PaperItem): boolean => item.isNode() || item.getType() === 'mainidea';

/** Opens the map at the item that was asked for, or as the person left it. */
export function restoreView(map: PaperView, asked: PaperItem | undefined): void {
  const { model, entityManager, paperItems, scroller } = map;
  const { user } = entityManager;
  const idea = map.getCentralIdea();
  if (!idea) return;
  const { lastZoom, lastSelected = [] } = model.get('presentation')?.presenter ? {} : map.settings;
  const isEmpty = !paperItems.childrenOf(idea.id).length;
  const zoom = lastZoom && !isEmpty ? Math.min(scroller.maxZoom, Math.max(scroller.minZoom, lastZoom)) : 1;
  map.setScrollerValues({ ...map.getScrollerValues(), zoom });
  map.centreOnNode(idea, false);
  if (asked?.getPaperId() === model.id) {
    map.reveal([asked]);
    return map.selectionHandler.selectModel(asked, firstSelection);
  }
  if (!user || user.isRenderer() || !model.isUserMember(user.id)) return;
  const last = lastSelected.length === 1 ? paperItems.get(lastSelected[0]) : undefined;
  const isThere = last?.getPaperId() === model.id && (map.autoCollapse || map.getBoundsForModel(last));
  map.selectionHandler.selectModel(last && isThere ? last : idea, firstSelection);
}

/** Stores zoom and selection once they have come to rest. */
export function rememberView(map: PaperView): void {
  let zoom: number | undefined;
  let selected: string[] | undefined;
  const store = debounce(() => {
    const { lastZoom = 1, lastSelected = [] } = map.settings;
    const stored = new Set(lastSelected);
    if (!map.entityManager.getOutboundMessageManager().user || map.model.isDeleted()) return;
    // While somebody else leads through the map, what shows is not the person's own choice.
    if (map.commands.isFollowing?.()) return;
    if (selected && (selected.length !== stored.size || selected.some((id) => !stored.has(id)))) {
      map.updateSettings('lastSelected', selected);
    }
    selected = undefined;
    // A presentation zooms by itself, but goes on where it was left.
    if (map.presentingBookmarks) return;
    if (zoom !== undefined && zoom !== lastZoom) map.updateSettings('lastZoom', zoom);
    zoom = undefined;
  }, pauseMs);
  map.own(() => store.flush());
  map.once('paperViewLoaded', () => {
    let shown = map.scroller.zoom;
    map.listenTo(map.scroller, 'scroll-changed', (values) => {
      if (values.zoom === shown) return;
      zoom = shown = values.zoom;
      store();
    });
    map.on('selectionChanged', (change) => {
      // Only a single branch is ever selected again, so thousands of ids need not travel.
      selected = change.new
        .filter(isBranch)
        .slice(0, 20)
        .map(({ id }) => id);
      store();
    });
  });
}
