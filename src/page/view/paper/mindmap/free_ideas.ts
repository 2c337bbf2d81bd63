import type { Rect } from '../../../canvas/scroller/idea_scroller';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { between, freePlace, grown, holds, overlaps, union } from '../../project_board/canvas/geometry';
import { inOneStep } from '../edit/step';
import type { MindMap } from '../mindmap';

const isFloating = ({ model }: LayoutTreeNode): boolean => model.getType() === 'floatingidea';

/** No name or line strays further from the rectangle between a branch and its parent. */
const reach = 30;

/**
 * To be asked before all branches get other places. The answer moves the floating ideas that these cover then, but for those that stood
 * behind whole branches, as a picture does.
 */
export function keepIdeasFree({ layout, model, entityManager }: MindMap): () => void {
  /** Mostly without the shape of its line, which takes seconds for thousands. */
  const areaOf = (node: LayoutTreeNode): Rect => {
    const line = grown(between(node, node.parent ?? node), reach);
    return !node.organic || node.room.picture ? (union([line, layout.getBoundsForNode(node)]) ?? line) : line;
  };
  const covers = (node: LayoutTreeNode, box: Rect): boolean => {
    const line = (node.parent && node.restingShape?.getBranchPath()) ?? [];
    const parts = line.map((end, index) => between(line[index - 1] ?? end, end));
    return [layout.getBoundsForNode(node), ...parts].some((part) => overlaps(part, box));
  };
  const findAreas = (): [LayoutTreeNode, Rect][] =>
    layout.visibleNodes.filter((node) => !isFloating(node)).map((node) => [node, areaOf(node)]);
  const boxes = new Map<LayoutTreeNode, Rect>(
    layout.visibleNodes.filter(isFloating).map((idea) => [idea, layout.getBoundsForNode(idea)]),
  );
  if (!boxes.size) return () => {};
  const before = findAreas();
  const ideas = [...boxes].filter(([, box]) => !before.some(([, area]) => holds(box, area)));
  return () => {
    const areas = findAreas();
    inOneStep({ model, entityManager }, (step) => {
      for (const [idea, box] of ideas) {
        if (!areas.some(([node, area]) => overlaps(area, box) && covers(node, box))) continue;
        boxes.delete(idea);
        const place = freePlace(box, [...areas.map(([, area]) => area), ...boxes.values()]);
        boxes.set(idea, place);
        step.update(idea.model, { relative: { x: idea.dx + place.x - box.x, y: idea.dy + place.y - box.y } });
      }
    });
  };
}
