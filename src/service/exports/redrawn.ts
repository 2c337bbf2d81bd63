import { readFile } from 'node:fs/promises';
import { Values } from '../http/values';
import { withPage } from './browser';
import type { Pictures } from './pictures';

/** They are for a page of paper or a slide. */
const longestSide = 2000;
/** The rest of the document is wanted even if not all of them can be had. */
const longestMs = 20_000;

/** Runs in the browser. What nobody can see through takes far less room as a photo. */
const redrawing = (base64: string): string => `(async () => {
  const picture = new Image();
  picture.src = 'data:image/webp;base64,${base64}';
  await picture.decode();
  const { naturalWidth, naturalHeight } = picture;
  const scale = Math.min(1, ${longestSide} / Math.max(naturalWidth, naturalHeight));
  const [width, height] = [naturalWidth, naturalHeight].map((length) => Math.ceil(length * scale));
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  context.drawImage(picture, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  const isClear = data.some((value, index) => index % 4 === 3 && value < 255);
  const [, content] = canvas.toDataURL(isClear ? 'image/png' : 'image/jpeg', 0.92).split(',');
  return { type: isClear ? 'png' : 'jpg', width, height, content };
})()`;

/** Has the browser draw those pictures anew whose type office programs don't know. */
export async function redraw(pictures: Pictures, browser: string, signal: AbortSignal): Promise<void> {
  const inTime = AbortSignal.any([signal, AbortSignal.timeout(longestMs)]);
  await withPage(browser, {}, inTime, async (page) => {
    for (const path of pictures.unknown) {
      const drawn = await page.evaluate(redrawing(await readFile(path, 'base64'))).catch(() => undefined);
      if (!drawn) continue;
      const values = new Values(drawn);
      const size = { width: values.number('width'), height: values.number('height') };
      pictures.add(path, values.text('type'), Buffer.from(values.text('content'), 'base64'), size);
    }
  }).catch(() => signal.throwIfAborted());
}
