import { isUuid } from '../../../shared/ids';
import { readEntityTab } from '../entity_tab';
import type { ContentOptions, ContentTexts } from './content_options';

/** What the controller is asked to show. */
export interface Content {
  contentId: string;
  options?: ContentOptions;
}

/**
 * The addresses and what they show. A part after ":" is handed over under its name; one with "?" may be missing. The first match
 * counts. Every address that the controller writes must lead back to the content that wrote it: the last one opens at the next start.
 */
export const routes: readonly (readonly [pattern: string, contentId: string])[] = [
  ['', 'all'],
  ['all', 'all'],
  ['shared-with-me', 'shared-with-me'],
  ['recent', 'recent'],
  ['templates', 'templates'],
  ['archive', 'archive'],
  ['folders', 'folders'],
  ['folders/:folderId', 'folder'],
  ['projects', 'no-projects'],
  ['projects/:projectId', 'project'],
  ['mindmaps', 'no-papers'],
  ['mindmaps/:paperId', 'paper'],
  ['whiteboards/:projectBoardId?', 'project-board'],
  ['tasks/:taskId/:editorTabId?', 'task'],
  ['branches/:paperItemId/:editorTabId?', 'paperItem'],
  ['whiteboard-elements/:projectBoardItemId/:editorTabId?', 'project-board-item'],
  ['all-tasks/calendar/:initialViewBy?', 'overview-calendar'],
  ['all-tasks/list', 'overview-list'],
  ['all-tasks/archived', 'overview-archived'],
  ['all-tasks/my-planner', 'overview-action-zone'],
  ['groups/:userGroupId?', 'user-groups'],
  ['pulse/user/:userId', 'pulse'],
  ['pulse/team/:teamId', 'pulse'],
  ['pulse/:discussionMessageId?', 'pulse'],
  ['invite', 'invite'],
  ['welcome', 'welcome'],
  ['tavorell-cloud-import', 'tavorell-cloud-import'],
  ['tavorell-file-import', 'tavorell-file-import'],
  ['login', 'login'],
  ['signup', 'signup'],
  ['two-factor-auth', 'two-factor-auth'],
];

const calendarViews: Readonly<Record<string, string>> = { start: 'startAt', due: 'dueAt' };

/** Nothing for an address that shows nothing. A query does not count. */
export function findContent(fragment: string): Content | undefined {
  const parts = fragment
    .replace(/[?#].*/s, '')
    .replace(/\/$/, '')
    .split('/');
  for (const [pattern, contentId] of routes) {
    const options = matchParts(pattern.split('/'), parts);
    if (options) return complete(contentId, options);
  }
  return undefined;
}

/** Their details lie over a board or list, whose address comes back when they close. */
export const isEntityAddress = (fragment: string): boolean => /^(tasks|branches|whiteboard-elements)\//.test(fragment);

function complete(contentId: string, { editorTabId, ...parts }: Record<string, string>): Content {
  const texts: ContentTexts = parts;
  const tab = readEntityTab(editorTabId);
  const options = { ...texts, ...(tab && { editorTabId: tab }) };
  switch (contentId) {
    case 'paperItem':
    case 'project-board-item':
      if (!isUuid(options.paperItemId ?? options.projectBoardItemId ?? '')) return { contentId: 'welcome' };
      return { contentId, options: { ...options, ensureEntityParentLoaded: true } };
    case 'overview-calendar': {
      const view = options.initialViewBy ?? '';
      return {
        contentId,
        options: { initialViewBy: Object.hasOwn(calendarViews, view) ? calendarViews[view] : undefined },
      };
    }
    default:
      return Object.keys(options).length ? { contentId, options } : { contentId };
  }
}

function matchParts(pattern: readonly string[], parts: readonly string[]): Record<string, string> | undefined {
  if (parts.length > pattern.length) return undefined;
  const options: Record<string, string> = {};
  for (const [index, expected] of pattern.entries()) {
    const part = parts[index];
    const [, name, mayMiss] = /^:(\w+)(\?)?$/.exec(expected) ?? [];
    if (name === undefined) {
      if (part !== expected) return undefined;
    } else if (part) options[name] = part;
    else if (!mayMiss) return undefined;
  }
  return options;
}
