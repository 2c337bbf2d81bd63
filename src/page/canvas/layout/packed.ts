import { packSiblings } from 'd3-hierarchy';
import { conf } from '../../base/conf';
import type { Point } from '../math/vector';
import { type Body, Crowd } from './crowd';
import { Layout } from './layout';
import type { LayoutNode } from './mixin/node_layout';

const mostRoundsOutwards = 200;
const mostRoundsInwards = 30;

interface NodeBody extends Body {
  node: LayoutNode;
}

/** Packs circles so that none overlaps. The same circles come to lie the same way each time, and for everyone. */
export class Packed extends Layout {
  itterationCount = 30;
  nodePadding = 5;
  moveToCenter = true;
  clipToBounds = false;
  width = conf.canvas.size.width;
  height = conf.canvas.size.height;
  center: Point = { x: this.width / 2, y: this.height / 2 };
  /** The circles of the present run. */
  nodeCache: readonly NodeBody[] = [];
  #crowd = new Crowd([], this.center);

  /** Pulls to the middle of the circles when set, else to the middle of the canvas. */
  setMoveToCenter(isPulled: boolean): this {
    this.moveToCenter = isPulled;
    this.center = isPulled ? this.getCanvasAverage() : { x: this.width / 2, y: this.height / 2 };
    return this;
  }

  calculateLayout(): this {
    if (this.nodes.length > 30) this.itterationCount = 60;
    const wasPlaced = this.nodes.some(({ packedX, nodeModel }) => packedX !== null || nodeModel?.position);
    this.resetNodePositions();
    this.#startRun();
    this.#makeRoom();
    // Circles that were all placed together lie close already.
    if (this.moveToCenter && wasPlaced) this.#moveUp();
    this.#endRun();
    return this;
  }

  /** One step in which overlapping circles part. */
  iterateLayout(): this {
    this.#startRun();
    this.#part();
    this.#endRun();
    return this;
  }

  #part(isOutwards = false): boolean {
    const hadOverlap = isOutwards ? this.#crowd.partOutwards() : this.#crowd.part();
    if (this.clipToBounds) this.#clip();
    return hadOverlap;
  }

  #makeRoom(): void {
    for (let round = 0; round < this.itterationCount; round++) if (!this.#part()) return;
    // In a large crowd, pushes of half the way die away before they reach the edge.
    for (let round = 0; round < mostRoundsOutwards; round++) if (!this.#part(true)) return;
  }

  #moveUp(): void {
    for (let round = 0; round < mostRoundsInwards; round++) if (!this.#crowd.moveUp()) return;
  }

  #startRun(): void {
    this.nodeCache = inOrder(this.nodes).map((node) => ({
      node,
      x: node.packedX ?? 0,
      y: node.packedY ?? 0,
      r: this.#radiusOf(node),
      isFixed: node.fixed,
    }));
    // What stands in a category counts from the middle of it.
    this.#crowd = new Crowd(this.nodeCache, this.nodes[0]?.hasParent() ? { x: 0, y: 0 } : this.center);
  }

  #endRun(): void {
    for (const { node, x, y } of this.nodeCache) {
      node.packedX = x;
      node.packedY = y;
    }
    this.updatePreviews();
  }

  #radiusOf = (node: LayoutNode): number => node.getCollisionRadius() + this.adjustedNodePadding(node);

  adjustedNodePadding(node: LayoutNode): number {
    return node.priorityScale ? node.priorityScale * this.nodePadding : this.nodePadding;
  }

  updatePreviews(): void {
    for (const preview of this.previews) preview.updatePosition();
  }

  #clip(): void {
    const within = (at: number, r: number, size: number): number => Math.max(r, Math.min(at, size - r));
    for (const body of this.nodeCache) {
      if (body.isFixed) continue;
      body.x = within(body.x, body.r, this.width);
      body.y = within(body.y, body.r, this.height);
    }
  }

  // Where circles begin

  resetNodePositions(): void {
    for (const node of this.nodes) {
      node.packedX ??= node.getCenterX() ?? null;
      node.packedY ??= node.getCenterY() ?? null;
    }
    this.calculatePositionForUnpositionedNodes();
  }

  getCanvasAverage(): Point {
    let [count, x, y] = [0, 0, 0];
    for (const node of this.nodes) {
      if (node.packedX === null || node.packedY === null || node.hasParent()) continue;
      count++;
      x += node.packedX;
      y += node.packedY;
    }
    return count ? { x: x / count, y: y / count } : { x: this.width / 2, y: this.height / 2 };
  }

  calculatePositionForUnpositionedNodes(): void {
    const unplaced = this.nodes.filter(({ packedX, packedY }) => packedX === null || packedY === null);
    if (!unplaced.length) return;
    const average = this.getCanvasAverage();
    const circles = inOrder(unplaced).map((node) => ({ node, r: this.#radiusOf(node) }));
    for (const { node, x, y } of packSiblings(circles)) {
      const middle = node.hasParent() ? { x: 0, y: 0 } : average;
      node.packedX ??= middle.x + x;
      node.packedY ??= middle.y + y;
      node.updateCenterX(node.packedX);
      node.updateCenterY(node.packedY);
    }
  }
}

/** By id, since lists come in another order on each device. */
const inOrder = (nodes: readonly LayoutNode[]): LayoutNode[] =>
  nodes.toSorted((a, b) => (a.getID() < b.getID() ? -1 : 1));
