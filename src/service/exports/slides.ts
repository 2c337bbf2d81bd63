import type { Paragraph } from './docx';
import type { Picture } from './pictures';

export interface Slide {
  title: string;
  lines: { text: string; level: number; address?: string }[];
  /** It stands in place of the lines. */
  picture?: Picture;
  /** For the speaker alone. */
  notes: string[];
}

const maxLevel = 4;
/** What fits below a title in the size that can be read from the last row. */
const rowsOnSlide = 11;
const lettersInRow = 60;

/** A text as slides: one for each chapter, its headings as points, its running text as the speaker's notes, and each picture by itself. */
export function slidesOf(paragraphs: readonly Paragraph[]): Slide[] {
  const slides: Slide[] = [];
  let slide: Slide = { title: '', lines: [], notes: [] };
  let rows = 0;
  let level = 0;
  let chapter = '';
  let branch = '';
  const begin = (title: string): void => {
    slides.push((slide = { title, lines: [], notes: [] }));
    rows = 0;
  };
  const show = (picture: Picture): void => {
    if (slide.picture || slide.lines.length) begin(branch);
    slide.picture = picture;
  };
  for (const { heading, text, address, isListed, rows: cells, picture } of paragraphs) {
    if (heading !== undefined) branch = text;
    for (const one of cells?.flat(2) ?? []) if (one.picture) show(one.picture);
    if (picture) {
      show(picture);
    } else if (heading !== undefined && heading < 2) {
      begin((chapter = text));
      level = 0;
    } else if (heading === undefined && !isListed) {
      slide.notes.push(text);
    } else {
      if (heading !== undefined) level = heading - 1;
      const needed = Math.ceil(text.length / lettersInRow) || 1;
      // The cover has no lines.
      if (slides.length < 2 || slide.picture || (rows > 0 && rows + needed > rowsOnSlide)) begin(chapter);
      rows += needed;
      const own = heading === undefined ? level : level - 1;
      slide.lines.push({ text, level: Math.min(own, maxLevel), ...(address !== undefined && { address }) });
    }
  }
  return slides;
}
