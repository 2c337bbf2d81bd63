/*
 * Leads contents to their addresses with `addressOf` and back again with `findContent`, so that
 * the two can't drift apart unnoticed for the contents listed. Further cases cover contents that
 * have no address, and which id counts when several are given.
 */
import { expect, it } from 'vitest';
import { findContent } from './routes';
import { addressOf } from './content_address';

const id = '0a6f2c1e-5b7d-4f3a-9c8e-1d2b3a4c5d6e';

it.each([
  ['all', {}, ''],
  ['shared-with-me', {}, 'shared-with-me'],
  ['recent', {}, 'recent'],
  ['templates', {}, 'templates'],
  ['archive', {}, 'archive'],
  ['folders', {}, 'folders'],
  ['folder', { folderId: 'f1' }, 'folders/f1'],
  ['no-projects', {}, 'projects'],
  ['project', { projectId: 'p1' }, 'projects/p1'],
  ['no-papers', {}, 'mindmaps'],
  ['paper', { paperId: 'm1' }, 'mindmaps/m1'],
  ['project-board', {}, 'whiteboards'],
  ['project-board', { projectBoardId: 'w1' }, 'whiteboards/w1'],
  ['task', { taskId: 't1' }, 'tasks/t1'],
  ['paperItem', { paperItemId: id }, `branches/${id}`],
  ['project-board-item', { projectBoardItemId: id }, `whiteboard-elements/${id}`],
  ['overview-action-zone', {}, 'all-tasks/my-planner'],
  ['overview-calendar', {}, 'all-tasks/calendar'],
  ['overview-list', {}, 'all-tasks/list'],
  ['overview-archived', {}, 'all-tasks/archived'],
  ['user-groups', {}, 'groups'],
  ['user-groups', { userGroupId: 'g1' }, 'groups/g1'],
  ['pulse', {}, 'pulse'],
  ['pulse', { discussionMessageId: 'd1' }, 'pulse/d1'],
  ['pulse', { teamId: 'g1' }, 'pulse/team/g1'],
  ['pulse', { userId: 'u1' }, 'pulse/user/u1'],
  ['welcome', {}, 'welcome'],
  ['invite', {}, 'invite'],
  ['tavorell-cloud-import', {}, 'tavorell-cloud-import'],
  ['tavorell-file-import', {}, 'tavorell-file-import'],
  ['login', {}, 'login'],
  ['signup', {}, 'signup'],
  ['two-factor-auth', {}, 'two-factor-auth'],
])('leads from "%s" with %j to an address and back', (contentId, options, address) => {
  expect(addressOf(contentId, options)).toBe(address);
  // Options are compared only where the row has some, so a row with `{}` checks the content id
  // alone.
  expect(findContent(address)).toMatchObject({ contentId, ...(Object.keys(options).length && { options }) });
});

it.each([
  ['mobile', {}],
  ['tavorell-export', {}],
  ['project', { projectId: undefined }],
])('has none for "%s" with %j', (contentId, options) => {
  // An id that is undefined is passed over like a missing one. For "project" no address without an
  // id is listed, so nothing is left to answer.
  expect(addressOf(contentId, options)).toBeUndefined();
});

it('counts the person before the team', () => {
  // `userId` stands first in the list for "pulse", so it wins although `teamId` comes first in the
  // options here.
  expect(addressOf('pulse', { teamId: 'g1', userId: 'u1' })).toBe('pulse/user/u1');
});
