import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { MemoryStore } from '../../collection/memory_store';
import type { Task } from '../../model/task';
import type { ApiResult, Done } from '../service_types';
import { UploadAttachments, type UploadCallback, type UploadOptions, type UploadStore } from './attachments';
import { DuplicateTarget } from './duplicate_target';
import { endUploads, hasFilesOnTheWay } from './on_the_way';
import { createFileForExtraSize } from './picture_copy';
import { uploadFile, uploadPublicPicture } from './stored_file';
import { UploadTaskAttachments } from './task_attachments';
import { uploadFileToS3 } from './util';

/** The storage keeps a file when the test lets it. */
class Storage {
  static readonly posts: Storage[] = [];
  readonly upload = new EventTarget();
  status = 0;
  file: File | undefined;
  #end = (): void => undefined;

  open(): void {}
  addEventListener(_event: string, run: () => void): void {
    this.#end = run;
  }
  send(body: FormData): void {
    const file = body.get('file');
    if (file instanceof File) this.file = file;
    Storage.posts.push(this);
  }
  finish(status = 204): void {
    this.status = status;
    this.#end();
  }
  abort(): void {
    this.finish(0);
  }
}

type Answer = (request: { filename: string }) => ApiResult<{ url: string; form: { url: string } }>;
let answer: Answer;
let store: MemoryStore & UploadStore;
let task: Task;
const alertError = vi.fn<(message: string) => void>();

beforeEach(() => {
  Storage.posts.length = 0;
  vi.stubGlobal('XMLHttpRequest', Storage);
  alertError.mockReset();
  vi.spyOn(Alert, 'error').mockImplementation(alertError);
  vi.spyOn(console, 'error').mockReturnValue();
  answer = ({ filename }) => ({ status: 200, body: { url: `stored/${filename}`, form: { url: 'storage' } } });
  const api = {
    getUploadLocation: (request: { filename: string }, done: Done<never>) => done(answer(request) as ApiResult<never>),
    duplicateAttachment: (_request: object, done: Done<never>) =>
      done({ status: 200, body: { newUrl: 'copy' } } as unknown as ApiResult<never>),
  };
  store = Object.assign(new MemoryStore({ _id: 'ann' }), {
    getAPI: () => api as unknown as ReturnType<UploadStore['getAPI']>,
  });
  const project = store.put('PROJECT', { _id: 'p' });
  task = store.put('TASK', { projectId: project.id });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const text = (name: string): File => new File(['text'], name, { type: 'text/plain' });

async function picture(width: number, height: number, name: string, type = 'image/jpeg'): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width, height);
  return new File([await canvas.convertToBlob({ type })], name, { type });
}

const start = (uploader: UploadAttachments, options: UploadOptions): ReturnType<typeof vi.fn<UploadCallback>> => {
  const callback = vi.fn<UploadCallback>();
  uploader.upload(options, callback);
  return callback;
};
const posted = (count: number): Promise<void> =>
  vi.waitFor(() => expect(Storage.posts).toHaveLength(count), { interval: 5 });

it('adds files chosen together in one edit, with one comment that names them', async () => {
  const uploader = new UploadTaskAttachments({ entityManager: store, entity: task, showProgress: () => undefined });
  const first = start(uploader, { file: text('a.txt'), generateThumbnail: true });
  const second = start(uploader, { file: text('b.txt') });
  await posted(2);
  Storage.posts[1]?.finish();
  await vi.waitFor(() => expect(second).toHaveBeenCalled());
  expect(task.get('attachments')).toEqual([]);
  Storage.posts[0]?.upload.dispatchEvent(
    new ProgressEvent('progress', { lengthComputable: true, loaded: 1, total: 4 }),
  );
  expect([...uploader.getUploadsInProgress().values()].map(({ progress }) => progress)).toEqual([25, 0]);
  Storage.posts[0]?.finish();
  await vi.waitFor(() => expect(first).toHaveBeenCalled());

  const [a, b] = task.get('attachments');
  expect(a).toMatchObject({
    filename: 'a.txt',
    url: 'stored/a.txt',
    thumbnailUrl: null,
    type: 'UPLOAD',
    addedBy: 'ann',
  });
  expect(first.mock.calls[0]?.[1]?._id).toBe(a?._id);
  expect(task.get('comments')).toMatchObject([{ attachments: [{ attachmentId: a?._id }, { attachmentId: b?._id }] }]);
  expect(store.updates.filter(({ entity }) => entity === task)).toHaveLength(1);
  expect(uploader.getUploadsInProgress().size).toBe(0);
});

it('drops only the file that fails, also when it is the last one', async () => {
  const uploader = new UploadAttachments({ entityManager: store, entity: task, showProgress: () => undefined });
  const kept = start(uploader, { file: text('kept.txt') });
  const lost = start(uploader, { file: text('lost.txt') });
  await posted(2);
  Storage.posts[0]?.finish();
  await vi.waitFor(() => expect(kept).toHaveBeenCalled());
  Storage.posts[1]?.finish(200);
  await vi.waitFor(() => expect(lost.mock.calls[0]?.[0]?.message).toBe('Failed to upload file'));
  expect(task.get('attachments').map(({ filename }) => filename)).toEqual(['kept.txt']);
  expect(alertError).toHaveBeenCalledOnce();
});

it('tells a connection that broke from an error of the service', async () => {
  const uploader = new UploadAttachments({ entityManager: store, showProgress: () => undefined });
  start(uploader, { file: text('a.txt') });
  // After the first break it is sent again.
  for (const index of [0, 1]) {
    await posted(index + 1);
    expect(alertError).not.toHaveBeenCalled();
    Storage.posts[index]?.finish(0);
  }
  await vi.waitFor(() => expect(alertError).toHaveBeenCalledTimes(1));
  start(uploader, { file: text('a.txt') });
  await posted(3);
  Storage.posts[2]?.finish(500);
  await vi.waitFor(() => expect(alertError).toHaveBeenCalledTimes(2));
  answer = () => ({ status: 0 });
  start(uploader, { file: text('a.txt') });
  await vi.waitFor(() => expect(alertError).toHaveBeenCalledTimes(3));
  answer = () => ({ status: 500, body: { error: { code: 'DISK_FULL' } } });
  start(uploader, { file: text('a.txt') });
  await vi.waitFor(() => expect(alertError).toHaveBeenCalledTimes(4));
  expect(alertError.mock.calls.join()).toMatch(
    /^The upload was broken off.*An unknown error.*There is no connection.*The disk .* is full/,
  );
});

const film = (name: string): File => new File([new Uint8Array(17_000_000)], name);
const names = (): (string | undefined)[] => Storage.posts.map(({ file }) => file?.name);

it('leaves connections to the rest of the program, and a way past films to photos, and past both to small files', async () => {
  const uploader = new UploadAttachments({ entityManager: store, showProgress: () => undefined });
  const photo = (name: string): File => new File([new Uint8Array(3_000_000)], name);
  for (const name of ['film 1', 'film 2', 'film 3']) start(uploader, { file: film(name) });
  for (const name of ['photo 1', 'photo 2']) start(uploader, { file: photo(name) });
  for (const name of ['small 1', 'small 2']) start(uploader, { file: text(name) });
  await posted(4);
  for (const ended of [[3], [4, 2], [0, 5]]) {
    const next = posted(Storage.posts.length + 1);
    for (const index of ended) Storage.posts[index]?.finish();
    await next;
  }
  expect(names()).toEqual(['film 1', 'film 2', 'photo 1', 'small 1', 'small 2', 'photo 2', 'film 3']);
  for (const post of Storage.posts) post.finish();
  await vi.waitFor(() => expect(hasFilesOnTheWay()).toBe(false));
});

it('ends with the sign-in what has no place yet, and does and tells nothing afterwards', async () => {
  const discarded = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  const uploader = new UploadAttachments({ entityManager: store, showProgress: () => undefined });
  const kept = start(uploader, { file: text('kept') });
  await posted(1);
  Storage.posts[0]?.finish();
  await vi.waitFor(() => expect(kept).toHaveBeenCalled());

  const goneOn = ['film 1', 'film 2', 'film 3'].map((name) => start(uploader, { file: film(name) }));
  const api = store.getAPI();
  const follow = vi.fn();
  uploadFile(api, text('page'), 'page').then(follow, follow);
  uploadPublicPicture(api, text('picture'), () => undefined).then(follow, follow);
  await posted(5);
  endUploads();
  expect(hasFilesOnTheWay()).toBe(false);

  const next = start(new UploadAttachments({ entityManager: store, showProgress: () => undefined }), {
    file: film('of who comes next'),
  });
  await posted(6);
  Storage.posts[5]?.finish();
  await vi.waitFor(() => expect(next).toHaveBeenCalled());
  expect(names().slice(5)).toEqual(['of who comes next']);
  for (const silent of [...goneOn, follow, alertError]) expect(silent).not.toHaveBeenCalled();
  // What was stored before stays.
  expect(discarded).toHaveBeenCalledTimes(2);
});

it('breaks off what is cancelled, takes back what was stored of it, and tells nobody of a failure', async () => {
  const discarded = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  const uploader = new UploadAttachments({ entityManager: store, showProgress: () => undefined });
  const cancel = new AbortController();
  const callback = start(uploader, {
    file: await picture(10, 10, 'a.png'),
    generateThumbnail: true,
    signal: cancel.signal,
  });
  await posted(1);
  Storage.posts[0]?.finish();
  await posted(2);
  cancel.abort();
  await vi.waitFor(() => expect(callback).toHaveBeenCalled());
  expect([callback.mock.calls[0]?.[1], alertError.mock.calls.length, hasFilesOnTheWay()]).toEqual([
    undefined,
    0,
    false,
  ]);
  expect(discarded.mock.calls.map(([address]) => address)).toEqual(['storage/discard', 'storage/discard']);
});

it('begins a file anew that has not moved since the connections were renewed, and no other', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const files = ['dead', 'alive'].map((name) => text(name));
  const stored = files.map((file) =>
    uploadFileToS3({ file, form: { url: 'storage' }, signal: new AbortController().signal }),
  );
  Events.trigger('network:renewed');
  for (let part = 0; part < 4; part++) {
    vi.advanceTimersByTime(40_000);
    Storage.posts[1]?.upload.dispatchEvent(new ProgressEvent('progress'));
  }
  await posted(3);
  expect(Storage.posts[2]?.file?.name).toBe('dead');
  for (const post of Storage.posts.slice(1)) post.finish();
  await Promise.all(stored);
});

it('leaves it to the service access to say that a file is too large', async () => {
  answer = () => ({ status: 400, body: { error: { code: 'FILESIZE_TOO_LARGE' } } });
  const callback = start(new UploadAttachments({ entityManager: store, showProgress: () => undefined }), {
    file: text('a'),
  });
  await vi.waitFor(() => expect(callback).toHaveBeenCalled());
  expect(alertError).not.toHaveBeenCalled();
});

it('stores smaller copies of a picture after the picture itself', async () => {
  const sizes = [
    {
      id: 'medium',
      size: 600,
      urlProperty: 'mediumUrl',
      dimensionProperties: { height: 'mediumHeight', width: 'mediumWidth' },
    },
  ];
  const uploader = new UploadAttachments({ entityManager: store, showProgress: () => undefined });
  const file = await picture(1000, 1000, 'Tree.JPG');
  const callback = start(uploader, { file, generateThumbnail: true, extraImageFileSizes: sizes });
  for (const count of [1, 2, 3]) {
    await posted(count);
    Storage.posts[count - 1]?.finish();
  }
  await vi.waitFor(() => expect(callback).toHaveBeenCalled());
  expect(callback.mock.calls[0]?.[1]).toMatchObject({
    url: 'stored/Tree.JPG',
    mediumUrl: 'stored/Tree_medium.png',
    mediumHeight: 600,
    mediumWidth: 600,
    thumbnailUrl: 'stored/Tree_thumbnail.png',
  });
  expect(Storage.posts.map((post) => post.file?.type)).toEqual(['image/jpeg', 'image/png', 'image/png']);
});

const medium = { id: 'medium', size: 40, urlProperty: 'mediumUrl' };
const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><rect width="80" height="80"/></svg>';

it('keeps moving pictures moving, and draws vector drawings', async () => {
  const gif = new File([await picture(100, 50, 'x', 'image/png')], 'a.GIF', { type: 'image/gif' });
  const still = await createFileForExtraSize({ mainFile: gif, data: medium });
  expect([still.width, still.height, still.file.size, still.file.name]).toEqual([100, 50, gif.size, 'a_medium.gif']);
  const svg = new File([drawing], 'a.svg', { type: 'image/svg+xml' });
  const drawn = await createFileForExtraSize({ mainFile: svg, data: medium });
  expect([drawn.width, drawn.height, drawn.file.name, drawn.file.type]).toEqual([40, 40, 'a_medium.png', 'image/png']);
  // It takes little room, and is sharp when it is enlarged.
  expect((await createImageBitmap(drawn.file)).width).toBe(1600);
  const broken = new File(['no picture'], 'a.png', { type: 'image/png' });
  await expect(createFileForExtraSize({ mainFile: broken, data: medium })).rejects.toThrow('Failed to upload file');
});

it.each(['width="80" height="40"', 'viewBox="0 0 80 40"', 'viewBox="0 0 80 40" width="100%" height="100%"', ''])(
  'copies the whole of a drawing with the size "%s"',
  async (size) => {
    // Without any size it is 300 by 150 pixels large.
    const [width, height] = size ? [80, 40] : [300, 150];
    const lastCorner = `<rect x="${width - 10}" y="${height - 10}" width="10" height="10" fill="#f00"/>`;
    const text = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${lastCorner}</svg>`;
    const mainFile = new File([text], 'a.svg', { type: 'image/svg+xml' });
    const { file } = await createFileForExtraSize({ mainFile, data: medium });
    const bitmap = await createImageBitmap(file);
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
    context?.drawImage(bitmap, 0, 0);
    const colourAt = (x: number, y: number): number[] => [...(context?.getImageData(x, y, 1, 1).data ?? [])];
    expect([bitmap.width, bitmap.height]).toEqual([1600, 800]);
    expect([colourAt(1590, 790), colourAt(800, 400)]).toEqual([
      [255, 0, 0, 255],
      [0, 0, 0, 0],
    ]);
  },
);

it('copies an attachment that is dropped, and nothing else', () => {
  const target = new DuplicateTarget({ entityManager: store, model: task });
  const dragged = document.createElement('div');
  dragged.dataset['attachment'] = JSON.stringify({
    _id: 'a',
    filename: 'a.txt',
    filesize: 4,
    thumbnailUrl: 'small',
    mediumUrl: 'm',
  });
  dragged.dataset['sourceEntity'] = JSON.stringify({ id: 'd', type: 'DISCUSSION' });
  target.handleDropEvent(dragged);
  expect(task.get('attachments')).toEqual([]);
  dragged.className = 'attachment-draggable';
  target.handleDropEvent(dragged);
  const [copy] = task.get('attachments');
  expect(copy).toMatchObject({ url: 'copy', filename: 'a.txt', thumbnailUrl: 'small', type: 'UPLOAD', addedBy: 'ann' });
  expect([copy?._id === 'a', copy?.mediumUrl]).toEqual([false, undefined]);
});
