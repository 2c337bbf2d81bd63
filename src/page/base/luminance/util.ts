import { rgb } from 'd3-color';

/** Where dark and white text can be read equally well. */
const middleLuminance = 0.179;

const linear = (channel: number): number => {
  const part = channel / 255;
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
};

/** From 0 for black to 1 for white, as the eye sees it; nothing for a text that is no colour. */
export function luminanceOf(colour: string): number | undefined {
  const { r, g, b } = rgb(colour);
  const luminance = 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
  return Number.isNaN(luminance) ? undefined : luminance;
}

/** Whether dark text reads better on the colour than white text. What is no colour shows the light page behind it. */
export const isLight = (colour: string): boolean => (luminanceOf(colour) ?? 1) > middleLuminance;

/** From 1 for equal colours to 21 for black on white; text wants 4.5. */
export function contrastOf(one: string, other: string): number {
  const [dim = 1, bright = 1] = [luminanceOf(one) ?? 1, luminanceOf(other) ?? 1].toSorted((a, b) => a - b);
  return (bright + 0.05) / (dim + 0.05);
}
