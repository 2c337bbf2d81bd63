import { i18n } from '../../../../shared/i18n/current';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';
import { BesideLines } from './beside_lines';

/** On a line: from its end, before all other marks, and from its edge. */
const [lineInset, sideOffset] = [29, 13];

/** The central idea is never folded itself: it speaks for its branches. */
const foldablesOf = (node: LayoutTreeNode): readonly LayoutTreeNode[] =>
  (node.parent ? [node] : node.allChildren).filter(({ allChildren }) => allChildren.length > 0);

function showMark(view: NodeView, name: string, title: string, text: string | undefined): void {
  if (text === undefined) return view.removePart(name);
  const mark = view.part(name, 'button', view.marks);
  mark.classList.add('fold-mark');
  mark.tabIndex = -1;
  mark.textContent = text;
  mark.ariaLabel = mark.title = title;
}

/** A folded branch tells how much it hides, a selected one offers to fold. */
export function showFoldMarks(map: MindMap): void {
  const onLines = new BesideLines(map);
  map.scene.decorate({
    draw: (view) => {
      const { node, look } = view;
      const foldables = map.presentingBookmarks ? [] : foldablesOf(node);
      const hidden = foldables.reduce((sum, { isFolded, descendants }) => sum + (isFolded ? descendants : 0), 0);
      const mayFold = look.isOnlySelected && foldables.some(({ isFolded }) => !isFolded);
      showMark(view, 'collapsed-indicator', i18n.getSingular('Expand'), hidden ? String(hidden) : undefined);
      showMark(view, 'expanded-indicator', i18n.getSingular('Collapse'), mayFold ? '' : undefined);
      if (node.organic && (hidden || mayFold)) onLines.keep(view, [{ el: view.marks, way: lineInset }], sideOffset);
      else if (onLines.drop(view)) view.marks.removeAttribute('style');
    },
    drop: (view) => onLines.drop(view),
  });
  map.listenToDom(map.layers.nodes, 'click', (event) => {
    const mark = event.target instanceof Element ? event.target.closest('.fold-mark') : null;
    const item = map.getPaperItemForEvent(event);
    if (!mark || !item) return;
    const expands = mark.matches('.collapsed-indicator');
    map.selectionHandler.selectModel(item, { animated: true });
    if (expands) map.folds.expandItem(item);
    else map.folds.collapseItem(item);
    map.focus();
  });
}
