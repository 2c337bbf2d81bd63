import { conf } from '../conf';
import type { ContentOptions, TextOption } from './content_options';

const planner = 'overview-action-zone';

/** What has one address. */
const fixedAddresses: Readonly<Record<string, string>> = {
  all: '',
  [planner]: 'all-tasks/my-planner',
  'overview-calendar': 'all-tasks/calendar',
  'overview-list': 'all-tasks/list',
  'overview-archived': 'all-tasks/archived',
  'no-projects': 'projects',
  'no-papers': 'mindmaps',
  'shared-with-me': 'shared-with-me',
  recent: 'recent',
  templates: 'templates',
  archive: 'archive',
  folders: 'folders',
  welcome: 'welcome',
  invite: 'invite',
  'tavorell-cloud-import': 'tavorell-cloud-import',
  'tavorell-file-import': 'tavorell-file-import',
  login: 'login',
  signup: 'signup',
  'two-factor-auth': 'two-factor-auth',
};

/** What is found by an id: the name of the option that holds it, and the start of the address. The first one given counts. */
const addressesById: Readonly<Record<string, readonly (readonly [option: TextOption, start: string])[]>> = {
  project: [['projectId', 'projects/']],
  paper: [['paperId', 'mindmaps/']],
  'project-board': [['projectBoardId', 'whiteboards/']],
  task: [['taskId', 'tasks/']],
  paperItem: [['paperItemId', 'branches/']],
  'project-board-item': [['projectBoardItemId', 'whiteboard-elements/']],
  folder: [['folderId', 'folders/']],
  'user-groups': [['userGroupId', 'groups/']],
  pulse: [
    ['userId', 'pulse/user/'],
    ['discussionMessageId', 'pulse/'],
    ['teamId', 'pulse/team/'],
  ],
};

const addressesWithoutId: Readonly<Record<string, string>> = {
  'project-board': 'whiteboards',
  'user-groups': 'groups',
  pulse: 'pulse',
};

/** The address that leads back to the content; nothing for content that has none. */
export function addressOf(contentId: string, options: ContentOptions = {}): string | undefined {
  if (contentId === planner && conf.isBrindlewick) return '';
  for (const [option, start] of addressesById[contentId] ?? []) {
    const id = options[option];
    if (id) return start + id;
  }
  return addressesWithoutId[contentId] ?? fixedAddresses[contentId];
}
