import { textOfHtml } from '../html_text';
import type { PaperItemFields } from '../protocol/fields/paper_item';

const squeezed = (text: string): string => text.replace(/\s/g, '');

/** The words of a branch. Its `text` is markup in older records, but plain where it repeats the rich text: "a<b" is no tag there. */
export function plainLabel({ text, richText }: Pick<PaperItemFields, 'text' | 'richText'>): string {
  if (!/[<&]/.test(text)) return text;
  // An idea of the bank has only its text, and the map shows it as it stands.
  if (!richText && !text.includes('<entity ')) return text;
  const typed = typeof richText === 'string' ? '' : (richText?.blocks.map((block) => block.text).join('') ?? '');
  return squeezed(typed).startsWith(squeezed(text)) ? text : textOfHtml(text);
}
