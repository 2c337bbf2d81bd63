import { searchable } from '../../../shared/search_text';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { parseEntityMarkup, textOfMarkup } from './entity_markup';

export { clipAndEscape, clipText } from './clip';
export { getEntitiesFromHalvoranXMLForEditorState, getHTMLFromHalvoranXML } from './entity_html';
export { getUrlsFromText, linkify } from './links';

/** Line ends become a blank, with the blanks around them. */
export const onOneLine = (text: string): string =>
  text.replace(/\s+/g, (blanks) => (/[\r\n]/.test(blanks) ? ' ' : blanks));

/** Without the white space at its ends; but where a text has several lines, the first one stays as far in as the others. */
export const trimLines = (text: string): string =>
  text.trim().includes('\n') ? text.replace(/^\s*\n/, '').trimEnd() : text.trim();

export const nl2br = (text: string): string => text.replaceAll('\n', '<br>');

/** Any value as text that is safe inside HTML. */
export const simpleTemplate = (value: string | number | boolean | null | undefined): string =>
  escapeHtml(String(value ?? ''));

export function setEndOfContenteditable(el: HTMLElement): void {
  const selection = el.ownerDocument.getSelection();
  selection?.selectAllChildren(el);
  selection?.collapseToEnd();
}

/** "Ann, Ben and Cleo". The names are put in as they are: for HTML they come escaped. */
export function prettyJoin(names: readonly string[]): string {
  const last = names.at(-1) ?? '';
  if (names.length < 2) return last;
  return i18n.getSingular('{{nameOne}} and {{nameTwo}}', { nameOne: names.slice(0, -1).join(', '), nameTwo: last });
}

export const containsSubString = (text: string, searched: string): boolean =>
  searchable(text).includes(searchable(searched));

/** For comparing what is typed: without accents and capitals. */
export const plainLetters = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

const noElements: ReadonlySet<string> = new Set();

/** The plain words of entity markup as it is stored: `writtenText` has the names that people see. */
export const xmlToCleanText = (markup: string): string => textOfMarkup(parseEntityMarkup(markup, noElements)).trim();
