/** Characters that some file system refuses in a name, and control characters. */
// oxlint-disable-next-line no-control-regex
const refused = /[\\/:*?"<>|\u0000-\u001F\u007F]+/gu;
/** By whole characters. */
const longest = /^.{0,100}/u;

/** A text made fit to begin a file name on every system. */
export function fileNameStem(text: string): string {
  const plain = text.replaceAll(refused, ' ').replaceAll(/\s+/gu, ' ').trim();
  // A leading dot would hide the file; a trailing one is dropped by some systems.
  const [start = ''] = longest.exec(plain.replace(/^[. ]+/u, '')) ?? [];
  const clipped = start.replace(/(?<![. ])[. ]+$/u, '');
  return clipped || 'untitled';
}
