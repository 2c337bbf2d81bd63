const partLength = 512 * 1024;

/** A long list of documents as JSON lists, each short enough to be read without holding up the page. */
export class DocumentTexts {
  constructor(readonly parts: readonly string[]) {}
}

/** Hands the stored texts on as they are: no document is parsed. */
export function joinTexts(documents: Iterable<string>): DocumentTexts {
  const parts: string[] = [];
  let part = '';
  for (const document of documents) {
    part += part === '' ? `[${document}` : `,${document}`;
    if (part.length < partLength) continue;
    parts.push(`${part}]`);
    part = '';
  }
  if (part !== '') parts.push(`${part}]`);
  return new DocumentTexts(parts);
}
