import { afterEach, expect, test } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { attachEventHandlers } from './entity_links';

const place = document.createElement('div');
const told: unknown[][] = [];
attachEventHandlers(place);
Events.on('controller/load/view', (...args) => told.push(args));
Events.on('people/sidebar/chat/open', (...args) => told.push(['chat', ...args]));
afterEach(() => told.splice(0));

const loaded = { ensureEntityParentLoaded: true };

test.each<[string, string, unknown[]]>([
  ['task-link', 'data-editor-tab-id="comment"', ['task', { taskId: 'a', editorTabId: 'comment', ...loaded }]],
  ['task-link', '', ['task', { taskId: 'a', editorTabId: undefined, ...loaded }]],
  ['paper-item-link', '', ['paperItem', { paperItemId: 'a', editorTabId: undefined, ...loaded }]],
  [
    'project-board-item-link',
    '',
    ['project-board-item', { projectBoardItemId: 'a', editorTabId: undefined, ...loaded }],
  ],
  ['project-link', 'data-view="gantt"', ['project', { projectId: 'a', projectView: 'gantt' }]],
  ['folder-link', '', ['folder', { folderId: 'a' }]],
  ['paper-link', '', ['paper', { paperId: 'a' }]],
  ['project-board-link', '', ['project-board', { projectBoardId: 'a' }]],
  ['user-group-link', '', ['user-groups', { userGroupId: 'a' }]],
  ['pulse-answer-link', '', ['pulse', { discussionMessageId: 'a' }]],
  ['pulse-link', '', ['pulse']],
  ['user-link', '', ['chat', 'a']],
  ['discussion-link', '', ['chat', 'a', true]],
])('a click within a %s (%s) opens what it names, and follows no address', (name, attributes, expected) => {
  place.innerHTML = `<a class="${name}" data-id="a" ${attributes} href="/elsewhere"><b>It</b></a>`;
  const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 });
  place.querySelector('b')?.dispatchEvent(click);
  expect([told, click.defaultPrevented]).toEqual([[expected], true]);
});

test('a key on a task leads into its details', () => {
  place.innerHTML = '<a class="task-link" data-id="a">It</a>';
  place.querySelector('a')?.click();
  expect(told).toEqual([['task', { taskId: 'a', takesFocus: true, ...loaded }]]);
});
