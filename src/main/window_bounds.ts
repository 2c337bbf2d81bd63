import { readFile } from 'node:fs/promises';
import { writeFileSync } from 'node:fs';
import { isRecord } from '../shared/json';
import type { Display, Rectangle } from './platform/platform';

const leastSize = 500;

/** The place that the window had when it was last closed, or none that can be used. */
export async function readWindowBounds(file: string): Promise<Rectangle | undefined> {
  try {
    const stored: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (!isRecord(stored)) return undefined;
    const { x, y, width, height } = stored;
    if (!isNumber(x) || !isNumber(y) || !isNumber(width) || !isNumber(height)) return undefined;
    // Closed before it was drawn.
    if (width === 0 || height === 0) return undefined;
    return { x, y, width: Math.max(leastSize, width), height: Math.max(leastSize, height) };
  } catch {
    return undefined;
  }
}

export function saveWindowBounds(file: string, { x, y, width, height }: Rectangle): void {
  writeFileSync(file, JSON.stringify({ x, y, width, height }));
}

/** Some systems count so much at each edge that nobody sees. */
const unseen = 8;

/**
 * Where the window has to go from where the system has opened it; nowhere when that may be meant, also partly outside. It is not when
 * the middle of the title is out of sight, or the displays that the window lies on are smaller.
 */
export function placeWindow(now: Rectangle, isFirst: boolean, displays: readonly Display[]): Rectangle | undefined {
  const areas = displays.map(({ workArea }) => workArea);
  const title = { x: now.x + now.width / 2, y: now.y + unseen, width: 1, height: 1 };
  const home = areas.find((area) => meets(title, area));
  const area = home ?? areas[0];
  if (!area) return undefined;
  // The system fills the display where it can, and leaves room for the title.
  if (isFirst) return now.width < area.width ? area : undefined;
  const around = areas.filter((one) => meets(now, one));
  const width = Math.max(...around.map((one) => one.x + one.width)) - Math.min(...around.map(({ x }) => x));
  const height = Math.max(...around.map((one) => one.y + one.height)) - Math.min(...around.map(({ y }) => y));
  if (home && now.width <= width + 2 * unseen && now.height <= height + 2 * unseen) return undefined;
  return { x: area.x, y: area.y, width: Math.min(now.width, area.width), height: Math.min(now.height, area.height) };
}

function meets(one: Rectangle, other: Rectangle): boolean {
  return (
    one.x < other.x + other.width &&
    other.x < one.x + one.width &&
    one.y < other.y + other.height &&
    other.y < one.y + one.height
  );
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
