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
  [
    {
      type: 'NAME_UPDATED',
      oldDiscussionNameData: { userNames: ['B', 'Invited person', 'Cleo'], userIds: ['b', 'eve', 'c'] },
      discussionNameData: { discussionName: 'Picnic' },
    },
    'A changed name from B, Eve and Cleo to Picnic',
  ],
])('the notice %j reads %j', (data, text) => {
  const nameOf = (id: string): string | undefined => (id === 'eve' ? 'Eve' : undefined);
  expect(getText({ data: { i18nCompatible: true, sourceUserEntityXml: 'A', ...data } }, nameOf)).toBe(text);
});
