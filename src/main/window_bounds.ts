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
    return { x, y, width: Math.max(leastSize, width), height: Math.max(leastSize, height) };
  } catch {
    return undefined;
  }
}

export function saveWindowBounds(file: string, { x, y, width, height }: Rectangle): void {
  writeFileSync(file, JSON.stringify({ x, y, width, height }));
}

/** Where the window goes: its old place, unless no display is there any more. */
export function placeWindow(stored: Rectangle | undefined, displays: readonly Display[]): Rectangle | undefined {
  const [primary] = displays;
  if (!primary) return stored;
  const { workArea } = primary;
  if (!stored) {
    return { x: 0, y: 0, width: Math.max(leastSize, workArea.width), height: Math.max(leastSize, workArea.height) };
  }
  if (displays.some((display) => meets(stored, display.bounds))) return stored;
  const width = Math.max(leastSize, Math.min(stored.width, workArea.width));
  const height = Math.max(leastSize, Math.min(stored.height, workArea.height));
  return { x: workArea.x, y: workArea.y, width, height };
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
