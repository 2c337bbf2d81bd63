import { DOMParser as Reader, DOMSerializer, type MarkSpec, type Node, type NodeSpec, Schema } from 'prosemirror-model';
import { bulletList, listItem, orderedList } from 'prosemirror-schema-list';
import { boundedHtml } from '../../../shared/bounded_html';
import { i18n } from '../../../shared/i18n/current';
import { showToast } from '../../base/overlay/toast';
import { sanitizeNotes } from '../../base/text/sanitize';

/** A paragraph or heading keeps the alignment that it came with. */
const textBlock = (tags: readonly string[]): NodeSpec => ({
  group: 'block',
  content: 'inline*',
  attrs: { tag: { default: tags[0] }, align: { default: '' } },
  parseDOM: tags.map((tag) => ({ tag, getAttrs: ({ style }) => ({ tag, align: style.textAlign }) })),
  toDOM: ({ attrs: { tag, align } }) => [tag, align ? { style: `text-align: ${align}` } : {}, 0],
});

const emphasis = (tags: readonly string[], style?: string): MarkSpec => ({
  parseDOM: [
    // Some programs put all that is copied into a `b` that is not bold.
    ...tags.map((tag) => ({ tag, getAttrs: (el: HTMLElement) => el.style.fontWeight !== 'normal' && null })),
    ...(style ? [{ style }] : []),
  ],
  toDOM: () => [tags[0] ?? 'span', 0],
});

const keptOfTables = ['colspan', 'rowspan', 'width', 'align', 'bgcolor', 'style'];

/** No tool here makes a table, but one that is pasted or was written elsewhere stays, and its cells can be edited. */
const tablePart = (tags: readonly string[], content: string): NodeSpec => ({
  content,
  isolating: true,
  attrs: { tag: { default: tags[0] }, kept: { default: {} } },
  parseDOM: tags.map((tag) => ({
    tag,
    getAttrs: (el) => {
      const names = keptOfTables.filter((name) => el.hasAttribute(name));
      return { tag, kept: Object.fromEntries(names.map((name) => [name, el.getAttribute(name)])) };
    },
  })),
  toDOM: ({ attrs: { tag, kept } }) => [tag, kept, 0],
});

const keptLooks = ['color', 'background-color', 'font-family', 'font-size'];

export const notesSchema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: textBlock(['p']),
    heading: { ...textBlock(['h2', 'h1', 'h3', 'h4', 'h5', 'h6']), defining: true },
    quote: { group: 'block', content: 'block+', parseDOM: [{ tag: 'blockquote' }], toDOM: () => ['blockquote', 0] },
    listing: {
      group: 'block',
      content: 'text*',
      marks: '',
      code: true,
      createGapCursor: true,
      parseDOM: [{ tag: 'pre', preserveWhitespace: 'full' }],
      toDOM: () => ['pre', 0],
    },
    rule: { group: 'block', parseDOM: [{ tag: 'hr' }], toDOM: () => ['hr'] },
    bullets: { ...bulletList, group: 'block', content: 'item+' },
    numbers: { ...orderedList, group: 'block', content: 'item+' },
    item: { ...listItem, content: 'paragraph block*' },
    table: { ...tablePart(['table'], 'rows+'), group: 'block' },
    rows: tablePart(['tbody', 'thead', 'tfoot'], 'row+'),
    row: tablePart(['tr'], 'cell*'),
    cell: tablePart(['td', 'th'], 'block+'),
    text: { group: 'inline' },
    picture: {
      group: 'inline',
      inline: true,
      draggable: true,
      attrs: { src: {}, alt: { default: null }, width: { default: null } },
      parseDOM: [
        {
          tag: 'img[src]',
          getAttrs: (el) => Object.fromEntries(['src', 'alt', 'width'].map((name) => [name, el.getAttribute(name)])),
        },
      ],
      toDOM: ({ attrs }) => ['img', attrs],
    },
    break: {
      group: 'inline',
      inline: true,
      selectable: false,
      linebreakReplacement: true,
      leafText: () => '\n',
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
    },
  },
  marks: {
    link: {
      attrs: { href: {} },
      inclusive: false,
      parseDOM: [{ tag: 'a[href]', getAttrs: (el) => ({ href: el.getAttribute('href') }) }],
      toDOM: ({ attrs }) => ['a', attrs, 0],
    },
    bold: emphasis(['strong', 'b'], 'font-weight=700'),
    italic: emphasis(['em', 'i'], 'font-style=italic'),
    underline: emphasis(['u', 'ins'], 'text-decoration-line=underline'),
    strike: emphasis(['s', 'del', 'strike'], 'text-decoration-line=line-through'),
    code: emphasis(['code']),
    low: emphasis(['sub']),
    high: emphasis(['sup']),
    marked: emphasis(['mark']),
    // Colours and fonts that other editors have written stay, though no tool here makes them.
    look: {
      attrs: { property: {}, value: {} },
      excludes: '',
      parseDOM: keptLooks.map((property) => ({ style: property, getAttrs: (value) => ({ property, value }) })),
      toDOM: ({ attrs: { property, value } }) => ['span', { style: `${property}: ${value}` }, 0],
    },
  },
});

function safeContentOf(markup: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = sanitizeNotes(markup);
  return template.content;
}

/** Of those between tags; spaces that were typed count. */
const withoutLineEnds = (markup: string): string =>
  markup.replace(/(?<=>)\s+(?=<)/g, (blanks) => (blanks.includes('\n') ? '' : blanks));

/** Of a run without a letter. Hundreds of thousands take the browser half a minute. */
const mostLineEnds = 1000;
const withoutSurplusLineEnds = (markup: string): string =>
  markup.replace(/(?:<br>|\n)+/g, (run) =>
    run.length > mostLineEnds ? (run.match(/<br>|\n/g) ?? []).slice(0, mostLineEnds).join('') : run,
  );

export const readNotes = (markup: string): Node =>
  Reader.fromSchema(notesSchema).parse(safeContentOf(withoutSurplusLineEnds(withoutLineEnds(markup))), {
    preserveWhitespace: true,
  });

export function writeNotes(doc: Node): string {
  const { content } = document.createElement('template');
  // In a document that loads no pictures.
  const holder = content.ownerDocument.createElement('div');
  DOMSerializer.fromSchema(notesSchema).serializeFragment(doc.content, { document: content.ownerDocument }, holder);
  // Lists can be moved into each other without end.
  return boundedHtml(holder.innerHTML);
}

export const tellLostPictures = (): void =>
  showToast(i18n.getSingular('Some pictures did not come along. Please copy them one by one, or add them as files.'));

/** On the disk or in the memory of the program that they were copied from, or of another kind, such as drawings. */
const lostPicture = /<img\b[^<>]*?\ssrc\s*=\s*["']?(?:file:|blob:|cid:|data:(?!image\/(?:png|jpeg|gif|webp);base64,))/i;

/** What is pasted keeps its structure, and takes on the colours and fonts of the notes. */
export function cleanPasted(markup: string): string {
  if (lostPicture.test(markup)) tellLostPictures();
  // Rows that are copied out of a table may come without it, and would lose their cells.
  const isOfTable = /^(?:\s|<meta[^>]*>)*<(?:t[rdh]|tbody|thead|tfoot)\b/i.test(markup);
  const content = safeContentOf(isOfTable ? `<table>${markup}</table>` : markup);
  for (const { style } of content.querySelectorAll<HTMLElement>('[style]')) {
    for (const property of keptLooks) style.removeProperty(property);
  }
  for (const el of content.querySelectorAll('[bgcolor]')) el.removeAttribute('bgcolor');
  // Says how far a piece of other notes was cut open, so that a few words don't become a paragraph.
  const [, slice] = /data-pm-slice="(\d+ \d+) /.exec(markup) ?? [];
  if (slice) content.firstElementChild?.setAttribute('data-pm-slice', `${slice} []`);
  const holder = content.ownerDocument.createElement('div');
  holder.append(content);
  return holder.innerHTML;
}
