import { isRecord } from '../../shared/json';

/** The parts of a reference that the styles use, out of a record in the usual form for citations. */
interface Reference {
  authors: { family: string; given: string }[];
  year: string;
  title: string;
  container: string;
  publisher: string;
  address: string;
}

const text = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');

function referenceOf(csl: Readonly<Record<string, unknown>>): Reference {
  const people: unknown[] = Array.isArray(csl['author']) ? csl['author'] : [];
  const issued = isRecord(csl['issued']) ? csl['issued'] : {};
  const dates: unknown = Array.isArray(issued['date-parts']) ? (issued['date-parts'] as unknown[])[0] : undefined;
  return {
    authors: people.filter(isRecord).map(({ family, given, literal }) => ({
      family: text(family) || text(literal),
      given: text(given),
    })),
    year: text(Array.isArray(dates) ? dates[0] : issued['literal']) || 'n.d.',
    title: text(csl['title']),
    container: text(csl['container-title']),
    publisher: text(csl['publisher']),
    address: text(csl['URL']),
  };
}

const initials = (given: string): string =>
  given
    .split(/[\s-]+/)
    .filter(Boolean)
    .map((name) => `${name.slice(0, 1)}.`)
    .join(' ');

const sentences = (...parts: string[]): string =>
  parts
    .filter(Boolean)
    .map((part) => (/[.?!]$/.test(part) || part.startsWith('http') ? part : `${part}.`))
    .join(' ');

const joined = (names: string[], last: string): string =>
  names.length < 2 ? names.join('') : `${names.slice(0, -1).join(', ')}${last}${names.at(-1) ?? ''}`;

const fullNames = (authors: Reference['authors']): string =>
  joined(
    authors.map(({ family, given }, index) =>
      (index === 0 ? [family, given] : [given, family]).filter(Boolean).join(index === 0 ? ', ' : ' '),
    ),
    ', and ',
  );

const styles: Readonly<Record<string, (reference: Reference) => string>> = {
  APA: ({ authors, year, title, container, publisher, address }) =>
    sentences(
      joined(
        authors.map(({ family, given }) => [family, initials(given)].filter(Boolean).join(', ')),
        ', & ',
      ),
      `(${year})`,
      title,
      container,
      publisher,
      address,
    ),
  MLA: ({ authors, year, title, container, publisher, address }) =>
    sentences(fullNames(authors), `“${title}.”`, [container, publisher, year].filter(Boolean).join(', '), address),
  CHICAGO: ({ authors, year, title, container, publisher, address }) =>
    sentences(fullNames(authors), year, `“${title}.”`, container, publisher, address),
};

/** A reference in one of the usual styles; in the first one when the wanted style is not known. */
export function citation(csl: unknown, style: string): string {
  const format = (Object.hasOwn(styles, style) ? styles[style] : undefined) ?? styles['APA'];
  return isRecord(csl) && format ? format(referenceOf(csl)) : '';
}
