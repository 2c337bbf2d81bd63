import { escapeHtml } from '../../../shared/html_text';
import { formatUserDate, formatUserDateRange, type LocalDate } from '../date/util';
import { clipText } from './clip';
import { findElements, type MarkupElement, type MarkupNode, parseEntityMarkup } from './entity_markup';
import { type EntityFinder, findEntityNames, type NameOf } from './entity_names';

const shownElements = new Set(['value', 'entity', 'userdate', 'userdaterange', 'weblink', 'entities', 'remindernotes']);
const longestValue = 130;
const longestMention = 30;

/** The class of the links to each kind of entity. */
const links: Readonly<Record<string, string>> = {
  TASK: 'task-link',
  PROJECT: 'project-link',
  PAPER: 'paper-link',
  PAPER_ITEM: 'paper-item-link',
  PROJECT_BOARD: 'project-board-link',
  PROJECT_BOARD_ITEM: 'project-board-item-link',
  DISCUSSION: 'discussion-link',
  USER_GROUP: 'user-group-link',
};

/**
 * Shows a text in entity markup: what it names has its present name and a link. Built from text and the few known elements only,
 * so whatever else the markup holds never reaches the page. Answers in the same turn when all names are held here.
 */
export function getHTMLFromHalvoranXML(
  markup: string,
  entityManager: EntityFinder,
  done: (html: string) => void,
  isHistory = false,
): void {
  const nodes = parseEntityMarkup(markup, shownElements);
  const people = findElements(nodes, 'entities').flatMap(membersOf);
  findEntityNames(entityManager, [...findElements(nodes, 'entity'), ...people], (nameOf) =>
    done(htmlOf(nodes, (element, inner) => show(element, inner, nameOf, isHistory))),
  );
}

/** The same for a record of a history. */
export const getHTMLOfHistory: typeof getHTMLFromHalvoranXML = (markup, entityManager, done) =>
  getHTMLFromHalvoranXML(markup, entityManager, done, true);

/** The text for an input in which it is edited again: mentions stay elements, everything else becomes its text. */
export function getEntitiesFromHalvoranXMLForEditorState(
  markup: string,
  entityManager: EntityFinder,
  done: (html: string) => void,
): void {
  const nodes = parseEntityMarkup(markup, new Set(['entity']));
  const people = findElements(nodes, 'entity').filter(({ attributes }) => attributes['type'] === 'USER');
  findEntityNames(entityManager, people, (nameOf) =>
    done(
      htmlOf(nodes, (element, inner) => {
        const { type = '', id, mention } = element.attributes;
        if (!mention || (type !== 'USER' && type !== 'USER_GROUP')) return inner;
        const name = type === 'USER' ? nameOf(element) : undefined;
        const shown = clipText(name === undefined ? inner : escapeText(name), longestMention, true);
        return `<mention id="${escapeHtml(id || 'all')}" type="${type}">${shown}</mention>`;
      }),
    ),
  );
}

type Show = (element: MarkupElement, inner: string) => string;

const htmlOf = (nodes: readonly MarkupNode[], show: Show): string =>
  nodes.map((node) => (typeof node === 'string' ? escapeText(node) : show(node, htmlOf(node.children, show)))).join('');

/** As a browser writes text, so that a limit counts quotes as one character. */
const escapeText = (text: string): string =>
  text.replace(/[&<>]/g, (character) => (character === '&' ? '&amp;' : character === '<' ? '&lt;' : '&gt;'));

function show(element: MarkupElement, inner: string, nameOf: NameOf, isHistory: boolean): string {
  const { attributes } = element;
  switch (element.name) {
    case 'remindernotes':
      return `<bdi class="own-words">${clipText(inner, longestValue, true)}</bdi>`;
    case 'value':
      return strong(clipText(inner, longestValue, true));
    case 'userdate': {
      const date = dateOf(attributes['date'], attributes['hastime'], attributes['hidetime']);
      return strong(date ? escapeText(formatUserDate(date)) : inner);
    }
    case 'userdaterange': {
      const start = dateOf(attributes['startdate'], attributes['starthastime'], attributes['starthidetime']);
      const end = dateOf(attributes['enddate'], attributes['endhastime'], attributes['endhidetime']);
      return strong(start && end ? escapeText(formatUserDateRange(start, end)) : inner);
    }
    case 'weblink':
      return strong(linkTo(attributes['url'] ?? '', inner));
    case 'entities': {
      const names = membersOf(element).flatMap((member) => nameOf(member) ?? []);
      return names.length ? `<span title="${escapeHtml(names.join(', '))}">${inner}</span>` : inner;
    }
    default:
      return showEntity(element, inner, nameOf(element), isHistory);
  }
}

function showEntity(
  { attributes }: MarkupElement,
  inner: string,
  name: string | undefined,
  isHistory: boolean,
): string {
  const { type = '', id } = attributes;
  const shown = clipText(name === undefined ? inner : escapeText(name), longestValue, true);
  // "Another task" in a history leads nowhere: whoever sees the task reads its name there.
  const className = !(isHistory && name === undefined) && Object.hasOwn(links, type) && links[type];
  if (className && id)
    return `<a class="${className}" data-id="${escapeHtml(id)}" role="link" tabindex="0">${shown}</a>`;
  return attributes['mention'] ? `<bdi class="mention">${shown}</bdi>` : `<bdi>${shown}</bdi>`;
}

const strong = (html: string): string => `<bdi><strong>${html}</strong></bdi>`;

/** Only addresses that a browser opens in a window of its own; behind any other may stand a script. */
function linkTo(url: string, inner: string): string {
  const address = url.trim();
  if (!/^(?:https?:\/\/|mailto:)/i.test(address)) return inner;
  return `<a href="${escapeHtml(address)}" target="_blank" rel="nofollow noreferrer noopener">${inner}</a>`;
}

/** Nothing for a text that is no date. */
function dateOf(text = '', hasTime?: string, hideTime?: string): LocalDate | undefined {
  const ms = Date.parse(text);
  if (Number.isNaN(ms)) return undefined;
  return { date: new Date(ms).toISOString(), hasTime: hasTime === 'true', hideTime: hideTime === 'true' };
}

/** Each person of an `entities` element as an element of its own. */
const membersOf = ({ attributes: { type, ids = '' } }: MarkupElement): MarkupElement[] =>
  type === 'USER'
    ? ids
        .split(',')
        .filter(Boolean)
        .map((id) => ({ name: 'entity', attributes: { type, id, dynamiccontenttype: 'USER_NAME' }, children: [] }))
    : [];
