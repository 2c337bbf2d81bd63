import type { MindMap } from '../mindmap';

/** What slides, bookmarks and live share ask of a tree or organic map. */
export function offerPresenting(map: MindMap): void {
  const { scene, folds, model } = map;
  map.provide({
    showOnly: (items) => scene.setFilter(items),
    setDimmed: (isDimmed) => scene.setDimmed(isDimmed),
    setAutoFocus: (isOn) => folds.setAutoCollapse(isOn && !model.isOrganicTheme()),
    unfoldTo: (items) => folds.expandForPresenter(items),
  });
}
