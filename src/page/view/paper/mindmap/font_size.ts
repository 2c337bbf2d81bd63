import { updatePatch } from '../../../../shared/derive/change';
import { isEqual } from '../../../../shared/json';
import type { RichTextDocument } from '../../../../shared/protocol/fields/paper_item';
import { settle } from '../../../base/halvoran/settle';
import { isRichText } from '../../../../shared/rich_text';
import type { PaperItem } from '../../../model/paper_item';
import { TextUtils } from '../../../tvl/renderer/shape/core/text_utils';
import type { MindMap } from '../mindmap';
import type { PaperView } from '../paper';
import { traverseMainideaAndChildNodePaperItems } from './tree_walk';

/** Each of the first three levels is a tenth smaller. */
export const fontSizeAtDepth = (boardSize: number, depth: number): number =>
  depth ? Math.max(8, Math.ceil((boardSize * (100 - 10 * Math.min(depth, 3))) / 100)) : boardSize;

function resized(item: PaperItem, size: number): RichTextDocument | undefined {
  const stored = item.getRichText();
  if (!isRichText(stored)) return TextUtils.getInitialRichText(item.getText());
  if (stored.blocks.some(({ inlineStyleRanges }) => !inlineStyleRanges)) return undefined;
  const blocks = stored.blocks.map((block) => ({
    ...block,
    inlineStyleRanges: (block.inlineStyleRanges ?? []).map((range) =>
      range.style?.startsWith('fontsize') ? { ...range, style: `fontsize-${size}` } : range,
    ),
  }));
  return isEqual(blocks, stored.blocks) ? undefined : { ...stored, blocks };
}

/** Writes the size of its level into every label. Each client does so for itself: nothing is sent, and nothing can be undone. */
export function applyBoardFontSize({ model, paperItems, entityManager }: PaperView): void {
  const boardSize = model.getBoardFontSize();
  if (!boardSize) return;
  settle(() =>
    traverseMainideaAndChildNodePaperItems({
      paperItems: paperItems.filterByPaperId(model.id),
      processFunction: ({ paperItem: entity, depth }) => {
        const document = resized(entity, fontSizeAtDepth(boardSize, depth));
        if (!document) return;
        entityManager.updateEntity({ entity, patches: [updatePatch('richText', document)], sendToServer: false });
      },
    }),
  );
}

export function keepFontSizes(map: PaperView, redraw: () => void): void {
  map.listenTo(map.model, 'change:boardFontSize', () => {
    applyBoardFontSize(map);
    redraw();
  });
}

export function followFontSize(map: MindMap): void {
  keepFontSizes(map, () => {
    map.layout.invalidateAll();
    map.requestLayout({ animate: false });
  });
}
