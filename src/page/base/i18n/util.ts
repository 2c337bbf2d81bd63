import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { DiscussionNameData } from '../../../shared/protocol/fields/notification';
import { prettyJoin } from '../text/util';

/** What a chat was called when something happened to it, as plain text. Whoever `nameOf` knows has their present name. */
export function getDiscussionName(
  { discussionName, boardName, userNames = [], userIds = [] }: DiscussionNameData = {},
  nameOf?: (userId: string) => string | undefined,
): string {
  const ownName = discussionName || boardName;
  if (ownName) return ownName;
  const names = userNames.map((name, index) => nameOf?.(userIds[index] ?? '') ?? name);
  return names.length ? prettyJoin(names) : i18n.getSingular('chat');
}

/** With a `dynamicContentType` the entity's present name is shown in place of the given one. */
export function getEntityXml(type: string, id = '', name = '', dynamicContentType?: string): string {
  const dynamic = dynamicContentType ? ` dynamiccontenttype="${escapeHtml(dynamicContentType)}"` : '';
  return `<entity type="${escapeHtml(type)}" id="${escapeHtml(id)}"${dynamic}>${escapeHtml(name)}</entity>`;
}

export const getDiscussionEntityXml = (
  discussionId: string | undefined,
  nameData: DiscussionNameData | undefined,
  { dynamicContent = true } = {},
): string =>
  getEntityXml('DISCUSSION', discussionId, getDiscussionName(nameData), dynamicContent ? 'DISCUSSION_NAME' : undefined);
