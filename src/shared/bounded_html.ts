/*
 * Browsers take the square of how deep tags stand in each other, of how many are never closed, and of what one tag claims for itself.
 * So formatted text has a form with little of each, into which it is brought before any parser reads it. Nothing here makes HTML safe.
 */

/** Tags that are open at once. */
const mostOpen = 100;
const mostAttributes = 100;
/** Places in tables besides the one that each cell has, in the whole text. */
const mostClaimed = 10_000;

const tableParts = ['table', 'tbody', 'thead', 'tfoot', 'tr', 'td', 'th'];
const empty = new Set(['area', 'br', 'col', 'embed', 'hr', 'img', 'input', 'link', 'meta', 'param', 'source', 'wbr']);
/** What stands in them is no markup, up to their own end, unless it is part of a drawing or a formula. */
const raw = new Set(['iframe', 'noembed', 'noframes', 'plaintext', 'script', 'style', 'textarea', 'title', 'xmp']);
const foreign = ['svg', 'math'];
/** These need no end: the next of their kind ends them, or whatever holds them. */
const siblings: Readonly<Record<string, { ended: readonly string[]; within: readonly string[] }>> = {
  li: { ended: ['li'], within: ['ul', 'ol'] },
  p: { ended: ['p'], within: ['li', 'td', 'th', 'div', 'blockquote'] },
  td: { ended: ['td', 'th'], within: ['table'] },
  th: { ended: ['td', 'th'], within: ['table'] },
  tr: { ended: ['tr'], within: ['table'] },
  tbody: { ended: ['tbody', 'thead', 'tfoot'], within: ['table'] },
  thead: { ended: ['tbody', 'thead', 'tfoot'], within: ['table'] },
  tfoot: { ended: ['tbody', 'thead', 'tfoot'], within: ['table'] },
};
/** When one of these ends, a browser leaves open what stands in it. */
const looks = new Set('a b big code em font i nobr s small strike strong tt u'.split(' '));

/** The text itself where it is within the bounds. Otherwise tags go, and never a word. */
export function boundedHtml(html: string): string {
  const form = new BoundedForm();
  let place = 0;
  for (let open = html.indexOf('<'); open >= 0; open = html.indexOf('<', place)) {
    const isEnd = html[open + 1] === '/';
    const from = open + (isEnd ? 2 : 1);
    const isTag = /^[a-z]/i.test(html.charAt(from));
    if (!isTag && !isEnd && !/^[!?]/.test(html.charAt(from))) {
      form.add(html.slice(place, from));
      place = from;
      continue;
    }
    form.add(html.slice(place, open));
    if (!isTag) {
      place = endOfComment(html, open);
      continue;
    }
    nameOfTag.lastIndex = from;
    const [written = ''] = nameOfTag.exec(html) ?? [];
    const name = written.toLowerCase();
    const { end, attributes } = restOfTag(html, from + written.length);
    const tag = attributes > mostAttributes ? undefined : html.slice(open, end);
    place = end;
    if (isEnd) form.end(name);
    else if (form.begin(name, tag) && raw.has(name) && !form.isWithin(foreign)) {
      place = endOfRaw(html, end, name);
      form.add(html.slice(end, place));
    }
  }
  return form.isOutside ? form.written + html.slice(place) : html;
}

const nameOfTag = /[^\t\n\f\r />]+/y;
const attribute =
  /[\t\n\f\r /]*(?:[^\t\n\f\r />][^\t\n\f\r />=]*(?:[\t\n\f\r ]*=[\t\n\f\r ]*(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\t\n\f\r "'>][^\t\n\f\r >]*)?)?)?/y;

/** A ">" in quotes doesn't end a tag. */
function restOfTag(html: string, place: number): { end: number; attributes: number } {
  let [end, attributes] = [place, 0];
  while (end < html.length && html[end] !== '>') {
    attribute.lastIndex = end;
    attribute.test(html);
    end = attribute.lastIndex;
    attributes++;
  }
  return { end: end + 1, attributes };
}

/** Of a comment, or what browsers take for one. */
function endOfComment(html: string, open: number): number {
  const isShort = /^<!--(-?>)/.exec(html.slice(open, open + 6));
  if (isShort) return open + isShort[0].length;
  const mark = html.startsWith('<!--', open) ? /--!?>/g : />/g;
  mark.lastIndex = open + 2;
  return mark.test(html) ? mark.lastIndex : html.length;
}

function endOfRaw(html: string, from: number, name: string): number {
  const end = new RegExp(`</${name}(?=[\\t\\n\\f\\r />])`, 'gi');
  end.lastIndex = from;
  return end.exec(html)?.index ?? html.length;
}

/** What was read until now with each tag closed where it ends, and without those that are too many. */
class BoundedForm {
  written = '';
  readonly #open: string[] = [];
  readonly #leftOut = new Map<string, number>();
  /** Tags that a browser may still hold open, though they have ended here. */
  #loose = 0;
  #claimed = 0;
  #isOutside = false;

  get isOutside(): boolean {
    return this.#isOutside || this.#loose > mostOpen;
  }

  add(text: string): void {
    this.written += text;
  }

  isWithin(names: readonly string[]): boolean {
    return names.some((name) => this.#open.includes(name));
  }

  /** Answers whether it stands there. Without a tag it had too many attributes. */
  begin(name: string, tag: string | undefined): boolean {
    const sibling = siblings[name];
    if (sibling) this.#close(this.#find(sibling.ended, sibling.within), true);
    const isFull = !empty.has(name) && this.#open.length >= mostOpen;
    const isPlain = tag === undefined || this.#claimsTooMuch(name, tag);
    if (isFull || isPlain) this.#isOutside = true;
    if (isFull) {
      this.#leftOut.set(name, (this.#leftOut.get(name) ?? 0) + 1);
      // Its words don't grow together with those before it.
      if (!looks.has(name) && name !== 'span') this.written += ' ';
      return false;
    }
    this.written += isPlain ? `<${name}>` : tag;
    if (!empty.has(name)) this.#open.push(name);
    return true;
  }

  end(name: string): void {
    const leftOut = this.#leftOut.get(name);
    if (leftOut) this.#leftOut.set(name, leftOut - 1);
    else
      this.#close(this.#find([name], tableParts.includes(name) ? ['table'] : ['td', 'th', 'table']), !looks.has(name));
  }

  /** The place of the nearest of these that is open; none where one of the others holds it off. */
  #find(names: readonly string[], within: readonly string[]): number {
    for (let place = this.#open.length - 1; place >= 0; place--) {
      const name = this.#open[place] ?? '';
      if (names.includes(name)) return place;
      if (within.includes(name)) return -1;
    }
    return -1;
  }

  #close(place: number, endsOthers: boolean): void {
    if (place < 0) return;
    const ended = this.#open.splice(place).toReversed();
    for (const [index, name] of ended.entries()) {
      this.written += `</${name}>`;
      if (index < ended.length - 1 && !(endsOthers && Object.hasOwn(siblings, name))) this.#loose++;
    }
  }

  #claimsTooMuch(name: string, tag: string): boolean {
    if (name !== 'td' && name !== 'th') return false;
    let places = 1;
    for (const [, value = ''] of tag.matchAll(/(?:col|row)span[\t\n\f\r ]*=[\t\n\f\r "']*([&\d]\d*)/gi)) {
      places *= value.startsWith('&') ? mostClaimed : Math.max(1, Number(value));
    }
    if (this.#claimed + places - 1 > mostClaimed) return true;
    this.#claimed += places - 1;
    return false;
  }
}
