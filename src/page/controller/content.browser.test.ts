/*
 * Checks which screen, details and address follow when content is loaded, closed or left through
 * the history. Real Content, details and Router code runs against a fake viewApp, and everything
 * that it shows, every address event and every selection goes as a line into one shared log. The
 * store holds back its answers, so a test decides what happens between a question and its answer.
 * Most tests start something without awaiting it, call settled to let it finish, and then compare
 * the log, often with its order.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { EntityKind } from '../../shared/protocol/kinds';
import { Events } from '../base/halvoran/events';
import { tellOnScreen } from '../base/on_screen';
import { Router } from '../base/router/router';
import { TestAddressBar } from '../base/router/test_address_bar';
import type { AnyEntity } from '../collection/entities';
import { MemoryStore } from '../collection/memory_store';
import { Content } from './content';
import { closeEntityDetails, showEntityDetails } from './content_details';
import type { Controller } from './controller';

/** The service answers when a test says so. */
class SlowStore extends MemoryStore {
  readonly answers: (() => void)[] = [];
  override retrieveEntity(options: Parameters<MemoryStore['retrieveEntity']>[0]): { abort: () => void } {
    let isOpen = true;
    // The lookup itself waits too, so it sees the store as it is when the answer is given.
    this.answers.push(() => {
      if (isOpen) super.retrieveEntity(options);
    });
    // Reports the error during the call itself, and the answer that is still queued then does
    // nothing.
    const abort = (): void => {
      isOpen = false;
      options.error?.();
    };
    return { abort };
  }
}

let store: SlowStore;
let log: string[];
let controller: Controller;
let content: Content;

/**
 * Makes a fake method that logs its name and its string arguments; other arguments leave only
 * blanks, which trim removes at the end.
 */
const note =
  (name: string) =>
  (...args: unknown[]): void =>
    void log.push([name, ...args.map((arg) => (typeof arg === 'string' ? arg : ''))].join(' ').trim());

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  store = new SlowStore({ _id: 'me' });
  log = [];
  const viewApp = {
    currentContentTypeId: '',
    canCloseEntityDetails: () => true,
    renderContent: (contentId: string) => {
      log.push(`show ${contentId}`);
      // Kept up to date because opening details depends on the screen that already stands there.
      viewApp.currentContentTypeId = contentId;
    },
    entityDetailsOpen: ({ id }: AnyEntity) => log.push(`details ${id}`),
    renderSidebar: ({ id }: AnyEntity) => log.push(`sidebar ${id}`),
    renderTaskUnavailable: note('no task'),
    renderProjectUnavailable: note('no board'),
  };
  const made = {
    viewApp,
    entityManager: Object.assign(store, { whenWhole: () => Promise.resolve() }),
    service: { isAuthenticated: () => true },
    retrieveEntityRequest: null,
    redirectSignup: note('sign up'),
    // Calls through the controller come back to the Content under test, so a screen opened that
    // way is logged as well.
    showAppContent: (contentId: string, options: object) => content.show(contentId, { ...options }),
  };
  controller = made as unknown as Controller;
  content = new Content(controller);
  // The log is also the owner of these listeners, by which afterEach removes them. Tests therefore
  // empty it with length = 0; a new array would leave the listeners behind.
  Events.on('router/navigate', note('address'), log);
  Events.on('router/navigate/save', note('keep address'), log);
  Events.on('router/navigate/restore', note('former address'), log);
  Events.on('task:select', ({ taskId }) => log.push(`task ${taskId}`), log);
  Events.on('paperItem:select', ({ paperItemId }) => log.push(`branch ${String(paperItemId)}`), log);
});
afterEach(() => {
  Events.off(undefined, undefined, log);
  tellOnScreen();
  vi.restoreAllMocks();
});

const put = (kind: EntityKind, attributes: object): AnyEntity => store.put(kind, attributes);
/** Answers every question, also those that follow, and lets what was deferred run. */
async function settled(): Promise<void> {
  for (let round = 0; round < 5; round++) {
    // The list is emptied before the answers run, so a question raised by an answer waits for the
    // next round. Five rounds allow for a chain such as task, then project.
    for (const answer of store.answers.splice(0)) answer();
    await new Promise((resolve) => setTimeout(resolve));
  }
}

describe('details', () => {
  beforeEach(() => {
    put('PROJECT', { _id: 'p1', name: 'Garden' });
    put('PROJECT', { _id: 'inbox', type: 'INBOX' });
    put('PAPER', { _id: 'm1', name: 'Ideas' });
    put('TASK', { _id: 'onBoard', projectId: 'p1' });
    put('TASK', { _id: 'inInbox', projectId: 'inbox' });
    put('TASK', { _id: 'alone' });
    put('TASK', { _id: 'lost', projectId: 'gone' });
    put('PAPER_ITEM', { _id: 'b1', type: 'node', paperId: 'm1' });
  });

  // An empty selection arrives as null and is logged as that word, so "task null" means that no
  // task is selected.
  const select = (task: string, branch: string): string[] => [`task ${task}`, `branch ${branch}`];
  // Tasks in the inbox and tasks without a project have no board to open, so the planner is shown
  // beneath them. Its address is kept before that of the task is set.
  const inPlanner = (id: string): string[] => [
    'show overview-action-zone',
    'keep address all-tasks/my-planner',
    `address tasks/${id}`,
    `details ${id}`,
    ...select('null', 'null'),
    ...select(id, 'null'),
  ];

  // Two rows show nothing at all: "lost" exists but its project "gone" does not, and "unknown" is
  // no task in the store. Neither changes the address.
  it.each([
    [
      'onBoard',
      [
        'show project',
        'keep address projects/p1',
        'address tasks/onBoard',
        'details onBoard',
        ...select('null', 'null'),
        ...select('onBoard', 'null'),
      ],
    ],
    ['inInbox', inPlanner('inInbox')],
    ['alone', inPlanner('alone')],
    ['lost', ['no board']],
    ['unknown', ['no task']],
  ])('of the task "%s" open over the place that it belongs to', async (taskId, expected) => {
    void content.load('task', { taskId });
    await settled();
    expect(log).toEqual(expected);
  });

  // The calendar and a map stay where they are under a clicked task, unless
  // ensureEntityParentLoaded asks for its board. From "all" the board p1 is opened first even
  // without that option.
  it.each([
    ['overview-calendar', {}, []],
    ['paper', {}, []],
    ['overview-calendar', { ensureEntityParentLoaded: true }, ['show project']],
    ['all', {}, ['show project']],
  ])('of a task that is clicked on "%s" with %j change the screen by %j', async (typeId, options, expected) => {
    Object.assign(controller.viewApp ?? {}, { currentContentTypeId: typeId });
    showEntityDetails(controller, store.getCollection('TASK').get('onBoard'), options);
    await settled();
    // Addresses and selections are left out, as only the change of screen differs between the
    // rows.
    expect(log.filter((line) => /^(show|details) /.test(line))).toEqual([...expected, 'details onBoard']);
  });

  it('of nothing stay closed', async () => {
    showEntityDetails(controller, undefined);
    await settled();
    expect(log).toEqual([]);
  });

  // The selections close a sidebar that stands there already.
  it.each([false, true])('of a branch open beside its map, behind all selections; open before: %s', async (isOpen) => {
    const former = store.getCollection('PAPER_ITEM').get('b1');
    // The open sidebar has the same branch on another tab than the "style" asked for below, and
    // the log must come out the same as without it.
    if (isOpen && former) tellOnScreen({ sidebar: { entity: former, tab: 'comment' } });
    void content.load('paperItem', { paperItemId: 'b1', editorTabId: 'style' });
    await settled();
    expect(log).toEqual([
      'show paper',
      'keep address mindmaps/m1',
      'address branches/b1',
      ...select('null', 'null'),
      'branch b1',
      'task null',
      'sidebar b1',
    ]);
    // The board and the title are those of the map m1, not of the branch that was asked for.
    expect([controller.currentBoard?.id, document.title]).toEqual(['m1', 'Ideas - Zuvo']);
  });

  it('leave nothing selected when they close, unless others have opened meanwhile', async () => {
    const task = store.getCollection('TASK').get('alone');
    const branch = store.getCollection('PAPER_ITEM').get('b1');
    if (!task || !branch) throw new Error('Nothing to show');
    showEntityDetails(controller, task);
    await settled();
    log.length = 0;
    closeEntityDetails(controller);
    await settled();
    expect([log, controller.activeEntity]).toEqual([['former address', 'task null'], undefined]);

    // All three calls run before anything deferred by the closing does, so its late part must
    // notice that the branch has taken over and leave it active.
    showEntityDetails(controller, task);
    closeEntityDetails(controller);
    showEntityDetails(controller, branch);
    await settled();
    expect(controller.activeEntity).toBe(branch);
  });
});

it('shows what was asked for last, however late the service answers', async () => {
  for (const id of ['t1', 't2']) put('TASK', { _id: id });
  void content.load('task', { taskId: 't1' });
  // Lets the first load get a step further before the second overtakes it.
  await Promise.resolve();
  void content.load('task', { taskId: 't2' });
  await settled();
  // The lines with "no " are kept to prove that giving up t1 is not reported as a missing task,
  // although an aborted request ends in its error callback.
  expect(log.filter((line) => line.startsWith('details') || line.startsWith('no '))).toEqual(['details t2']);
});

it('shows nothing more to somebody who has signed out, not even that something is missing', async () => {
  void content.load('task', { taskId: 'unknown' });
  // The request has to be open before viewApp goes, otherwise the sign-out would not fall between
  // question and answer.
  await vi.waitFor(() => expect(store.answers).toHaveLength(1));
  controller.viewApp = undefined;
  await settled();
  expect(log).toEqual([]);
});

it('shows a visitor of a public board nothing else', async () => {
  store.user?.set({ status: 'ANONYMOUS' });
  put('PAPER', { _id: 'm1' });
  put('PAPER_ITEM', { _id: 'b1', type: 'node', paperId: 'm1' });
  // The content "pulse" leads to the sign-up and shows no screen, while the branch loaded next
  // does open its map.
  await content.load('pulse', {});
  expect(log).toEqual(['sign up']);
  void content.load('paperItem', { paperItemId: 'b1' });
  await settled();
  expect(log).toContain('show paper');
});

it.each([true, false])('an unsaved sketch is left only when the answer is %s', async (isLeft) => {
  tellOnScreen({ unsavedSketch: document.body });
  Events.on('alert/actionWillCloseView', (answer) => answer(isLeft), log);
  void content.show('recent');
  await settled();
  // Only the presence of the line is checked, so the same test serves both answers.
  expect(log.includes('show recent')).toBe(isLeft);
});

it('waits for a guide to close, but shows details beside it, and leaves a board that is gone at once', async () => {
  tellOnScreen({ hasGuide: true });
  let proceed = (): void => undefined;
  // Keeps the callback instead of running it, so the guide stays open until the test calls
  // proceed.
  Events.on('onboarding:quit', (run) => (proceed = run), log);
  put('TASK', { _id: 't1' });
  void content.show('recent');
  void content.show('task', { taskId: 't1' });
  await settled();
  // Details open over the present screen and pass the guide, while "recent" would replace that
  // screen and has to wait.
  expect([log.includes('details t1'), log.includes('show recent')]).toEqual([true, false]);
  // With isRedirect the screen changes although the guide has not been closed.
  void content.show('all', { isRedirect: true });
  await settled();
  expect(log).toContain('show all');
  proceed();
  await settled();
  // The request that was held back is not lost by the redirect: it is carried out once the guide
  // lets go.
  expect(log).toContain('show recent');
});

/**
 * Starts a router on an address bar in memory, at "/" and with a storage that remembers nothing,
 * so no earlier visit affects the start. The router listens to Events under its own name and is
 * removed when the test ends.
 */
function startRouter(): TestAddressBar {
  const bar = new TestAddressBar('/');
  const storage = { get: () => null, set: () => {}, remove: () => {} };
  const router = new Router({ controller, storage, addressBar: bar });
  onTestFinished(() => void Events.off(undefined, undefined, router));
  router.start();
  return bar;
}

it('goes back and forward through what was seen, each once', async () => {
  put('PROJECT', { _id: 'p1', name: 'Garden' });
  put('TASK', { _id: 't1', projectId: 'p1' });
  const bar = startRouter();
  await settled();
  for (const [contentId, options] of [
    ['project', { projectId: 'p1' }],
    ['task', { taskId: 't1' }],
  ] as const) {
    void content.load(contentId, options);
    await settled();
  }
  // Closing adds the board as a new entry instead of stepping back, which is why /projects/p1
  // stands both before and after the task in the list below.
  closeEntityDetails(controller);
  await settled();
  void content.load('overview-calendar');
  await settled();
  // Opened from the calendar, the task leaves that screen in place and adds only its own address.
  showEntityDetails(controller, store.getCollection('TASK').get('t1'));
  await settled();

  // The two lists run side by side: entry 3, the board after closing, belongs to "show project",
  // and entry 5, the last, to the task over the calendar.
  const seen = ['/', '/projects/p1', '/tasks/t1', '/projects/p1', '/all-tasks/calendar', '/tasks/t1'];
  const shown = ['show all', 'show project', 'details t1', 'show project', 'show overview-calendar', 'details t1'];
  expect(bar.entries).toEqual(seen);
  // The walk begins at entry 5, so five steps back reach 4 down to 0, and five steps forward reach
  // 1 up to 5.
  for (const [steps, places] of [
    [-1, [4, 3, 2, 1, 0]],
    [1, [1, 2, 3, 4, 5]],
  ] as const) {
    for (const place of places) {
      log.length = 0;
      bar.go(steps);
      await settled();
      // Only the last line counts, because a step to a task may first show the screen beneath it.
      expect([bar.address, log.filter((line) => /^(show|details)/.test(line)).at(-1)]).toEqual([
        seen[place],
        shown[place],
      ]);
    }
  }
  // Past what lay under the details.
  bar.go(-5);
  await settled();
  log.length = 0;
  // From entry 0 this jumps to entry 2 and skips the board at entry 1, so the board has to be
  // shown before the details.
  bar.go(2);
  await settled();
  expect(log.filter((line) => /^(show|details)/.test(line))).toEqual(['show project', 'details t1']);
  // Moving through the history must not add or replace entries, so the list is the same as before
  // the walk.
  expect([bar.entries, bar.address]).toEqual([seen, '/tasks/t1']);
});

it('has the address of the screen on which somebody stays', async () => {
  const bar = startRouter();
  void content.load('overview-calendar');
  await settled();
  tellOnScreen({ hasGuide: true });
  // Calls the second callback, the one for staying, and never the first. The bar has already moved
  // to "/" by then, so the router has to bring it back to the calendar with both entries intact.
  Events.on('onboarding:quit', (_proceed, stay) => stay?.(), log);
  bar.go(-1);
  await settled();
  expect([bar.entries, bar.address]).toEqual([['/', '/all-tasks/calendar'], '/all-tasks/calendar']);
});
