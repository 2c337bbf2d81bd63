import type { Point } from '../../math/vector';

/** What the layout knows of an entity: its own attributes, not a copy. */
export interface LayoutRecord {
  _id: string;
  position?: Point | null | undefined;
  parentId?: string | null | undefined;
  groupId?: string | null | undefined;
}

/** A circle that a layout places. */
export interface LayoutNode {
  nodeModel: LayoutRecord | null;
  radius: number;
  baseRadius: number;
  /** The centre that the layout moves; nothing before it was first placed. */
  packedX: number | null;
  packedY: number | null;
  /** Held by the hand of a person: others make way. */
  fixed: boolean;
  /** Keeps others further away. */
  priorityScale?: number;
  setLayoutModel(record: LayoutRecord | null | undefined): void;
  getPointsOnCircumference(segments: number, radius?: number): Point[];
  getRadius(): number;
  getCollisionRadius(): number;
  getUnscaledRadius(): number;
  getDiameter(): number;
  getCenterX(): number | undefined;
  getCenterY(): number | undefined;
  /** In memory only: neither a change event nor a patch follows. */
  updateCenterX(x: number): void;
  updateCenterY(y: number): void;
  hasGroup(): boolean;
  hasParent(): boolean;
  getID(): string;
  isNew(): boolean;
  /** Places are saved by the canvas. */
  save(): LayoutNode;
  clone(): LayoutNode;
}

function recordOf({ nodeModel }: LayoutNode): LayoutRecord {
  if (!nodeModel) throw new Error('nodeModel can not be null');
  return nodeModel;
}

/** Lets the drawing of a task or category be placed by a layout. */
export const NodeLayout: LayoutNode = {
  nodeModel: null,
  radius: 50,
  baseRadius: 50,
  packedX: null,
  packedY: null,
  fixed: false,

  setLayoutModel(record) {
    if (!record) throw new Error('nodeModel can not be null');
    this.nodeModel = record;
    this.packedX = record.position?.x ?? null;
    this.packedY = record.position?.y ?? null;
  },

  getPointsOnCircumference(segments, radius) {
    const r = radius || this.getCollisionRadius();
    return Array.from({ length: segments }, (_, i) => {
      const angle = (2 * Math.PI * i) / segments;
      return { x: (this.packedX ?? 0) + r * Math.cos(angle), y: (this.packedY ?? 0) + r * Math.sin(angle) };
    });
  },

  getRadius() {
    return this.radius;
  },

  getCollisionRadius() {
    return this.getRadius();
  },

  getUnscaledRadius() {
    return this.radius;
  },

  getDiameter() {
    return this.radius * 2;
  },

  getCenterX() {
    return recordOf(this).position?.x;
  },

  getCenterY() {
    return recordOf(this).position?.y;
  },

  updateCenterX(x) {
    const record = recordOf(this);
    record.position = { y: 0, ...record.position, x };
  },

  updateCenterY(y) {
    const record = recordOf(this);
    record.position = { x: 0, ...record.position, y };
  },

  hasGroup() {
    return !!recordOf(this).groupId;
  },

  hasParent() {
    const { parentId, groupId } = recordOf(this);
    return !!parentId || !!groupId;
  },

  getID() {
    return recordOf(this)._id;
  },

  isNew() {
    return false;
  },

  save() {
    return this;
  },

  clone() {
    return { ...this };
  },
};
