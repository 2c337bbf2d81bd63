import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { DiscussionNameData } from '../../../shared/protocol/fields/notification';
import { prettyJoin } from '../text/util';

/** What a chat was called when something happened to it, as plain text. */
export const getDiscussionName = ({ discussionName, boardName, userNames = [] }: DiscussionNameData = {}): string =>
  discussionName || boardName || (userNames.length ? prettyJoin(userNames) : i18n.getSingular('chat'));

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
