import { htmlOfText, textOfHtml } from '../../shared/html_text';
import { PatchBuilder } from '../../shared/protocol/patch_builder';

/** Editors leave a lone zero-width space in a field that was emptied. */
export const isBlankText = (text: string): boolean => ['', '\u200B'].includes(text.trim());

/** The rich notes; where there are none yet, the plain ones of older records, shown as they were written. */
export const notesAsHtml = (richNotes: string | null, plainNotes: string | null): string =>
  richNotes ?? htmlOfText(textOfHtml(plainNotes ?? ''));

const asParagraph = (html: string): string => html && `<p>${html}</p>`;

/** Plain notes that somebody has typed. Rich ones that others have begun meanwhile would hide them, so they are written there, too. */
export function rewritePlainNotes(
  richNotes: string | null,
  name: 'notes' | 'description',
  text: string,
  before: string,
): PatchBuilder {
  const builder = new PatchBuilder().rewrite(name, text, before);
  if (richNotes === null) return builder;
  const [now, then] = [text, before].map((each) => htmlOfText(name === 'notes' ? each : textOfHtml(each)));
  return builder.rewrite('richNotes', asParagraph(now ?? ''), asParagraph(then ?? ''));
}
