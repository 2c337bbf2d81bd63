import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Events } from '../halvoran/events';
import { Router } from './router';
import { TestAddressBar } from './test_address_bar';

const id = '0a6f2c1e-5b7d-4f3a-9c8e-1d2b3a4c5d6e';

let router: Router;
let bar: TestAddressBar;
let saved: Map<string, string>;
const shown = vi.fn<(contentId: string, options?: unknown) => Promise<boolean>>();

function aRouter(last?: string, address = '/index.html'): void {
  if (router) Events.off(undefined, undefined, router);
  bar = new TestAddressBar(address);
  saved = new Map(last === undefined ? [] : [['router_fragment', last]]);
  const storage = {
    get: (key: string) => saved.get(key) ?? null,
    set: (key: string, value: unknown) => void saved.set(key, String(value)),
    remove: (key: string) => void saved.delete(key),
  };
  router = new Router({ controller: { showAppContent: shown }, storage, addressBar: bar });
}
const address = (): string => bar.address;

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  shown.mockResolvedValue(true);
  aRouter();
});
afterEach(() => {
  vi.restoreAllMocks();
  shown.mockReset();
});

describe('an address', () => {
  it.each([
    ['', 'all', undefined],
    ['folders', 'folders', undefined],
    ['folders/f1', 'folder', { folderId: 'f1' }],
    ['projects', 'no-projects', undefined],
    ['projects/p1/', 'project', { projectId: 'p1' }],
    ['/mindmaps/m1', 'paper', { paperId: 'm1' }],
    ['whiteboards', 'project-board', undefined],
    ['whiteboards/w1?from=mail', 'project-board', { projectBoardId: 'w1' }],
    ['tasks/t1', 'task', { taskId: 't1' }],
    ['tasks/t1/editor-notes-tab', 'task', { taskId: 't1', editorTabId: 'notes' }],
    ['tasks/t1/comment', 'task', { taskId: 't1', editorTabId: 'comment' }],
    [`branches/${id}`, 'paperItem', { paperItemId: id, ensureEntityParentLoaded: true }],
    [
      `whiteboard-elements/${id}/info`,
      'project-board-item',
      { projectBoardItemId: id, editorTabId: 'info', ensureEntityParentLoaded: true },
    ],
    ['branches/anything', 'welcome', undefined],
    ['all-tasks/calendar', 'overview-calendar', { initialViewBy: undefined }],
    ['all-tasks/calendar/due', 'overview-calendar', { initialViewBy: 'dueAt' }],
    ['all-tasks/calendar/constructor', 'overview-calendar', { initialViewBy: undefined }],
    ['all-tasks/my-planner', 'overview-action-zone', undefined],
    ['groups/g1', 'user-groups', { userGroupId: 'g1' }],
    ['pulse', 'pulse', undefined],
    ['pulse/user/u1', 'pulse', { userId: 'u1' }],
    ['pulse/team/g1', 'pulse', { teamId: 'g1' }],
    ['pulse/d1', 'pulse', { discussionMessageId: 'd1' }],
    ['renderer?entityType=PAPER&entityId=m1', 'paper', { paperId: 'm1' }],
    ['renderer?entityType=USER&entityId=u1', 'all', undefined],
    ['no/such/place', 'all', undefined],
  ])('"%s" shows %s', (fragment, contentId, options) => {
    router.start();
    shown.mockClear();
    Events.trigger('router/navigate', 'recent');
    router.navigate(fragment, { trigger: true });
    expect(shown.mock.calls).toEqual([[contentId, options]]);
  });

  it('changes without showing anything unless that is asked for', () => {
    router.navigate('projects/p1');
    expect([address(), shown.mock.calls.length]).toEqual(['/projects/p1', 0]);
    router.navigate('//elsewhere.example/x');
    expect(address()).toBe('/elsewhere.example/x');
  });

  it('that is gone back to is shown', () => {
    router.start();
    shown.mockClear();
    router.navigate('projects/p1');
    router.navigate('mindmaps/m1');
    bar.go(-1);
    expect(shown.mock.calls).toEqual([['project', { projectId: 'p1' }]]);
  });
});

describe('a start', () => {
  it.each([
    ['the last place', 'mindmaps/m1', 'paper', '/mindmaps/m1', 'mindmaps/m1'],
    ['the home list when nothing is saved', undefined, 'all', '/index.html', undefined],
    ['the home list for a place that no longer exists', 'old/place', 'all', '/old/place', undefined],
    ['the home list when that was last', '', 'all', '/', ''],
    ['a saved sign-in screen', 'login', 'login', '/login', undefined],
  ])('shows %s', (_title, last, contentId, at, kept) => {
    aRouter(last);
    router.start();
    expect([shown.mock.calls.map(([shownId]) => shownId), address(), saved.get('router_fragment')]).toEqual([
      [contentId],
      at,
      kept,
    ]);
  });

  it('loses the drive of a page opened as a file', () => {
    aRouter('recent', '/C:/programs/zuvo/index.html');
    router.start();
    expect([shown.mock.calls, address()]).toEqual([[['recent', undefined]], '/recent']);
  });
});

it('remembers every place but sign-in screens and the page file', () => {
  router.navigate('recent');
  for (const fragment of ['login', '/signup', 'two-factor-auth', 'index.html', 'programs/index.html']) {
    router.navigate(fragment);
  }
  expect(saved.get('router_fragment')).toBe('recent');
});

it('leads nobody back to the screens on which they have signed in', () => {
  for (const fragment of ['recent', 'login', 'two-factor-auth', 'welcome']) router.navigate(fragment);
  expect(bar.entries).toEqual(['/index.html', '/recent', '/welcome']);
});

it('brings back the address of the board when the details over it close', () => {
  router.navigate('projects/p1');
  for (const task of ['tasks/t1', 'tasks/t2']) {
    Events.trigger('router/navigate/save');
    router.navigate(task);
  }
  Events.trigger('router/navigate/restore', true);
  expect([address(), shown.mock.calls]).toEqual(['/projects/p1', []]);

  router.navigate('recent');
  Events.trigger('router/navigate/restore', true);
  expect(address()).toBe('/recent');
});

it.each([
  ['a=1&&b', { a: '1', '': undefined, b: undefined }],
  ['a=1=2&a=x%26y+z', { a: 'x%26y+z' }],
  ['a=%C3%BC', { a: 'ü' }],
  ['a=50%', { a: '50%' }],
  ['', false],
])('reads the query "%s"', (text, values) => {
  expect(router.parseQueryString(text)).toEqual(values);
});
