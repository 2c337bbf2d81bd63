import { lightnessOf, mixed, shade } from './shade';

/** The colours that one hue takes in a theme, by what they are for. */
export interface Tones {
  /** The background of a task on a list, its border, outlines that must be seen, and words in the colour of the category. */
  soft: string;
  line: string;
  mark: string;
  text: string;
  /** A solid fill, and what is written on it. */
  full: string;
  on: string;
  /** Words and small words on `soft`. */
  ink: string;
  quiet: string;
  card: string;
  edge: string;
  /** The middle of a category on the canvas, its ring, and words on both. */
  plate: string;
  ring: string;
  name: string;
  /** A task on the canvas, words on it, its outline. */
  disc: string;
  label: string;
  stroke: string;
  /** A coloured head or button. */
  ui: string;
}

/** Moves lightness by how far the hue is from the middle one, so that dark and light hues stay apart. */
const toned =
  (lightness: number, spread: number, strength: number) =>
  (l: number, c: number): [number, number] => [lightness + (l - 0.69) * spread, c * strength];

export function defaultTones(hue: string): Tones {
  // Darker hues are deepened until white words can be read on them; lighter ones carry dark words.
  const isDeep = lightnessOf(hue) < 0.69;
  const soft = shade(hue, toned(0.97, 0.12, 0.14));
  const line = shade(hue, toned(0.87, 0.3, 0.45));
  return {
    soft,
    line,
    mark: shade(hue, (l, c) => [Math.min(l, 0.67), c]),
    text: shade(hue, toned(0.46, 0.2, 0.72)),
    full: isDeep ? shade(hue, (l, c) => [Math.min(l, 0.54), c]) : hue.toLowerCase(),
    on: isDeep ? '#ffffff' : shade(hue, (_, c) => [0.22, Math.min(c, 0.05)]),
    ink: '#172b26',
    quiet: '#566460',
    card: soft,
    edge: soft,
    plate: soft,
    ring: shade(hue, toned(0.92, 0.2, 0.28)),
    name: shade(hue, toned(0.44, 0.2, 0.72)),
    disc: '#ffffff',
    label: '#172b26',
    stroke: shade(hue, (l, c) => [Math.min(l, 0.62), c]),
    ui: line,
  };
}

export function classicTones(hue: string): Tones {
  const base = defaultTones(hue);
  const { full, on, line } = base;
  return {
    ...base,
    soft: full,
    line: mixed(on, 0.38, full),
    mark: on,
    text: on,
    ink: on,
    quiet: on,
    card: full,
    edge: full,
    ring: line,
    disc: full,
    label: on,
    stroke: shade(full, (l, c) => [Math.min(l - 0.07, 0.62), c]),
    ui: full,
  };
}

export function outlineTones(hue: string): Tones {
  const base = defaultTones(hue);
  const { name, mark, soft } = base;
  const paper = '#ffffff';
  return { ...base, soft: paper, card: paper, plate: paper, ink: name, edge: mark, ring: soft, label: name };
}

export function neonTones(hue: string): Tones {
  const soft = shade(hue, toned(0.27, 0.1, 0.3));
  const line = shade(hue, toned(0.45, 0.1, 0.55));
  const mark = shade(hue, toned(0.82, 0.3, 1));
  const disc = shade(hue, toned(0.2, 0.1, 0.22));
  const ink = shade(hue, (_, c) => [0.97, c * 0.06]);
  const ring = shade(hue, toned(0.37, 0.1, 0.5));
  return {
    soft,
    line,
    mark,
    text: shade(hue, toned(0.86, 0.2, 0.7)),
    full: mark,
    on: disc,
    ink,
    quiet: shade(hue, (_, c) => [0.84, c * 0.14]),
    card: soft,
    edge: line,
    plate: soft,
    ring,
    name: shade(hue, toned(0.88, 0.2, 0.6)),
    disc,
    label: ink,
    stroke: shade(hue, (_, c) => [0.7, c]),
    ui: ring,
  };
}
