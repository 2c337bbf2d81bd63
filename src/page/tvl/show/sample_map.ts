/*
 * Builds a small fixed map in a given style, with places, boxes and branch lines ready to draw.
 * The style is set on a paper in a fresh memory store before any item is added. Each item is then
 * styled, measured and placed relative to its parent, so parents come first. Lines are calculated
 * in a last pass, once every node knows its children.
 */
import { type StyleId, Styles } from '../../../shared/protocol/map_styles';
import { cssFontFamily } from '../../base/text/font_families';
import { textWidth } from '../../base/measure/text_width';
import { MemoryStore } from '../../collection/memory_store';
import type { PaperItem } from '../../model/paper_item';
import type { BranchShape } from '../renderer/shape/branch_shape';
import { BranchShapeCalculator } from '../renderer/shape/calculator/branch_shape_calculator';
import { StyleManager } from '../styles/style_manager';

/** One item with its place and, for a branch, its line. */
export interface SampleNode {
  model: PaperItem;
  /** The outer end of a branch, the middle of the central idea. */
  x: number;
  y: number;
  width: number;
  height: number;
  /**
   * Signed by side: 1 and 2 to the right, -1 and -2 to the left, 0 for the central idea.
   */
  depth: number;
  parent?: SampleNode;
  children: SampleNode[];
  textMetrics: { width: number; height: number }[];
  hasBox: boolean;
  fill: string;
  shape?: BranchShape;
}

/**
 * Three rows for each side, one side after the other: the row is the index modulo 3.
 */
const branches: [side: 1 | -1, name: string, ...children: string[]][] = [
  [1, 'Reading corner', 'Bench for six', 'Cushions'],
  [1, 'Books', 'Swap day in June', 'From Elm School'],
  [1, 'Opening day', 'Lemonade', 'Story hour'],
  [-1, 'Shelves', 'Larch boards', 'Paint'],
  [-1, 'Permit', 'Site plan', 'Council'],
  [-1, 'Volunteers', 'Tuesday crew', 'Who has the key?'],
];
const rowHeight = 128;
const font = { family: cssFontFamily('Open Sans') };

/** A small map in one style, laid out by hand. */
export function sampleMap(styleId: StyleId): { nodes: SampleNode[]; background: string } {
  const store = new MemoryStore();
  const styles = new StyleManager(store);
  const background = styles.getBackgroundColourForStyle(styleId);
  const paper = store.put('PAPER', { themeId: styleId, backgroundColor: background });
  styles.styleChanged(paper.id, styleId, true);
  const isOrganic = paper.isOrganicTheme();

  const add = (text: string, y: number, side: number, parent?: SampleNode, creationIndex = 0): SampleNode => {
    const type = parent ? 'node' : 'mainidea';
    const model = store.put('PAPER_ITEM', {
      type,
      paperId: paper.id,
      parentId: parent?.model.id ?? null,
      text,
      creationIndex,
    });
    // Must come before measuring, as the font size is read from the styled item.
    styles.applyStyleToElement(model);
    const size = model.getFontSize() ?? 14;
    const length = textWidth(text, font, size);
    const hasBox = !isOrganic || !parent;
    const width = hasBox ? length + size * 2 : 1;
    // Distance from the parent's x to the outer end. A boxed main branch 136 wide beside a central
    // idea 200 wide gets 56 + 136 + 100 = 292, which leaves a gap of 56 between the boxes. A
    // deeper item starts from its parent's outer end, so no half width is added.
    const way = parent ? (hasBox ? 56 + width : length + 80) + (parent.parent ? 0 : parent.width / 2) : 0;
    const node: SampleNode = {
      model,
      x: (parent?.x ?? 0) + side * way,
      y,
      width,
      height: size * (parent ? 2.2 : 3),
      depth: parent ? parent.depth + side : 0,
      children: [],
      textMetrics: [{ width: length, height: size * 1.36 }],
      hasBox,
      fill: model.getFillColours({ paper, entityManager: store }).start ?? 'none',
    };
    if (parent) {
      node.parent = parent;
      parent.children.push(node);
    }
    return node;
  };

  const root = add('Garden library', 0, 1);
  for (const [index, [side, name, ...children]] of branches.entries()) {
    const y = ((index % 3) - 1) * rowHeight;
    const main = add(name, y, side, root, index);
    // The two children stand 32 above and 32 below their branch.
    for (const [place, child] of children.entries()) add(child, y + (place - 0.5) * (rowHeight / 2), side, main);
  }
  const nodes = [root, ...root.children, ...root.children.flatMap(({ children }) => children)];
  const controlsEnabled = paper.areControlPointsEnabled();
  const thickness = styles.getViewForStyle(styleId).BranchThickness;
  for (const node of nodes) {
    if (!node.parent) continue;
    node.shape = BranchShapeCalculator.calculate(store, node, node.parent, isOrganic, controlsEnabled, thickness);
  }
  return { nodes, background };
}

export const sampleStyles = Object.values(Styles).filter((id) => id !== 'radial' && id !== 'flowchart');
