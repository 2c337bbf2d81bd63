import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, rmSync } from 'node:fs';
import { get, type IncomingMessage, request as send } from 'node:http';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { dayMs } from '../../shared/days';
import { StorageFault } from '../core/storage';
import { ann, bob, service } from '../test_people';
import { type Json, set, type TestClient } from '../test_service';
import { uploadByteLimit } from './file_store';

interface Location {
  url: string;
  form: { url: string };
}

type Content = string | Uint8Array<ArrayBuffer>;

const locate = async (content: Content, options: Json = {}): Promise<Location> => {
  const request = {
    filename: 'a "b".txt',
    filesize: Buffer.byteLength(content),
    contentType: 'text/plain',
    ...options,
  };
  return (await ann.post('/api/v2/upload-locations', request)).body as unknown as Location;
};

async function post(form: Location['form'], content: Content): Promise<number> {
  const body = new FormData();
  body.append('file', new Blob([content]), 'other.html');
  return (await fetch(form.url, { method: 'POST', body })).status;
}

async function upload(content: Content, options: Json = {}): Promise<string> {
  const { url, form } = await locate(content, options);
  expect(await post(form, content)).toBe(204);
  return url;
}

/** Stored addresses name no port; the window leads them to the service. */
const read = (address: string): Promise<Response> => {
  const { pathname, search } = new URL(address);
  return fetch(service.url + pathname + search);
};

test('a stored picture without a small copy is its own thumbnail', async () => {
  const url = await upload('hello');
  const attachments = [
    { _id: 'picture', filename: 'a.png', url, thumbnailUrl: null, type: 'UPLOAD' },
    { _id: 'text', filename: 'a.txt', url, thumbnailUrl: null, type: 'UPLOAD' },
    { _id: 'link', filename: 'a.png', url: 'https://example.org/a.png', thumbnailUrl: null, type: 'LINK' },
  ];
  const taskId = await ann.createTask({ name: 'Look', attachments });
  const { body } = await ann.get(`/api/v2/tasks/thumbnail-urls?taskIds[]=${taskId}`);
  expect(body[taskId]).toEqual({ picture: expect.any(String) });
});

test('a file is read by those who see what it is attached to, for some minutes', async () => {
  const url = await upload('hello');
  expect((await read(url)).status).toBe(404);
  const attachment = { _id: randomUUID(), filename: 'a.txt', url, thumbnailUrl: url, mediumUrl: url };
  const taskId = await ann.createTask({ name: 'Read', attachments: [attachment] });
  const path = `/api/v2/tasks/${taskId}/attachments/${attachment._id}/url`;
  expect((await bob.get(path)).status).toBe(403);
  const { body } = await ann.get(path);
  const answer = await read(String(body['url']));
  expect([answer.status, await answer.text(), answer.headers.get('content-disposition')]).toEqual([
    200,
    'hello',
    `attachment; filename*=UTF-8''a%20%22b%22.txt`,
  ]);
  expect((await read(String(body['url']).replace(/until=\d/, 'until=9'))).status).toBe(404);

  const thumbnails = `/api/v2/tasks/thumbnail-urls?taskIds[]=${taskId}`;
  const small = ((await ann.get(thumbnails)).body[taskId] as Json)[attachment._id];
  expect((await read(String(small))).status).toBe(200);
  expect((await ann.get(`${thumbnails}&extraSizes[]=mediumUrl`)).body).toMatchObject({
    [taskId]: { [attachment._id]: { thumbnailUrl: expect.any(String), mediumUrl: expect.any(String) } },
  });
  expect((await bob.get(thumbnails)).body).toEqual({});

  const copy = { attachmentId: attachment._id, entityId: taskId, entityType: 'TASK', isCoverImage: true };
  const { newUrl } = (await ann.post('/api/v2/attachments/duplicate', copy)).body;
  expect([newUrl === url, await (await read(String(newUrl))).text()]).toEqual([false, 'hello']);
  expect((await bob.post('/api/v2/attachments/duplicate', copy)).status).toBe(403);
  const closed = await ann.post('/api/v2/attachments/duplicate', { ...copy, isCoverImage: false });
  expect((await read(String(closed.body['newUrl']))).status).toBe(404);

  const { form } = await locate('late');
  vi.setSystemTime(Date.now() + dayMs);
  onTestFinished(() => void vi.useRealTimers());
  expect([(await read(String(body['url']))).status, await post(form, 'late')]).toEqual([404, 404]);
});

test('a picture is handed out to those who see what it is attached to, and to nobody else', async () => {
  const attachment = { _id: randomUUID(), filename: 'a.txt', url: await upload('hello'), thumbnailUrl: null };
  const entityId = await ann.createTask({ name: 'Look', attachments: [attachment] });
  const image = async ({ token }: TestClient): Promise<[number, string]> => {
    const query = new URLSearchParams({ entityType: 'TASK', entityId, id: attachment._id });
    const answer = await fetch(`${service.url}/api/v2/images?${query.toString()}`, {
      headers: { 'X-Auth-Token': token },
    });
    return [answer.status, await answer.text()];
  };
  expect(await image(ann)).toEqual([200, 'hello']);
  expect(await image(bob)).toEqual([403, expect.not.stringContaining('hello')]);
});

test('public pictures open by their address alone, and only harmless ones in the page', async () => {
  const picture = await read(await upload('png', { public: true, contentType: 'image/png' }));
  expect(picture.headers.get('content-disposition')).toMatch(/^inline/);
  const drawing = await upload('<svg/>', { public: true, contentType: 'image/svg+xml' });
  const look = async (accept: string): Promise<unknown> => {
    const { headers } = await fetch(service.url + new URL(drawing).pathname, { headers: { accept } });
    expect(headers.get('content-security-policy')).toMatch(/^default-src 'none';.* sandbox$/);
    expect([headers.get('x-content-type-options'), headers.get('vary')]).toEqual(['nosniff', 'Origin, Accept']);
    return [headers.get('content-type'), headers.get('content-disposition')?.split(';')[0]];
  };
  expect(await look('image/svg+xml,image/*,*/*;q=0.8')).toEqual(['application/octet-stream', 'attachment']);
  expect(await look('text/html,application/xhtml+xml,*/*;q=0.8')).toEqual(['image/svg+xml', 'inline']);
});

test('in a page a drawing is shown by its copy', async () => {
  const [url, mediumUrl] = [await upload('<svg/>', { contentType: 'image/svg+xml' }), await upload('png')];
  const photo = { _id: randomUUID(), filename: 'a.png', url: await upload('photo'), mediumUrl, thumbnailUrl: null };
  const drawing = { ...photo, _id: randomUUID(), filename: 'a.svg', url };
  const taskId = await ann.createTask({ name: 'Look', attachments: [photo, drawing] });
  const contentOf = async ({ _id }: Json, query = ''): Promise<string> => {
    const { body } = await ann.get(`/api/v2/tasks/${taskId}/attachments/${String(_id)}/url${query}`);
    return (await read(String(body['url']))).text();
  };
  const shown = '?extraSizes[]=mediumUrl&extraSizes[]=thumbnailUrl';
  expect([await contentOf(drawing), await contentOf(drawing, shown)]).toEqual(['<svg/>', 'png']);
  expect(await contentOf(photo, shown)).toBe('photo');
});

/** The head of a picture with this many points along each side. */
const heads: [string, (side: number) => number[]][] = [
  [
    'png',
    (side) => [
      ...Buffer.from('\x89PNG\r\n\x1a\n....IHDR', 'latin1'),
      0,
      0,
      side >> 8,
      side & 255,
      0,
      0,
      side >> 8,
      side & 255,
    ],
  ],
  ['gif', (side) => [...Buffer.from('GIF89a'), side & 255, side >> 8, side & 255, side >> 8]],
  [
    'jpeg',
    (side) => [
      0xff,
      0xd8,
      0xff,
      0xe1,
      0,
      4,
      0xff,
      0xc0,
      0xff,
      0xff,
      0xc2,
      0,
      17,
      8,
      side >> 8,
      side & 255,
      side >> 8,
      side & 255,
    ],
  ],
  [
    'webp',
    (side) => [
      ...Buffer.from('RIFF....WEBPVP8X........'),
      (side - 1) & 255,
      (side - 1) >> 8,
      0,
      (side - 1) & 255,
      (side - 1) >> 8,
      0,
    ],
  ],
];

test.for(heads)(
  'a %s of more points than a browser can hold is a file to save, and no picture',
  async ([type, head]) => {
    const look = async (side: number, mode: string): Promise<unknown[]> => {
      const content = new Uint8Array([...head(side), ...Array<number>(20).fill(0)]);
      const url = await upload(content, { public: true, contentType: `image/${type}` });
      const request = get(service.url + new URL(url).pathname, { headers: { 'Sec-Fetch-Mode': mode } });
      const [answer] = (await once(request, 'response')) as [IncomingMessage];
      answer.resume();
      return [answer.statusCode, answer.headers['content-type']];
    };
    expect(await look(14_000, 'no-cors')).toEqual([200, `image/${type}`]);
    expect((await look(15_000, 'no-cors'))[0]).toBe(415);
    expect(await look(15_000, 'navigate')).toEqual([200, 'application/octet-stream']);
  },
);

test('copies of a file take no room', async () => {
  const url = await upload('hello');
  const attachment = { _id: randomUUID(), filename: 'a.txt', url, thumbnailUrl: null, type: 'UPLOAD' };
  const entityId = await ann.createTask({ name: 'Copy', attachments: [attachment] });
  const request = { attachmentId: attachment._id, entityId, entityType: 'TASK', isCoverImage: true };
  const before = readdirSync(service.uploads, { recursive: true }).length;
  const { newUrl } = (await ann.post('/api/v2/attachments/duplicate', request)).body;
  const cover = { largeUrl: newUrl, smallUrl: null };
  expect(await ann.update('TASK', entityId, set('coverImage', cover), set('attachments', []))).toMatchObject({
    status: 200,
  });
  const second = (await ann.post('/api/v2/attachments/duplicate', { ...request, attachmentId: '' })).body['newUrl'];
  expect(await (await read(String(second))).text()).toBe('hello');
  expect(readdirSync(service.uploads, { recursive: true })).toHaveLength(before);
});

test('a long name may end in the middle of a character', async () => {
  const url = await upload('png', { public: true, filename: `${'a'.repeat(254)}😀.png` });
  expect((await read(url)).status).toBe(200);
});

test('a file that is sent again while its first post hangs, or has lost its answer, is stored once', async () => {
  const { url, form } = await locate('hello', { public: true });
  const before = readdirSync(service.uploads, { recursive: true }).length;
  const first = send(form.url, { method: 'POST', headers: { 'Content-Type': 'multipart/form-data; boundary=x' } });
  first.write('--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\nhe');
  const unfinished = (): string[] => readdirSync(join(service.uploads, 'unfinished'));
  await vi.waitFor(() => expect(unfinished()).toHaveLength(1));
  expect([await post(form, 'hello'), await post(form, 'hello')]).toEqual([204, 204]);
  first.end('llo\r\n--x--\r\n');
  const [answer] = (await once(first, 'response')) as [IncomingMessage];
  expect([answer.statusCode, await (await read(url)).text(), unfinished()]).toEqual([204, 'hello', []]);
  // The file, perhaps in a new folder.
  expect(readdirSync(service.uploads, { recursive: true }).length - before).toBeLessThan(3);
});

test('nothing stays of a file that is given up, unless it is attached to something', async () => {
  const files = (): string[] =>
    readdirSync(service.uploads, { recursive: true })
      .map(String)
      .filter((path) => path.length > 36);
  const before = files();
  const [unwanted, wanted] = [await locate('hello'), await locate('hello')];
  for (const { form } of [unwanted, wanted]) expect(await post(form, 'hello')).toBe(204);
  await ann.createTask({ name: 'Read', attachments: [{ _id: randomUUID(), filename: 'a.txt', url: wanted.url }] });
  for (const { form } of [unwanted, wanted]) {
    expect((await fetch(`${form.url}/discard`, { method: 'POST' })).status).toBe(204);
    expect(await post(form, 'hello')).toBe(404);
  }
  expect(files()).toHaveLength(before.length + 1);
});

test('a place for a file takes only the size that was asked for', async () => {
  for (const content of ['1234', '123456']) expect(await post((await locate('12345')).form, content)).toBe(422);
  const large = await ann.post('/api/v2/upload-locations', {
    filename: 'x',
    filesize: uploadByteLimit + 1,
    contentType: '',
  });
  expect(large).toEqual({ status: 400, body: { error: { code: 'FILESIZE_TOO_LARGE', uploadByteLimit } } });
  const { form: other } = await locate('12345');
  expect((await fetch(other.url, { method: 'POST', body: 'no form' })).status).toBe(422);
  expect((await fetch(`${service.url}/api/files/..%2f..%2fservice.db/x`)).status).toBe(404);
});

test('a disk that takes nothing fails the upload at once and nothing else', async () => {
  const { form } = await locate('12345');
  rmSync(join(service.uploads, 'unfinished'), { recursive: true });
  expect(await post(form, '12345')).toBe(500);
  expect((await ann.get('/api/v2/status')).status).toBe(200);
  // As the database library puts it.
  const write = vi.spyOn(service.core.storage, 'writeRecord').mockImplementation(() => {
    throw new StorageFault('disk I/O error');
  });
  const request = { filename: 'a.txt', filesize: 5, contentType: '' };
  const { body } = await ann.post('/api/v2/upload-locations', request);
  write.mockRestore();
  expect(body).toEqual({ error: { code: 'DISK_FULL' } });
});
