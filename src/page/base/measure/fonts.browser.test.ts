/*
 * Checks that each listed family has a face in the style sheet that loads by name.
 */
import { expect, test } from 'vitest';
import '../../css/fonts.css';

test.each(['Open Sans', 'Lora', 'Figtree', 'Lato', 'Comic Neue', 'Caveat'])(
  '%s is found by its plain name',
  async (family) => {
    const faces = await document.fonts.load(`italic 700 16px "${family}"`, 'Ab');
    expect(faces.map(({ status }) => status)).toContain('loaded');
  },
);
