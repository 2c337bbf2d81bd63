// oxlint-disable-next-line no-restricted-imports -- for all others
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { escapeHtml } from '../../../shared/html_text';
import { splitHtml } from './html_runs';

const mostUnbroken = 500;
/** A reference is one letter, and marks stay with theirs. */
const part = new RegExp(
  String.raw`(?:[^\s&]|&(?:#?\w{1,9};)?){${mostUnbroken}}(?:[\p{M}\p{Emoji_Modifier}]|\u200D.?)*`,
  'gu',
);

/**
 * In some scripts the browser takes the square of a word's length to find where to break it, and fails at 40,000 letters. These
 * places help it; who copies the text gets it without them.
 */
const breakable = (html: string): string =>
  /[^\s<]{500}/.test(html)
    ? splitHtml(html)
        .map(({ isTag, source }) => (isTag ? source : source.replace(/\S+/g, breakableWord)))
        .join('')
    : html;

/** A long address is broken anywhere, and well. */
const breakableWord = (word: string): string =>
  word.length > mostUnbroken && /[\u0080-\uFFFF]/.test(word) ? word.replace(part, '$&<wbr>') : word;

/**
 * The one way for a text that is HTML already, and safe, into a template. It goes in as one element: for each node that comes by
 * itself, the browser would look through all others for the direction of the text.
 */
export const drawHtml = (html: string): unknown =>
  unsafeHTML(html && `<span class="as-written">${breakable(html)}</span>`);

/** A plain text of any length where its words may be broken. */
export const drawLongText = (text: string): unknown => (/\S{500}/.test(text) ? drawHtml(escapeHtml(text)) : text);
