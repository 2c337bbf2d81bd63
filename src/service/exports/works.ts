import { readFile } from 'node:fs/promises';
import { docx, type Paragraph } from './docx';
import { type MapSource, mapParagraphs } from './map_document';
import { Pictures } from './pictures';
import { pptx } from './pptx';
import { redraw } from './redrawn';
import { type Drawing, drawBoard } from './renderer';
import { mostSlides, slidesOf } from './slides';
import { type BoardSource, csvOf, taskRows } from './task_csv';
import { type PageLayout, type PictureLayout, type Printer, printPdf, takePicture } from './uploaded_page';

/** A page that somebody has uploaded, by the file in which it lies. */
interface Uploaded<L> extends Printer {
  path: string;
  layout: L;
}

async function paragraphsOf(source: MapSource, signal: AbortSignal): Promise<Paragraph[]> {
  const pictures = new Pictures(source.files);
  const paragraphs = mapParagraphs(source, pictures);
  if (!source.browser || !pictures.unknown.size) return paragraphs;
  await redraw(pictures, source.browser, signal);
  return mapParagraphs(source, pictures);
}

/**
 * What is drawn up beside the service: from plain data, without its store, and until the signal comes. It is empty where it would be too
 * large.
 */
export const works = {
  csv: (source: BoardSource) => Buffer.from(csvOf(taskRows(source))),
  doc: async (source: MapSource, signal: AbortSignal) => docx(await paragraphsOf(source, signal)),
  ppt: async (source: MapSource, signal: AbortSignal) => {
    const slides = slidesOf(await paragraphsOf(source, signal));
    return slides.length > mostSlides ? Buffer.alloc(0) : pptx(slides);
  },
  page: async ({ path, layout, ...printer }: Uploaded<PageLayout>, signal: AbortSignal) =>
    printPdf(printer, await readFile(path, 'utf8'), layout, signal),
  picture: async ({ path, layout, ...printer }: Uploaded<PictureLayout>, signal: AbortSignal) =>
    takePicture(printer, await readFile(path, 'utf8'), layout, signal),
  board: (drawing: Drawing, signal: AbortSignal) => drawBoard(drawing, signal),
} satisfies Record<string, (given: never, signal: AbortSignal) => Buffer | Promise<Buffer>>;

export type WorkName = keyof typeof works;
export type Given<N extends WorkName> = Parameters<(typeof works)[N]>[0];
