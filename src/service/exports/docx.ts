import { contentTypes, escaped, head, relations, relationsXml } from './office_xml';
import { zip } from './zip';

/** One paragraph of a document. */
export interface Paragraph {
  /** 0 is the title, from 1 on headings; absent for running text. */
  heading?: number;
  text: string;
  /** The text leads there. */
  address?: string;
  isListed?: boolean;
}

const word = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const maxHeading = 6;

function run(text: string, style = ''): string {
  const lines = text.split(/\r\n?|\n/).map((line) => `<w:t xml:space="preserve">${escaped(line)}</w:t>`);
  return `<w:r>${style}${lines.join('<w:br/>')}</w:r>`;
}

function paragraphXml({ heading, text, address, isListed }: Paragraph, addresses: string[]): string {
  const style =
    heading === undefined
      ? isListed
        ? 'ListParagraph'
        : undefined
      : heading === 0
        ? 'Title'
        : `Heading${Math.min(heading, maxHeading)}`;
  const properties = style ? `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>` : '';
  if (address === undefined) return `<w:p>${properties}${run(text)}</w:p>`;
  const link = run(text, '<w:rPr><w:rStyle w:val="Hyperlink"/></w:rPr>');
  return `<w:p>${properties}<w:hyperlink r:id="link${addresses.push(address)}">${link}</w:hyperlink></w:p>`;
}

const headingStyle = (level: number): string =>
  `<w:style w:type="paragraph" w:styleId="Heading${level}"><w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/>` +
  `<w:next w:val="Normal"/><w:pPr><w:spacing w:before="${360 - level * 40}" w:after="80"/>` +
  `<w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr><w:b/><w:sz w:val="${36 - level * 3}"/></w:rPr></w:style>`;

const styles =
  `${head}<w:styles xmlns:w="${word}"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>` +
  `<w:sz w:val="22"/></w:rPr></w:rPrDefault></w:docDefaults>` +
  `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:pPr><w:spacing w:after="120"/></w:pPr></w:style>` +
  `<w:style w:type="paragraph" w:styleId="Title"><w:name w:val="Title"/><w:basedOn w:val="Normal"/><w:rPr><w:b/><w:sz w:val="48"/></w:rPr></w:style>` +
  `<w:style w:type="paragraph" w:styleId="ListParagraph"><w:name w:val="List Paragraph"/><w:basedOn w:val="Normal"/><w:pPr><w:ind w:left="360"/></w:pPr></w:style>` +
  `<w:style w:type="character" w:styleId="Hyperlink"><w:name w:val="Hyperlink"/><w:rPr><w:color w:val="0563C1"/><w:u w:val="single"/></w:rPr></w:style>` +
  `${Array.from({ length: maxHeading }, (_, index) => headingStyle(index + 1)).join('')}</w:styles>`;

export const docxType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** A document that word processors open. */
export function docx(paragraphs: readonly Paragraph[]): Buffer {
  const addresses: string[] = [];
  const body = paragraphs.map((paragraph) => paragraphXml(paragraph, addresses)).join('');
  const links = addresses.map((target, index) => ({
    id: `link${index + 1}`,
    type: 'hyperlink',
    target,
    isOutside: true,
  }));
  return zip({
    '[Content_Types].xml': contentTypes({
      'word/document.xml': 'wordprocessingml.document.main',
      'word/styles.xml': 'wordprocessingml.styles',
    }),
    '_rels/.rels': relationsXml([{ id: 'document', type: 'officeDocument', target: 'word/document.xml' }]),
    'word/document.xml': `${head}<w:document xmlns:w="${word}" xmlns:r="${relations}"><w:body>${body}<w:sectPr/></w:body></w:document>`,
    'word/styles.xml': styles,
    'word/_rels/document.xml.rels': relationsXml([{ id: 'styles', type: 'styles', target: 'styles.xml' }, ...links]),
  });
}
