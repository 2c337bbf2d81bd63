import type { PaperItemType } from '../../../../shared/protocol/fields/paper_item';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { MindMap } from '../mindmap';

/** The view of an item that has no place of its own: it stands between or around others. */
export interface DrawnItem {
  readonly bounds: Rect | undefined;
  invalidate(): void;
  draw(): void;
  remove(): void;
}

/** Keeps a view for each item of this kind on the map, and draws them whenever the map is drawn. */
export function keepViews<V extends DrawnItem>(
  map: MindMap,
  type: PaperItemType,
  make: (item: PaperItem) => V,
): ReadonlyMap<PaperItem, V> {
  const { paperItems, model } = map;
  const views = new Map<PaperItem, V>();
  const follow = (item: PaperItem): void => {
    const isThere = item.getType() === type && item.getPaperId() === model.id && paperItems.get(item.id) === item;
    if (!isThere) {
      views.get(item)?.remove();
      views.delete(item);
    } else if (views.has(item)) views.get(item)?.invalidate();
    else views.set(item, make(item));
  };
  const draw = (): void => {
    for (const view of views.values()) view.draw();
  };
  const invalidate = (): void => {
    for (const view of views.values()) view.invalidate();
  };

  for (const item of paperItems.filterByPaperIdAndType(model.id, type)) follow(item);
  map.listenTo(paperItems, 'settled', ({ added, changed, removed }) => {
    for (const items of [removed, added, changed]) for (const item of items) follow(item);
  });
  map.listenTo(map.scene, 'drawn', (isAddition) => {
    if (!isAddition) draw();
  });
  map.on('hoverChanged', (item, before) => {
    for (const each of [item, before]) if (each) views.get(each)?.draw();
  });
  for (const name of [
    'themeId',
    'dark',
    'backgroundColor',
    'boardFontFamily',
    'boardFontSize',
    'captureMode',
  ] as const) {
    map.listenTo(model, `change:${name}`, invalidate);
  }
  // What was measured until now may have had a stand-in for its font.
  document.fonts.addEventListener('loadingdone', invalidate);
  map.own(() => document.fonts.removeEventListener('loadingdone', invalidate));
  map.boundsOfOthers.push((item) => views.get(item)?.bounds);
  return views;
}
