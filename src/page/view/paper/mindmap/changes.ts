import { Styles } from '../../../../shared/protocol/map_styles';
import type { Settled } from '../../../base/halvoran/collection';
import { currentOrigin } from '../../../base/halvoran/settle';
import { oncePerFrame } from '../../../base/timing/throttle';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import { newsOfMap, onFontsLoaded } from '../changes';
import type { MindMap } from '../mindmap';
import { touches } from './geometry';

/** Brings the layout and the drawing in line with what changes on the map and its items, here or elsewhere. */
export function followChanges(map: MindMap): void {
  const { model, layout, paperItems, styleManager } = map;
  styleManager.currentStyleId = model.getThemeId() ?? Styles.box;
  styleManager.currentStyle = styleManager.getViewForStyle(model.getThemeId());
  map.folds.followSetting();
  map.listenTo(paperItems, 'settled', (news) => onItemsSettled(map, news));

  const layOutAll = (): void => {
    layout.invalidateAll();
    map.requestLayout({ animate: false });
  };
  for (const name of ['layoutType', 'boardFontFamily', 'branchThickness', 'captureMode', 'taskBarV2'] as const) {
    map.listenTo(model, `change:${name}`, layOutAll);
  }
  map.listenTo(model, 'change:themeId', () => processThemeChange(map));
  map.listenTo(model, 'change:levelWidths', () => {
    layout.invalidateAll();
    map.requestLayout({ hold: currentOrigin() === 'own' ? undefined : 'still' });
  });

  const repaint = oncePerFrame(() => map.scene.repaint());
  for (const name of ['dark', 'backgroundColor', 'permissions', 'members', 'voting'] as const) {
    map.listenTo(model, `change:${name}`, repaint);
  }
  map.listenTo(paperItems, 'styleChanged', repaint);
  map.own(() => repaint.cancel());
  onFontsLoaded(map, layOutAll);
}

function onItemsSettled(map: MindMap, news: Settled<PaperItem>): void {
  const { layout } = map;
  const { added, changed, removed } = newsOfMap(map, news, ({ id }) => layout.lookupNode(id, true) !== undefined);
  if (!added.length && !removed.length && !changed.length) return;
  const isOwn = news.origin === 'own';
  for (const item of removed) layout.processRemove(item);
  for (const item of [...added, ...changed]) layout.invalidate(item);
  map.requestLayout({ hold: isOwn ? undefined : 'still' }, isOwn);
  const isTravelling = isOwn && map.entityManager.undoManager.isAtWork;
  if (!isTravelling && !(isOwn && removed.some((item) => item.isNode()))) return;
  // An undone paste leaves the branch that it was made on.
  const left = removed.flatMap((item) => map.paperItems.get(item.getParentId()) ?? []);
  const travelled = isTravelling ? [left, added, changed].find(({ length }) => length) : undefined;
  queueMicrotask(() => keepInSight(map, travelled));
}

/** Of less than about half a line of words nobody sees what it is. */
const leastInSight = 20;

/** An undo or redo may have changed what is out of sight, and any deletion may have emptied the window. */
function keepInSight(map: MindMap, travelled: readonly PaperItem[] = []): void {
  map.flushLayout();
  const window = map.scroller.getVisibleRect();
  const isInSight = ({ x, y, width, height }: Rect, least = 0): boolean =>
    touches(window, x, y, x + width, y + height, -least);
  const places = travelled.flatMap((item) => map.getBoundsForModel(item) ?? []);
  const [first] = places;
  if (first && !places.some((place) => isInSight(place, leastInSight)))
    return map.scroller.bringIntoView(first, true, { isLeast: true });
  const item = map.getSelectedModel() ?? map.getCentralIdea();
  const isEmpty = !map.layout.visibleNodes.some(({ left: x, top: y, width, height }) =>
    isInSight({ x, y, width, height }),
  );
  if (item && isEmpty) map.bringIntoView(item);
}

function processThemeChange(map: MindMap): void {
  const { model, layout, styleManager } = map;
  // Another kind of view has taken over.
  if (map.isRemoved || model.isRadialTheme() || model.isCaptureTheme()) return;
  const goOnEditing = map.commands.handOnEditing?.();
  map.folds.followSetting();
  styleManager.styleChanged(model.id, model.getThemeId() ?? Styles.box);
  const showIdeaBank = model.getThemeId() === Styles.vey;
  // Not from within the change: the setting would go if the service refused that.
  if (showIdeaBank !== (map.settings.showIdeaBank ?? false)) {
    map.after(0, () => map.updateSettings('showIdeaBank', showIdeaBank));
  }
  layout.invalidateAll();
  map.requestLayout({ animate: false });
  if (!goOnEditing) return;
  queueMicrotask(() => {
    map.flushLayout();
    goOnEditing(map);
  });
}
