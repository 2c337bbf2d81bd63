import type { ProjectBoardItemType } from '../../shared/protocol/fields/project_board_item';
import type { ProjectBoardItem } from '../model/project_board_item';
import { CollectionTree } from './tree_queries';

/** The elements of all loaded whiteboards. */
export class CollectionProjectBoardItem extends CollectionTree<ProjectBoardItem> {
  protected override get indexRules() {
    return indexRules;
  }

  filterByProjectBoardId(projectBoardId: string): this {
    return this.result(this.indexed('projectBoardId', projectBoardId));
  }

  filterByProjectBoardIdAndType(projectBoardId: string, type: ProjectBoardItemType): this {
    return this.filterByProjectBoardId(projectBoardId).filtered(({ attributes }) => attributes.type === type);
  }
}

type Attributes = ProjectBoardItem['attributes'];

const indexRules = {
  projectBoardId: {
    reads: ['projectBoardId'],
    keysOf: ({ projectBoardId }: Attributes) => [projectBoardId],
  },
  parentId: { reads: ['parentId'], keysOf: ({ parentId }: Attributes) => [parentId] },
} as const;
