/** In bytes. */
export const partLength = 512 * 1024;

/** A long list of documents as the texts of JSON lists, each short enough to be read without holding up the page. */
export class DocumentTexts {
  constructor(readonly parts: readonly Buffer[]) {}
}

/** Hands the stored texts on as they are: no document is parsed. */
export function joinTexts(documents: Iterable<string>): DocumentTexts {
  const parts: Buffer[] = [];
  let part = '';
  for (const document of documents) {
    part += part === '' ? `[${document}` : `,${document}`;
    if (part.length < partLength) continue;
    parts.push(Buffer.from(`${part}]`));
    part = '';
  }
  if (part !== '') parts.push(Buffer.from(`${part}]`));
  return new DocumentTexts(parts);
}
