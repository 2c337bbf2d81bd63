// In no screen of the program.
export interface Wrapping {
  /** 0: as wide as it is. */
  maxWidth: number;
  /** 0: as many as it takes. */
  maxLines: number;
  breakOnNewLine: boolean;
}

/** Says that more would follow. The mark at its end keeps the dots at the end of a text that is read from the right. */
const continuation = '..\u200f';

/** Breaks a text into lines by words, and words that are too wide by characters. `measure` tells how wide a text is drawn. */
export function wrapText(text: string, wrapping: Wrapping, measure: (text: string) => number): string[] {
  const { maxWidth, maxLines, breakOnNewLine } = wrapping;
  const isTooWide = (line: string): boolean => maxWidth > 0 && measure(line) > maxWidth;
  const paragraphs = breakOnNewLine ? text.split('\n') : [text];
  const lines = paragraphs.flatMap((paragraph) => wrapParagraph(paragraph, maxLines, isTooWide));
  if (maxLines <= 0 || lines.length <= maxLines) return lines;
  const shown = lines.slice(0, maxLines);
  return [...shown.slice(0, -1), `${shown.at(-1) ?? ''}${continuation}`];
}

function wrapParagraph(paragraph: string, maxLines: number, isTooWide: (line: string) => boolean): string[] {
  const lines: string[] = [''];
  const lineWith = (word: string): string => `${lines.at(-1) ?? ''} ${word}`.trimStart();
  for (const word of paragraph.split(' ')) {
    const longer = lineWith(word);
    if (!isTooWide(longer)) {
      lines[lines.length - 1] = longer;
    } else if (!word) {
      // A blank where the line breaks is not seen.
    } else if (isTooWide(word)) {
      lines.push(...splitWord(word, maxLines > 1 ? '-' : '', isTooWide));
    } else if (maxLines === 1) {
      // The line is filled up to the edge; the second one only tells that something is missing.
      return [fill(lineWith(''), word, isTooWide), '.'];
    } else {
      lines.push(word);
    }
  }
  const start = lines.findIndex((line) => line.trim());
  return start < 0 ? [''] : lines.slice(start).map((line) => line.trim());
}

/** At least one character on each line, however narrow it is. */
function splitWord(word: string, hyphen: string, isTooWide: (line: string) => boolean): string[] {
  const pieces: string[] = [];
  let piece = '';
  for (const character of charactersOf(word)) {
    if (piece && isTooWide(piece + character)) {
      pieces.push(piece + hyphen);
      piece = '';
    }
    piece += character;
  }
  return [...pieces, piece];
}

function fill(line: string, word: string, isTooWide: (line: string) => boolean): string {
  let filled = line && !line.endsWith(' ') ? `${line} ` : line;
  for (const character of charactersOf(word)) {
    filled += character;
    if (isTooWide(filled)) break;
  }
  return filled;
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });
/** As people count them: an emoji may be made of several code points. */
const charactersOf = (word: string): string[] => Array.from(segmenter.segment(word), ({ segment }) => segment);
