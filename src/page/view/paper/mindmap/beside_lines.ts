import type { Point } from '../../../../shared/protocol/fields/entries';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { NodeView } from '../../paper_item/node';
import type { MindMap } from '../mindmap';

/** So far back from the end of an organic line and from its edge: below it, or with a negative offset on the side of its name. */
export function besideLine(node: LayoutTreeNode, way: number, offset: number): Point | undefined {
  const { branchShape, right, endThickness } = node;
  const aside = offset + (Math.sign(offset) * endThickness) / 2;
  return branchShape?.getPointAtLength(way, right ? -aside : aside);
}

/** Puts parts of views beside their lines, which bend without a word to their items. */
export class BesideLines {
  readonly #shown = new Map<NodeView, { place: () => void; form?: string }>();

  constructor(map: MindMap) {
    map.listenTo(map.scene, 'drawn', () => {
      for (const [{ node }, shown] of this.#shown) {
        if (shown.form !== node.lineForm) shown.place();
        shown.form = node.lineForm;
      }
    });
  }

  /** Each of these ways is one from the end of the line to the middle of a part. */
  keep(view: NodeView, parts: readonly { el: HTMLElement; way: number }[], offset: number): void {
    const { node } = view;
    const place = (): void => {
      for (const { el, way } of parts) {
        const point = besideLine(node, way, offset);
        if (!point) continue;
        el.style.left = `${Math.round(point.x - node.left - node.shiftX)}px`;
        el.style.top = `${Math.round(point.y - node.top - node.shiftY)}px`;
      }
    };
    this.#shown.set(view, { place });
  }

  drop(view: NodeView): boolean {
    return this.#shown.delete(view);
  }
}
