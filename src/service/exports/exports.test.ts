import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { inflateRawSync } from 'node:zlib';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { build } from '../../../tools/build';
import { findChromium } from '../../../tools/chromium.js';
import { root } from '../../../tools/parts';
import { groupDefaults } from '../../shared/protocol/fields/group';
import { taskDefaults } from '../../shared/protocol/fields/task';
import { held } from '../core/entity';
import { Accounts } from '../http/accounts';
import { Replica } from '../test_replica';
import { type Json, list, set, startTestService, TestClient, type TestService } from '../test_service';
import { drawUp } from './beside';
import { withPage } from './browser';
import { linkedNames } from './conversion';
import { docx } from './docx';
import { notesParagraphs } from './notes_paragraphs';
import { Pictures } from './pictures';
import { asRenderer } from './renderer';
import { mostSlides, slidesOf } from './slides';
import { boardSource } from './task_csv';
import { within } from './time_limit';

let service: TestService;
let ann: TestClient;

beforeEach(async () => {
  service = await startTestService();
  ann = await service.signUp('ann');
});
afterEach(() => service.close());

const bytesOf = (hex: string): Buffer => Buffer.from(hex.replaceAll(' ', ''), 'hex');

const jobItems = async (): Promise<Json[]> => {
  const { body } = await ann.get('/api/v2/export-jobs');
  return (body['exportJobs'] as { items: Json[] }[]).flatMap(({ items }) => items);
};

test('a task board becomes a file that no spreadsheet runs', async () => {
  const projectId = await ann.createBoard('My: Board');
  await ann.createTask({
    name: '=HYPERLINK("http://evil.example")',
    notes: '\none\ntwo;"=cmd|x\n\t-1\n',
    importance: 'VHIGH',
    projectId,
    subtasks: [{ _id: 'a', name: 'Dig\n=1', status: 'NOT_STARTED', listPosition: 0 }],
  });
  const options = { projectId, includeSubtasks: true, removeNotesNewlines: true };
  const text = String(await exportedFile((await ann.post('/api/v2/export/csv', options)).body['exportJobId']));
  expect(await jobItems()).toMatchObject([{ status: 'COMPLETED', result: { fileName: 'My  Board.csv' } }]);
  expect(text.split('\r\n').slice(1, 3)).toEqual([
    expect.stringContaining(
      `"'=HYPERLINK(""http://evil.example"")","one two;""'=cmd|x -1",No Status,0%,,,,Very high,Normal,Medium,`,
    ),
    `,"• Dig\n'=1",,`,
  ]);
});

async function finishedItem(exportJobId: unknown, client = ann): Promise<Json> {
  const find = async (): Promise<Json | undefined> => {
    const { body } = await client.get('/api/v2/export-jobs');
    return (body['exportJobs'] as { _id: string; items: Json[] }[]).find(({ _id }) => _id === exportJobId)?.items[0];
  };
  await expect.poll(async () => (await find())?.['status'], { timeout: 70_000 }).toBe('COMPLETED');
  return (await find()) ?? {};
}

async function exportedFile(exportJobId: unknown, client = ann): Promise<Buffer> {
  const item = await finishedItem(exportJobId, client);
  const way = `/api/v2/export-jobs/${String(exportJobId)}/attachments/${String(item['exportJobItemId'])}/url`;
  const { pathname, search } = new URL(String((await client.get(way)).body['url']));
  return Buffer.from(await (await fetch(service.url + pathname + search)).arrayBuffer());
}

test('a map becomes a document of headings, notes, links and references, and a presentation of the same', async () => {
  const paperId = await ann.create('PAPER', { name: 'Trip', visibility: 'PRIVATE' });
  const create = (attributes: Json): Promise<string> =>
    ann.create('PAPER_ITEM', { paperId, importance: 1, ...attributes });
  const root = await create({ type: 'mainidea', text: 'Trip' });
  const branch = await create({ type: 'node', parentId: root, text: 'Food & drink', description: 'Bread' });
  const csl = {
    title: 'On Bread',
    author: [{ family: 'Baker', given: 'Ann Mary' }],
    issued: { 'date-parts': [[1999]] },
  };
  const attachments = [
    { _id: 'a', type: 'LINK', filename: 'Recipe', url: 'https://example.org/?a=1&b=2' },
    { _id: 'b', type: 'LINK', filename: 'Trap', url: 'javascript:alert(1)' },
    { _id: 'c', type: 'CITATION', filename: '', url: '', data: { csl } },
  ];
  await create({ type: 'node', parentId: branch, text: 'Jam', attachments });
  const items = [
    { paperItemId: root, level: 0 },
    { paperItemId: branch, level: 1, getChildren: true },
  ];
  const request = { paperId, title: 'Trip', fileName: 'Trip.docx', items, citationStyle: 'APA', hideLinkText: false };
  const file = await exportedFile((await ann.post('/api/v2/export/doc', request)).body['exportJobId']);
  const document = unzipped(file, 'word/document.xml');
  const paragraphs = [...document.matchAll(/<w:p>(.*?)<\/w:p>/g)].map(([, xml = '']) => [
    /w:pStyle w:val="(\w+)"/.exec(xml)?.[1],
    xml.replaceAll(/<[^<>]*>/g, ''),
  ]);
  expect(paragraphs).toEqual([
    ['Title', 'Trip'],
    ['Heading1', 'Food &amp; drink'],
    [undefined, 'Bread'],
    ['Heading2', 'Jam'],
    ['ListParagraph', 'Recipe'],
    ['Heading1', 'References'],
    ['ListParagraph', 'Baker, A. M. (1999). On Bread.'],
  ]);
  expect(unzipped(file, 'word/_rels/document.xml.rels')).toContain('Target="https://example.org/?a=1&amp;b=2"');

  const slides = await exportedFile((await ann.post('/api/v2/export/ppt', { paperId })).body['exportJobId']);
  const textOf = (name: string): string[] =>
    [...unzipped(slides, name).matchAll(/<a:t>(.*?)<\/a:t>/g)].map(([, text = '']) => text);
  expect([0, 1, 2].map((index) => textOf(`ppt/slides/slide${index}.xml`))).toEqual([
    ['Trip'],
    ['Food &amp; drink', 'Jam', 'Recipe'],
    ['References', 'Baker, A. M. (1999). On Bread.'],
  ]);
  expect(textOf('ppt/notesSlides/slide1.xml')).toEqual(['Bread']);
  // A part that is not there makes the whole file invalid, though not every program minds.
  expect(unzipped(slides, 'ppt/_rels/presentation.xml.rels')).toContain('Target="theme/slides.xml"');
});

test('a document has the branches in the order in which they are seen on the map', async () => {
  const paperId = await ann.createMap('Trip');
  await ann.update('PAPER', paperId, set('themeId', 'organic'));
  const root = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip' });
  const add = (text: string, parentId: string, x: number, y: number): Promise<string> =>
    ann.createBranch({ paperId, parentId, text: `Way ${text}`, listPosition: 1024, relative: { x, y } });
  for (const [text, x, y] of [
    ['D', -200, 90],
    ['E', -200, -90],
    ['C', 200, 90],
  ] as const)
    await add(text, root, x, y);
  const first = await add('A', root, 200, -90);
  await add('Ab', first, 200, 30);
  await add('Aa', first, 200, -30);
  const file = await exportedFile((await ann.post('/api/v2/export/doc', { paperId })).body['exportJobId']);
  const found = unzipped(file, 'word/document.xml').matchAll(/Way (\w+)/g);
  expect(Array.from(found, ([, text]) => text)).toEqual(['A', 'Aa', 'Ab', 'C', 'D', 'E']);
});

test('a document keeps the links, lists, emphasis and tables of notes', async () => {
  const paperId = await ann.createMap('Trip');
  const richNotes =
    '<p>Take <strong>warm <em>socks</em></strong>,<br>see <a href="https://example.org/?a=1&amp;b=2">list</a> or ' +
    '<a href="javascript:alert(1)">trap</a></p><ol><li><p>Pack</p><ul><li><p>Tent</p><p>(green)</p></li></ul></li></ol><ol start="4"><li>Go</li></ol>' +
    '<table><tbody><tr><th>Day</th><th>Place</th></tr><tr><td><p>1</p></td><td><p>Pond</p><p>Hut</p></td></tr></tbody></table>';
  const root = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip', richNotes });
  const request = { paperId, title: 'Trip', fileName: 'Trip.docx', items: [{ paperItemId: root, level: 0 }] };
  const file = await exportedFile((await ann.post('/api/v2/export/doc', request)).body['exportJobId']);
  const document = unzipped(file, 'word/document.xml');
  const looks = Array.from(
    document.matchAll(/<w:r>(?:<w:rPr>(.*?)<\/w:rPr>)?(.*?)<\/w:r>/g),
    ([, look = '', text = '']) => [
      text.replaceAll('<w:br/>', '|').replaceAll(/<[^<>]*>/g, ''),
      Array.from(look.matchAll(/<w:(\w+)/g), ([, name]) => name).join(' '),
    ],
  );
  expect(looks.slice(1)).toEqual([
    ['Take ', ''],
    ['warm ', 'b bCs'],
    ['socks', 'b bCs i iCs'],
    [',', ''],
    ['|', ''],
    ['see ', ''],
    ['list', 'rStyle'],
    [' or ', ''],
    ['trap', ''],
    ...['Pack', 'Tent', '(green)', 'Go'].map((text) => [text, '']),
    ['Day', 'b bCs'],
    ['Place', 'b bCs'],
    ...['1', 'Pond', 'Hut'].map((text) => [text, '']),
  ]);
  const numbers = Array.from(document.matchAll(/<w:ilvl w:val="(\d)"\/><w:numId w:val="(\d)"/g), ([, ...found]) =>
    found.join(),
  );
  expect(numbers).toEqual(['0,2', '1,1', '0,3']);
  const beginnings = unzipped(file, 'word/numbering.xml').matchAll(/startOverride w:val="(\d)"/g);
  expect(Array.from(beginnings, ([, first]) => first)).toEqual(['1', '4']);
  expect(document.match(/<w:tc>/g)).toHaveLength(4);
});

test('Word is told on which side each paragraph stands, and which letters run from right to left', async () => {
  const paperId = await ann.createMap('Trip');
  const parentId = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip' });
  const add = (text: string, richNotes: string, y: number): Promise<string> =>
    ann.createBranch({ paperId, parentId, text, richNotes, relative: { x: 200, y } });
  await add(
    'PDF של התקציב',
    '<p>Zoom עם <b>New</b> York 10 בבוקר כרגיל</p><ul><li>Word</li></ul><p>קישור: https://example.org/spring</p>',
    0,
  );
  await add(
    'Words',
    '<p>שלום means peace, and is said by those who meet.</p><blockquote>שלום עליכם</blockquote><p>10<sup>6</sup></p><p>So</p>',
    90,
  );
  const file = await exportedFile((await ann.post('/api/v2/export/doc', { paperId })).body['exportJobId']);
  const document = unzipped(file, 'word/document.xml');
  const plain = (xml: string): string => xml.replaceAll(/<[^<>]*>/g, '');
  const onTheRight = Array.from(document.matchAll(/<w:p>.*?<\/w:p>/g), ([xml]) => xml).filter((xml) =>
    xml.includes('<w:bidi/>'),
  );
  expect(onTheRight.map(plain)).toEqual([
    'PDF של התקציב',
    'Zoom עם New York 10 בבוקר כרגיל',
    'Word',
    'קישור: https://example.org/spring',
    'שלום עליכם',
  ]);
  const runs = Array.from(document.matchAll(/<w:r>.*?<\/w:r>/g), ([xml]) => xml);
  const toTheLeft = runs.filter((xml) => xml.includes('<w:rtl/>')).map(plain);
  expect(toTheLeft).toEqual([' של התקציב', ' עם ', ' בבוקר כרגיל', 'קישור: ', 'שלום', 'שלום עליכם']);
});

test('powers and formulas are still told from numbers where only plain text has room', () => {
  const [paragraph] = notesParagraphs('<p>10<sup>-6</sup> of H<sub>2</sub>O, the 1<sup>st</sup></p>');
  expect(paragraph?.text).toBe('10⁻⁶ of H₂O, the 1st');
});

test('in capture mode a document holds no idea that is hidden from the one who asks', async () => {
  const [bob, cat] = [await service.signUp('bob'), await service.signUp('cat')];
  const paperId = await ann.createMap('Trip');
  for (const name of ['bob', 'cat']) await ann.invite('PAPER', paperId, name);
  const root = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip' });
  const parentId = await ann.createBranch({ paperId, parentId: root, text: 'Of Ann' });
  await bob.createBranch({ paperId, parentId, text: 'Of Bob' });
  const secret = await cat.createBranch({ paperId, parentId, text: 'Of Cat', description: 'Of Cat too' });
  await ann.update('PAPER', paperId, set('captureMode', true));
  const ideasFor = async (client: TestClient, request: Json = {}): Promise<string[]> => {
    const { exportJobId } = (await client.post('/api/v2/export/doc', { paperId, ...request })).body;
    const document = unzipped(await exportedFile(exportJobId, client), 'word/document.xml');
    return Array.from(document.matchAll(/Of (\w+)/g), ([, name = '']) => name).toSorted();
  };
  expect(await ideasFor(bob)).toEqual(['Ann', 'Bob']);
  expect(await ideasFor(bob, { items: [{ paperItemId: secret, level: 1 }] })).toEqual([]);
  expect(await ideasFor(ann)).toEqual(['Ann', 'Bob', 'Cat', 'Cat']);
});

async function upload(client: TestClient, content: Buffer<ArrayBuffer>, options: Json): Promise<string> {
  const { url, form } = (await client.post('/api/v2/upload-locations', { ...options, filesize: content.length })).body;
  const body = new FormData();
  body.append('file', new Blob([content]));
  expect((await fetch(String((form as Json)['url']), { method: 'POST', body })).status).toBe(204);
  return String(url);
}

test('a map leaves with the pictures of its branches and notes, and with none that others keep to themselves', async () => {
  const picture = (name: string, client = ann, isPublic = true): Promise<string> => {
    const content = Buffer.from(`\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x01\0\0\0\x02\0${name}`, 'latin1');
    return upload(client, content, { filename: 'a.png', contentType: 'image/png', public: isPublic });
  };
  const [lake, boat] = [await picture('of the lake'), await picture('of the boat')];
  const secret = await picture('of Bob', await service.signUp('bob'), false);
  const paperId = await ann.createMap('Trip');
  const richNotes = `<p>See <img src="${boat}"> and <img src="${secret}"></p>`;
  const coverImage = { largeUrl: lake, smallUrl: null };
  await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip', coverImage, richNotes });
  for (const format of ['doc', 'ppt']) {
    const file = await exportedFile((await ann.post(`/api/v2/export/${format}`, { paperId })).body['exportJobId']);
    expect(file.toString('latin1').match(/of (?:the lake|the boat|Bob)/g)).toEqual(['of the lake', 'of the boat']);
  }
});

test('a document has the pictures that office programs do not know in another form', { timeout: 60_000 }, async () => {
  service.close();
  service = await startTestService(undefined, [], findChromium());
  ann = await service.signUp('ann');
  const content = Buffer.from('UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA==', 'base64');
  const picture = (): Promise<string> =>
    upload(ann, content, { filename: 'a.webp', contentType: 'image/webp', public: true });
  const paperId = await ann.createMap('Trip');
  const richNotes = `<p><img src="${await picture()}"></p>`;
  const coverImage = { largeUrl: await picture(), smallUrl: null };
  await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip', coverImage, richNotes });
  const file = await exportedFile((await ann.post('/api/v2/export/doc', { paperId })).body['exportJobId']);
  expect(file.toString('latin1').match(/word\/media\/\w+\.\w+(?=\x89PNG)/g)).toEqual([
    'word/media/picture0.png',
    'word/media/picture1.png',
  ]);
});

test('a photo stands upright, however the camera was held', () => {
  const turnsOf = (noted: string): number | undefined => {
    const exif = Buffer.concat([Buffer.from('Exif\0\0'), bytesOf(noted)]);
    const path = join(service.uploads, 'photo.jpg');
    const size = bytesOf('ff c0 00 08 08 00 40 00 60');
    writeFileSync(path, Buffer.concat([bytesOf('ff d8 ff e1 00'), Buffer.from([exif.length + 2]), exif, size]));
    const id = randomUUID();
    return new Pictures(new Map([[id, path]])).find(`/files/${id}/photo.jpg`)?.turns;
  };
  const found = [1, 3, 6, 8].map((way) => [
    turnsOf(`4d 4d 00 2a 00 00 00 08 00 01 01 12 00 03 00 00 00 01 00 0${way}`),
    turnsOf(`49 49 2a 00 08 00 00 00 01 00 12 01 03 00 01 00 00 00 0${way} 00`),
  ]);
  expect(found).toEqual([0, 2, 1, 3].map((turns) => [turns, turns]));
});

test('what is written from right to left begins on the right, with the numbers and pictures below it', () => {
  const paragraphs = ['Lake', 'אגם', '12', 'البحيرة', '(Boat)'].map((text) => ({ text }));
  const document = unzipped(docx(paragraphs), 'word/document.xml');
  const sides = document.match(/<w:p>.*?<\/w:p>/g)?.map((xml) => xml.includes('<w:bidi/>'));
  expect(sides).toEqual([false, true, true, true, false]);
});

test('a heading stays with what is below it, and a row of headings alone may go over pages', () => {
  const paragraphs = [1, 2, 2, undefined, 2, 1].map((heading) => ({ text: '', ...(heading && { heading }) }));
  const document = unzipped(docx(paragraphs), 'word/document.xml');
  const isFree = document.match(/<w:p>.*?<\/w:p>/g)?.map((xml) => xml.includes('<w:keepNext w:val="0"/>'));
  expect(isFree).toEqual([false, true, false, false, true, false]);
});

test('a name that no slide has room for is cut, and stands in full in the notes', () => {
  const long = 'Who comes along? '.repeat(60).trim();
  const [, chapter, ...others] = slidesOf([
    { heading: 0, text: 'Trip' },
    { heading: 1, text: long },
    { heading: 2, text: long },
  ]);
  expect([others, chapter?.notes, chapter?.title.length, chapter?.lines[0]?.text.length]).toEqual([
    [],
    [long, long],
    300,
    300,
  ]);
});

function unzipped(file: Buffer, name: string): string {
  const start = file.indexOf(name) - 30;
  const content = start + 30 + file.readUInt16LE(start + 26) + file.readUInt16LE(start + 28);
  return inflateRawSync(file.subarray(content, content + file.readUInt32LE(start + 18))).toString();
}

test(
  'an uploaded page is printed and pictured by the browser of this machine, without its scripts',
  { timeout: 150_000 },
  async () => {
    service.close();
    service = await startTestService(undefined, [], findChromium());
    ann = await service.signUp('ann');
    const html =
      '<h1>Report</h1><p style="break-before: page">Figures</p><script>document.body.innerHTML = "x".repeat(1e5)</script>';
    const url = await upload(ann, Buffer.from(html), { filename: 'page.html', contentType: 'text/html' });
    const request = { file: { url, name: 'page.html' }, pdfFileName: 'Report.pdf', format: 'A4', showMargin: true };
    const bob = await service.signUp('bob');
    expect((await bob.post('/api/v2/export/pdf', request)).status).toBe(404);
    const file = await exportedFile((await ann.post('/api/v2/export/pdf', request)).body['exportJobId']);
    expect([file.subarray(0, 5).toString(), file.toString('latin1').match(/\/Type \/Page\b/g)]).toEqual([
      '%PDF-',
      ['/Type /Page', '/Type /Page'],
    ]);
    const pictured = { file: request.file, type: 'png', dimensions: { width: 300, height: 200 } };
    const picture = await exportedFile((await ann.post('/api/v2/export/image', pictured)).body['exportJobId']);
    expect([picture.toString('latin1', 1, 4), picture.readUInt32BE(16), picture.readUInt32BE(20)]).toEqual([
      'PNG',
      300,
      200,
    ]);
  },
);

test('a presentation with too many slides for one file is refused before it is drawn up', async () => {
  const content = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x01\0\0\0\x02\0', 'latin1');
  const url = await upload(ann, content, { filename: 'a.png', contentType: 'image/png', public: true });
  const paperId = await ann.createMap('Trip');
  const richNotes = `<img src="${url}">`.repeat(mostSlides / 2 + 1);
  const parentId = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip', richNotes });
  await ann.createBranch({ paperId, parentId, text: 'Lake', richNotes });
  const { exportJobId } = (await ann.post('/api/v2/export/ppt', { paperId })).body;
  expect((await finishedItem(exportJobId))['error']).toEqual({ code: 'TOO_LARGE' });
});

test('the browser works in a temporary folder with a long path, and leaves nothing there', async () => {
  const folder = join(service.uploads, 'x'.repeat(100));
  mkdirSync(folder);
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { signal } = new AbortController();
  expect(await withPage(findChromium() ?? '', {}, signal, (page) => page.evaluate('6 * 7'))).toBe(42);
  expect(readdirSync(folder)).toEqual([]);
});

test('without a browser a picture ends as a failed job, and that of a stranger is refused', async () => {
  const request = { entityType: 'PAPER', entityId: await ann.createMap('Trip'), format: 'PNG' };
  expect((await (await service.signUp('bob')).post('/api/v2/export/renderer', request)).status).toBe(403);
  expect((await ann.post('/api/v2/export/renderer', request)).status).toBe(200);
  expect(await jobItems()).toMatchObject([{ status: 'COMPLETED', error: {}, data: { filename: 'Trip.png' } }]);
});

test('the renderer reads one private board, changes nothing, and reads nothing afterwards', async () => {
  const [drawn, other] = [await ann.createMap('Drawn'), await ann.createMap('Other')];
  const open = await ann.create('PAPER', { name: 'Open', visibility: 'PUBLIC' });
  const [branch, hidden] = [await ann.createBranch({ paperId: drawn }), await ann.createBranch({ paperId: other })];
  const eve = { _id: randomUUID(), userId: null, email: 'eve@example.org', fullname: 'Eve Adams' };
  await ann.send('ADD_PAPER_MEMBERS', { paperId: drawn, members: [{ ...eve, permissionGroup: 'DEFAULT' }] });
  const { core } = service;
  const call = { core, session: { userId: ann.userId }, push: service.service.push };
  const board = held('PAPER', core.work(call.session).require('PAPER', drawn));
  const renderer = new TestClient(service.url);
  await asRenderer(call, new Accounts(core), board, async (token) => {
    renderer.token = token;
    await renderer.register();
    const { paperItems, users } = (await renderer.entity('papers', drawn)).body;
    expect(paperItems).toMatchObject([{ _id: branch }]);
    expect(list(users).map(({ fullname }) => fullname)).toContain('Eve Adams');
    const refused = [
      await renderer.entity('papers', other),
      await renderer.entity('papers', open),
      await renderer.entity('paper-items', hidden),
      await renderer.post('/api/v2/export/doc', { paperId: drawn }),
    ];
    expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403]);
    const start = await renderer.init({ paperIds: [other] });
    expect(JSON.stringify(start)).not.toContain(other);
    expect(start).toMatchObject({ user: { rendersFor: ann.userId } });
    expect(await renderer.update('PAPER_ITEM', branch, set('text', 'Mine'))).toMatchObject({ status: 403 });
  });
  expect((await renderer.entity('papers', drawn)).status).toBe(401);
});

test('a public board that goes to the archive meanwhile stays with the renderer', async () => {
  const paperId = await ann.create('PAPER', { name: 'Open', visibility: 'PUBLIC' });
  const { core } = service;
  const call = { core, session: { userId: ann.userId }, push: service.service.push };
  const renderer = new TestClient(service.url);
  await asRenderer(call, new Accounts(core), held('PAPER', core.work(ann).require('PAPER', paperId)), async (token) => {
    renderer.token = token;
    await renderer.register();
    await ann.update('PAPER', paperId, set('archived', true));
    expect((await renderer.news()).map(({ type }) => type)).not.toContain('DELETE_ENTITY');
  });
});

test('the renderer sees the tasks on the map that its person sees, and no others', async () => {
  const bob = await service.signUp('bob');
  const [shared, hidden] = [await ann.createBoard('Shared'), await ann.createBoard('Hidden')];
  await ann.invite('PROJECT', shared, 'bob');
  const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'Group', projectId: shared });
  const tasks = {
    shown: await ann.createTask({ name: 'Shown', projectId: shared, groupId }),
    secret: await ann.createTask({ name: 'Secret', projectId: hidden }),
    elsewhere: await ann.createTask({ name: 'Elsewhere', projectId: shared }),
  };
  const paperId = await bob.createMap('Trip');
  const linkedEntities = [tasks.shown, tasks.secret].map((entityId) => ({ entityId, entityType: 'TASK' }));
  await bob.createBranch({ paperId, linkedEntities });
  const { core } = service;
  const call = { core, session: { userId: bob.userId }, push: service.service.push };
  const renderer = new TestClient(service.url);
  await asRenderer(call, new Accounts(core), held('PAPER', core.work(bob).require('PAPER', paperId)), async (token) => {
    renderer.token = token;
    await renderer.register();
    const { body } = await renderer.post('/api/v2/tasks/by-ids', { taskIds: Object.values(tasks) });
    // Without its category and its board a task is shown nowhere.
    expect(body).toMatchObject({ tasks: [{ name: 'Shown' }], groups: [{ _id: groupId }], projects: [{ _id: shared }] });
    expect(JSON.stringify(body)).not.toContain('Shared');
    expect((await renderer.entity('projects', shared)).status).toBe(403);
  });
});

test('a picture of a whiteboard gives the names of those linked boards that its author may see', async () => {
  const bob = await service.signUp('bob');
  const projectBoardId = await ann.create('PROJECT_BOARD', { name: 'Wall', visibility: 'PRIVATE' });
  const [own, secret] = [await ann.createMap('Own'), await bob.createMap('Secret')];
  for (const referencedEntityId of [own, secret, null]) {
    await ann.create('PROJECT_BOARD_ITEM', { projectBoardId, type: 'paper', referencedEntityId });
  }
  expect(linkedNames(service.core.work({ userId: ann.userId }), projectBoardId)).toEqual({ [own]: 'Own' });
});

test('chosen elements of a whiteboard become a task board or a map, in reading order and with what they hold', async () => {
  const projectBoardId = await ann.create('PROJECT_BOARD', { name: 'Wall', visibility: 'PRIVATE' });
  const element = (plainText: string, x: number, y: number, more: Json = {}): Promise<string> =>
    ann.create('PROJECT_BOARD_ITEM', { projectBoardId, type: 'note', plainText, position: { x, y }, ...more });
  const section = await element('Ideas', 0, 500, { type: 'section' });
  await element('Right <b>', 300, 10, { parentId: section });
  // Of a comment that is deleted.
  const attachments = [{ _id: 'a', type: 'LINK', filename: 'Old', url: 'https://example.org' }];
  const left = await element('Left', 20, 30, { parentId: section, attachments });
  const [loose, empty] = [await element('Loose', 0, 0), await element('', 300, 0)];
  await element('Not chosen', 600, 0);
  const request = { projectBoardId, projectBoardItemIds: [section, left, loose, empty], name: 'Plan' };
  const opened: string[] = [];
  const replica = await Replica.of(ann, { projectIds: opened, paperIds: opened });
  const convert = async (entityType: string, word: string): Promise<Json> => {
    const { exportJobId } = (await ann.post('/api/v2/export/project-board', { ...request, entityType })).body;
    const { entityId } = (await finishedItem(exportJobId))['result'] as Json;
    opened.push(String(entityId));
    return (await ann.entity(word, String(entityId))).body;
  };

  const board = await convert('PROJECT', 'projects');
  const [group] = list(board['groups']);
  const tasks = list(board['tasks']).toSorted(
    (a, b) => Number(a['projectListPosition']) - Number(b['projectListPosition']),
  );
  expect(board).toMatchObject({ project: { name: 'Plan', visibility: 'PRIVATE' }, groups: [{ name: 'Ideas' }] });
  expect(tasks.map(({ name, groupId }) => [name, groupId])).toEqual([
    ['Loose', null],
    ['Left', group?.['_id']],
    ['Right <b>', group?.['_id']],
  ]);
  expect(tasks.flatMap((task) => task['attachments'])).toEqual([]);

  const items = list((await convert('PAPER', 'papers'))['paperItems']);
  const parents = items.map(({ text, parentId }) => [text, items.find(({ _id }) => _id === parentId)?.['text']]);
  expect(Object.fromEntries(parents)).toEqual({
    Plan: undefined,
    Loose: 'Plan',
    Ideas: 'Plan',
    Left: 'Ideas',
    'Right &lt;b&gt;': 'Ideas',
  });

  await replica.catchUp();
  expect(await replica.differences()).toEqual([]);

  const nothing = { ...request, entityType: 'PAPER', projectBoardItemIds: [empty] };
  expect((await ann.post('/api/v2/export/project-board', nothing)).status).toBe(422);
  expect((await (await service.signUp('bob')).post('/api/v2/export/project-board', nothing)).status).toBe(403);
});

test.for([
  ['GET', '/api/v2/unsplash/search?searchTerm=x', 403, { error: expect.any(String) }],
  ['GET', '/api/v2/import/tavorell-cloud/mindmaps', 422, { error: { reasonCode: 'LOGIN_REQUIRED' } }],
  ['POST', '/evernote/check-evernote-mapping/x', 422, { error: { service: 'EVERNOTE' } }],
  ['GET', '/google/get-google-contacts', 200, { contacts: [] }],
  ['POST', '/api/v2/zoom-meetings', 501, { error: { code: 'NOT_AVAILABLE' } }],
  ['POST', '/auth/native/google/login', 501, { error: { code: 'UNKNOWN_ERROR' } }],
] as const)('%s %s, which needs an outside service, is answered with %i', async ([method, path, status, body]) => {
  expect(await (method === 'GET' ? ann.get(path) : ann.post(path, {}))).toMatchObject({ status, body });
});

test('what one writes to make an export endless ends in a small file', async () => {
  const tags = Array.from({ length: 20_000 }, (_, index) => (index % 2 ? '<b>' : '<i>'));
  const [run] = notesParagraphs(`${tags.join('x')}<${'a'.repeat(100_000)}`)[0]?.runs?.slice(-1) ?? [];
  expect(run).toMatchObject({ isBold: true, isItalic: true });
  const rows = `${'<tr><td>1</td></tr>'.repeat(3000)}<tr>${'<td>2</td>'.repeat(3000)}</tr>`;
  expect(docx(notesParagraphs(`<table>${rows}</table>`)).length).toBeLessThan(100_000);

  const projectId = await ann.createBoard('Garden');
  const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'x'.repeat(100_000), projectId });
  const tasks = Array.from({ length: 100 }, () =>
    ann.message('CREATE_ENTITY', {
      type: 'TASK',
      attributes: { ...taskDefaults(), _id: randomUUID(), name: 'Dig', projectId, groupId },
      version: 1,
    }),
  );
  expect(await ann.sync(...tasks)).toBe(204);
  const file = await exportedFile((await ann.post('/api/v2/export/csv', { projectId })).body['exportJobId']);
  expect(String(file).split('\r\n')).toHaveLength(102);
  expect(file.length).toBeLessThan(200_000);
});

test('a table has its categories in the order of the board, and of a milestone only the due date', async () => {
  const projectId = await ann.createBoard('Garden');
  const category = (name: string, listPosition: number | null, parentId: string | null = null): Promise<string> =>
    ann.create('GROUP', { ...groupDefaults(), name, projectId, listPosition, parentId });
  const later = await category('A later one', 2048);
  const first = await category('Zucchini', 1024);
  const below = [await category('water', 1, first), await category('Seeds', 2, first)];
  const day = (text: string) => ({ date: `2026-${text}T00:00:00.000Z`, hasTime: false });
  const dates = { startAt: day('03-09'), dueAt: day('03-10') };
  await ann.createTask({ name: 'None', projectId, ...dates, milestone: true });
  for (const groupId of [later, ...below, first]) await ann.createTask({ name: 'Dig', projectId, groupId, ...dates });
  const file = await exportedFile((await ann.post('/api/v2/export/csv', { projectId })).body['exportJobId']);
  const rows = String(file).trim().split('\r\n').slice(1);
  expect(rows.map((row) => row.split(',').filter((_, at) => [0, 6, 7].includes(at)))).toEqual([
    ['Zucchini', '2026-03-09', '2026-03-10'],
    ['Zucchini / Seeds', '2026-03-09', '2026-03-10'],
    ['Zucchini / water', '2026-03-09', '2026-03-10'],
    ['A later one', '2026-03-09', '2026-03-10'],
    ['', '', '2026-03-10'],
  ]);
});

test('a table has the tasks of the archive behind the others, if they are asked for', async () => {
  const projectId = await ann.createBoard('Board');
  const old = await ann.createTask({ name: 'Old', projectId });
  await ann.createTask({ name: 'New', projectId });
  await ann.update('TASK', old, set('status', 'ARCHIVED'));
  const names = async (includeArchivedTasks: boolean): Promise<(string | undefined)[]> => {
    const { exportJobId } = (await ann.post('/api/v2/export/csv', { projectId, includeArchivedTasks })).body;
    const rows = String(await exportedFile(exportJobId))
      .trim()
      .split('\r\n')
      .slice(1);
    return rows.map((row) => row.split(',')[1]);
  };
  expect([await names(false), await names(true)]).toEqual([['New'], ['New', 'Old']]);
});

test('a task that was stored without what is empty is exported like any other', async () => {
  const projectId = await ann.createBoard('Garden');
  const id = await ann.createTask({ name: 'Dig', projectId });
  const { storage } = service.core;
  const text = JSON.stringify({ _id: id, version: 1, name: 'Dig', projectId });
  storage.writeEntity({ id, kind: 'TASK', text }, { isNew: false, added: [], removed: [] });
  const file = await exportedFile((await ann.post('/api/v2/export/csv', { projectId })).body['exportJobId']);
  expect(String(file)).toContain('Dig,,No Status,0%,,,,Normal,Normal,');
});

test('nobody has more than twenty exports under way', async () => {
  const projectId = await ann.createBoard('Garden');
  service.core.change(ann, (work) => {
    const job = { createdBy: ann.userId, type: 'CSV_FILE', status: 'IN_PROGRESS', items: [] } as const;
    for (let count = 0; count < 20; count++) work.create('EXPORT_JOB', { ...job, items: [] });
  });
  expect(await ann.post('/api/v2/export/csv', { projectId })).toMatchObject({ status: 429 });
});

test('files are drawn up in a thread beside the service, which ends when it is told to', async () => {
  await build(['service']);
  const program = join(root, 'dist/service/exporter.js');
  const projectId = await ann.createBoard('Garden');
  await ann.createTask({ name: 'Dig', projectId });
  const options = { projectId, includeSubtasks: false, includeArchivedTasks: false, removeNotesNewlines: false };
  const source = boardSource(service.core.work(ann), options);
  const never = new AbortController().signal;
  const file = await drawUp(program, 'csv', source, never);
  expect(Buffer.from(file).toString()).toBe(String(await drawUp(undefined, 'csv', source, never)));

  const path = join(service.uploads, 'page.html');
  writeFileSync(path, '<h1>Report</h1>');
  const page = { browser: findChromium() ?? '', servicePort: 1, path, layout: { format: 'png' as const } };
  await expect(drawUp(program, 'picture', page, AbortSignal.timeout(200))).rejects.toThrow('aborted');
});

test('a time limit holds, also when memory was tidied up meanwhile', async () => {
  setFlagsFromString('--expose-gc');
  const tidyUp = runInNewContext('gc') as () => void;
  const ended = within(100, new AbortController().signal, async (signal) => {
    tidyUp();
    await once(signal, 'abort');
    return 'ended';
  });
  expect(await ended).toBe('ended');
});
