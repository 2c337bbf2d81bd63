/** The colours of an avatar without a picture. */
export interface AvatarPalette {
  background: string;
  foreground: string;
}

const palettes: Readonly<Record<string, AvatarPalette>> = {
  AMBER: { background: '#fbd7a7', foreground: '#845000' },
  ORANGE: { background: '#ffcaa5', foreground: '#8e4100' },
  RED: { background: '#ffb5b5', foreground: '#952332' },
  GOLD: { background: '#fad5a8', foreground: '#834f00' },
  GREEN: { background: '#badda9', foreground: '#32650c' },
  TEAL: { background: '#aee0de', foreground: '#006665' },
  VIOLET: { background: '#cec0fe', foreground: '#5a3e95' },
  PINK: { background: '#f0bde8', foreground: '#7d3575' },
  SKY: { background: '#a9d7fe', foreground: '#005a92' },
  BLUE: { background: '#adcfff', foreground: '#214fa3' },
};

const ids = Object.keys(palettes);
const fallback: AvatarPalette = { background: '#d4d4d4', foreground: '#595959' };

export const getRandomAvatarPaletteId = (): string => ids[Math.floor(Math.random() * ids.length)] ?? '';

/** Grey for somebody without a palette, or with one that this version doesn't know. */
export const getPalette = (id: string | null | undefined): AvatarPalette =>
  (id && Object.hasOwn(palettes, id) ? palettes[id] : undefined) ?? fallback;
