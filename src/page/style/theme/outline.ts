/*
 * Builds the palette of white surfaces edged in the category's colour.
 */
import { createPalette } from './palette';
import { outlineTones } from './tones';

export const outlineTheme = createPalette(outlineTones);
