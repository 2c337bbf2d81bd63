import { emojiForm } from '../../../shared/emoji_form';
import { escapeHtml } from '../../../shared/html_text';
import { colonsOf, emojiAddress, findEmoji, findEmojiByName, type FoundEmoji, withTone } from './catalogue';
import { convertEmoticons } from './emoticons';

/** Everything that may be an emoji, joined ones as a whole; not where the writer asks for the plain sign. */
const candidates = new RegExp(String.raw`${emojiForm}(?!\uFE0E)`, 'gu');

/** Signs of common writing. */
const neverEmoji = /^[\u00A9\u00AE\u2122]\uFE0F?$/;

interface Place {
  from: number;
  to: number;
  found: FoundEmoji;
}

function placesOf(text: string): Place[] {
  return [...text.matchAll(candidates)].flatMap(({ 0: written, index }) => placesIn(written, index));
}

function placesIn(written: string, from: number): Place[] {
  const found = neverEmoji.test(written) ? undefined : findEmoji(written);
  if (found) return [{ from, to: from + written.length, found }];
  // Joined by a newer system than the pictures: its parts still tell what it means.
  const parts = written.split('\u200D');
  if (parts.length === 1) return [];
  let at = from;
  return parts.flatMap((part) => {
    const places = placesIn(part, at);
    at += part.length + 1;
    return places;
  });
}

/** Between the emoji, the text is escaped. */
function mapEmoji(text: string, show: (found: FoundEmoji, written: string) => string): string {
  let html = '';
  let end = 0;
  for (const { from, to, found } of placesOf(text)) {
    html += escapeHtml(text.slice(end, from)) + show(found, text.slice(from, to));
    end = to;
  }
  return html + escapeHtml(text.slice(end));
}

/** Asked first, since most texts have none. */
export const mayHaveEmoji = (text: string): boolean =>
  /[\p{Extended_Pictographic}\p{Regional_Indicator}\u20E3]/u.test(text);

/** With more pictures in one paragraph the browser hardly gets on. Then the emoji stay letters. */
export const mostPictures = 500;

/** Where in a text the emoji stand that have a picture. */
export const locateEmoji = (text: string): { from: number; to: number; address: string }[] =>
  placesOf(text).map(({ from, to, found }) => ({ from, to, address: emojiAddress(found.native) }));

function pictureOf({ emoji, tone, native }: FoundEmoji, showTitle: boolean, written: string): string {
  const title = showTitle ? ` title="${colonsOf(emoji, tone)}"` : '';
  return `<img class="emoji" draggable="false" alt="${written}" src="${escapeHtml(emojiAddress(native))}"${title}>`;
}

/** Plain text as HTML with pictures in the place of its emoji, and nothing else changed. */
export const textWithPictures = (text: string, showTitle = false): string =>
  placesOf(text).length > mostPictures
    ? escapeHtml(text)
    : mapEmoji(text, (found, written) => pictureOf(found, showTitle, written));

/** Short names become the emoji that they name; what names none stays. */
const readShortNames = (text: string): string =>
  text.replace(/:([\w+-]+):(?::skin-tone-([2-6]):)?/g, (written, name: string, tone?: string) => {
    const emoji = findEmojiByName(name);
    return emoji ? withTone(emoji, tone ? Number(tone) - 1 : 0) : written;
  });

/** Plain text with its short names and emoticons as the emoji that they stand for. */
export const toEmoji = (text: string): string => readShortNames(convertEmoticons(text));

/** HTML with its emoji, short names and emoticons as pictures. */
export function toImage(html: string, showTitle = true): string {
  let count = 0;
  return convertTexts(html, (text) => {
    const shown = toEmoji(text);
    count += placesOf(shown).length;
    return count > mostPictures ? escapeHtml(shown) : textWithPictures(shown, showTitle);
  });
}

/** HTML with its emoji and emoticons as short names, for places that show no pictures. */
export const toShort = (html: string): string =>
  convertTexts(html, (text) => mapEmoji(convertEmoticons(text), ({ emoji, tone }) => colonsOf(emoji, tone)));

/** Only texts are converted: an emoji in an attribute stays what it is. */
function convertTexts(html: string, convert: (text: string) => string): string {
  // Nothing in a template loads or runs.
  const template = document.createElement('template');
  template.innerHTML = html;
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) if (walker.currentNode instanceof Text) texts.push(walker.currentNode);
  for (const text of texts) {
    const converted = convert(text.data);
    if (converted !== escapeHtml(text.data)) text.replaceWith(fragmentOf(converted));
  }
  return template.innerHTML;
}

function fragmentOf(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  return template.content;
}
