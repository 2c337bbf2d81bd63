import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { textColourOf } from '../../paper_item/colours';
import type { LabelPlace } from '../edit/label_editing';
import type { ItemValues } from '../edit/step';
import type { MindMap } from '../mindmap';

/** A longer text turns an organic branch into a box. */
const longestOnLine = 75;

function placeOf(map: MindMap, node: LayoutTreeNode): LabelPlace {
  const { x, y, width, height } = map.scene.getLabelRect(node);
  const rect = { x: x + node.shiftX, y: y + node.shiftY, width, height };
  if (!node.organic) return { rect, fit: 'box', colour: textColourOf(node, '', map) };
  return { rect: { ...rect, y: rect.y - 8 }, fit: node.right ? 'rightwards' : 'leftwards' };
}

/** The box stands nearer to the parent than the end of so long a line did. */
function valuesWith(map: MindMap, item: PaperItem, text: string): ItemValues {
  const node = map.layout.lookupNode(item.id);
  if (!node?.organic || item.has('boxShape') || item.getText().length >= longestOnLine || text.length <= longestOnLine)
    return {};
  const half = Math.min(Math.max(item.getWidth(), 225), 500) / 2;
  const { x, y } = map.placeOf(item);
  return { relative: { x: (node.right ? 1 : -1) * Math.max(300, Math.abs(x) - half), y } };
}

/** Tells the editor where the labels of ideas and branches stand. A box grows while it is typed in, a line afterwards. */
export function hostLabels(map: MindMap): void {
  const { layout, scene } = map;
  map.labelHosts.push({
    container: map.layers.overlay,
    placeOf: (item) => {
      const node = layout.lookupNode(item.id);
      return node && placeOf(map, node);
    },
    follow: (update) => {
      scene.on('drawn', update);
      return () => scene.off('drawn', update);
    },
    showEditing: (item, isEditing) => {
      scene.setState(item, { isEditing });
      if (isEditing) return;
      layout.previewLabel(item, undefined);
      map.requestLayout();
    },
    preview: (item, document) => {
      if (layout.lookupNode(item.id)?.organic) return;
      layout.previewLabel(item, document);
      map.runLayout();
    },
    valuesWith: (item, text) => valuesWith(map, item, text),
  });
}
