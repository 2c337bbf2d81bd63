import { Events } from '../../base/halvoran/events';
import { debounce } from '../../base/timing/debounce';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from './paper';

const addressPauseMs = 500;

/** Answers what the rest of the program asks of the open map, and keeps its panels and address in step with the selection. */
export function followShell(map: PaperView): void {
  const { model, selectionHandler } = map;
  /** The item that the shell has asked for: the panel and the address are its own. */
  let requested: PaperItem | undefined;
  let isAnswering = false;

  map.listenTo(Events, 'paperItem:select', ({ paperItemId, contentId }) => {
    const [id, another] = [paperItemId ?? []].flat();
    const item = another ? undefined : map.paperItems.get(id);
    if (item && item.getPaperId() !== model.id) return map.deselectAllModels();
    if (!item) {
      const isOnlyOne = selectionHandler.getSelectedCount() === 1 && !map.autoCollapse;
      if (requested && isOnlyOne) selectionHandler.deselectModel(requested, { shouldUpdateURI: contentId !== 'task' });
      requested = undefined;
      return;
    }
    requested = item;
    isAnswering = true;
    map.reveal([item]);
    selectionHandler.selectModel(item, { animated: false });
    isAnswering = false;
    map.bringIntoView(item);
  });

  const writeAddress = debounce(() => {
    if (location.pathname.startsWith('/branches/')) Events.trigger('router/navigate', `mindmaps/${model.id}`);
  }, addressPauseMs);
  map.own(() => writeAddress.cancel());
  map.listenTo(Events, 'paper:sidebarClosed', () => {
    map.focus();
    writeAddress();
    writeAddress.flush();
  });
  map.on('selectionChanged', (change, { isInitialising, shouldUpdateURI = true }) => {
    writeAddress.cancel();
    if (isAnswering || isInitialising) return;
    Events.trigger('newSidebar/hide');
    if (!shouldUpdateURI) return;
    if (change.new.length !== 1) Events.trigger('close/entity/details');
    writeAddress();
  });

  const setStyle = (styleId: string): void => {
    if (styleId === model.getThemeId() || !map.may('update/themeId')) return;
    map.commands.stopEditing?.();
    map.styleManager.setStyle(model.id, styleId, (item) => map.placeOf(item));
  };
  map.listenTo(model, 'setStyle', setStyle);
  map.listenTo(Events, 'paperDisplayOptions:setStyle', setStyle);
  map.listenTo(model, 'hidePopovers', () => map.hidePopovers());
  map.listenTo(Events, 'paper:requestView', () => Events.trigger('paper:returnedView', map));
}
