import type { ExportFile, UploadLocation } from '../../../shared/protocol/routes';
import { getFileContentType } from '../../base/file/util';
import type { Operation } from '../api/operations';
import type { ApiResult } from '../service_types';
import { whileOnTheWay } from './on_the_way';
import { UploadFailure, uploadFileToS3 } from './util';

/** Stores a picture where everybody may see it and answers its address. Tells what share of it has been sent. */
export function uploadPublicPicture(
  api: { getUploadLocation: Operation<'getUploadLocation'> },
  file: Blob,
  onProgress: (share: number) => void,
): Promise<string> {
  return whileOnTheWay(async (signal) => {
    const request = { filename: crypto.randomUUID(), filesize: file.size, contentType: getFileContentType(file) };
    const answer = await new Promise<ApiResult<UploadLocation>>((done) => {
      api.getUploadLocation({ ...request, public: true, useV2Upload: true }, done);
    });
    const { status, body } = answer;
    if (status !== 200 || !body?.url || !body.form) throw new UploadFailure(answer, false);
    const progressCallback = ({ loaded, total }: ProgressEvent): void => onProgress(total ? loaded / total : 0);
    await uploadFileToS3({ file, form: body.form, progressCallback, signal });
    return body.url;
  });
}

/** Stores a file that is attached to nothing, for the service to work on. */
export function uploadFile(
  api: { getUploadLocation: Operation<'getUploadLocation'> },
  file: Blob,
  name: string,
  type?: string,
): Promise<ExportFile | 'too-large' | 'failed'> {
  return whileOnTheWay(async (signal) => {
    const request = { filename: name, filesize: file.size, contentType: getFileContentType(file), useV2Upload: true };
    const { status, body } = await new Promise<ApiResult<UploadLocation>>((done) => {
      api.getUploadLocation({ ...request, ...(type && { type }) }, done);
    });
    const { url, form, error } = body ?? {};
    if (status !== 200 || !url || !form) {
      console.log('An error occurred getting upload location', { status, code: error?.code });
      return error?.code === 'FILESIZE_TOO_LARGE' ? 'too-large' : 'failed';
    }
    try {
      await uploadFileToS3({ file, form, signal });
      return { url, name };
    } catch {
      console.log('Failed to upload file');
      return 'failed';
    }
  });
}
