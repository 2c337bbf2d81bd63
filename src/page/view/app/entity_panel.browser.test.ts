import { html } from 'lit-html';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import type { AnyEntity } from '../../collection/entities';
import { openPopover, type Popup } from '../../kit/popover';
import { startScreen } from '../../test_screen';
import type { App } from './app';
import { keepsDetailsOpen } from './click_away';
import { FakeDetails, startShell } from './test_shell';

const listener = {};
let app: App;
let first: AnyEntity;
let second: AnyEntity;
let told: string[];

beforeEach(async () => {
  const screen = await startScreen();
  screen.put('PROJECT', { _id: 'shed', name: 'Shed roof', type: 'NORMAL' });
  first = screen.put('TASK', { _id: 't1', projectId: 'shed' });
  second = screen.put('TASK', { _id: 't2', projectId: 'shed' });
  app = startShell(screen);
  app.renderContent('project', { projectId: 'shed' });
  told = [];
  for (const event of ['entity/details/opened', 'entity/details/close', 'entity/details/closed'] as const) {
    Events.on(event, () => told.push(event.slice('entity/details/'.length)), listener);
  }
});
afterEach(() => {
  Events.off(undefined, undefined, listener);
});

const details = (): FakeDetails => {
  const { view } = app.panel;
  if (!(view instanceof FakeDetails)) throw new Error('No details are shown');
  return view;
};
const quick = { sidebarAnimationDuration: 0 };
const opened = async (entity = first, options: object = {}): Promise<FakeDetails> => {
  app.entityDetailsOpen(entity, { ...quick, ...options });
  await expect.poll(() => app.panel.isOpen).toBe(true);
  return details();
};
const isShut = (): boolean => app.panel.view === undefined && !app.regions.taskDetails.classList.contains('open');

test.each([
  ['a press on the screen that asks for comments', 'comment', {}, 'TEXTAREA'],
  ['a press on a task, whatever tab was open last', undefined, {}, 'INPUT'],
  ['a key', 'info', { takesFocus: true }, 'BUTTON'],
  ['a selection that they follow', 'comment', { takesFocus: false }, 'INPUT'],
] as const)(
  'details that are opened by %s get their part of the keys',
  async (_way, editorTabId, options, expected) => {
    app.regions.content.append(document.createElement('input'));
    app.regions.content.querySelector('input')?.focus();
    await opened(first, { editorTabId, ...options });
    expect(document.activeElement?.nodeName).toBe(expected);
  },
);

test('a screen that a list has led to gets the keys when that closes; whoever is writing beside it goes on', async () => {
  const { content, header } = app.regions;
  const opener = header.appendChild(document.createElement('button'));
  const openList = (): Popup | undefined => openPopover(html`<button>Go</button>`, { anchor: opener });
  const list = openList();
  app.renderContent('all');
  list?.close();
  await expect.poll(() => document.activeElement).toBe(content);
  opener.focus();
  openList()?.close();
  expect(document.activeElement).toBe(opener);
  app.renderContent('overview-list');
  expect(document.activeElement).toBe(content);
  const field = header.appendChild(document.createElement('input'));
  field.focus();
  app.renderContent('all');
  expect(document.activeElement).toBe(field);
});

test('Escape on the screen beside them closes the details, unless a field has the focus', async () => {
  await opened();
  const field = app.el.appendChild(document.createElement('input'));
  field.focus();
  await userEvent.keyboard('{Escape}');
  expect(app.panel.isOpen).toBe(true);
  field.remove();
  await userEvent.keyboard('{Escape}');
  await expect.poll(isShut).toBe(true);
});

test('details with something unsent refuse once, and the Delete key goes on working', async () => {
  const view = await opened();
  view.hasUnsent = true;
  app.entityDetailsClose(quick);
  expect(details()).toBe(view);
  expect(told).toEqual(['opened']);
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Delete' }));
  expect(view.deletions).toBe(1);

  app.entityDetailsClose(quick);
  await expect.poll(isShut).toBe(true);
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Delete' }));
  expect(view.deletions).toBe(1);
  expect(told).toEqual(['opened', 'close', 'closed']);
});

test('the Delete key belongs to a field that has the focus', async () => {
  const view = await opened();
  view.el.querySelector('textarea')?.focus();
  view.el.querySelector('textarea')?.dispatchEvent(new KeyboardEvent('keyup', { key: 'Delete', bubbles: true }));
  expect(view.deletions).toBe(0);
});

test('the Delete key that was pressed in a field deletes nothing when it is let go beside it', async () => {
  const view = await opened();
  view.el.querySelector('textarea')?.focus();
  await userEvent.keyboard('{Delete>}');
  view.el.querySelector('textarea')?.blur();
  await userEvent.keyboard('{/Delete}');
  expect(view.deletions).toBe(0);
  await userEvent.keyboard('{Delete}');
  expect(view.deletions).toBe(1);
});

test('an opening during a closing wins, and the focus comes back to the screen afterwards', async () => {
  const view = await opened();
  view.el.querySelector('textarea')?.focus();
  app.entityDetailsClose({ sidebarAnimationDuration: 40 });
  expect(document.activeElement).toBe(app.regions.content);
  await opened(second);
  await new Promise((resolve) => setTimeout(resolve, 80));
  expect(details().model).toBe(second);
  expect(told).toEqual(['opened', 'close', 'opened']);
});

test('the same task in the same tab keeps its view; another tab or board builds it anew', async () => {
  const view = await opened();
  expect(await opened()).toBe(view);
  expect(await opened(first, { editorTabId: 'info' })).toBe(view);
  const inTab = await opened(first, { editorTabId: 'comment' });
  expect([inTab.activeTab, view.isRemoved]).toEqual(['comment', true]);
  app.renderContent('overview-action-zone', { dontCloseEntitySidebar: true });
  expect(await opened(first, { editorTabId: 'comment' })).not.toBe(inTab);
});

test('the screen gives way to the panel, unless it stays under it', async () => {
  await opened();
  expect(app.regions.contentWrapper.style.marginRight).toBe('408px');
  app.renderContent('all', { dontCloseEntitySidebar: true });
  app.content?.el.toggleAttribute('data-stays-under-details', true);
  await expect.poll(() => app.currentContentTypeId).toBe('all');
  expect(app.regions.contentWrapper.style.marginRight).toBe('0px');
});

test('other content takes the details along without telling that they were closed by hand', async () => {
  await opened();
  app.renderContent('all');
  expect(app.panel.view).toBeUndefined();
  await expect.poll(() => told).toEqual(['opened', 'closed']);
});

test.each([
  ['<div></div>', false],
  ['<button></button>', false],
  ['<div id="header"><i></i></div>', true],
  ['<div class="popover"><i></i></div>', true],
  ['<div class="dropdown-menu"><i></i></div>', true],
  ['<div data-keeps-details><i></i></div>', true],
])('a click into %s keeps the details open: %s', (markup, isKept) => {
  const place = document.createElement('div');
  place.innerHTML = markup;
  let target: Element = place;
  while (target.firstElementChild) target = target.firstElementChild;
  expect(keepsDetailsOpen(target)).toBe(isKept);
});

test('a click on the free screen closes the details; a drag or a click inside does not', async () => {
  await opened();
  const press = (from: number, to: number, target: Element = app.regions.content): void => {
    target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX: from, clientY: 300 }));
    target.dispatchEvent(new MouseEvent('mouseup', { bubbles: true, clientX: to, clientY: 300 }));
  };
  press(400, 460);
  press(1300, 1300, details().el);
  expect(told).not.toContain('close');
  press(400, 402);
  expect(told).toContain('close');
});

test('the sidebar of a branch takes the place of the details, also of unsent files, and they take its place', async () => {
  (await opened()).hasUnsent = true;
  app.renderSidebar(second);
  await expect.poll(isShut).toBe(true);
  expect(told).toEqual(['opened', 'closed']);
  await opened();
  await expect.poll(() => app.regions.sidebarMount.childElementCount).toBe(0);
});

test('a sidebar that is shown again stays, though its removal had begun', async () => {
  const { sidebarMount } = app.regions;
  const branch = app.entityManager.getCollection('TASK').get('t1');
  if (!branch) throw new Error('No entity');
  app.renderSidebar(branch, { editorTabId: 'notes' });
  const shown = sidebarMount.firstElementChild;
  app.renderSidebar(branch);
  expect(sidebarMount.firstElementChild).toBe(shown);
  app.removeSidebar();
  app.renderSidebar(branch, { editorTabId: 'notes' });
  expect(sidebarMount.firstElementChild).toBe(shown);
  app.removeSidebar();
  app.renderSidebar(second);
  await expect.poll(() => sidebarMount.childElementCount).toBe(1);
  expect(onScreen.sidebar?.entity.id).toBe('t2');
  app.removeSidebar(false);
  expect([onScreen.sidebar, sidebarMount.childElementCount]).toEqual([undefined, 0]);
});
