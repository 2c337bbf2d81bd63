import { LIGHT_BACKGROUND_COLOUR } from '../../style/map_background';
import { layOutSample } from '../../tvl/layout/rehearsal';
import type { ItemHost } from '../paper_item/colours';
import { EdgeView } from '../paper_item/edge';
import { NodeView } from '../paper_item/node';
import type { ItemLook } from '../paper_item/state';

const look: ItemLook = {
  state: {},
  edition: 0,
  isSelected: false,
  isOnlySelected: false,
  isHovered: false,
  isDimmed: false,
  hasLabel: true,
};

/** Does for a small map that nobody sees what the opening of a large one does thousands of times. */
export function drawSample(): void {
  const { entityManager, paper, layout } = layOutSample();
  const host: ItemHost = {
    model: paper,
    entityManager,
    backgroundColour: LIGHT_BACKGROUND_COLOUR,
    presentingBookmarks: false,
    may: () => true,
  };
  for (const node of layout.visibleNodes) {
    if (node.parent) new EdgeView(node, host).draw(look);
    new NodeView(node, host).draw(look);
  }
}
