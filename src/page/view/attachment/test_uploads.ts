import { onTestFinished, vi } from 'vitest';
import type { TestScreen } from '../../test_screen';

/** A file on its way to the storage, which the test plays. */
export interface HeldUpload {
  report(percent: number): void;
  end(status?: number): void;
}

/** Answers how to let the next upload begin: it gets its location, and waits. */
export function holdUploads(screen: TestScreen): () => Promise<HeldUpload> {
  const posts: HeldUpload[] = [];
  class Post extends EventTarget {
    readonly upload = new EventTarget();
    status = 0;
    open(): void {}
    abort(): void {
      this.dispatchEvent(new Event('loadend'));
    }
    send(): void {
      posts.push({
        report: (loaded) =>
          this.upload.dispatchEvent(new ProgressEvent('progress', { lengthComputable: true, loaded, total: 100 })),
        end: (status = 204) => {
          this.status = status;
          this.dispatchEvent(new Event('loadend'));
        },
      });
    }
  }
  vi.stubGlobal('XMLHttpRequest', Post);
  onTestFinished(() => void vi.unstubAllGlobals());
  let files = 0;
  return async () => {
    (await screen.call('upload')).answer(200, {
      url: `https://files.test/${++files}`,
      form: { url: 'https://files.test' },
    });
    return vi.waitUntil(() => posts.shift());
  };
}

export const aFile = (name: string, type = 'text/plain'): File => new File(['content'], name, { type });

export async function aPicture(name = 'shed.png'): Promise<File> {
  const surface = new OffscreenCanvas(60, 40);
  surface.getContext('2d')?.fillRect(0, 0, 60, 40);
  return new File([await surface.convertToBlob()], name, { type: 'image/png' });
}

function carrying(files: readonly File[], texts: Readonly<Record<string, string>> = {}): DataTransfer {
  const data = new DataTransfer();
  for (const file of files) data.items.add(file);
  for (const [type, text] of Object.entries(texts)) data.setData(type, text);
  return data;
}

export const drop = (el: Element | null, ...files: File[]): unknown =>
  el?.dispatchEvent(new DragEvent('drop', { dataTransfer: carrying(files), bubbles: true, cancelable: true }));

export const paste = (el: Element | null, files: readonly File[], texts?: Readonly<Record<string, string>>): unknown =>
  el?.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData: carrying(files, texts), bubbles: true, cancelable: true }),
  );
