import type { Paragraph } from './docx';

export interface Slide {
  title: string;
  lines: { text: string; level: number; address?: string }[];
  /** For the speaker alone. */
  notes: string[];
}

const maxLevel = 4;
/** What fits below a title in the size that can be read from the last row. */
const rowsOnSlide = 11;
const lettersInRow = 60;

/** A text as slides: one for each chapter, its headings as points, and its running text as the speaker's notes. */
export function slidesOf(paragraphs: readonly Paragraph[]): Slide[] {
  const slides: Slide[] = [];
  let slide: Slide = { title: '', lines: [], notes: [] };
  let rows = 0;
  let level = 0;
  const begin = (title: string): void => {
    slides.push((slide = { title, lines: [], notes: [] }));
    rows = 0;
  };
  for (const { heading, text, address, isListed } of paragraphs) {
    if (heading !== undefined && heading < 2) {
      begin(text);
      level = 0;
    } else if (heading === undefined && !isListed) {
      slide.notes.push(text);
    } else {
      if (heading !== undefined) level = heading - 1;
      const needed = Math.ceil(text.length / lettersInRow) || 1;
      // The cover has nothing but the title.
      if (slides.length < 2 || (rows > 0 && rows + needed > rowsOnSlide)) begin(slide.title);
      rows += needed;
      const own = heading === undefined ? level : level - 1;
      slide.lines.push({ text, level: Math.min(own, maxLevel), ...(address !== undefined && { address }) });
    }
  }
  return slides;
}
