import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { takeAbilities } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { lasting } from '../../base/cache/lasting';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { startScreen, type TestScreen } from '../../test_screen';
import type { App } from './app';
import { parts } from './parts';
import type { Screen } from './screens';
import { FakeFilters, FakeScreen, startShell } from './test_shell';

const listener = {};
let screen: TestScreen;
let app: App;
let told: string[];

beforeEach(async () => {
  screen = await startScreen();
  screen.put('PROJECT', { _id: 'shed', name: 'Shed roof', type: 'NORMAL' });
  screen.put('PROJECT', { _id: 'inbox', type: 'INBOX' });
  screen.put('PAPER', { _id: 'map', name: 'Ideas' });
  screen.put('PAPER_ITEM', { _id: 'branch', type: 'node', paperId: 'map' });
  screen.put('PROJECT_BOARD', { _id: 'wall', name: 'Wall' });
  screen.put('PROJECT_BOARD_ITEM', { _id: 'note', type: 'note', projectBoardId: 'wall' });
  screen.put('DISCUSSION', { _id: 'pulse', type: 'PULSE' });
  app = startShell(screen);
  told = [];
  Events.on('undo_manager/enable', () => told.push('enable'), listener);
  Events.on('undo_manager/disable', () => told.push('disable'), listener);
  Events.on('app/content/updated', ({ typeId }) => told.push(typeId), listener);
  Events.on('controller/load/view', (typeId) => told.push(`ask for ${typeId}`), listener);
});
afterEach(() => {
  Events.off(undefined, undefined, listener);
  vi.restoreAllMocks();
});

const nextTurn = (): Promise<unknown> => new Promise((resolve) => setTimeout(resolve));
const shown = (): FakeScreen => {
  if (!(app.content instanceof FakeScreen)) throw new Error('No screen stands');
  return app.content;
};

const board = { projectId: 'shed' };
test.each([
  // type, options, region of the filters, status and assignee filter, undo, open board
  ['project', board, true, 'status assignees', false, 'shed'],
  ['paper', { paperId: 'map' }, false, '', true, 'map'],
  ['paperItem', { paperItemId: 'branch' }, true, '', true, 'map'],
  ['project-board', { projectBoardId: 'wall' }, false, '', true, 'wall'],
  ['project-board-item', { projectBoardItemId: 'note' }, true, '', true, 'wall'],
  ['overview-action-zone', {}, true, 'status', false, undefined],
  ['overview-archived', {}, true, '', false, undefined],
  ['all', {}, false, '', false, undefined],
  ['pulse', {}, false, '', false, undefined],
  ['no such place', {}, false, '', false, undefined],
])('"%s" stands at once with what belongs to it', async (typeId, options, hasRegion, controls, hasUndo, boardId) => {
  app.renderContent(typeId, options);
  expect(app.regions.content.childElementCount).toBe(1);
  expect(app.content?.model?.id).toBe(boardId);
  expect(app.openProject ?? app.openPaper ?? app.openProjectBoard).toBe(boardId);
  expect(app.regions.filters.hidden).toBe(!hasRegion);
  const { filters } = app;
  if (!(filters instanceof FakeFilters)) throw new Error('No filters');
  const { bar, status, assignees } = filters.controls;
  expect([bar && status && 'status', bar && assignees && 'assignees'].filter(Boolean).join(' ')).toBe(controls);
  expect(told.filter((event) => event.endsWith('able')).at(-1) === 'enable').toBe(hasUndo);
  await nextTurn();
  expect(app.currentContentTypeId).toBe(typeId);
  expect(told).toContain(typeId);
});

test.each(['all', 'overview-archived'])('a task board that is gone leaves "%s" its filters', async (typeId) => {
  const { filters, regions } = app;
  if (!(filters instanceof FakeFilters)) throw new Error('No filters');
  const state = (): object => ({ ...filters.controls, isHidden: regions.filters.hidden });
  app.renderContent(typeId);
  const before = state();
  app.renderContent('project', { projectId: 'gone' });
  (await screen.call('gone')).answer(404, {});
  await expect.poll(() => document.querySelector('.modal-title')?.textContent).toBe('Task Board Unavailable');
  expect(state()).toEqual(before);
});

test('of several requests the newest is shown, whenever the service answers', async () => {
  app.renderContent('project', { projectId: 'far away' });
  expect(app.regions.content.ariaBusy).toBe('true');
  app.renderContent('paper', { paperId: 'map' });
  expect(app.regions.content.ariaBusy).toBeNull();
  (await screen.call('far')).answer(200, { project: { _id: 'far away', type: 'NORMAL', version: 1 } });
  await vi.waitUntil(() => screen.entityManager.getCollection('PROJECT').get('far away'));
  await nextTurn();
  expect(app.content?.model?.id).toBe('map');
  expect(told).not.toContain('project');
});

test('a board that stands already is built anew only for another mode or on request', () => {
  app.renderContent('project', { ...board, projectView: 'column' });
  const first = shown();
  expect(first.loaded).toEqual(['column']);
  for (const options of [board, { ...board, taskId: 't1' }, { ...board, projectView: 'column' }]) {
    app.renderContent('project', options);
    expect(shown()).toBe(first);
  }
  app.renderContent('project', { ...board, projectView: 'gantt' });
  expect(shown()).not.toBe(first);
  const second = shown();
  app.renderContent('project', { ...board, forceShow: true });
  expect(shown()).not.toBe(second);
  expect(second.isRemoved).toBe(true);
});

test('the views of all tasks are one screen', () => {
  app.renderContent('overview-action-zone');
  const planner = shown();
  expect(app.openPlanner).toBe(true);
  app.renderContent('overview-calendar', { initialViewBy: 'dueAt' });
  expect(shown()).toBe(planner);
  expect(planner.loaded).toEqual(['overview-action-zone', 'overview-calendar']);
  expect(app.openPlanner).toBe(false);
});

test('the tools of the planner stay away only from the archive', () => {
  const planner: Screen = {
    icon: 'planner',
    isKept: true,
    make: (place) => new FakeScreen(place),
    makeSubHeader: () => new View(),
  };
  const places = ['overview-list', 'overview-archived', 'overview-calendar'];
  app.remove();
  app = startShell(screen, {
    contentTypes: Object.fromEntries(places.map((id) => [id, { screen: planner, title: () => id }])),
  });
  const isHidden = places.map((id) => {
    app.renderContent(id);
    return app.regions.subHeader.hidden;
  });
  expect(isHidden).toEqual([false, true, false]);
});

test('the inbox is no board, and who stands on a board that goes is led away', async () => {
  app.renderContent('project', { projectId: 'inbox' });
  expect(told).toContain('ask for overview-action-zone');
  expect(app.content).toBeUndefined();

  told.length = 0;
  app.renderContent('project-board', { projectBoardId: 'wall' });
  const boards = screen.entityManager.getCollection('PROJECT_BOARD');
  const wall = boards.get('wall');
  if (wall) boards.remove(wall);
  await nextTurn();
  expect(told).toContain('ask for all');
});

test('a screen that can not be built leaves a notice and the way home', () => {
  const failing = {
    make: () => {
      throw new Error('broken');
    },
    icon: 'planner',
  };
  const error = vi.spyOn(console, 'error').mockReturnValue();
  app.remove();
  const contentTypes = { ...parts.contentTypes, pulse: { screen: failing, title: () => 'Team Pulse' } };
  app = startShell(screen, { contentTypes });
  app.renderContent('pulse');
  expect(error).toHaveBeenCalled();
  expect(app.regions.content.textContent).toContain('Team Pulse');
  app.regions.content.querySelector<HTMLElement>('.home')?.click();
  expect(told).toContain('ask for all');
});

test('the question for the password of a board goes when other content comes', () => {
  const enter = vi.fn();
  app.prompts.showPublicBoardAuthPopup({ entityId: 'shed', entityType: 'PROJECT' }, enter);
  expect(document.querySelector('.modal input[type=password]')).not.toBeNull();
  app.renderContent('all');
  expect(document.querySelector('.modal input[type=password]')).toBeNull();
});

test('a board that could not be shown can be tried again', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const make = vi.spyOn(app.parts.contentTypes['project']?.screen ?? { make: () => new View() }, 'make');
  make.mockImplementationOnce(() => {
    throw new Error('Broken');
  });
  app.renderContent('project', board);
  expect(app.content).not.toBeInstanceOf(FakeScreen);
  app.regions.content.querySelector<HTMLElement>('.retry')?.click();
  expect(app.content).toBeInstanceOf(FakeScreen);
});

test('a board that fails once it has been loaded says so, too', async () => {
  app.renderContent('project', board);
  app.content?.trigger('view:failed');
  await expect.poll(() => app.regions.content.textContent).toContain('Your work is safe');
  app.regions.content.querySelector<HTMLElement>('.retry')?.click();
  expect(app.content).toBeInstanceOf(FakeScreen);
});

test('a board that the program could not finish drawing is not opened by itself at the next start', async () => {
  app.renderContent('project', board);
  expect(app.content).toBeInstanceOf(FakeScreen);
  const isMarked = (): boolean => lasting.get('unfinished-drawing/shed') !== null;
  expect(isMarked()).toBe(true);
  app.remove();
  expect(isMarked()).toBe(false);

  // A program that no longer answers removes nothing.
  lasting.set('unfinished-drawing/shed', 'true');
  app = startShell(screen);
  app.renderContent('project', board);
  expect(app.content).not.toBeInstanceOf(FakeScreen);
  expect(app.regions.content.textContent).toContain('was not opened by itself');
  app.regions.content.querySelector<HTMLElement>('.retry')?.click();
  expect(app.content).toBeInstanceOf(FakeScreen);
  Object.assign(screen.entityManager.getCollection('PROJECT').get('shed') ?? {}, { loaded: true });
  await expect.poll(isMarked).toBe(false);
});

test('a new task board asks for its view, keeps it, and opens too when the question is taken away', async () => {
  app.renderContent('project', { ...board, showProjectViewPicker: true });
  expect(shown().loaded).toEqual([]);
  await page.getByRole('button', { name: /Gantt/ }).click();
  await expect.poll(() => shown().loaded).toEqual(['gantt']);
  expect(screen.entityManager.getCollection('PROJECT').get('shed')?.get('defaultView')).toBe('GANTT');

  app.renderContent('project', { ...board, showProjectViewPicker: true, forceShow: true });
  app.renderContent('project', board);
  expect(shown().loaded).toEqual(['gantt']);
});

test('the address of an import that the service lacks says so over the home, and is not kept', () => {
  takeAbilities({ capabilities: [] });
  const info = vi.spyOn(Alert, 'info').mockReturnValue();
  Events.on('router/navigate', (address) => told.push(`address "${address}"`), listener);
  app.renderContent('tavorell-cloud-import');
  expect(shown().loaded).toEqual(['all']);
  expect(told).toContain('address ""');
  expect(info).toHaveBeenCalledWith(expect.stringContaining('does not offer this import'));
  expect(app.hasView('overlay')).toBe(false);
});

test('what fills the whole screen goes with its screen', () => {
  app.renderContent('paper', { paperId: 'map' });
  app.el.classList.add('presenter-fullscreen');
  app.renderContent('all');
  expect(app.regions.header.checkVisibility()).toBe(true);
});
