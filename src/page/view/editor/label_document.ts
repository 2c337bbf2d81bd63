import { type Mark, type Node, Schema } from 'prosemirror-model';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import {
  type EditorBlock,
  editorStateToRaw,
  newBlockKey,
  rawToEditorState,
  type StyledRun,
} from '../../../shared/rich_text';

/** One mark holds all styles of a label by their names, unknown ones too; they overlap freely, and the last of a kind counts. */
export const labelSchema = new Schema({
  nodes: {
    doc: { content: 'block+', attrs: { entityMap: { default: {} } } },
    block: {
      content: 'inline*',
      // The block as it was stored: what editors don't know of it is handed on.
      attrs: { stored: { default: null } },
      parseDOM: [{ tag: 'p' }],
      toDOM: () => ['p', 0],
    },
    text: { group: 'inline' },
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
    style: {
      attrs: { name: {} },
      excludes: '',
      parseDOM: [{ tag: '[data-style]', getAttrs: ({ dataset }) => ({ name: dataset['style'] }) }],
      toDOM: ({ attrs }) => ['span', { 'data-style': attrs['name'] }, 0],
    },
  },
});

export const styleMark = (name: string): Mark => labelSchema.mark('style', { name });
export const styleNames = (marks: readonly Mark[]): string[] => marks.map(({ attrs }) => attrs['name']);

export function readLabel(document: RichTextDocument): Node {
  const { blocks, entityMap } = rawToEditorState(document);
  const nodes = blocks.map((stored) => labelSchema.node('block', { stored }, stored.runs.flatMap(nodesOf)));
  return labelSchema.node('doc', { entityMap }, nodes.length ? nodes : labelSchema.node('block'));
}

function nodesOf({ text, styles }: StyledRun): Node[] {
  const marks = styles.map(styleMark);
  return text
    .split(/(\n)/)
    .filter(Boolean)
    .map((piece) => (piece === '\n' ? labelSchema.node('break', null, [], marks) : labelSchema.text(piece, marks)));
}

export function writeLabel(doc: Node): Required<RichTextDocument> {
  const keys = new Set<string>();
  const blocks = doc.children.map((node): EditorBlock => {
    const stored: EditorBlock | null = node.attrs['stored'];
    const runs = node.children.map(({ text = '\n', marks }) => ({ text, styles: styleNames(marks) }));
    // Both halves of a block that was split know the same key.
    const key = stored && !keys.has(stored.key) ? stored.key : newBlockKey();
    keys.add(key);
    // These ranges count letters, so they would point at others in another text.
    const entityRanges = stored && textOf(stored.runs) === textOf(runs) ? stored.entityRanges : [];
    return { type: 'unstyled', depth: 0, data: {}, ...stored, key, runs, entityRanges };
  });
  return editorStateToRaw({ blocks, entityMap: doc.attrs['entityMap'] });
}

const textOf = (runs: readonly StyledRun[]): string => runs.map(({ text }) => text).join('');
