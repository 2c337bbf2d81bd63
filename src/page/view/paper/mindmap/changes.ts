import { isLeftSide } from '../../../../shared/derive/branch_order';
import { Styles } from '../../../../shared/protocol/map_styles';
import type { Settled } from '../../../base/halvoran/collection';
import { oncePerFrame } from '../../../base/timing/throttle';
import type { PaperItem } from '../../../model/paper_item';
import { newsOfMap, onFontsLoaded } from '../changes';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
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
    map.requestLayout();
  });
  // Whoever raises it reads the new places at once.
  map.listenTo(model, 'paper:layout', () => {
    layout.invalidateAll();
    map.runLayout();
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
  const { model, layout } = map;
  const { added, changed, removed } = newsOfMap(map, news, ({ id }) => layout.lookupNode(id, true) !== undefined);
  if (!added.length && !removed.length && !changed.length) return;
  const isOwn = news.origin === 'own';
  for (const item of removed) layout.processRemove(item);
  const moved = new Set(changed.filter((item) => news.hasChanged(item, 'relative')));
  const hasMirrored =
    model.isOrganicTheme() && [...moved].filter((item) => mirrorChildren(map, item, moved)).length > 0;
  for (const item of [...added, ...changed]) layout.invalidate(item);
  map.requestLayout({ persist: isOwn && hasMirrored }, isOwn);
  if (isOwn && removed.some((item) => item.isNode())) queueMicrotask(() => leaveNoEmptyWindow(map));
}

/** An undone paste may have filled all of it. */
function leaveNoEmptyWindow(map: MindMap): void {
  map.flushLayout();
  const [item, rect] = [map.getSelectedModel() ?? map.getCentralIdea(), map.scroller.getVisibleRect()];
  const isInSight = ({ left, top, width, height }: LayoutTreeNode): boolean =>
    touches(rect, left, top, left + width, top + height, 0);
  if (item && !map.layout.visibleNodes.some(isInSight)) map.bringIntoView(item);
}

/** An organic branch that went to the other side takes its subtree along, unless that was placed with it. Answers whether. */
function mirrorChildren(map: MindMap, item: PaperItem, moved: ReadonlySet<PaperItem>): boolean {
  const node = map.layout.lookupNode(item.id, true);
  const isLeft = isLeftSide(item.getX());
  if (!node?.parent || node.right !== isLeft) return false;
  const children = map.paperItems.childrenOf(item.id);
  const behind = children.filter((child) => isLeftSide(child.getX()) !== isLeft);
  if (behind.length * 2 <= children.length || children.some((child) => moved.has(child))) return false;
  item.flipDescendants(map.entityManager);
  for (const { model } of map.layout.flattenTree(node, true)) map.layout.invalidate(model);
  return true;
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
