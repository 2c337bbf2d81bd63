import { decodeReferences } from '../../shared/html_text';
import type { Paragraph, Run } from './docx';
import { Pictures } from './pictures';

type Looks = Omit<Run, 'text'>;

/** Elements that begin a paragraph of their own. */
const blocks = new Set(['p', 'div', 'li', 'blockquote', 'pre', 'hr', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'td', 'th']);
const looksOf: Readonly<Record<string, Looks>> = {
  strong: { isBold: true },
  b: { isBold: true },
  em: { isItalic: true },
  i: { isItalic: true },
  u: { isUnderlined: true },
  ins: { isUnderlined: true },
  s: { isStruck: true },
  del: { isStruck: true },
  strike: { isStruck: true },
  sup: { height: 'superscript' },
  sub: { height: 'subscript' },
  th: { isBold: true },
  ...Object.fromEntries(['h1', 'h2', 'h3', 'h4', 'h5', 'h6'].map((name) => [name, { isBold: true }])),
};

const raised = { superscript: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻', subscript: '₀₁₂₃₄₅₆₇₈₉₊₋' };

/** Slides take a text without its looks, and 10⁶ would read as 106 there. */
const plainOf = ({ text, height }: Run): string =>
  height ? text.replaceAll(/[\d+-]/g, (sign) => raised[height].charAt('0123456789+-'.indexOf(sign))) : text;

/** Links are for readers: nothing else than a web or mail address leads anywhere. */
export const isAddress = (url: string): boolean => /^(?:https?|mailto):/i.test(url);

const firstNumber = (attributes: string): number => Number(/\sstart="(\d{1,9})"/i.exec(attributes)?.[1] ?? 1);

/** Reads the HTML of notes: paragraphs with their looks and links, lists, tables and those of its pictures that are known. */
export function notesParagraphs(html: string, pictures = new Pictures()): Paragraph[] {
  const reader = new NotesReader(pictures);
  for (const [, slash, name = '', attributes = '', text] of html.matchAll(
    // A name ends where no letter follows: else each of its beginnings would be tried.
    /<(\/?)([a-z][a-z\d]*)(?![a-z\d])([^<>]*)>|([^<]+|<)/gi,
  )) {
    if (text !== undefined) reader.write(decodeReferences(text));
    else if (slash) reader.close(name.toLowerCase());
    else if (name) reader.open(name.toLowerCase(), attributes);
  }
  return reader.end();
}

class NotesReader {
  readonly #found: Paragraph[] = [];
  /** Each with the looks that come of all around it. */
  readonly #open: { name: string; looks: Looks }[] = [];
  /** How many elements of a name are open. */
  readonly #counts = new Map<string, number>();
  readonly #lists: { id: symbol; first: number | undefined }[] = [];
  /** The table that is being read; what stands in a table within it belongs to the outer cell. */
  #rows: Paragraph[][][] | undefined;
  #runs: Run[] = [];
  /** Only the first paragraph of an item has its sign. */
  #isItemNew = false;

  constructor(private readonly pictures: Pictures) {}

  open(name: string, attributes: string): void {
    if (name === 'br') return this.#add('\n');
    if (blocks.has(name) || name === 'ul' || name === 'ol' || name === 'table') this.#endParagraph();
    if (name === 'ul' || name === 'ol') {
      this.#lists.push({ id: Symbol(), first: name === 'ol' ? firstNumber(attributes) : undefined });
    }
    if (name === 'li') this.#isItemNew = true;
    if (name === 'table' && !this.#isWithin('table')) this.#rows = [];
    if (name === 'tr' && this.#isOuter) this.#rows?.push([]);
    if ((name === 'td' || name === 'th') && this.#isOuter) this.#rows?.at(-1)?.push([]);
    if (name === 'img') this.#addPicture(attributes);
    if (name === 'img' || name === 'hr' || name === 'input' || name === 'col') return;
    const [, href = ''] = /\shref="([^"]*)"/i.exec(attributes) ?? [];
    const address = name === 'a' ? decodeReferences(href) : '';
    const looks = isAddress(address) ? { address } : looksOf[name];
    const around = this.#open.at(-1)?.looks ?? {};
    this.#open.push({ name, looks: looks ? { ...around, ...looks } : around });
    this.#counts.set(name, this.#countOf(name) + 1);
  }

  close(name: string): void {
    if (!this.#isWithin(name)) return;
    const depth = this.#open.findLastIndex((one) => one.name === name);
    if (blocks.has(name) || name === 'ul' || name === 'ol' || name === 'table') this.#endParagraph();
    const gone = this.#open.splice(depth).map((one) => one.name);
    for (const one of gone) this.#counts.set(one, this.#countOf(one) - 1);
    this.#lists.length -= gone.filter((one) => one === 'ul' || one === 'ol').length;
    if (!gone.includes('table') || this.#isWithin('table')) return;
    const rows = (this.#rows ?? []).filter((cells) => cells.length);
    this.#rows = undefined;
    const text = rows.map((cells) => cells.map((cell) => cell.map((one) => one.text).join(' ')).join('\t')).join('\n');
    if (rows.length) this.#found.push({ text, rows });
  }

  write(text: string): void {
    if (this.#isWithin('style') || this.#isWithin('script')) return;
    const words = this.#isWithin('pre') ? text : text.replaceAll(/[\r\n\t]+/g, ' ');
    if (this.#runs.length || words.trim()) this.#add(words);
  }

  end(): Paragraph[] {
    for (const { name } of this.#open.toReversed()) this.close(name);
    this.#endParagraph();
    return this.#found;
  }

  get #isOuter(): boolean {
    return this.#countOf('table') < 2;
  }

  #isWithin(name: string): boolean {
    return this.#countOf(name) > 0;
  }

  #countOf(name: string): number {
    return this.#counts.get(name) ?? 0;
  }

  #add(text: string): void {
    this.#runs.push({ text, ...this.#open.at(-1)?.looks });
  }

  /** It stands by itself, also where it was put between words. */
  #addPicture(attributes: string): void {
    const [, address = ''] = /\ssrc="([^"]*)"/i.exec(attributes) ?? [];
    const picture = this.pictures.find(decodeReferences(address));
    if (!picture) return;
    this.#endParagraph();
    this.#place({ text: '', picture });
  }

  #endParagraph(): void {
    const runs = this.#runs;
    this.#runs = [];
    const text = runs.map(plainOf).join('').trim();
    if (text) this.#place({ text, runs });
  }

  #place(content: Pick<Paragraph, 'text' | 'runs' | 'picture'>): void {
    const list = this.#lists.at(-1);
    const paragraph: Paragraph = {
      ...content,
      ...(list && { list: { ...list, level: this.#lists.length - 1, isGoingOn: !this.#isItemNew } }),
      ...(this.#isWithin('blockquote') && { isQuoted: true }),
    };
    this.#isItemNew = false;
    const cells = this.#rows?.at(-1);
    if (!this.#rows) this.#found.push(paragraph);
    // What stands between the cells of a broken table is shown before it.
    else (cells?.at(-1) ?? this.#found).push(paragraph);
  }
}
