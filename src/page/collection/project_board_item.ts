import type { ProjectBoardItemType } from '../../shared/protocol/fields/project_board_item';
import { Collection, sortedByKey } from '../base/halvoran/collection';
import type { ProjectBoardItem } from '../model/project_board_item';
import { ancestorIds } from './ancestors';

/** The elements of all loaded whiteboards. */
export class CollectionProjectBoardItem extends Collection<ProjectBoardItem, CollectionProjectBoardItem> {
  protected override get indexRules() {
    return indexRules;
  }

  override filterByIds(ids: readonly string[]): this {
    return this.result(this.modelsByIds(ids));
  }

  filterByProjectBoardId(projectBoardId: string): this {
    return this.result(this.indexed('projectBoardId', projectBoardId));
  }

  filterByProjectBoardIdAndType(projectBoardId: string, type: ProjectBoardItemType): this {
    return this.filterByProjectBoardId(projectBoardId).filtered(({ attributes }) => attributes.type === type);
  }

  filterByParentId(parentId: string): this {
    return this.result(this.indexed('parentId', parentId));
  }

  /** The direct children in the order in which a list shows them. */
  filterChildModelsById(id: string): this {
    return this.result(this.childrenOf(id));
  }

  /** As `filterChildModelsById`, as a plain list. */
  childrenOf(id: string): readonly ProjectBoardItem[] {
    const children = this.indexed('parentId', id);
    return children.length < 2 ? children : sortedByKey(children, ({ attributes }) => attributes.listPosition);
  }

  /** From the outermost known element to the one that holds this one. */
  getParentIds(item: ProjectBoardItem): string[] {
    return ancestorIds(item, (id) => this.get(id));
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
