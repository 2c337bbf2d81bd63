/** Characters that some file system refuses in a name, and control characters. */
// oxlint-disable-next-line no-control-regex
const refused = /[\\/:*?"<>|\u0000-\u001F\u007F]+/gu;
const longest = 100;

/** A text made fit to begin a file name on every system. */
export function fileNameStem(text: string): string {
  const plain = text.replaceAll(refused, ' ').replaceAll(/\s+/gu, ' ').trim();
  // A leading dot would hide the file; a trailing one is dropped by some systems.
  const clipped = [...plain.replaceAll(/^[. ]+/gu, '')]
    .slice(0, longest)
    .join('')
    .replaceAll(/[. ]+$/gu, '');
  return clipped || 'untitled';
}
