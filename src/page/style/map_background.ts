/** The backgrounds of a mind map that has none of its own. Texts on them take the other one as their colour. */
export const LIGHT_BACKGROUND_COLOUR = '#FFFFFF';
export const DARK_BACKGROUND_COLOUR = '#3A3A3C';
