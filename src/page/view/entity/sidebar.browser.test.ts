import { html } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { deletion } from '../../../shared/derive/deletion';
import { Cache } from '../../base/cache/cache';
import type { EntityTab } from '../../base/entity_tab';
import { View } from '../../base/halvoran/view';
import type { Task } from '../../model/task';
import { startScreen } from '../../test_screen';
import { EntitySidebar, type SidebarOptions, type SidebarTab, type TabContent } from './sidebar';

class Sample extends EntitySidebar<Task> {
  readonly entered: string[] = [];
  constructor(options: SidebarOptions<Task>) {
    super(options, { validTabs: ['info', 'notes', 'files'], defaultActiveTab: 'info' });
  }
  protected drawHeader = (): unknown => html`<h2>${this.model.get('name')}</h2>`;
  protected override getTabs(): SidebarTab<EntityTab>[] {
    return (['info', 'notes', 'files'] as const).map((id) => ({
      id,
      icon: 'info',
      label: id,
      warning: id === 'files' ? 'No files here' : undefined,
    }));
  }
  protected makeTab(id: string): TabContent {
    return Object.assign(new View(), { focus: () => this.entered.push(id) });
  }
}

test('the tab that was clicked gets the caret, also when it was open, and is remembered; that of an opener is not; a disabled one says why', async () => {
  const screen = await startScreen();
  const options = { entityManager: screen.entityManager, model: screen.aTask() };
  const sidebar = screen.show(new Sample(options));
  for (const name of ['notes', 'notes']) await page.getByRole('tab', { name }).click();
  sidebar.render();
  await page.getByRole('tab', { name: 'files' }).click({ force: true });
  await expect.element(page.getByText('No files here')).toBeVisible();
  await page.getByRole('alertdialog').getByRole('button').click();
  expect(sidebar.entered).toEqual(['notes', 'notes']);
  const opened = (editorTabId?: EntityTab): string => new Sample({ ...options, editorTabId }).activeTab;
  expect([opened('info'), opened('tasks'), opened()]).toEqual(['info', 'notes', 'notes']);
  expect(sidebar.el.querySelector('footer')?.textContent).toContain('Created by You');
});

test('a deletion elsewhere closes it by force, once', async () => {
  const screen = await startScreen();
  const model = screen.aTask();
  const closes: unknown[] = [];
  screen
    .show(new Sample({ entityManager: screen.entityManager, model }))
    .on('view:closed', (options) => closes.push(options));
  screen.changeElsewhere(model, { deleted: true });
  expect(closes).toEqual([{ force: true }]);
});

test('a deletion elsewhere hands back what was being written, if anything was', async () => {
  const screen = await startScreen();
  const notice = page.getByRole('alertdialog');
  for (const typed of ['cups', undefined]) {
    const model = screen.aTask();
    const field = document.createElement('textarea');
    field.value = 'Six ';
    screen.show(new Sample({ entityManager: screen.entityManager, model })).el.append(field);
    field.focus();
    if (typed) await userEvent.keyboard(typed);
    // A comment that waits does not take the place of it, also in a field that closes when it loses the focus.
    field.addEventListener('blur', () => field.remove());
    if (typed) new Cache(screen).updateTaskAddCommentCache(model.id, 'And plates');
    screen.changeElsewhere(model, { deleted: true });
    if (!typed) continue;
    await expect.element(notice).toHaveTextContent('You wrote:And platesSix cups');
    await notice.getByRole('button', { name: 'Ok' }).click();
    await vi.waitUntil(() => !notice.query());
  }
  // Nor whoever deletes it themselves, whatever waits there, nor when a load of all data has left out what is archived.
  const { entityManager } = screen;
  const [own, archived] = [screen.aTask(), screen.aTask({ status: 'ARCHIVED' })];
  for (const model of [own, archived]) {
    new Cache(screen).updateTaskAddCommentCache(model.id, 'Six cups');
    screen.show(new Sample({ entityManager, model }));
  }
  entityManager.updateEntity({ entity: own, patches: deletion });
  entityManager.updateEntities({ data: {} });
  expect(entityManager.getCollection('TASK').get(archived.id)).toBeUndefined();
  expect(notice.query()).toBeNull();
  // Until then keys are taken for the rest of a word.
  await userEvent.click(document.body);
});

test('Escape leaves a text that is being written first, and then the details', async () => {
  const screen = await startScreen();
  const closes: unknown[] = [];
  const sidebar = screen.show(new Sample({ entityManager: screen.entityManager, model: screen.aTask() }));
  sidebar.on('view:closed', () => closes.push('closed'));
  const field = document.createElement('textarea');
  sidebar.el.append(field);
  field.focus();
  await userEvent.keyboard('Six{Escape}');
  expect([closes, document.activeElement?.role, field.value]).toEqual([[], 'tab', 'Six']);
  await userEvent.keyboard('{Escape}');
  expect(closes).toEqual(['closed']);
});
