/*
 * Finds whiteboard elements by board and type, gathers what an element holds, and puts siblings in
 * the order of the rules shared with the service. Lookups by board go through an index, and the
 * type is then checked on that smaller result.
 */
import { elementsInOrder } from '../../shared/derive/project_board_item';
import type { ProjectBoardItemType } from '../../shared/protocol/fields/project_board_item';
import type { ProjectBoardItem } from '../model/project_board_item';
import { CollectionTree } from './tree_queries';

/** The elements of all loaded whiteboards. */
export class CollectionProjectBoardItem extends CollectionTree<ProjectBoardItem> {
  /** What elements of one whiteboard hold, for the rules that the service shares. Those of others may name them too, but stay. */
  recordsWithin(projectBoardId: string | null): (id: string) => ProjectBoardItem['attributes'][] {
    // flatMap filters and unwraps in one pass: a child on another board yields an empty list and
    // vanishes.
    return (id) =>
      this.childrenOf(id).flatMap(({ attributes }) =>
        attributes.projectBoardId === projectBoardId ? [attributes] : [],
      );
  }

  protected override get indexRules() {
    return indexRules;
  }

  protected override siblingsInOrder(siblings: readonly ProjectBoardItem[]): readonly ProjectBoardItem[] {
    // The shared rule works on plain records, so it gets a function that reads them from the
    // models.
    return elementsInOrder(siblings, ({ attributes }) => attributes);
  }

  filterByProjectBoardId(projectBoardId: string): this {
    return this.result(this.indexed('projectBoardId', projectBoardId));
  }

  filterByProjectBoardIdAndType(projectBoardId: string, type: ProjectBoardItemType): this {
    return this.filterByProjectBoardId(projectBoardId).filtered(({ attributes }) => attributes.type === type);
  }
}

type Attributes = ProjectBoardItem['attributes'];

/**
 * Declared after the class, which works because the getter reads it only when called, once the
 * module has loaded.
 */
const indexRules = {
  projectBoardId: {
    reads: ['projectBoardId'],
    keysOf: ({ projectBoardId }: Attributes) => [projectBoardId],
  },
  parentId: { reads: ['parentId'], keysOf: ({ parentId }: Attributes) => [parentId] },
} as const;
