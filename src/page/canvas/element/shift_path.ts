// In no screen of the program.
import type { Point } from '../math/vector';

/** The numbers that each absolute command takes: a place across, down, or neither. */
const commands: Readonly<Record<string, string>> = {
  M: 'xy',
  L: 'xy',
  T: 'xy',
  H: 'x',
  V: 'y',
  Q: 'xyxy',
  S: 'xyxy',
  C: 'xyxyxy',
  A: '-----xy',
};

/** Path data moved by an offset; nothing when they are written in a way that this can't read. */
export function shiftPath(data: string, by: Point): string | undefined {
  let shifted = '';
  for (const [, command = '', rest = ''] of data.matchAll(/([a-df-z])([^a-df-z]*)/gi)) {
    // A path's first command counts from the origin, even when it is written as a relative one.
    const order = commands[shifted === '' ? command.toUpperCase() : command];
    const values = rest.match(/[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? [];
    if (!order) {
      shifted += command + rest;
      continue;
    }
    if (!values.length || values.length % order.length || (command === 'm' && values.length > 2)) return undefined;
    const moved = values.map((value, i) => {
      const kind = order[i % order.length];
      return kind === '-' ? value : Number(value) + (kind === 'x' ? by.x : by.y);
    });
    shifted += command + moved.join(' ');
  }
  return shifted;
}
