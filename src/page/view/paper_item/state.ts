/** How gestures and editors change the look of an item for a while. Nothing of it is stored. */
export interface ItemState {
  opacity?: number | undefined;
  /** Of its line, where that differs. */
  edgeOpacity?: number | undefined;
  /** An editor stands in the place of its label. */
  isEditing?: boolean | undefined;
  /** What is dragged would go here. */
  isHighlighted?: boolean | undefined;
  /** Says beside it what a drop would do. */
  hint?: string | undefined;
  /** Something from outside the map is held over it. */
  isDropTarget?: boolean | undefined;
  /** Offers the place between it and its parent. */
  showsParentDrop?: boolean | undefined;
}

/** All that an item's views need to know besides its node. */
export interface ItemLook {
  state: ItemState;
  /** Changes when the map gives all its items another look. */
  edition: number;
  isSelected: boolean;
  isOnlySelected: boolean;
  isHovered: boolean;
  isDimmed: boolean;
  /** False when they are too small to be made out. */
  hasMarks: boolean;
  /** False when only bars show where its words stand. */
  isWritten: boolean;
}

export const isSameLook = (a: ItemLook | undefined, b: ItemLook): boolean =>
  a?.state === b.state &&
  a.edition === b.edition &&
  a.isSelected === b.isSelected &&
  a.isOnlySelected === b.isOnlySelected &&
  a.isHovered === b.isHovered &&
  a.isDimmed === b.isDimmed &&
  a.hasMarks === b.hasMarks &&
  a.isWritten === b.isWritten;
