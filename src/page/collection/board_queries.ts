import { containsSubString } from '../base/text/util';
import type { BoardKind, BoardType } from '../../shared/derive/permissions';
import { i18n } from '../../shared/i18n/current';
import type { BoardFields } from '../../shared/protocol/fields/entries';
import type { CommonFields } from '../../shared/protocol/kinds';
import { Collection, type Member } from '../base/halvoran/collection';
import type { User } from '../model/user';
import type { EntityStore } from './entities';

/** What the queries read of a board, whatever its kind. */
export interface QueriedBoard extends Member {
  readonly attributes: Readonly<CommonFields & BoardFields & { type?: BoardType; parentBoardId?: string | null }>;
  isPublic(): boolean;
  isZuvoTemplate(): boolean;
  isUserMember(userId: string): boolean;
}

const templateTypes: Readonly<Record<BoardKind, readonly BoardType[]>> = {
  PAPER: ['TEMPLATE', 'ZUVO_TEMPLATE', 'ZUVO_ORGANIC_TEMPLATE', 'ZUVO_RADIAL_TEMPLATE'],
  PROJECT: ['TEMPLATE', 'ZUVO_TEMPLATE'],
  PROJECT_BOARD: ['TEMPLATE', 'ZUVO_TEMPLATE'],
};

/** Old boards lack the type. */
const typeOf = ({ attributes }: QueriedBoard): BoardType => attributes.type ?? 'NORMAL';

/**
 * The questions that lists of mind maps, task boards and whiteboards ask alike. The collection of each kind adds its own
 * queries, and the names under which screens ask for the lists at the end (`getActivePapers` for `getActive` ...).
 */
export abstract class CollectionBoard<M extends QueriedBoard> extends Collection<M, Collection<M, unknown>> {
  protected abstract get kind(): BoardKind;

  override filterByIds(ids: readonly string[]): this {
    return this.result(this.modelsByIds(ids));
  }

  filterByNotIds(ids: readonly string[]): this {
    const left = new Set(ids);
    return this.filtered(({ id }) => !left.has(id));
  }

  filterByArchived(isArchived: boolean): this {
    return this.filtered(({ attributes }) => attributes.archived === isArchived);
  }

  filterByType(type: BoardType): this {
    return this.filtered((board) => typeOf(board) === type);
  }

  filterByTypes(types: readonly BoardType[]): this {
    return this.filtered((board) => types.includes(typeOf(board)));
  }

  filterByName(text: string): this {
    return this.filtered(({ attributes }) => containsSubString(attributes.name, text));
  }

  /** An inbox belongs to nobody's list of boards. */
  filterByOwnerUserId(userId: string, isNegated = false): this {
    return this.filtered(
      (board) => (board.attributes.ownerUserId === userId) !== isNegated && typeOf(board) !== 'INBOX',
    );
  }

  filterByIsUserMember(userId: string): this {
    return this.filtered((board) => board.isUserMember(userId));
  }

  filterByZuvoPartnerId(partnerId: string): this {
    return this.filtered(({ attributes }) => attributes.zuvoPartnerId === partnerId);
  }

  /** The product's own templates exist once for each language. */
  filterByLocaleOrNotZuvoTemplate(locale = 'en'): this {
    return this.filtered(
      (board) => typeOf(board) !== 'ZUVO_TEMPLATE' || (board.attributes.language || 'en') === locale,
    );
  }

  filterByDocumentCategoryId(categoryId: string): this {
    return this.filterByDocumentCategoryIds([categoryId]);
  }

  filterByDocumentCategoryIds(categoryIds: readonly string[]): this {
    return this.filtered(
      ({ attributes }) => attributes.documentCategoryIds?.some((id) => categoryIds.includes(id)) ?? false,
    );
  }

  /** Leaves out public boards that the user has nothing to do with. */
  filterPublicByVisibility({ user }: EntityStore): this {
    return this.filtered(
      (board) => !board.isPublic() || board.isZuvoTemplate() || (user !== undefined && board.isUserMember(user.id)),
    );
  }

  /** Boards of other people that the user has not opened yet. */
  filterByIsNewlyShared({ user }: EntityStore): this {
    if (!user) return this.result([]);
    return this.filterByOwnerUserId(user.id, true).filtered((board) => !this.#lastOpenedAt(user, board));
  }

  filterByLastOpened(user: User): this {
    return this.filtered((board) => Boolean(this.#lastOpenedAt(user, board)));
  }

  /** What belongs to the folder, in the order in which it was filed. */
  filterByFolderId(store: EntityStore, folderId: string): this {
    return this.filterByIds(store.getCollection('FOLDER').get(folderId)?.getDocumentIds(this.kind) ?? []);
  }

  filterByNoFolder(store: EntityStore): this {
    const filed = new Set(store.getCollection('FOLDER').models.flatMap((folder) => folder.getDocumentIds(this.kind)));
    return this.filterByArchived(false)
      .filterByType('NORMAL')
      .filtered(({ id }) => !filed.has(id));
  }

  orderByName(): this {
    return this.sortedByName(({ attributes }) => attributes.name);
  }

  /** Boards of this type come last. */
  orderByType(type: BoardType): this {
    return this.sorted((board) => typeOf(board) === type);
  }

  orderByCreatedAt(): this {
    return this.sorted(({ attributes }) => attributes.createdAt);
  }

  orderByLastUpdatedAt(): this {
    return this.sorted(({ attributes }) => attributes.lastUpdatedAt, { isDescending: true });
  }

  orderByLastOpened(user: User): this {
    return this.sorted((board) => this.#lastOpenedAt(user, board), { isDescending: true });
  }

  /** The user's own order; boards that it doesn't name follow in the order in which the user came to them. */
  orderByListPosition(user: User): this {
    const listed = this.modelsByIds([...new Set(user.getBoardOrder(this.kind))]);
    const placed = new Set(listed);
    const others = this.filtered((board) => !placed.has(board)).sorted(
      ({ attributes }) => attributes.members.find(({ userId }) => userId === user.id)?.addedAt,
    );
    return this.result([...listed, ...others]);
  }

  /** Unarchived ordinary boards of the user, in the user's order. */
  protected getActive(user: User, isWithLinked = false): this {
    return this.filterByArchived(false)
      .filterByType('NORMAL')
      .#accessible(user, isWithLinked)
      .orderByListPosition(user);
  }

  protected getRecent(user: User, isWithLinked = false): this {
    return this.filterByLastOpened(user)
      .orderByLastOpened(user)
      .filterByArchived(false)
      .#accessible(user, isWithLinked);
  }

  protected getArchived(): this {
    return this.filterByArchived(true).filterByType('NORMAL').orderByName();
  }

  /** Boards of other people that the user works on. */
  protected getShared({ user }: EntityStore): this {
    return user ? this.getActive(user).filterByOwnerUserId(user.id, true) : this.result([]);
  }

  protected getTemplates(store: EntityStore, types = templateTypes[this.kind], isArchived = false): this {
    return this.filterByArchived(isArchived)
      .filterByTypes(types)
      .filterByLocaleOrNotZuvoTemplate(i18n.locale)
      .filterPublicByVisibility(store)
      .orderByName()
      .orderByType('ZUVO_TEMPLATE');
  }

  protected getPartnerTemplates(store: EntityStore): this {
    const partnerId = store.user?.get('zuvoPartnerId');
    return partnerId ? this.getTemplates(store, ['ZUVO_TEMPLATE']).filterByZuvoPartnerId(partnerId) : this.result([]);
  }

  protected filterByIsUserMemberOrHasPublic(user: User): this {
    const publicIds = new Set(user.getPublicDocumentIds(this.kind));
    return this.filtered((board) => board.isUserMember(user.id) || publicIds.has(board.id));
  }

  #accessible(user: User, isWithLinked: boolean): this {
    const boards = this.filterByIsUserMemberOrHasPublic(user);
    return isWithLinked ? boards : boards.filtered(({ attributes }) => !attributes.parentBoardId);
  }

  #lastOpenedAt(user: User, { id }: M): string | null | undefined {
    return user.getBoardSettings(this.kind, id)?.lastOpenedAt;
  }
}
