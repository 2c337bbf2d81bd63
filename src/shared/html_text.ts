/*
 * Between HTML and plain text, for programs and modules that have no document to ask. Nothing here makes HTML safe. A pattern for tags
 * stops at the next one (`<a [^<>]*>`): with `[^>]` it would read on to the end at each tag that is never closed.
 */

const references: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
};

const escapes: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#x27;',
  '`': '&#x60;',
};

export const escapeHtml = (text: string): string => text.replace(/[&<>"'`]/g, (character) => escapes[character] ?? '');

/** Plain text as HTML that shows it as it was written, line by line. */
export const htmlOfText = (text: string): string => escapeHtml(text).replace(/\r\n?|\n/g, '<br>');

/**
 * A text that may mention people. Until they sign up it is stored with "Invited person" in place of their names, so its plain words are
 * asked of `writtenText` in the page, which puts in the names that the reader may know.
 */
export type Markup = string & { readonly mentionsPeople?: true };

/** Elements that begin a new line; the text around all others runs on. */
const breaking = /^\/?(?:p|div|br|li|ul|ol|h[1-6]|tr|td|th|table|blockquote|pre|hr)\b/i;

/** What a reader of the HTML sees, without its markup. */
export function textOfHtml(html: string & { readonly mentionsPeople?: never }): string {
  let text = '';
  let from = 0;
  for (let open = html.indexOf('<'); open >= 0; open = html.indexOf('<', from)) {
    // A "<" before anything but a name is text, as for every reader of HTML.
    if (!/^[a-z/!?]/i.test(html.charAt(open + 1))) {
      text += html.slice(from, open + 1);
      from = open + 1;
      continue;
    }
    const close = html.indexOf('>', open);
    if (close < 0) break;
    text += html.slice(from, open);
    if (breaking.test(html.slice(open + 1, open + 12))) text += '\n';
    from = close + 1;
  }
  return decodeReferences(text + html.slice(from));
}

export const decodeReferences = (text: string): string =>
  text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]{2,4}));/gi, (whole, decimal, hexadecimal, name: string) => {
    if (name) return references[name.toLowerCase()] ?? whole;
    const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16);
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
