import { readFile } from 'node:fs/promises';
import { Values } from '../http/values';
import { type BrowserPage, withPage } from './browser';
import type { Pictures } from './pictures';
import { within } from './time_limit';

/** They are for a page of paper or a slide. */
const longestSide = 1600;
/** The rest of the document is wanted even if not all of them can be had. */
const longestMs = 30_000;

/** Runs in the browser. What nobody can see through takes far less room as a photo. */
const redrawing = (base64: string): string => `(async () => {
  const picture = new Image();
  picture.src = 'data:image/webp;base64,${base64}';
  await picture.decode();
  const { naturalWidth, naturalHeight } = picture;
  const scale = Math.min(1, ${longestSide} / Math.max(naturalWidth, naturalHeight));
  const [width, height] = [naturalWidth, naturalHeight].map((length) => Math.ceil(length * scale));
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  context.drawImage(picture, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  const isClear = new Uint32Array(data.buffer).some((point) => point < 0xff000000);
  const [, content] = canvas.toDataURL(isClear ? 'image/png' : 'image/jpeg', 0.92).split(',');
  return { type: isClear ? 'png' : 'jpg', width, height, content };
})()`;

/** Has the browser draw those pictures anew whose type office programs don't know. */
export async function redraw(pictures: Pictures, browser: string, signal: AbortSignal): Promise<void> {
  const draw = async (page: BrowserPage): Promise<void> => {
    for (const path of pictures.unknown) {
      const drawn = await page.evaluate(redrawing(await readFile(path, 'base64'))).catch(() => undefined);
      if (!drawn) continue;
      const values = new Values(drawn);
      const size = { width: values.number('width'), height: values.number('height') };
      pictures.add(path, values.text('type'), Buffer.from(values.text('content'), 'base64'), size);
    }
  };
  await within(longestMs, signal, (inTime) => withPage(browser, {}, inTime, draw)).catch(() => signal.throwIfAborted());
}
