/** A colour by how light it is (0 to 1), how strong (0 to about 0.3), and its hue as a direction in the plane of colours. */
interface Shade {
  lightness: number;
  strength: number;
  hue: number;
}

/*
 * The Oklab space: equal steps of lightness look equal for every hue, so that one rule serves all of them.
 * The matrices are those of its definition.
 */
function toShade(hex: string): Shade {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => toLinear(Number.parseInt(hex.slice(at, at + 2), 16) / 255));
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const x = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const y = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  return {
    lightness: 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    strength: Math.hypot(x, y),
    hue: Math.atan2(y, x),
  };
}

/** Parts of the colour that no screen can show are cut off. */
function toHex({ lightness, strength, hue }: Shade): string {
  const x = strength * Math.cos(hue);
  const y = strength * Math.sin(hue);
  const l = (lightness + 0.3963377774 * x + 0.2158037573 * y) ** 3;
  const m = (lightness - 0.1055613458 * x - 0.0638541728 * y) ** 3;
  const s = (lightness - 0.0894841775 * x - 1.291485548 * y) ** 3;
  const channels = [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ];
  return `#${channels.map((value) => byteOf(fromLinear(value)).toString(16).padStart(2, '0')).join('')}`;
}

const toLinear = (value: number): number => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
const fromLinear = (value: number): number => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);
const byteOf = (value: number): number => Math.round(Math.min(Math.max(value, 0), 1) * 255);

/** The same hue with another lightness and strength. */
export function shade(hex: string, change: (lightness: number, strength: number) => [number, number]): string {
  const { lightness, strength, hue } = toShade(hex);
  const [newLightness, newStrength] = change(lightness, strength);
  return toHex({ lightness: newLightness, strength: newStrength, hue });
}

export const lightnessOf = (hex: string): number => toShade(hex).lightness;

/** A part of the first colour in the second one. */
export function mixed(hex: string, part: number, into: string): string {
  const [a, b] = [toShade(hex), toShade(into)];
  const along = (read: (angle: number) => number): number =>
    part * a.strength * read(a.hue) + (1 - part) * b.strength * read(b.hue);
  const [x, y] = [along(Math.cos), along(Math.sin)];
  return toHex({
    lightness: part * a.lightness + (1 - part) * b.lightness,
    strength: Math.hypot(x, y),
    hue: Math.atan2(y, x),
  });
}
