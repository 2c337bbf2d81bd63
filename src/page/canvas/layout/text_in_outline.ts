import type { Size } from '../scroller/engine';

/** Those that cut the corners off the text in their box. A pill ends in half circles at its shorter sides. */
export type Outline = 'ellipse' | 'diamond' | 'pill';

/** Beside a line. Above and below, each has some air of its own. */
const gap = 5;

/** How high an outline of this width must be to go around a block of text in its middle. */
const heights: Readonly<Record<Outline, (width: number, text: Size) => number>> = {
  ellipse: (width, text) => text.height / Math.sqrt(1 - (text.width / width) ** 2),
  diamond: (width, text) => text.height / (1 - text.width / width),
  pill: (width, text) => {
    const side = (width - text.width) / 2;
    if (side >= text.height / 2) return text.height;
    const lying = side + text.height ** 2 / (4 * side);
    return lying <= width ? lying : text.height + width - 2 * Math.sqrt(side * (width - side));
  },
};

/** How high a shape of this width must be for all lines to lie inside it, one below the other around its middle. */
export function heightAround(lines: readonly Size[], outline: Outline, width: number): number {
  let top = -lines.reduce((sum, line) => sum + line.height, 0) / 2;
  let least = 0;
  for (const { width: lineWidth, height } of lines) {
    const bottom = top + height;
    const block = { width: lineWidth + 2 * gap, height: 2 * Math.max(-top, bottom) };
    if (block.width >= width) return Infinity;
    least = Math.max(least, heights[outline](width, block));
    top = bottom;
  }
  return least;
}
