/** Whether a place from the central idea, or from a branch, lies on its left side. Straight above and below count as left. */
export const isLeftSide = (x: number): boolean => x <= 0;
