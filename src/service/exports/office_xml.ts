import { escapeHtml } from '../../shared/html_text';

/** What the documents of all office programs have in common. */
export const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
export const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const packages = 'http://schemas.openxmlformats.org/package/2006';

/** Characters that no XML document may hold would make the whole file unreadable. */
export const escaped = (text: string): string =>
  escapeHtml(text.replaceAll(/[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu, ''));

export interface Relation {
  id: string;
  type: string;
  target: string;
  isOutside?: boolean;
}

const relationXml = ({ id, type, target, isOutside }: Relation): string =>
  `<Relationship Id="${id}" Type="${relations}/${type}" Target="${escaped(target)}"${isOutside ? ' TargetMode="External"' : ''}/>`;

export const relationsXml = (list: readonly Relation[]): string =>
  `${head}<Relationships xmlns="${packages}/relationships">${list.map(relationXml).join('')}</Relationships>`;

/** Names the type of each part, given without what all types begin with. */
export const contentTypes = (parts: Readonly<Record<string, string>>): string => {
  const overrides = Object.entries(parts).map(
    ([name, type]) =>
      `<Override PartName="/${name}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`,
  );
  return (
    `${head}<Types xmlns="${packages}/content-types">` +
    `<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>` +
    ['png', 'gif', 'bmp'].map((type) => `<Default Extension="${type}" ContentType="image/${type}"/>`).join('') +
    `<Default Extension="jpg" ContentType="image/jpeg"/>${overrides.join('')}</Types>`
  );
};
