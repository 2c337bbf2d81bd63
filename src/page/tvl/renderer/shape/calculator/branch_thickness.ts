/** Of a map whose lines grow thinner although its style says nothing about it. */
const defaultThickness = 30;
const leafWidth = 2;
const leastWidth = 5;

/** The width of a branch at its start or its end. `depth` is 0 for the branches of the central idea. */
export function getBranchThicknessForDepth(
  thickness: number | null | undefined,
  depth: number,
  start: boolean,
  leaf: boolean,
): number {
  const full = thickness ?? defaultThickness;
  const level = Math.abs(depth);
  if (!start && leaf) return leafWidth;
  // Each branch starts as wide as its parent ends.
  const widths = [full, Math.max(full / 6, leastWidth), Math.max(full / 9, leastWidth)];
  return widths[start ? level : level + 1] ?? leastWidth;
}
