import { readTable } from './csv_table';

/** Spreadsheets save "Unicode text" in two bytes a letter, and say so at its beginning. */
async function textOf(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  return new TextDecoder(bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : 'utf-8').decode(bytes);
}

// Answers a file with its table, or with nothing when it can't be read.
addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  void textOf(data)
    .then(readTable)
    .catch(() => undefined)
    .then((table) => postMessage(table));
});
