/*
 * Fills a fresh in-memory store with one paper and a small tree of items, lays it out once, and
 * hands back store, paper and layout manager, so that a caller can go on with the same map.
 */
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { MemoryStore } from '../../collection/memory_store';
import type { Paper } from '../../model/paper';
import { StyleManager } from '../styles/style_manager';
import { LayoutManager } from './layout_manager';

/**
 * They exist before the items do, so that each item can find its parent's id by index.
 */
const ids = Array.from({ length: 15 }, (_, index) => `branch-${index}`);

/** As records come from the service: of another form, they would warm up other code. */
const documentOf = (text: string): RichTextDocument => ({
  blocks: [{ key: 'start', type: 'unstyled', text, depth: 0, data: {}, entityRanges: [], inlineStyleRanges: [] }],
  entityMap: {},
});

/** A small map that nobody sees. */
export function layOutSample(): { entityManager: MemoryStore; paper: Paper; layout: LayoutManager } {
  const entityManager = new MemoryStore();
  const paper = entityManager.put('PAPER', { themeId: 'box' });
  for (const [index, _id] of ids.entries()) {
    const text = index % 3 ? 'Shelves' : 'Larch boards for the shelves';
    // Parents go in before their children, up to four to each: 1 to 4 hang from 0, 5 to 8 from 1,
    // 9 to 12 from 2, 13 and 14 from 3. Odd ones stand right of their parent, even ones left.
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
  return { entityManager, paper, layout };
}
