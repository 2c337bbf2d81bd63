import { LIST_POSITION_INCREMENT } from '../../shared/derive/list_position';
import { escapeHtml } from '../../shared/html_text';
import type { Point } from '../../shared/protocol/fields/entries';
import type { RichTextDocument } from '../../shared/protocol/fields/paper_item';
import type { EntityKind } from '../../shared/protocol/kinds';
import { commonFields, newRecord } from '../core/entity';
import type { Work } from '../core/work';

// For the boards that the service makes by itself.

/** Whoever takes the entities that are made: a piece of work stores them at once. */
export type Maker = Pick<Work, 'actor' | 'environment' | 'createWhole'>;

/** What is left out here clients fill in by their defaults. */
export function put(work: Maker, kind: EntityKind, fields: Readonly<Record<string, unknown>>): string {
  const record = newRecord(commonFields(work.environment.newId(), work.actor.now), fields);
  return work.createWhole(kind, record, { isWhole: true })._id;
}

export const place = (index: number): number => index * LIST_POSITION_INCREMENT;

export const documentOf = (text: string, ...styles: string[]): RichTextDocument => ({
  blocks: [
    {
      key: 'start',
      type: 'unstyled',
      text,
      depth: 0,
      data: {},
      entityRanges: [],
      inlineStyleRanges: styles.map((style) => ({ offset: 0, length: text.length, style })),
    },
  ],
  entityMap: {},
});

export const mapFields = (themeId: string): Record<string, unknown> => ({
  themeId,
  layoutType: 'FULL',
  // Its branches hold phrases, which the usual size would break after every word.
  boardFontSize: 20,
  taskBarV2: true,
  publicPermissions: { addBranch: false, comment: false, vote: false },
});

export interface Idea {
  text: string;
  fields?: Readonly<Record<string, unknown>>;
  below?: readonly Idea[];
}

const centred = (index: number, count: number, step: number): number => (index - (count - 1) / 2) * step;

/** Makes the central idea and all branches of a map. */
export function putIdeas(work: Maker, paperId: string, root: Idea): void {
  const common = ({ text, fields }: Idea): object => ({ ...fields, paperId, text: escapeHtml(text), importance: 1 });
  let creationIndex = 0;
  const branch = (idea: Idea, parentId: string, relative: Point, index: number): void => {
    const id = put(work, 'PAPER_ITEM', {
      ...common(idea),
      type: 'node',
      parentId,
      relative,
      richText: documentOf(idea.text),
      listPosition: place(index),
      creationIndex: creationIndex++,
    });
    const { below = [] } = idea;
    for (const [row, child] of below.entries())
      branch(child, id, { x: Math.sign(relative.x) * 240, y: centred(row, below.length, 70) }, row);
  };
  const rootId = put(work, 'PAPER_ITEM', {
    ...common(root),
    type: 'mainidea',
    relative: { x: 500, y: 500 },
    width: 130,
    height: 80,
    richText: documentOf(root.text, 'fontsize-36', 'verylarge'),
  });
  const { below = [] } = root;
  const half = Math.ceil(below.length / 2);
  // The first half goes down the right side, the second down the left.
  for (const [index, idea] of below.entries())
    branch(idea, rootId, { x: index < half ? 300 : -300, y: centred(index % half, half, 220) }, index);
}
