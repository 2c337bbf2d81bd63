import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { DiscussionMessageData } from '../../../shared/protocol/fields/discussion_message';
import { getDiscussionName } from './util';

const nameList = (names: readonly string[] = []): string =>
  names.length < 2
    ? (names[0] ?? '')
    : i18n.getSingular('{{nameOne}} and {{nameTwo}}', {
        nameOne: names.slice(0, -1).join(', '),
        nameTwo: names.at(-1) ?? '',
      });

/** What happened to a chat, as entity markup in the person's language. Where there is none, the notice's own text counts. */
export function getText(
  { data = {} }: { data?: DiscussionMessageData | undefined },
  nameOf?: (userId: string) => string | undefined,
): string | undefined {
  if (!data.i18nCompatible) return undefined;
  const { sourceUserEntityXml: userName = '', userEntity: hostFullname = '', videoServiceType: service } = data;
  switch (data.type) {
    case 'CREATED':
      return i18n.getSingular('{{userName}} created chat', { userName });
    case 'NAME_UPDATED':
      return i18n.getSingular('{{userName}} changed name from {{oldChatName}} to {{chatName}}', {
        userName,
        oldChatName: escapeHtml(getDiscussionName(data.oldDiscussionNameData, nameOf)),
        chatName: escapeHtml(getDiscussionName(data.discussionNameData, nameOf)),
      });
    case 'AVATAR_UPDATED':
      return data.avatarUrl
        ? i18n.getSingular('{{userName}} changed chat image', { userName })
        : i18n.getSingular('{{userName}} removed chat image', { userName });
    case 'ATTACHMENT_ADDED':
      return i18n.getPlural('{{userName}} uploaded 1 attachment', '{{userName}} uploaded {{count}} attachments', {
        userName,
        count: data.attachmentIds?.length ?? 0,
      });
    case 'MEMBER_REMOVED':
      return i18n.getSingular('{{userNames}} left', { userNames: nameList(data.userEntites) });
    case 'MEMBER_ADDED':
      return i18n.getSingular('{{userNames}} joined', { userNames: nameList(data.userEntites) });
    case 'VIDEO_MEETING_STARTED':
      if (service === 'ZOOM') return i18n.getSingular('Zoom meeting started by {{hostFullname}}', { hostFullname });
      if (service !== 'JITSI') return undefined;
      return i18n.getSingular('Zuvo Video meeting started by {{hostFullname}}', { hostFullname });
    case 'VIDEO_MEETING_FINISHED':
      if (service === 'ZOOM') return i18n.getSingular('Zoom meeting finished');
      return service === 'JITSI' ? i18n.getSingular('Zuvo Video meeting finished') : undefined;
    case undefined:
    default:
      return undefined;
  }
}
