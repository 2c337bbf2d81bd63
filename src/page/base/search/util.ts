import { decodeReferences } from '../../../shared/html_text';
import { splitHtml } from '../text/html_runs';

/**
 * Marks what a person searched for in text that is already HTML. Only what can be read is compared, so that no tag and no character
 * reference is ever broken; what overlaps or touches becomes one mark.
 */
export function highlightMatches(html: string, query?: string | null): string {
  const terms = new Set(
    lower((query ?? '').normalize())
      .split(' ')
      .filter((term) => term.trim()),
  );
  if (!html || terms.size === 0) return html;
  return splitHtml(html)
    .map(({ isTag, source }) => (isTag ? source : markRun(source, terms)))
    .join('');
}

function markRun(source: string, terms: ReadonlySet<string>): string {
  // One entry for each character that is read: "&amp;" is one, and so is a letter with an accent that is a sign of its own.
  const pieces = source.match(/(?:&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z]{2,4});|[^])[\p{M}\u1160-\u11FF]*/giu) ?? [];
  const units = pieces.map((piece) => (piece.length > 1 ? decodeReferences(piece).normalize() : piece));
  const text = lower(units.join(''));
  const isMarked = new Uint8Array(text.length + 1);
  for (const term of terms) {
    for (let at = text.indexOf(term); at >= 0; at = text.indexOf(term, at + 1)) isMarked.fill(1, at, at + term.length);
  }
  let marked = '';
  let at = 0;
  let isOpen = false;
  for (const [index, piece] of pieces.entries()) {
    const isMatch = isMarked[at] === 1;
    if (isMatch !== isOpen) marked += isMatch ? '<span class="search-match-highlight">' : '</span>';
    isOpen = isMatch;
    marked += piece;
    at += units[index]?.length ?? 0;
  }
  return isOpen ? `${marked}</span>` : marked;
}

/** Few letters become longer in lower case; these stay, so that places in both texts agree. */
const lower = (text: string): string => {
  const whole = text.toLowerCase();
  return whole.length === text.length ? whole : text.replace(/[^]/gu, (letter) => lowerSameLength(letter));
};

function lowerSameLength(letter: string): string {
  const small = letter.toLowerCase();
  return small.length === letter.length ? small : letter;
}
