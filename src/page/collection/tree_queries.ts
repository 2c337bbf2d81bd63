import { descendantsOf } from '../../shared/derive/tree';
import type { CommonFields } from '../../shared/protocol/kinds';
import { Collection, type Member } from '../base/halvoran/collection';
import { ancestorIds } from './ancestors';

interface TreeMember extends Member {
  readonly attributes: Readonly<CommonFields & { parentId: string | null }>;
}

/** Items that hold each other, as those of a map and of a whiteboard do. Each kind has an index "parentId". */
export abstract class CollectionTree<M extends TreeMember> extends Collection<M, Collection<M, unknown>> {
  /** By list position, the same for everybody. */
  protected abstract siblingsInOrder(siblings: readonly M[]): readonly M[];

  override filterByIds(ids: readonly string[]): this {
    return this.result(this.modelsByIds(ids));
  }

  filterByParentId(parentId: string): this {
    return this.result(this.indexed('parentId', parentId));
  }

  /** The direct children in the order that the user gave them. */
  filterChildModelsById(id: string): this {
    return this.result(this.childrenOf(id));
  }

  /** As `filterChildModelsById`, as a plain list. */
  childrenOf(id: string): readonly M[] {
    const children = this.indexed('parentId', id);
    return children.length < 2 ? children : this.siblingsInOrder(children);
  }

  /** Appends everything below the item, each one before its own children. */
  appendDescendants(id: string, list: M[]): M[] {
    const descendants = descendantsOf(
      id,
      (parentId) => this.childrenOf(parentId),
      (item) => item.id,
    );
    for (const item of descendants) list.push(item);
    return list;
  }

  /** From the top-most known ancestor to the direct parent. */
  getParentIds(item: M): string[] {
    return ancestorIds(item, (id) => this.get(id));
  }
}
