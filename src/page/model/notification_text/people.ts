import { i18n } from '../../../shared/i18n/current';
import type { NotificationData } from '../../../shared/protocol/fields/notification';
import { getDiscussionEntityXml } from '../../base/i18n/util';
import { actorOf, sentenceOf, type Sentences } from './sentences';

const discussion: Sentences = {
  CREATED: '{{userName}} added you to chat {{chatName}}.',
  NAME_UPDATED: '{{userName}} changed name of chat {{oldChatName}} to {{chatName}}.',
  MEMBER_REMOVED: '{{userName}} removed you from {{chatName}}.',
  MEMBER_ADDED: '{{userName}} added you to {{chatName}}.',
  ZOOM: '{{userName}} started a Zoom meeting in {{chatName}}.',
  JITSI: '{{userName}} started an Zuvo Video meeting in {{chatName}}.',
};

const userGroup: Sentences = {
  NAME_UPDATED: '{{sourceUserEntityXml}} changed name of group {{oldUserGroupEntityXml}} to {{userGroupEntityXml}}.',
  MEMBER_REMOVED: '{{sourceUserEntityXml}} removed you from group {{userGroupEntityXml}}.',
  MEMBER_ADDED: '{{addedByUserEntityXml}} added you to group {{userGroupEntityXml}}.',
};

export function discussionText(data: NotificationData): string | undefined {
  const { type, discussionId, discussionNameData, oldDiscussionNameData, attachmentIds = [] } = data;
  // A renaming keeps both names as they were then.
  const options = { dynamicContent: type !== 'NAME_UPDATED' };
  const names = {
    userName: actorOf(data),
    chatName: getDiscussionEntityXml(discussionId, discussionNameData, options),
    oldChatName: getDiscussionEntityXml(discussionId, oldDiscussionNameData, options),
  };
  if (type !== 'ATTACHMENT_ADDED') return sentenceOf(discussion, data, names);
  return i18n.getPlural(
    '{{userName}} uploaded 1 attachment to {{chatName}}.',
    '{{userName}} uploaded {{count}} attachments to {{chatName}}.',
    { ...names, count: attachmentIds.length },
  );
}

export function unreadDiscussionText({ discussionId, discussionNameData = {} }: NotificationData): string | undefined {
  const { discussionName, discussionType: type } = discussionNameData;
  const name = getDiscussionEntityXml(discussionId, discussionNameData);
  if (discussionName) return i18n.getSingular('You have unread messages in {{chatName}}', { chatName: name });
  if (type === 'PROJECT_BOARD' || type === 'PROJECT' || type === 'PAPER') {
    return i18n.getSingular('You have unread messages in your discussion on {{projectName}}', { projectName: name });
  }
  if (type === 'ONE_TO_ONE')
    return i18n.getSingular('You have unread messages in your chat with {{userName}}', { userName: name });
  return type === 'MULTI_USER'
    ? i18n.getSingular('You have unread messages in the chat with {{userNames}}', { userNames: name })
    : undefined;
}

export function userGroupText(data: NotificationData): string | undefined {
  const {
    sourceUserEntityXml = '',
    addedByUserEntityXml = '',
    userGroupEntityXml = '',
    oldUserGroupEntityXml = '',
  } = data;
  return sentenceOf(userGroup, data, {
    sourceUserEntityXml,
    addedByUserEntityXml,
    userGroupEntityXml,
    oldUserGroupEntityXml,
  });
}
