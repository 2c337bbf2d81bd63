import { pastedFiles } from '../../../base/clipboard/util';
import { tellFull } from '../../../kit/text_limits';
import { PaperClipboard } from '../../../tvl/view/utils/paper_clipboard';
import { createFloatingEntity, insertFloatingEntity } from '../edit/adding';
import { pastedOn } from '../edit/clipboard';
import type { MindMap } from '../mindmap';

const longestText = 249;
const blinkMs = 400;

/**
 * With nothing selected a pasted picture or a short text becomes a floating idea, where the map was last pressed. Copied branches
 * need one to hang on.
 */
function handlePasteOnCanvas(map: MindMap, event: ClipboardEvent): void {
  const data = pastedOn(map, event);
  if (!data || map.getSelectedModel() || !map.may('paperItem/create')) return;
  const { left, top, width, height } = map.scroller.el.getBoundingClientRect();
  const { clientX: x = left + width / 2, clientY: y = top + height / 2 } = map.lastPress ?? {};
  const file = pastedFiles(data).findLast(({ name }) => /\.(?:jpe?g|gif|png|svg|bmp)$/i.test(name));
  if (file) {
    const idea = createFloatingEntity(map, { at: { x, y }, width: 250, height: 250 });
    return map.commands.showCoverImagePicker?.(idea, file);
  }
  const text = data.getData('text/plain');
  if (!text.trim() || PaperClipboard.find(text, map.entityManager)) return;
  if (text.length > longestText) return tellFull(longestText);
  insertFloatingEntity(map, { at: { x, y }, width: 300, height: 150, text: text.trim() });
}

export function followClipboards(map: MindMap): void {
  const { layout, scene } = map;
  if (!map.model.isCaptureTheme()) map.listenToDom(document, 'paste', (event) => handlePasteOnCanvas(map, event));
  map.on('clipboardChanged', (roots, change) => {
    if (change === 'marked') return scene.repaint();
    const nodes = roots.flatMap(({ id }) => layout.lookupNode(id) ?? []).flatMap((node) => layout.flattenTree(node));
    for (const { id } of nodes) {
      for (const el of [scene.getView(id)?.el, document.getElementById(`edge-svg-${id}`)]) {
        el?.animate({ opacity: 0.4, offset: 0 }, blinkMs);
      }
    }
  });
}
