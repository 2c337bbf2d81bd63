/*
 * Offers the board queries for whiteboards by handing each one to CollectionBoard under a name of
 * its own, without state or rules added here. What counts as active, shared or archived is
 * therefore decided in the base class, and a change there reaches the task boards of
 * CollectionProject too.
 */
import type { ProjectBoardType } from '../../shared/protocol/fields/project_board';
import type { ProjectBoard } from '../model/project_board';
import type { User } from '../model/user';
import { CollectionBoard } from './board_queries';
import type { EntityStore } from './entities';

/** All whiteboards that the signed-in user can see. */
export class CollectionProjectBoard extends CollectionBoard<ProjectBoard> {
  protected get kind() {
    return 'PROJECT_BOARD' as const;
  }

  getActiveProjectBoards(user: User): this {
    // Takes no choice about linked boards, unlike the same query for task boards, so the default
    // of the base class applies.
    return this.getActive(user);
  }

  getRecentProjectBoards(user: User): this {
    return this.getRecent(user);
  }

  getArchivedProjectBoards(): this {
    return this.getArchived();
  }

  getSharedProjectBoards(entityManager: EntityStore): this {
    return this.getShared(entityManager);
  }

  getTemplateProjectBoards(entityManager: EntityStore, types?: readonly ProjectBoardType[]): this {
    return this.getTemplates(entityManager, types);
  }

  getArchivedTemplateProjectBoards(entityManager: EntityStore, types?: readonly ProjectBoardType[]): this {
    // The final true asks the shared query for archived templates in place of current ones.
    return this.getTemplates(entityManager, types, true);
  }

  getPartnerTemplateProjectBoards(entityManager: EntityStore): this {
    return this.getPartnerTemplates(entityManager);
  }

  filterByIsUserMemberOrHasPublicProjectBoard(user: User): this {
    return this.filterByIsUserMemberOrHasPublic(user);
  }
}
