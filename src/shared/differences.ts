/** Where a text has other pieces than the one before it: `start` to `end` of its own in place of `from` to `to`. */
export interface Difference {
  readonly from: number;
  readonly to: number;
  readonly start: number;
  readonly end: number;
}

/** Texts that have less in common than this leaves count as replaced: the search would take too long. */
const maxSteps = 500;

const lineEnd = /^(?:\n|<(?:br|hr|\/(?:p|h\d|li|ul|ol|pre|blockquote|div|td|th|tr|table))\b)/i;

/** Whether a line ends before this place; what is closed together ends together. */
export const beginsLine = (pieces: readonly string[], place: number): boolean =>
  lineEnd.test(pieces[place - 1] ?? '') && !pieces[place]?.startsWith('</');

/** Looks for lines that are the same first, and within the others for pieces: so no word is taken for one of another line. */
export function differencesOf(before: readonly string[], after: readonly string[]): Difference[] {
  const [old, now] = [linesOf(before), linesOf(after)];
  const found = compare(old.lines, now.lines).flatMap((lines) => {
    const [from = 0, start = 0] = [old.places[lines.from], now.places[lines.start]];
    const pieces = compare(before.slice(from, old.places[lines.to]), after.slice(start, now.places[lines.end]));
    return pieces.map((piece) => moved(piece, from, start));
  });
  return found.map((one, index) => {
    const room = (found[index + 1]?.from ?? before.length) - one.to;
    if (one.from === one.to) return atLineBegin(one, after, one.start, one.end, room);
    return one.start === one.end ? atLineBegin(one, before, one.from, one.to, room) : one;
  });
}

const moved = ({ from, to, start, end }: Difference, old: number, now = old): Difference => ({
  from: from + old,
  to: to + old,
  start: start + now,
  end: end + now,
});

/** A new line between two others can be read as the end of the first with the beginning of the next: it is taken as a line. */
function atLineBegin(one: Difference, pieces: readonly string[], from: number, to: number, room: number): Difference {
  for (let steps = 0; steps <= room; steps++) {
    if (beginsLine(pieces, from + steps)) return moved(one, steps);
    if (pieces[from + steps] !== pieces[to + steps]) break;
  }
  return one;
}

/** The lines, and where each begins; at last the end of the text. */
function linesOf(pieces: readonly string[]): { lines: string[]; places: number[] } {
  const places = [0, ...pieces.flatMap((_, place) => (beginsLine(pieces, place) ? place : [])), pieces.length];
  const lines = places.slice(1).map((to, index) => pieces.slice(places[index], to).join(''));
  return { lines, places };
}

/** The fewest additions and removals that make one list of the other. */
export function compare(before: readonly string[], after: readonly string[], most = maxSteps): Difference[] {
  let start = 0;
  while (start < before.length && start < after.length && before[start] === after[start]) start++;
  let [to, end] = [before.length, after.length];
  while (to > start && end > start && before[to - 1] === after[end - 1]) [to, end] = [to - 1, end - 1];
  if (to === start && end === start) return [];
  const ways = to > start && end > start ? search(before.slice(start, to), after.slice(start, end), most) : undefined;
  if (!ways) return [{ from: start, to, start, end }];
  return ways.map((one) => moved(one, start));
}

/** `reached[diagonal]` is how far the first list can be followed with a number of steps, each an addition or a removal. */
function search(before: readonly string[], after: readonly string[], limit: number): Difference[] | undefined {
  const most = Math.min(before.length + after.length, limit);
  const reached = new Int32Array(2 * most + 3);
  const at = (diagonal: number): number => reached[diagonal + most + 1] ?? 0;
  const former: ((diagonal: number) => number)[] = [];
  for (let steps = 0; steps <= most; steps++) {
    const held = reached.slice(most + 1 - steps, most + 2 + steps);
    former.push((diagonal) => held[diagonal + steps] ?? 0);
    for (let diagonal = -steps; diagonal <= steps; diagonal += 2) {
      const isAddition = diagonal === -steps || (diagonal !== steps && at(diagonal - 1) < at(diagonal + 1));
      let place = isAddition ? at(diagonal + 1) : at(diagonal - 1) + 1;
      while (place < before.length && place - diagonal < after.length && before[place] === after[place - diagonal])
        place++;
      reached[diagonal + most + 1] = place;
      if (place >= before.length && place - diagonal >= after.length)
        return wayBack(before.length, after.length, former);
    }
  }
  return undefined;
}

function wayBack(to: number, end: number, former: readonly ((diagonal: number) => number)[]): Difference[] {
  const found: Difference[] = [];
  for (let steps = former.length - 1; steps > 0; steps--) {
    const reached = former[steps];
    if (!reached) break;
    const diagonal = to - end;
    const isAddition = diagonal === -steps || (diagonal !== steps && reached(diagonal - 1) < reached(diagonal + 1));
    const from = reached(isAddition ? diagonal + 1 : diagonal - 1);
    const start = from - (isAddition ? diagonal + 1 : diagonal - 1);
    const step = { from, to: from + (isAddition ? 0 : 1), start, end: start + (isAddition ? 1 : 0) };
    const next = found[0];
    if (next?.from === step.to && next.start === step.end) found[0] = { ...next, from, start };
    else found.unshift(step);
    [to, end] = [from, start];
  }
  return found;
}
