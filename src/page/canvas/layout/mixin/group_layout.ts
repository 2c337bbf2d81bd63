/*
 * Makes a category a circle as large as its content needs. The children must have their places and
 * radii first: the smallest circle around them, with a gap, becomes the inner radius, the stroke
 * comes on top, and the children are then shifted so that their common middle is (0, 0). State is
 * kept on the object itself, so it has to be copied for each category.
 */
import { MEC } from '../../bounds/mec';
import { type LayoutNode, NodeLayout } from './node_layout';

/** A shown circle: the layout may place it at once. */
interface ChildNode extends LayoutNode {
  x?: number;
  y?: number;
}

export interface GroupLayoutNode extends LayoutNode {
  /** The circle within which the children lie. */
  innerRadius: number;
  groups: readonly ChildNode[] | null;
  tasks: readonly ChildNode[] | null;
  collapsed?: boolean;
  setGroups(groups: readonly ChildNode[]): void;
  setTasks(tasks: readonly ChildNode[]): void;
  getInnerRadius(): number;
  getStrokeWidth(): number;
  getOuterRadius(): number;
  getScaleFactor(): number;
  isTopLevelGroup(): boolean;
  calculateRadius(isMovedAtOnce?: boolean): void;
  calculateRadiusForChildNodes(
    tasks: readonly ChildNode[] | null,
    groups: readonly ChildNode[] | null,
    isMovedAtOnce?: boolean,
  ): void;
}

export const gapAroundChildren = 30;
const gapAroundOnlyCategory = 60;

/** Lets the drawing of a category be placed, and grow with what it holds. */
export const GroupLayout: GroupLayoutNode = {
  ...NodeLayout,
  baseRadius: 140,
  innerRadius: 140,
  groups: null,
  tasks: null,

  setGroups(groups) {
    this.groups = groups;
  },

  setTasks(tasks) {
    this.tasks = tasks;
  },

  getInnerRadius() {
    return this.innerRadius;
  },

  getStrokeWidth() {
    return 28;
  },

  getOuterRadius() {
    return this.getInnerRadius() + this.getStrokeWidth();
  },

  getScaleFactor() {
    return 1;
  },

  // Takes the place of the stored radius of a plain node, so the collision radius, which asks this
  // method, follows the inner radius too.
  getRadius() {
    return this.getOuterRadius() * this.getScaleFactor();
  },

  isTopLevelGroup() {
    return !this.hasParent();
  },

  calculateRadius(isMovedAtOnce = false) {
    this.calculateRadiusForChildNodes(this.tasks, this.groups, isMovedAtOnce);
  },

  calculateRadiusForChildNodes(tasks, groups, isMovedAtOnce = false) {
    const children = [...(groups ?? []), ...(tasks ?? [])];
    const shown = this.collapsed ? [] : children;
    const circles = shown.map((child) => ({
      x: child.packedX ?? 0,
      y: child.packedY ?? 0,
      r: child.getCollisionRadius(),
    }));
    const { cx, cy, radius } = new MEC(circles).calculate();
    this.innerRadius = Math.max(radius ? radius + gapAroundChildren : 0, this.baseRadius);
    // A lone sub-category of radius 50 gives 80, is raised to the base of 140 and ends at 200.
    if (groups?.length === 1 && !tasks?.length) this.innerRadius += gapAroundOnlyCategory;
    this.radius = this.getRadius();
    // Collapsed or not, all children shift by the same way, so their places to each other stay.
    // One without a place counts as lying at 0.
    for (const child of children) {
      child.packedX = (child.packedX ?? 0) - cx;
      child.packedY = (child.packedY ?? 0) - cy;
      if (isMovedAtOnce) Object.assign(child, { x: child.packedX, y: child.packedY });
    }
  },
};
