export { type AvatarPalette, getPalette, getRandomAvatarPaletteId } from '../../../shared/avatar_palette';
