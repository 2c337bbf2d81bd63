import { endOfTag, isTagStart } from './entity_markup';

/** A tag or comment, or the text between two of them. Joined, the sources are the whole HTML again. */
export interface HtmlRun {
  readonly isTag: boolean;
  readonly source: string;
}

export function splitHtml(html: string): HtmlRun[] {
  const runs: HtmlRun[] = [];
  let from = 0;
  for (let at = html.indexOf('<'); at >= 0; at = html.indexOf('<', Math.max(from, at + 1))) {
    if (!isTagStart(html, at)) continue;
    if (at > from) runs.push({ isTag: false, source: html.slice(from, at) });
    from = endOfTag(html, at);
    runs.push({ isTag: true, source: html.slice(at, from) });
  }
  if (from < html.length) runs.push({ isTag: false, source: html.slice(from) });
  return runs;
}

const withoutEnd = new Set(['area', 'br', 'col', 'embed', 'hr', 'img', 'input', 'link', 'meta', 'source', 'wbr']);

/** The ends of the elements that this piece of HTML leaves open, innermost first. */
export function missingEnds(html: string): string {
  const open: string[] = [];
  for (const { isTag, source } of splitHtml(html)) {
    const [, slash, name = ''] = (isTag && /^<(\/?)([a-z][^\s/>]*)/i.exec(source)) || [];
    if (!name || withoutEnd.has(name.toLowerCase())) continue;
    if (!slash) open.push(name);
    else if (open.at(-1)?.toLowerCase() === name.toLowerCase()) open.pop();
  }
  return open
    .toReversed()
    .map((name) => `</${name}>`)
    .join('');
}
