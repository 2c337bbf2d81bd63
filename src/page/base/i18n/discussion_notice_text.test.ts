import { expect, test } from 'vitest';
import type { DiscussionMessageData } from '../../../shared/protocol/fields/discussion_message';
import { getText } from './discussion_notice_text';

test.each<[DiscussionMessageData, string | undefined]>([
  [{ type: 'MEMBER_ADDED', userEntites: ['A', 'B', 'C'] }, 'A, B and C joined'],
  [{ type: 'MEMBER_REMOVED', userEntites: ['A'] }, 'A left'],
  [
    {
      type: 'NAME_UPDATED',
      oldDiscussionNameData: { userNames: ['B'] },
      discussionNameData: { discussionName: '<b>' },
    },
    'A changed name from B to &lt;b&gt;',
  ],
  [{ type: 'ATTACHMENT_ADDED', attachmentIds: ['1', '2'] }, 'A uploaded 2 attachments'],
  [{ type: 'AVATAR_UPDATED', avatarUrl: '' }, 'A removed chat image'],
  [{ type: 'CREATED', i18nCompatible: false }, undefined],
])('the notice %j reads %j', (data, text) => {
  expect(getText({ data: { i18nCompatible: true, sourceUserEntityXml: 'A', ...data } })).toBe(text);
});
