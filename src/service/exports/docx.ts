import { standsRight, turnsOf } from './sides';
import { contentTypes, escaped, head, relations, relationsXml } from './office_xml';
import { drawing, fitted, type Picture, pictureXml, type Size } from './pictures';
import { zip } from './zip';

/** A piece of a paragraph that looks the same throughout. */
export interface Run {
  text: string;
  /** The text leads there. */
  address?: string;
  isBold?: boolean;
  isItalic?: boolean;
  isUnderlined?: boolean;
  isStruck?: boolean;
  /** Of powers and formulas. */
  height?: 'superscript' | 'subscript';
}

interface ListPlace {
  /** The same for all items of a list. */
  id: symbol;
  /** The number of its first item; none if it has bullets. */
  first?: number | undefined;
  level: number;
  isGoingOn: boolean;
}

/** One paragraph of a document, a table, or a picture. */
export interface Paragraph {
  /** 0 is the title, from 1 on headings; absent for running text. */
  heading?: number;
  text: string;
  /** The side of the whole text that it is a part of. */
  isRight?: boolean | undefined;
  /** The text leads there. */
  address?: string;
  isListed?: boolean;
  isQuoted?: boolean;
  /** The same text with its looks. */
  runs?: readonly Run[];
  /** It is an item of a list, or goes on with one. */
  list?: ListPlace;
  /** It is a table: rows of cells, each with its paragraphs. */
  rows?: readonly (readonly (readonly Paragraph[])[])[];
  picture?: Picture;
}

const word = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const wordDrawing = 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing';
const wordPicture = 'http://schemas.openxmlformats.org/drawingml/2006/picture';
const wordGroup = 'http://schemas.microsoft.com/office/word/2010/wordprocessingGroup';
const alternatives = 'http://schemas.openxmlformats.org/markup-compatibility/2006';
const maxHeading = 6;
/** Some pictures have room on a page, with the names over them. */
const pictureRoom = { width: 4_500_000, height: 3_000_000 };

function textXml(text: string, style: string): string {
  const lines = text.split(/\r\n?|\n/).map((line) => `<w:t xml:space="preserve">${escaped(line)}</w:t>`);
  return `<w:r>${style}${lines.join('<w:br/>')}</w:r>`;
}

interface Links {
  addresses: string[];
  /** One for each place. */
  pictures: Picture[];
  /** Word counts on in a list until it is told of another one: each numbered list, by its id, is one of its own. */
  numberings: Map<symbol, { number: number; level: number; first: number }>;
  /** The last words stand there. What has none, such as a picture or a number, stands on their side. */
  isRight: boolean;
}

const bullets = 1;

/** Cut where the direction turns: Word has to be told which letters run from right to left. */
function* turned(runs: readonly Run[], isRight: boolean): Generator<Run & { isRight: boolean }> {
  const parts = turnsOf(runs.map(({ text }) => text).join(''), isRight).map(({ length }) => length);
  let [part, rest = 0] = [0, parts[0]];
  for (const run of runs) {
    for (let at = 0; at < run.text.length;) {
      while (!rest) rest = parts[++part] ?? Infinity;
      const text = run.text.slice(at, at + rest);
      yield { ...run, text, isRight: part % 2 ? !isRight : isRight };
      at += text.length;
      rest -= text.length;
    }
  }
}

function runXml(run: Run & { isRight: boolean }, addresses: string[]): string {
  const { text, address, isBold, isItalic, isUnderlined, isStruck, height, isRight } = run;
  const looks = [
    address === undefined ? '' : '<w:rStyle w:val="Hyperlink"/>',
    isBold ? '<w:b/><w:bCs/>' : '',
    isItalic ? '<w:i/><w:iCs/>' : '',
    isStruck ? '<w:strike/>' : '',
    isUnderlined ? '<w:u w:val="single"/>' : '',
    height ? `<w:vertAlign w:val="${height}"/>` : '',
    isRight ? '<w:rtl/>' : '',
  ].join('');
  const xml = textXml(text, looks && `<w:rPr>${looks}</w:rPr>`);
  return address === undefined ? xml : `<w:hyperlink r:id="link${addresses.push(address)}">${xml}</w:hyperlink>`;
}

function listXml({ id, first, level }: ListPlace, { numberings }: Links): string {
  const depth = Math.min(level, maxListLevel);
  if (first !== undefined && !numberings.has(id)) {
    numberings.set(id, { number: bullets + 1 + numberings.size, level: depth, first });
  }
  const { number } = numberings.get(id) ?? { number: bullets };
  return `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${number}"/></w:numPr>`;
}

/** Headings keep to what follows them. Those with nothing below them would do so in long rows, and leave pages half empty. */
const isEmptyChapter = ({ heading = 0 }: Paragraph, next: Paragraph | undefined): boolean =>
  next?.heading !== undefined && next.heading <= heading;

function paragraphXml(paragraph: Paragraph, links: Links, room = pictureRoom, next?: Paragraph): string {
  const { heading, text, address, isListed, isQuoted, runs, list, rows, picture } = paragraph;
  const isRight = (links.isRight = standsRight(text, paragraph.isRight) ?? links.isRight);
  if (rows) return tableXml(rows, isRight, links);
  const style =
    heading === undefined
      ? isListed || isQuoted || list
        ? 'ListParagraph'
        : undefined
      : heading === 0
        ? 'Title'
        : `Heading${Math.min(heading, maxHeading)}`;
  const properties = [
    style ? `<w:pStyle w:val="${style}"/>` : '',
    isEmptyChapter(paragraph, next) ? '<w:keepNext w:val="0"/>' : '',
    list && !list.isGoingOn ? listXml(list, links) : '',
    isRight ? '<w:bidi/>' : '',
    list?.isGoingOn ? `<w:ind w:left="${indentOf(Math.min(list.level, maxListLevel))}"/>` : '',
  ].join('');
  const pieces = runs ?? [{ text, ...(address !== undefined && { address }) }];
  const content = picture
    ? drawingXml(picture, links, room)
    : Array.from(turned(pieces, isRight), (piece) => runXml(piece, links.addresses)).join('');
  return `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content}</w:p>`;
}

function drawingXml(picture: Picture, { pictures }: Links, room: Size): string {
  const place = pictures.push(picture);
  const size = fitted(picture, room);
  const inline = ({ width, height }: Size, kind: string, content: string): string =>
    `<w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="${width}" cy="${height}"/><wp:docPr id="${place}" name="Picture ${place}"/>` +
    `<a:graphic><a:graphicData uri="${kind}">${content}</a:graphicData></a:graphic></wp:inline></w:drawing>`;
  const plain = inline(size, wordPicture, pictureXml('pic', picture, size));
  if (picture.turns % 2 === 0) return `<w:r>${plain}</w:r>`;
  // Word leaves room for the picture as it was before it was turned on its side: a group around it has the right one.
  const turned = { width: size.height, height: size.width };
  const extent = `cx="${turned.width}" cy="${turned.height}"`;
  const x = Math.round((turned.width - size.width) / 2);
  const group =
    `<wpg:wgp><wpg:cNvGrpSpPr/><wpg:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/><a:chOff x="0" y="0"/><a:chExt ${extent}/></a:xfrm></wpg:grpSpPr>` +
    `${pictureXml('pic', picture, size, x, -x)}</wpg:wgp>`;
  return (
    `<w:r><mc:AlternateContent><mc:Choice Requires="wpg">${inline(turned, wordGroup, group)}</mc:Choice>` +
    `<mc:Fallback>${plain}</mc:Fallback></mc:AlternateContent></w:r>`
  );
}

function tableXml(rows: NonNullable<Paragraph['rows']>, isRight: boolean, links: Links): string {
  const width = rows.reduce((widest, cells) => Math.max(widest, cells.length), 0);
  const borders = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
    .map((side) => `<w:${side} w:val="single" w:sz="4" w:color="BFBFBF"/>`)
    .join('');
  const room = { ...pictureRoom, width: pictureRoom.width / width };
  const cellXml = (cell: readonly Paragraph[]): string =>
    // A cell ends with a paragraph, and has one at least.
    `<w:tc>${cell.map((paragraph) => paragraphXml({ ...paragraph, isRight }, links, room)).join('') || '<w:p/>'}</w:tc>`;
  /** What a row lacks is one empty cell: a wide row among thousands would have millions made. */
  const restXml = (missing: number): string =>
    missing > 0 ? `<w:tc><w:tcPr><w:gridSpan w:val="${missing}"/></w:tcPr><w:p/></w:tc>` : '';
  const rowXml = (cells: readonly (readonly Paragraph[])[]): string =>
    `<w:tr>${cells.map(cellXml).join('')}${restXml(width - cells.length)}</w:tr>`;
  return (
    `<w:tbl><w:tblPr>${isRight ? '<w:bidiVisual/>' : ''}<w:tblW w:w="0" w:type="auto"/><w:tblBorders>${borders}</w:tblBorders></w:tblPr>` +
    `<w:tblGrid>${'<w:gridCol/>'.repeat(width)}</w:tblGrid>${rows.map(rowXml).join('')}</w:tbl><w:p/>`
  );
}

const maxListLevel = 8;
const indentOf = (level: number): number => 720 + level * 360;

/** Bullets are the first numbering, and each numbered list begins with its own. */
function numberingXml(lists: Links['numberings']): string {
  const kinds = [
    ['bullet', () => '•'],
    ['decimal', (level: number) => `%${level + 1}.`],
  ] as const;
  const levels = Array.from({ length: maxListLevel + 1 }, (_, level) => level);
  const abstract = kinds.map(
    ([format, sign], id) =>
      `<w:abstractNum w:abstractNumId="${id}">${levels
        .map(
          (level) =>
            `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${sign(level)}"/>` +
            `<w:pPr><w:ind w:left="${indentOf(level)}" w:hanging="360"/></w:pPr></w:lvl>`,
        )
        .join('')}</w:abstractNum>`,
  );
  const numbered = Array.from(
    lists.values(),
    ({ number, level, first }) =>
      `<w:num w:numId="${number}"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${first}"/></w:lvlOverride></w:num>`,
  );
  const bulleted = `<w:num w:numId="${bullets}"><w:abstractNumId w:val="0"/></w:num>`;
  return `${head}<w:numbering xmlns:w="${word}">${abstract.join('')}${bulleted}${numbered.join('')}</w:numbering>`;
}

/** Hebrew and Arabic letters have sizes of their own. */
const sized = (size: number): string => `<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`;
const large = (size: number): string => `<w:b/><w:bCs/>${sized(size)}`;
const headingStyle = (level: number): string =>
  `<w:style w:type="paragraph" w:styleId="Heading${level}"><w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/>` +
  `<w:next w:val="Normal"/><w:pPr><w:keepNext/><w:keepLines/><w:spacing w:before="${360 - level * 40}" w:after="80"/>` +
  `<w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr>${large(36 - level * 2)}</w:rPr></w:style>`;

const styles =
  `${head}<w:styles xmlns:w="${word}"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:cs="Calibri"/>` +
  `${sized(22)}</w:rPr></w:rPrDefault></w:docDefaults>` +
  `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:pPr><w:spacing w:after="120"/></w:pPr></w:style>` +
  `<w:style w:type="paragraph" w:styleId="Title"><w:name w:val="Title"/><w:basedOn w:val="Normal"/><w:rPr>${large(48)}</w:rPr></w:style>` +
  `<w:style w:type="paragraph" w:styleId="ListParagraph"><w:name w:val="List Paragraph"/><w:basedOn w:val="Normal"/><w:pPr><w:ind w:left="360"/></w:pPr></w:style>` +
  `<w:style w:type="character" w:styleId="Hyperlink"><w:name w:val="Hyperlink"/><w:rPr><w:color w:val="0563C1"/><w:u w:val="single"/></w:rPr></w:style>` +
  `${Array.from({ length: maxHeading }, (_, index) => headingStyle(index + 1)).join('')}</w:styles>`;

/** A document that word processors open. */
export function docx(paragraphs: readonly Paragraph[]): Buffer {
  const links: Links = { addresses: [], pictures: [], numberings: new Map(), isRight: false };
  const body = paragraphs
    .map((paragraph, index) => paragraphXml(paragraph, links, pictureRoom, paragraphs[index + 1]))
    .join('');
  const hyperlinks = links.addresses.map((target, index) => ({
    id: `link${index + 1}`,
    type: 'hyperlink',
    target,
    isOutside: true,
  }));
  const pictures = [...new Set(links.pictures)];
  return zip({
    '[Content_Types].xml': contentTypes({
      'word/document.xml': 'wordprocessingml.document.main',
      'word/styles.xml': 'wordprocessingml.styles',
      'word/numbering.xml': 'wordprocessingml.numbering',
    }),
    '_rels/.rels': relationsXml([{ id: 'document', type: 'officeDocument', target: 'word/document.xml' }]),
    'word/document.xml': `${head}<w:document xmlns:w="${word}" xmlns:r="${relations}" xmlns:a="${drawing}" xmlns:wp="${wordDrawing}" xmlns:pic="${wordPicture}" xmlns:wpg="${wordGroup}" xmlns:mc="${alternatives}"><w:body>${body}<w:sectPr/></w:body></w:document>`,
    'word/styles.xml': styles,
    'word/numbering.xml': numberingXml(links.numberings),
    'word/_rels/document.xml.rels': relationsXml([
      { id: 'styles', type: 'styles', target: 'styles.xml' },
      { id: 'numbering', type: 'numbering', target: 'numbering.xml' },
      ...hyperlinks,
      ...pictures.map(({ name }) => ({ id: name, type: 'image', target: `media/${name}` })),
    ]),
    ...Object.fromEntries(pictures.map(({ name, content }) => [`word/media/${name}`, content])),
  });
}
