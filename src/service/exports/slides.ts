import type { Paragraph } from './docx';
import type { Picture } from './pictures';
import { shortened } from './shortened';

export interface Slide {
  title: string;
  lines: { text: string; level: number; address?: string }[];
  /** It stands in place of the lines. */
  picture?: Picture;
  /** For the speaker alone. */
  notes: string[];
}

/** Each takes up to five of the 65,535 files that one may be packed of. */
export const mostSlides = 13_000;

const maxLevel = 4;
/** What fits below a title in the size that can be read from the last row. */
const rowsOnSlide = 11;
const lettersInRow = 60;
/** A longer text is for the notes. */
const longestText = 300;

/** In letters: those of East Asia and emoji are as wide as two. */
export const widthOf = (text: string): number => text.replaceAll(/[\u{1100}-\u{10ffff}]/gu, '  ').length;

const rowsOf = (text: string): number =>
  text.split('\n').reduce((rows, line) => rows + (Math.ceil(widthOf(line) / lettersInRow) || 1), 0);

const inShort = (text: string): string => shortened(text.replaceAll(/\s+/g, ' '), longestText);

/**
 * A text as slides: those of each chapter with its headings as points and its running text as the speaker's notes, and then each of its
 * pictures.
 */
export function slidesOf(paragraphs: readonly Paragraph[]): Slide[] {
  const slides: Slide[] = [];
  let slide: Slide = { title: '', lines: [], notes: [] };
  let rows = 0;
  let level = 0;
  let chapter = '';
  let branch = '';
  let pictures: { title: string; picture: Picture }[] = [];
  const begin = (title: string): void => {
    slides.push((slide = { title, lines: [], notes: [] }));
    rows = 0;
  };
  const showPictures = (): void => {
    for (const { title, picture } of pictures) {
      if (slide.picture || slide.lines.length) begin(title);
      slide.picture = picture;
    }
    pictures = [];
  };
  for (const paragraph of paragraphs) {
    const { heading, text, address, isListed, rows: cells } = paragraph;
    const isChapter = heading !== undefined && heading < 2;
    if (isChapter) showPictures();
    if (heading !== undefined) branch = inShort(text);
    for (const { picture } of [paragraph, ...(cells?.flat(2) ?? [])])
      if (picture) pictures.push({ title: branch, picture });
    if (paragraph.picture) continue;
    if (isChapter) {
      begin((chapter = branch));
      level = 0;
      if (text.length > longestText) slide.notes.push(text);
    } else if (heading === undefined && !isListed) {
      slide.notes.push(text);
    } else {
      if (heading !== undefined) level = heading - 1;
      const shown = rowsOf(text) > rowsOnSlide ? inShort(text) : text;
      const needed = rowsOf(shown);
      // The cover has no lines.
      if (slides.length < 2 || (rows > 0 && rows + needed > rowsOnSlide)) begin(chapter);
      rows += needed;
      const own = heading === undefined ? level : level - 1;
      slide.lines.push({ text: shown, level: Math.min(own, maxLevel), ...(address !== undefined && { address }) });
      if (shown !== text) slide.notes.push(text);
    }
  }
  showPictures();
  return slides;
}
