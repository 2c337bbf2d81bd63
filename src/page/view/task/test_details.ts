import type { EntityTab } from '../../base/entity_tab';
import { onTestFinished, vi } from 'vitest';
import { Alert } from '../../base/alert/alert';
import { flushViews } from '../../base/halvoran/view';
import type { Task } from '../../model/task';
import { type ScreenOptions, startScreen } from '../../test_screen';
import { TaskContext } from './context';
import { TaskSidebar } from './sidebar';

type Given = Partial<Task['attributes']>;
type Role = 'ADMIN' | 'DEFAULT' | 'READ_ONLY';

/** A task in a category of a board that Ann shares with Ben. */
export async function startTask(
  given: Given = {},
  { role = 'ADMIN', ...options }: ScreenOptions & { role?: Role } = {},
) {
  const screen = await startScreen(options);
  const { entityManager } = screen;
  const ben = screen.aUser('Ben');
  const board = screen.aBoard('PROJECT', {}, { role, members: [ben] });
  const group = screen.aGroup(board);
  const task = screen.aTask({ projectId: board.id, groupId: group.id, ...given });
  const warn = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const open = (editorTabId: EntityTab = 'info'): TaskSidebar =>
    screen.show(new TaskSidebar({ entityManager, model: task, editorTabId }));
  return { screen, entityManager, ben, board, group, task, warn, open, context: TaskContext.of(entityManager, task) };
}

export function find<E extends HTMLElement = HTMLElement>(selector: string, text = ''): E {
  flushViews();
  const found = [...document.querySelectorAll<E>(selector)].find((el) => el.textContent.includes(text));
  if (!found) throw new Error(`Nothing is ${selector} ${text}`);
  return found;
}

export function textsOf(selector: string): string[] {
  flushViews();
  return [...document.querySelectorAll(selector)].map((el) => el.textContent.trim().replace(/\s+/g, ' '));
}

export const assignedTo = (...ids: string[]): Given => ({
  assigned: ids.map((userId) => ({ userId, byUserId: 'ann' })),
});
