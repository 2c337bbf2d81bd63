/*
 * Builds the whiteboard model on the shared `Board`, giving it the defaults, the permission prefix
 * and the time at which the user last opened it. The remaining methods answer from the board's own
 * attributes.
 */
import { boardDefaults } from '../../shared/protocol/fields/entries';
import { BoardPermissionGroups } from '../../shared/protocol/fields/paper';
import { type ProjectBoardFields, ProjectBoardTypes } from '../../shared/protocol/fields/project_board';
import type { EntityRecord } from '../../shared/protocol/kinds';
import type { EntityStore } from '../collection/entities';
import { Board } from './board';
import type { User } from './user';

/**
 * A function, so each board gets an object of its own. The entries after the spread win over
 * shared defaults of the same name.
 */
const defaults = (): ProjectBoardFields => ({
  ...boardDefaults(),
  defaultProjectId: null,
  backgroundColor: '#ffffff',
  voting: true,
  boardFontFamily: null,
});

export interface ProjectBoardEvents {
  hidePopovers: [];
}

/** One whiteboard. */
export class ProjectBoard extends Board<ProjectBoardFields, ProjectBoardEvents> {
  static readonly Types = ProjectBoardTypes;
  static readonly PermissionGroups = BoardPermissionGroups;

  protected readonly permissionPrefix = 'projectBoard';

  constructor(attributes: Partial<EntityRecord<'PROJECT_BOARD'>> = {}) {
    super('PROJECT_BOARD', defaults(), attributes);
  }

  protected get entity(): ProjectBoard {
    return this;
  }

  isZuvoTemplate(): boolean {
    return this.get('type') === 'ZUVO_TEMPLATE';
  }

  isVotingEnabled(): boolean {
    return this.get('voting');
  }

  getBoardFont(): string | null {
    return this.get('boardFontFamily');
  }

  hasUnreadDiscussion(entityManager: EntityStore): boolean {
    // A board without a type counts as 'NORMAL'. For other types the answer is false before any
    // messages are looked at.
    return (this.get('type') ?? 'NORMAL') === 'NORMAL' && this.hasUnreadMessages(entityManager);
  }

  protected lastOpenedAt(user: User): string | null | undefined {
    // Undefined when the user has no settings for this board.
    return user.getProjectBoardSettings2(this.id)?.lastOpenedAt;
  }
}
