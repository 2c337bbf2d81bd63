import { type Node, Schema } from 'prosemirror-model';
import { escapeHtml } from '../../../shared/html_text';
import { type MarkupElement, type MarkupNode, parseEntityMarkup, textOfMarkup } from '../../base/text/entity_markup';

const shownText = ({ attrs: { text, name } }: Node): string => (name ? `@${name}` : text);

/** Lines of text and mentions. A mention without an id is one of everybody. It shows a present name, and is stored as it was written. */
export const markupSchema = new Schema({
  nodes: {
    doc: { content: 'line+' },
    line: { content: 'inline*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    text: { group: 'inline' },
    mention: {
      group: 'inline',
      inline: true,
      atom: true,
      selectable: false,
      attrs: { id: { default: '' }, type: { default: 'USER' }, text: {}, name: { default: '' } },
      leafText: shownText,
      toDOM: (node) => [
        'bdi',
        { class: 'mention', 'data-mention': node.attrs['id'], 'data-type': node.attrs['type'] },
        shownText(node),
      ],
      parseDOM: [
        {
          tag: 'bdi[data-mention]',
          getAttrs: ({ dataset, textContent }) => ({
            id: dataset['mention'],
            type: dataset['type'],
            text: textContent,
          }),
        },
      ],
    },
  },
});

export const mentionOf = (id: string, written: string, type = 'USER', name = ''): Node =>
  markupSchema.node('mention', { id, type, text: `@${written}`, name });

/** How somebody is called now, if they are known here. */
export type NameOf = (userId: string) => string | undefined;

const keptElements: ReadonlySet<string> = new Set(['entity', 'mention', 'span']);

/** Reads stored entity markup, and also the form with `mention` elements that is made of it for editing. */
export const readMarkup = (markup: string, nameOf?: NameOf): Node =>
  documentOf(piecesOf(parseEntityMarkup(markup.replace(/<br\s*\/?>/gi, '\n'), keptElements), nameOf));

export const readPlainText = (text: string): Node => documentOf([text]);

export function documentOf(pieces: readonly (string | Node)[]): Node {
  const lines: Node[][] = [[]];
  for (const piece of pieces) {
    if (typeof piece !== 'string') {
      lines.at(-1)?.push(piece);
      continue;
    }
    for (const [index, text] of piece.split(/\r\n?|\n/).entries()) {
      if (index > 0) lines.push([]);
      if (text) lines.at(-1)?.push(markupSchema.text(text));
    }
  }
  return markupSchema.node(
    'doc',
    null,
    lines.map((line) => markupSchema.node('line', null, line)),
  );
}

const piecesOf = (nodes: readonly MarkupNode[], nameOf?: NameOf): (string | Node)[] =>
  nodes.flatMap((node) => {
    if (typeof node === 'string') return node;
    if (!isMention(node)) return piecesOf(node.children, nameOf);
    const { id = '', type } = node.attributes;
    // A long name comes clipped, with the whole of it as its title.
    const text = textOfMarkup(node.children, ({ attributes }) => attributes['title']);
    return mentionOf(id === 'all' ? '' : id, text.replace(/^@/, ''), type, type === 'USER' ? nameOf?.(id) : '');
  });

const isMention = ({ name, attributes: { mention, type } }: MarkupElement): boolean =>
  name === 'mention' || (name === 'entity' && Boolean(mention) && (type === 'USER' || type === 'USER_GROUP'));

export const writeMarkup = (doc: Node): string =>
  doc.children.map((line) => line.children.map(markupOf).join('')).join('\n');

function markupOf(node: Node): string {
  if (node.isText) return escapeHtml(node.textContent);
  const { id, type, text } = node.attrs;
  const named = id ? ` id="${escapeHtml(id)}"` : '';
  return `<entity type="${escapeHtml(type)}"${named} mention="true">${escapeHtml(text)}</entity>`;
}

/** Each once, in the order of the text. */
export function findMentionedUserIds(doc: Node): string[] {
  const ids = new Set<string>();
  doc.descendants(({ type, attrs }) => {
    if (type.name === 'mention' && attrs['type'] === 'USER' && attrs['id']) ids.add(attrs['id']);
  });
  return [...ids];
}
