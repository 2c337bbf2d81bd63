export interface Figure {
  name: string;
  value: number;
  unit: string;
  /** The figure is short when it is above this. */
  limit: number;
  /** Something comparable, measured in the same run on the same machine. */
  yardstick?: { name: string; value: number };
  /** How many times better than the yardstick the figure must be. */
  minRatio?: number;
}

/** Prints one line of `npm run bench`. */
export function report({ name, value, unit, limit, yardstick, minRatio = 0 }: Figure): void {
  const ratio = yardstick ? yardstick.value / value : undefined;
  const isShort = !(value <= limit) || (ratio !== undefined && ratio < minRatio);
  const beside = yardstick
    ? `${yardstick.name} ${shown(yardstick.value)} ${unit}  ${(ratio ?? 0).toFixed(2)}x`
    : 'no yardstick';
  console.log(`${name}: ${shown(value)} ${unit} (at most ${limit})  ${beside}  ${isShort ? 'short' : 'ok'}`);
}

/** The first opening of a screen may take half as long again as a later one. */
export const reportFirstOpening = (name: string, value: number, later: number): void =>
  report({
    name: `${name}: the first opening`,
    value,
    unit: 'ms',
    limit: Math.round(1.5 * later),
    yardstick: { name: 'a later one', value: later },
  });

/** Whether `report` has written this line. */
export const isFigure = (line: string): boolean => / \(at most \S+\) .* (short|ok)$/.test(line);

const shown = (value: number): string => value.toPrecision(3);

/** The median time of `runs` calls in milliseconds, after one that does not count. */
export async function medianMs(runs: number, run: () => unknown): Promise<number> {
  await run();
  const times: number[] = [];
  for (let i = 0; i < runs; i++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  return times.toSorted((a, b) => a - b)[Math.floor(runs / 2)] ?? NaN;
}
