import { escapeHtml } from '../../../shared/html_text';
import { endOfTag, isTagStart } from './entity_markup';
import { missingEnds } from './html_runs';

/**
 * Cuts a text that is already HTML: the limit counts its source, and nothing is escaped. A cut text gets an ellipsis and, where
 * asked for, a title with the whole.
 */
export function clipText(html: string, maxLength: number, wrappedInSpan = false, wrapInBdi = true): string {
  if (html.length <= maxLength) return html;
  const start = startOf(html, maxLength);
  const whole = start.slice(0, wholeLength(html, start.length));
  const clipped = `${whole.trim()}…${missingEnds(whole)}`;
  return wrappedInSpan ? withTitle(clipped, html.replaceAll('"', '&quot;'), wrapInBdi) : clipped;
}

export interface ClipOptions {
  text: string;
  maxLength: number;
  wrapInSpan?: boolean;
  wrapInBdi?: boolean;
}

/** Cuts a plain text to `maxLength` with its ellipsis. */
export const clipPlain = (text: string, maxLength: number): string =>
  text.length <= maxLength ? text : `${startOf(text, maxLength - 1).trim()}…`;

/** For rows, which show less of a name: what can't be seen of it may take the browser seconds to lay out. */
export const nameInRow = (name: string): string => clipPlain(name, 500);

/** The same as {@link clipPlain}, as HTML. */
export function clipAndEscape({ text, maxLength, wrapInSpan = false, wrapInBdi = true }: ClipOptions): string {
  if (text.length <= maxLength) return escapeHtml(text);
  const clipped = escapeHtml(clipPlain(text, maxLength));
  return wrapInSpan ? withTitle(clipped, escapeHtml(text), wrapInBdi) : clipped;
}

/** At most so many characters, the last of them "…" when it was longer. An emoji counts as one, and line breaks stay. */
export function shorten(text: string, most = 30): string {
  const letters = Array.from(text);
  if (letters.length <= most) return text;
  return `${letters
    .slice(0, most - 1)
    .join('')
    .trim()}…`;
}

function withTitle(clipped: string, title: string, wrapInBdi: boolean): string {
  const span = `<span title="${title}">${clipped}</span>`;
  return wrapInBdi ? `<bdi>${span}</bdi>` : span;
}

/** At most so many characters, never a half one, and only of the first line. */
function startOf(text: string, count: number): string {
  let start = '';
  for (const character of text) {
    if (count-- <= 0 || /[\r\n\u2028\u2029]/.test(character)) break;
    start += character;
  }
  return start;
}

/** Moves the cut before a tag or character reference that it would go through. */
function wholeLength(html: string, cut: number): number {
  for (let at = html.indexOf('<'); at >= 0 && at < cut;) {
    const end = isTagStart(html, at) ? endOfTag(html, at) : at + 1;
    if (end > cut) return at;
    at = html.indexOf('<', end);
  }
  const reference = html.lastIndexOf('&', cut - 1);
  const [found = ''] = (reference >= 0 && /^&#?\w{1,31};/.exec(html.slice(reference, reference + 34))) || [];
  return reference + found.length > cut ? reference : cut;
}
