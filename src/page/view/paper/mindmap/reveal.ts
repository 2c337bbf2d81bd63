import type { PaperItem } from '../../../model/paper_item';
import type { MindMap } from '../mindmap';

const levelMs = 1000;

/** A new map that is marked so opens on the chooser of a look, and then shows its branches level by level. */
export function revealNewMap(map: MindMap): void {
  const { model, scene, paperItems } = map;
  const { marks } = model;
  if (!marks.showCIPicker) delete marks.animateCreation;

  const showBelow = (level: readonly PaperItem[], shown: readonly PaperItem[]): void => {
    const next = level.flatMap(({ id }) => paperItems.childrenOf(id)).filter((item) => item.isNode());
    if (!next.length) {
      delete marks.animateCreation;
      return scene.setFilter([], false, true);
    }
    map.after(levelMs, () => {
      const all = [...shown, ...next];
      scene.setFilter(all, false, true);
      map.bringNodesIntoView(all);
      showBelow(next, all);
    });
  };

  map.once('paperViewLoaded', () => {
    const node = map.getCentralIdea();
    if (!marks.showCIPicker || !node) return;
    delete marks.showCIPicker;
    if (marks.animateCreation) scene.setFilter([node], false);
    const done = (): unknown => marks.animateCreation && !map.isRemoved && showBelow([node], [node]);
    map.trigger('showEditor', { node, minimal: true, done });
  });
}
