import { standsRight } from './sides';
import { contentTypes, escaped, head, type Relation, relations, relationsXml } from './office_xml';
import { drawing, fitted, type Picture, pictureXml } from './pictures';
import { type Slide, widthOf } from './slides';
import { zip } from './zip';

const namespaces = `xmlns:a="${drawing}" xmlns:r="${relations}" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`;

/** Lengths are in English metric units, 914,400 to the inch; slides are 13.33 by 7.5 inches. */
const [width, height, margin] = [12_192_000, 6_858_000, 838_200];
type Box = readonly [x: number, y: number, width: number, height: number];
const titleBox: Box = [margin, 365_000, width - 2 * margin, 1_000_000];
const bodyBox: Box = [margin, 1_500_000, width - 2 * margin, 4_900_000];
const coverBox: Box = [margin, 2_300_000, width - 2 * margin, 1_800_000];
const belowCoverBox: Box = [margin, 3_900_000, width - 2 * margin, 2_500_000];
const notesBox: Box = [685_800, 4_400_000, 5_486_400, 3_600_000];
const pictureBox: Box = [685_800, 1_143_000, 5_486_400, 3_086_100];

/** Both the rows and the letters in them grow more when these are made smaller. */
const lettersInTitle = 65;

const place = ([x, y, boxWidth, boxHeight]: Box): string =>
  `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${boxWidth}" cy="${boxHeight}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>`;

interface Shape {
  /** Its part on the page, as the pages that follow the pattern name it too. */
  role: string;
  box?: Box;
  anchor?: 'ctr' | 'b';
  paragraphs?: string;
  /** Of its letters, where they would not fit in their usual size. */
  scale?: number;
}

function shapeXml({ role, box, anchor, paragraphs = '<a:p/>', scale = 1 }: Shape, index: number): string {
  const isPicture = role.includes('sldImg');
  const fit = scale < 1 ? `<a:normAutofit fontScale="${Math.floor(scale * 100)}000"/>` : '';
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${index + 2}" name="Part ${index + 1}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>` +
    `<p:nvPr><p:ph ${role}/></p:nvPr></p:nvSpPr><p:spPr>${box ? place(box) : ''}</p:spPr>` +
    (isPicture
      ? ''
      : `<p:txBody><a:bodyPr${anchor ? ` anchor="${anchor}"` : ''}>${fit}</a:bodyPr><a:lstStyle/>${paragraphs}</p:txBody>`) +
    `</p:sp>`
  );
}

const page = (shapes: readonly Shape[], picture = ''): string =>
  `<p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>` +
  `${shapes.map(shapeXml).join('')}${picture}</p:spTree></p:cSld>`;

const followed = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>';
const colorMap = `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${[1, 2, 3, 4, 5, 6].map((n) => `accent${n}="accent${n}"`).join(' ')} hlink="hlink" folHlink="folHlink"/>`;

const color = (name: string, value: string): string => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`;
const accents = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47'];
const font = (name: string): string =>
  `<a:${name}><a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/></a:${name}>`;
const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
const theme =
  `${head}<a:theme xmlns:a="${drawing}" name="Plain"><a:themeElements><a:clrScheme name="Plain">` +
  color('dk1', '222222') +
  color('lt1', 'FFFFFF') +
  color('dk2', '44546A') +
  color('lt2', 'E7E6E6') +
  accents.map((value, index) => color(`accent${index + 1}`, value)).join('') +
  color('hlink', '0563C1') +
  color('folHlink', '954F72') +
  `</a:clrScheme><a:fontScheme name="Plain">${font('majorFont')}${font('minorFont')}</a:fontScheme><a:fmtScheme name="Plain">` +
  `<a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${`<a:ln w="9525">${fill}</a:ln>`.repeat(3)}</a:lnStyleLst>` +
  `<a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>` +
  `<a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`;

const textStyle = (level: number, size: number, indent: number, bullet: string): string =>
  `<a:lvl${level}pPr marL="${indent}" indent="${bullet ? -228_600 : 0}"><a:spcBef><a:spcPts val="600"/></a:spcBef>${bullet || '<a:buNone/>'}` +
  `<a:defRPr sz="${size}"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mn-lt"/></a:defRPr></a:lvl${level}pPr>`;
const bodyStyle = [2400, 2000, 1800, 1600, 1600].map((size, index) =>
  textStyle(index + 1, size, 228_600 + index * 457_200, '<a:buFont typeface="Arial"/><a:buChar char="•"/>'),
);

const master =
  `${head}<p:sldMaster ${namespaces}>${page([
    { role: 'type="title"', box: titleBox, anchor: 'ctr' },
    { role: 'type="body" idx="1"', box: bodyBox },
  ])}${colorMap}<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="cover"/><p:sldLayoutId id="2147483650" r:id="content"/></p:sldLayoutIdLst>` +
  `<p:txStyles><p:titleStyle>${textStyle(1, 3600, 0, '')}</p:titleStyle><p:bodyStyle>${bodyStyle.join('')}</p:bodyStyle><p:otherStyle/></p:txStyles></p:sldMaster>`;

const layout = (type: string, shapes: readonly Shape[]): string =>
  `${head}<p:sldLayout ${namespaces} type="${type}">${page(shapes)}${followed}</p:sldLayout>`;

const notesMaster = `${head}<p:notesMaster ${namespaces}>${page([
  { role: 'type="sldImg" idx="2"', box: pictureBox },
  { role: 'type="body" idx="3"', box: notesBox },
])}${colorMap}</p:notesMaster>`;

const paragraph = (text: string, level = 0, link = ''): string =>
  `<a:p><a:pPr lvl="${level}"${standsRight(text) ? ' algn="r" rtl="1"' : ' algn="l" rtl="0"'}/>${text
    .split(/\r\n?|\n/)
    .map((line) => `<a:r><a:rPr lang="en-US">${link}</a:rPr><a:t>${escaped(line)}</a:t></a:r>`)
    .join('<a:br/>')}</a:p>`;

const pattern = (id: string, target: string): Relation => ({
  id,
  type: 'slideLayout',
  target: `../slideLayouts/${target}`,
});
const themed = (name: string, way = '../'): Relation => ({ id: 'theme', type: 'theme', target: `${way}theme/${name}` });

/** A presentation that opens with a cover, for all programs that show slides. */
export function pptx(slides: readonly Slide[]): Buffer {
  const files: Record<string, string | Buffer> = {
    'ppt/theme/slides.xml': theme,
    'ppt/theme/notes.xml': theme,
    'ppt/slideMasters/master.xml': master,
    'ppt/slideMasters/_rels/master.xml.rels': relationsXml([
      pattern('cover', 'cover.xml'),
      pattern('content', 'content.xml'),
      themed('slides.xml'),
    ]),
    'ppt/notesMasters/master.xml': notesMaster,
    'ppt/notesMasters/_rels/master.xml.rels': relationsXml([themed('notes.xml')]),
    'ppt/slideLayouts/cover.xml': layout('title', [{ role: 'type="ctrTitle"', box: coverBox, anchor: 'ctr' }]),
    'ppt/slideLayouts/content.xml': layout('obj', [{ role: 'type="title"' }, { role: 'idx="1"' }]),
  };
  const toMaster = relationsXml([{ id: 'master', type: 'slideMaster', target: '../slideMasters/master.xml' }]);
  files['ppt/slideLayouts/_rels/cover.xml.rels'] = files['ppt/slideLayouts/_rels/content.xml.rels'] = toMaster;

  const types: Record<string, string> = {
    'ppt/presentation.xml': 'presentationml.presentation.main',
    'ppt/theme/slides.xml': 'theme',
    'ppt/theme/notes.xml': 'theme',
    'ppt/slideMasters/master.xml': 'presentationml.slideMaster',
    'ppt/notesMasters/master.xml': 'presentationml.notesMaster',
    'ppt/slideLayouts/cover.xml': 'presentationml.slideLayout',
    'ppt/slideLayouts/content.xml': 'presentationml.slideLayout',
  };

  for (const [index, slide] of slides.entries()) addSlide(files, types, slide, index);

  const ids = slides.map((_, index) => `<p:sldId id="${256 + index}" r:id="slide${index}"/>`);
  files['ppt/presentation.xml'] =
    `${head}<p:presentation ${namespaces}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="master"/></p:sldMasterIdLst>` +
    `<p:notesMasterIdLst><p:notesMasterId r:id="notes"/></p:notesMasterIdLst><p:sldIdLst>${ids.join('')}</p:sldIdLst>` +
    `<p:sldSz cx="${width}" cy="${height}"/><p:notesSz cx="${height}" cy="9144000"/></p:presentation>`;
  files['ppt/_rels/presentation.xml.rels'] = relationsXml([
    { id: 'master', type: 'slideMaster', target: 'slideMasters/master.xml' },
    { id: 'notes', type: 'notesMaster', target: 'notesMasters/master.xml' },
    themed('slides.xml', ''),
    ...slides.map((_, index) => ({ id: `slide${index}`, type: 'slide', target: `slides/slide${index}.xml` })),
  ]);
  return zip({
    '[Content_Types].xml': contentTypes(types),
    '_rels/.rels': relationsXml([{ id: 'document', type: 'officeDocument', target: 'ppt/presentation.xml' }]),
    ...files,
  });
}

/** In the middle of its box. */
function placed(picture: Picture, [left, top, boxWidth, boxHeight]: Box): string {
  const size = fitted(picture, { width: boxWidth, height: boxHeight });
  const x = left + Math.round((boxWidth - size.width) / 2);
  return pictureXml('p', picture, size, x, top + Math.round((boxHeight - size.height) / 2));
}

function addSlide(
  files: Record<string, string | Buffer>,
  types: Record<string, string>,
  { title, lines, notes, picture }: Slide,
  index: number,
): void {
  const file = `slide${index}.xml`;
  const isCover = index === 0;
  const links: Relation[] = [];
  const points = lines.map(({ text, level, address }) => {
    if (address === undefined) return paragraph(text, level);
    const id = `link${links.length}`;
    links.push({ id, type: 'hyperlink', target: address, isOutside: true });
    return paragraph(text, level, `<a:hlinkClick r:id="${id}"/>`);
  });
  const scale = Math.sqrt(lettersInTitle / widthOf(title));
  const shapes: Shape[] = [{ role: isCover ? 'type="ctrTitle"' : 'type="title"', paragraphs: paragraph(title), scale }];
  if (!isCover && !picture) shapes.push({ role: 'idx="1"', paragraphs: points.join('') || '<a:p/>' });
  const pictured = picture && placed(picture, isCover ? belowCoverBox : bodyBox);
  files[`ppt/slides/${file}`] = `${head}<p:sld ${namespaces}>${page(shapes, pictured)}${followed}</p:sld>`;
  types[`ppt/slides/${file}`] = 'presentationml.slide';

  const own = [pattern('layout', isCover ? 'cover.xml' : 'content.xml'), ...links];
  if (picture) {
    own.push({ id: picture.name, type: 'image', target: `../media/${picture.name}` });
    files[`ppt/media/${picture.name}`] = picture.content;
  }
  if (notes.length) {
    own.push({ id: 'notes', type: 'notesSlide', target: `../notesSlides/${file}` });
    const text = notes.map((note) => paragraph(note)).join('');
    const sheet = page([{ role: 'type="sldImg" idx="2"' }, { role: 'type="body" idx="3"', paragraphs: text }]);
    files[`ppt/notesSlides/${file}`] = `${head}<p:notes ${namespaces}>${sheet}${followed}</p:notes>`;
    types[`ppt/notesSlides/${file}`] = 'presentationml.notesSlide';
    files[`ppt/notesSlides/_rels/${file}.rels`] = relationsXml([
      { id: 'master', type: 'notesMaster', target: '../notesMasters/master.xml' },
      { id: 'slide', type: 'slide', target: `../slides/${file}` },
    ]);
  }
  files[`ppt/slides/_rels/${file}.rels`] = relationsXml(own);
}
