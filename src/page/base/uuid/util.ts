/*
 * Passes the configured namespace to the shared functions that make discussion ids, so that
 * callers name only the two users or the board.
 */
import { discussionIdOfBoard, discussionIdOfUsers } from '../../../shared/ids';
import { conf } from '../conf';

export { isUuid } from '../../../shared/ids';

export const generateDiscussionUuid = (userIds: readonly [string, string]): string =>
  discussionIdOfUsers(userIds, conf.discussionUuidNamespace);

export const generateBoardDiscussionUuid = (entityType: string, boardId: string): string =>
  discussionIdOfBoard(entityType, boardId, conf.discussionUuidNamespace);
