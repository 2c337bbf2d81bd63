/*
 * Builds the palette whose surfaces are filled with solid category colours.
 */
import { createPalette } from './palette';
import { classicTones } from './tones';

export const classicTheme = createPalette(classicTones);
