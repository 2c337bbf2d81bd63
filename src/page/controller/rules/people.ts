import type { BoardKind } from '../../../shared/derive/permissions';
import type { Discussion } from '../../model/discussion';
import type { User } from '../../model/user';
import { placesOf, publicBoardIds } from '../../model/user_boards';
import type { UserGroup } from '../../model/user_group';
import type { RuledRun } from './ruled_run';
import { deleteLocally } from './local_change';

/** Who was taken out of a chat no longer sees it. */
export function onChangeDiscussionMembers(discussion: Discussion, { entityManager }: RuledRun): void {
  const isMember = ({ userId }: { userId?: string }): boolean => userId === entityManager.user?.id;
  const hasLeft = discussion.previous('members').some(isMember) && !discussion.get('members').some(isMember);
  if (entityManager.user && hasLeft) deleteLocally(entityManager, discussion);
}

/** A team is there for its members and its maker, and perhaps for everybody of the plan. */
export function leaveTeamWhenHidden(team: UserGroup, { entityManager }: RuledRun): void {
  const { user } = entityManager;
  if (!user || team.isUserMember(user.id) || team.get('createdBy') === user.id) return;
  const isOpenToPlan = team.get('visibility') === 'PLAN_MEMBERS' && user.get('teamOwner') !== null;
  if (!isOpenToPlan) deleteLocally(entityManager, team);
}

/** Who leaves a plan leaves the teams that were only open to it. */
export function onChangeUserTeamOwner(user: User, run: RuledRun): void {
  const { entityManager } = run;
  if (user.id !== entityManager.user?.id || user.get('teamOwner') !== null) return;
  for (const team of entityManager.getCollection('USER_GROUP').filterByVisibilities(['PLAN_MEMBERS'])) {
    leaveTeamWhenHidden(team, run);
  }
}

/** A public board that is no longer in the user's own list is gone, unless the user belongs to it. */
export const leavePublicBoards =
  (kind: BoardKind) =>
  (user: User, { entityManager }: RuledRun): void => {
    if (user.id !== entityManager.user?.id) return;
    const { publicList } = placesOf(kind);
    const kept = new Set(publicBoardIds(user.attributes, kind));
    for (const id of publicBoardIds({ ...user.attributes, [publicList]: user.previous(publicList) }, kind)) {
      const board = kept.has(id) ? undefined : entityManager.getCollection(kind).get(id);
      if (board && !board.isUserMember(user.id)) deleteLocally(entityManager, board);
    }
  };
