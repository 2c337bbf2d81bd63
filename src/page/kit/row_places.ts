/**
 * To be called after each drawing of a list that shows only its first rows: a screen reader counts what is there, and would take
 * the part for the whole. Without a `total` nobody knows yet how many there are.
 */
export function tellPlaces(list: Element, total: number | undefined): void {
  const rows = [...list.children];
  const isWhole = total !== undefined && total <= rows.length;
  for (const [at, row] of rows.entries()) {
    setUnlessSame(row, 'ariaPosInSet', isWhole ? null : String(at + 1));
    setUnlessSame(row, 'ariaSetSize', isWhole ? null : String(total ?? -1));
  }
}

/** Each write of an attribute, even of the same value, costs a look at the style sheets. */
function setUnlessSame(row: Element, name: 'ariaPosInSet' | 'ariaSetSize', value: string | null): void {
  if (row[name] !== value) row[name] = value;
}
