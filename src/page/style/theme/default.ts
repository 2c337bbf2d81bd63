/*
 * Builds the palette of pale category tints under dark words.
 */
import { createPalette } from './palette';
import { defaultTones } from './tones';

export const defaultTheme = createPalette(defaultTones);
