import { i18n } from '../../../shared/i18n/current';
import type { UploadLocation } from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import type { ApiResult } from '../service_types';

/** What the service or the storage answered in place of keeping the file. */
export class UploadFailure extends Error {
  constructor(
    readonly answer: ApiResult,
    readonly hasBegun = true,
  ) {
    super('Failed to upload file');
  }

  /** No answer has come: the service was never there, or has gone in between. */
  get isUnanswered(): boolean {
    return this.answer.status === 0;
  }
}

/** A cause that somebody can remove is named; `otherwise` stands for all others. */
export function wordFailure(error: unknown, otherwise: string): string {
  const isDiskFull = error instanceof UploadFailure && error.answer.body?.error?.code === 'DISK_FULL';
  return isDiskFull
    ? i18n.getSingular('The disk that holds the uploaded files is full. Make room on it and try again.')
    : otherwise;
}

type Form = UploadLocation['form'];

function readBody(text: string): ApiResult['body'] {
  try {
    return JSON.parse(text);
  } catch {
    // The connection broke, or the storage is none of the program's.
    return undefined;
  }
}

/** The body of a post to the storage: the form's fields, then the file. */
export function createFormData({ form, file }: { form: Form; file: Blob }): FormData {
  const body = new FormData();
  for (const [name, value] of Object.entries(form)) if (name !== 'url') body.append(name, value);
  body.append('file', file);
  return body;
}

const bytesInMegabyte = 1024 * 1024;

/**
 * How many files may be on their way once one of this size begins. Browsers keep six connections to a service, and what else is
 * done meanwhile needs some of them. A photo must not wait for films, nor what takes a moment for photos.
 */
const mostWith = (size: number): number => (size < 2 * bytesInMegabyte ? 4 : size < 16 * bytesInMegabyte ? 3 : 2);

const waiting: { most: number; begin: () => void }[] = [];
let running = 0;

function beginNext(): void {
  const next = waiting.findIndex(({ most }) => running < most);
  if (next < 0) return;
  running++;
  waiting.splice(next, 1)[0]?.begin();
}

/** Runs the upload of so many bytes once few enough others are on their way. */
export async function uploadInTurn(size: number, upload: () => Promise<void>): Promise<void> {
  await new Promise<void>((begin) => {
    waiting.push({ most: mostWith(size), begin });
    beginNext();
  });
  try {
    await upload();
  } finally {
    running--;
    beginNext();
  }
}

export interface Upload {
  file: Blob;
  form: Form;
  progressCallback?: ((event: ProgressEvent) => void) | undefined;
  /** Of `on_the_way.ts`, or one that follows it. */
  signal: AbortSignal;
}

const againAfterMs = 2000;
/** Over a slow line a part takes half a minute. */
const stuckAfterMs = 60_000;
const lookEveryMs = 5000;
const discardedWithinMs = 10_000;

/** Rejects unless the storage says that it keeps the file. Tells how much has been sent, where that is known. */
export async function uploadFileToS3(upload: Upload): Promise<void> {
  for (let mayBreak = true; ;) {
    upload.signal.throwIfAborted();
    const { isStuck, ...answer } = await post(upload);
    upload.signal.throwIfAborted();
    if (answer.status === 204) return;
    if (isStuck) continue;
    // After a break of the line a browser sends some posts again by itself, and others not.
    if (answer.status !== 0 || !mayBreak) throw new UploadFailure(answer);
    mayBreak = false;
    await new Promise((resolve) => setTimeout(resolve, againAfterMs));
  }
}

function post({ file, form, progressCallback, signal }: Upload): Promise<ApiResult & { isStuck: boolean }> {
  return new Promise((resolve) => {
    // `fetch` does not tell how much has been sent.
    const request = new XMLHttpRequest();
    let isStuck = false;
    const abort = (): void => request.abort();
    // Its connection may have died without a sign, which shows once the system takes nothing more for it.
    let timer: ReturnType<typeof setInterval> | undefined;
    let quietMs = 0;
    // Looked at in steps, for a computer that sleeps longer is not stuck.
    const watch = (): void => {
      quietMs = 0;
      timer ??= setInterval(() => {
        quietMs += lookEveryMs;
        if (quietMs < stuckAfterMs) return;
        isStuck = true;
        abort();
      }, lookEveryMs);
    };
    Events.on('network:renewed', watch);
    request.open('POST', form.url);
    request.upload.addEventListener('progress', (event) => {
      quietMs = 0;
      progressCallback?.(event);
    });
    request.addEventListener('loadend', () => {
      clearInterval(timer);
      Events.off('network:renewed', watch);
      signal.removeEventListener('abort', abort);
      resolve({ status: request.status, body: readBody(request.responseText), isStuck });
    });
    signal.addEventListener('abort', abort);
    request.send(createFormData({ form, file }));
  });
}

/** Nothing stays at the storage of a file that is given up, whether all of it has arrived or a part. */
export async function discardUpload(form: Form): Promise<void> {
  const signal = AbortSignal.timeout(discardedWithinMs);
  const answer = await fetch(`${form.url}/discard`, { method: 'POST', keepalive: true, signal }).catch(() => undefined);
  if (!answer) Events.once('network:renewed', () => void discardUpload(form));
}
