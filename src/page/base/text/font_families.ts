/** The packaged fonts that maps and whiteboards can be written in, as they are offered. */
export const fontFamilies = [
  'Open Sans',
  'Lato',
  'Figtree',
  'Montserrat',
  'Nunito',
  'Oswald',
  'Lora',
  'Merriweather',
  'Playfair Display',
  'Comic Neue',
  'Caveat',
  'Source Code Pro',
] as const;

export const standardFontFamily = 'Open Sans';

/** The value of a `font-family` property. The name comes from boards of other people, so it stands there as a quoted text. */
export function cssFontFamily(name: string): string {
  // oxlint-disable-next-line no-control-regex -- they would end the quoted text
  const quoted = name.replace(/[\u0000-\u001f]/g, ' ').replace(/["\\]/g, '\\$&');
  return `"${quoted}", ${name === standardFontFamily ? '' : `"${standardFontFamily}", `}sans-serif`;
}
