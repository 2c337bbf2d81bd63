/*
 * Builds the dark palette, with an inner shadow radius of 5.
 */
import { createPalette } from './palette';
import { neonTones } from './tones';

export const neonTheme = createPalette(neonTones, { innerShadowRadius: 5 });
