import { settle } from '../../../base/halvoran/settle';
import { Events } from '../../../base/halvoran/events';
import type { PaperItem } from '../../../model/paper_item';
import { unbent } from '../../../tvl/styles/style_manager';
import { storePlaces } from '../edit/step';
import type { MindMap } from '../mindmap';
import { seenPlaces } from './arrangement';
import { keepIdeasFree } from './free_ideas';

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
    map.entityManager.compound(() =>
      settle(() => {
        model.setLayoutType(map.entityManager, type);
        // Nothing makes room any more, and all stays where it is seen.
        if (type === 'NONE') storePlaces(map, seenPlaces(map));
      }),
    );
    map.requestLayout();
  });
}

/** Gives all branches of an organic map fresh places and straight lines, in one step. */
function cleanUp(map: MindMap): void {
  const { model, layout, styleManager } = map;
  if (!model.isOrganicTheme() || model.getLayoutType() === 'FULL') return;
  if (layout.isBusy() || !map.may('paperItem/update')) return;
  map.commands.stopEditing?.();
  // A picture that somebody has put elsewhere takes no room on its line yet.
  const placed = layout.visibleNodes.filter((node) => node.model.get('coverImage')?.position);
  for (const { model: item } of placed) {
    const coverImage = item.get('coverImage');
    item.marks.tried = { coverImage: coverImage && { ...coverImage, ...unbent.coverImage } };
  }
  const moveCovered = keepIdeasFree(map);
  layout.performLayout({ layoutType: 'FULL' });
  for (const { model: item } of placed) item.marks.tried = undefined;
  map.entityManager.compound(() => {
    styleManager.storeLayout(model, (item) => ({ ...unbent, relative: map.placeOf(item) }));
    moveCovered();
  });
}
