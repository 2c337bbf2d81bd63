import { Events } from '../../../base/halvoran/events';
import type { PaperItem } from '../../../model/paper_item';
import type { MindMap } from '../mindmap';

/** What menus and keys ask of the layout: folding, Auto-Focus and the clean-up. */
export function offerLayoutCommands(map: MindMap): void {
  const { model, folds, paperItems } = map;
  /** The central idea stands for its branches. */
  const branchesOf = (items: readonly PaperItem[]): PaperItem[] =>
    items.flatMap((item) =>
      item.getType() === 'mainidea' && items.length === 1 ? paperItems.childrenOf(item.id) : item,
    );
  map.provide({
    runLocalCleanup: () => cleanUp(map),
    toggleAutoFocus: () => folds.toggleAutoFocus(),
    fold: (items, isFolded) => folds.expandOrCollapseMany(branchesOf(items), !isFolded),
    canFold: (items, isFolded) =>
      branchesOf(items).some(
        (item) => item.isNode() && paperItems.childrenOf(item.id).length > 0 && folds.isFolded(item) !== isFolded,
      ),
  });
  map.listenTo(Events, 'paper:cleanUp', () => cleanUp(map));
  map.listenTo(model, 'subheader:layoutButtonClicked', () => {
    if (!map.may('paperItem/update')) return;
    const type = model.isOrganicTheme() ? (model.isLayoutOn() ? 'NONE' : 'PARTIAL') : 'FULL';
    if (type === model.getLayoutType()) return;
    model.setLayoutType(map.entityManager, type);
    map.requestLayout({ persist: true });
  });
}

/** Gives all branches of an organic map fresh places and straight lines, in one step. */
function cleanUp(map: MindMap): void {
  const { model, layout, styleManager } = map;
  if (!model.isOrganicTheme() || model.getLayoutType() === 'FULL') return;
  if (layout.isBusy() || !map.may('paperItem/update')) return;
  map.commands.stopEditing?.();
  map.entityManager.compound(() =>
    styleManager.recordLayout(model, () => {
      styleManager.resetPaperItemLayoutStyles(model.id);
      for (const layoutType of ['FULL', 'PARTIAL', 'PARTIAL'] as const) layout.performLayout({ layoutType });
    }),
  );
}
