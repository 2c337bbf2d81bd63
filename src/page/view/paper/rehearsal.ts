/*
 * Builds a fifteen-item paper in a memory store of its own, lays it out and draws its edges and
 * nodes once, keeping none of the views. The items must be stored before the layout runs, and the
 * layout must run before its visible nodes are read.
 */
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { MemoryStore } from '../../collection/memory_store';
import { LIGHT_BACKGROUND_COLOUR } from '../../style/map_background';
import { LayoutManager } from '../../tvl/layout/layout_manager';
import { StyleManager } from '../../tvl/styles/style_manager';
import type { ItemHost } from '../paper_item/colours';
import { EdgeView } from '../paper_item/edge';
import { NodeView } from '../paper_item/node';
import type { ItemLook } from '../paper_item/state';

const ids = Array.from({ length: 15 }, (_, index) => `branch-${index}`);

/** As records come from the service: of another form, they would warm up other code. */
const documentOf = (text: string): RichTextDocument => ({
  blocks: [{ key: 'start', type: 'unstyled', text, depth: 0, data: {}, entityRanges: [], inlineStyleRanges: [] }],
  entityMap: {},
});

const look: ItemLook = {
  state: {},
  edition: 0,
  isSelected: false,
  isOnlySelected: false,
  isHovered: false,
  isDimmed: false,
  hasMarks: true,
  isWritten: true,
};

/** Does for a small map that nobody sees what the opening of a large one does thousands of times. */
export function drawSample(): void {
  const entityManager = new MemoryStore();
  const paper = entityManager.put('PAPER', { themeId: 'box' });
  for (const [index, _id] of ids.entries()) {
    // Indexes 0, 3, 6, 9 and 12 get the long text, the other ten the short one, so labels of two
    // lengths are drawn.
    const text = index % 3 ? 'Shelves' : 'Larch boards for the shelves';
    // Index 0 is the root without a parent. Four items hang from each parent while they last: 1 to
    // 4 from branch-0, 5 to 8 from branch-1, 13 and 14 from branch-3. A parent is thus stored
    // before its children.
    entityManager.put('PAPER_ITEM', {
      _id,
      type: index ? 'node' : 'mainidea',
      paperId: paper.id,
      parentId: index ? (ids[Math.floor((index - 1) / 4)] ?? null) : null,
      text,
      richText: documentOf(text),
      relative: { x: index % 2 ? 240 : -240, y: 0 },
      creationIndex: index,
      listPosition: index,
      createdBy: 'sample',
    });
  }
  const layout = new LayoutManager({ entityManager, paper, styleManager: new StyleManager(entityManager) });
  layout.performLayout();
  const host: ItemHost = {
    model: paper,
    entityManager,
    backgroundColour: LIGHT_BACKGROUND_COLOUR,
    presentingBookmarks: false,
    may: () => true,
  };
  for (const node of layout.visibleNodes) {
    // The root has no parent and so gets no edge.
    if (node.parent) new EdgeView(node, host).draw(look);
    new NodeView(node, host).draw(look);
  }
}
