import { i18n } from '../../../shared/i18n/current';
import type { UploadLocation } from '../../../shared/protocol/routes';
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

/** Rejects unless the storage says that it keeps the file. Tells how much has been sent, where that is known. */
export function uploadFileToS3({
  file,
  form,
  progressCallback,
}: {
  file: Blob;
  form: Form;
  progressCallback?: (event: ProgressEvent) => void;
}): Promise<void> {
  return new Promise((resolve, reject) => {
    // `fetch` does not tell how much has been sent.
    const request = new XMLHttpRequest();
    request.open('POST', form.url);
    if (progressCallback) request.upload.addEventListener('progress', progressCallback);
    request.addEventListener('loadend', () => {
      if (request.status === 204) resolve();
      else reject(new UploadFailure({ status: request.status, body: readBody(request.responseText) }));
    });
    request.send(createFormData({ form, file }));
  });
}
