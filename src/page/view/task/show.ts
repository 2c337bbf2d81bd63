import dayjs from 'dayjs';
import { html, render, type TemplateResult } from 'lit-html';
import { boardPermissions } from '../../../shared/derive/permissions';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { View } from '../../base/halvoran/view';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import type { Task } from '../../model/task';
import type { ApiResult } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { TaskDate } from './component/dates';
import { TaskContext } from './context';
import { Edit } from './edit';
import { drawMoveTaskPopover } from './move_task_popover_template';
import { TaskSidebar } from './sidebar';

/** The two layouts of a task's details side by side, on one task: what is changed in one shows in the other. */
export function show(place: HTMLElement): () => void {
  const owner = new View();
  const store = new MemoryStore({
    _id: 'ann',
    fullname: 'Ann Berg',
    email: 'ann@example.org',
    tags: ['wood', 'paint'],
  });
  // There is no service here: the history is empty, and comments are shown from the task.
  const answerEmpty = (_request: unknown, done: (result: ApiResult) => void): { abort(): void } => {
    const timer = setTimeout(() => done({ status: 200, body: {} }));
    return { abort: () => clearTimeout(timer) };
  };
  const api = { getTaskFeedItems: answerEmpty, getEntityAttachmentThumbnailUrls: answerEmpty };
  const served = { getAPI: () => api, loadEntities() {}, retrieveEntity() {} };
  const entityManager = Object.assign(store, served) as unknown as ShellEntityManager;
  const model = fill(store);
  const frame = (id: string, view: View): TemplateResult =>
    html`<div class="card" style="width: 408px; height: 820px; overflow: hidden">
      ${owner.addView(id, view).render().el}
    </div>`;
  const dates = (['startAt', 'dueAt'] as const).map(
    (field) => owner.addView(field, new TaskDate(TaskContext.of(entityManager, model), field, 'toolbar')).render().el,
  );
  const projects = store.getCollection('PROJECT').models;
  const move = drawMoveTaskPopover({ projects, task: model, onMove() {}, onClose() {} });
  render(
    specimens(
      specimen('Panel', 6, frame('panel', new Edit({ entityManager, model }))),
      specimen('Sidebar', 6, frame('sidebar', new TaskSidebar({ entityManager, model }))),
      specimen('Dates in a toolbar', 6, html`<div style="display: flex">${dates}</div>`),
      specimen('Move to a board', 6, move),
    ),
    place,
  );
  return () => owner.remove();
}

function fill(store: MemoryStore): Task {
  const addedAt = dayjs().subtract(2, 'hour').toISOString();
  const stamp = { addedBy: 'ben', addedAt };
  const inDays = (days: number): UserDate => ({
    date: dayjs().add(days, 'day').startOf('hour').toISOString(),
    hasTime: true,
  });
  const members = ['ann', 'ben'].map((userId) => ({
    _id: userId,
    userId,
    permissionGroup: 'ADMIN' as const,
    ...stamp,
  }));
  const permissions = boardPermissions('PROJECT', { members }, 'ann');
  store.put('USER', { _id: 'ben', fullname: 'Ben Okafor', email: 'ben@example.org' });
  store.put('PROJECT', { _id: 'garden', name: 'Garden library', type: 'NORMAL', members, permissions });
  store.put('GROUP', { _id: 'shelves', name: 'Shelves', projectId: 'garden', style: 'STYLE_7' });
  const task = store.put('TASK', {
    name: 'Build the shelves for the shed',
    projectId: 'garden',
    groupId: 'shelves',
    createdBy: 'ben',
    status: 'IN_PROGRESS',
    percentComplete: 40,
    urgency: 'HIGH',
    dueAt: inDays(3),
    notes: 'Larch, not oak.\nThe lowest shelf starts at 30 cm.',
    tags: ['wood'],
    attachments: [
      {
        _id: 'plan',
        filename: 'Plan.pdf',
        url: 'https://example.org/plan',
        type: 'DROPBOX',
        filesize: 0,
        thumbnailUrl: null,
        ...stamp,
      },
    ],
    assigned: [{ userId: 'ben', byUserId: 'ann', addedAt }],
    importantDates: [{ _id: 'delivery', notes: 'The boards arrive', startAt: inDays(1), endAt: null }],
    subtasks: [
      { _id: 'saw', name: 'Borrow the good saw', status: 'COMPLETED', listPosition: 0, ...stamp },
      { _id: 'cut', name: 'Cut the boards', status: 'NOT_STARTED', listPosition: 1, ...stamp },
    ],
    comments: [
      {
        _id: 'four',
        text: 'Four shelves. I measured the atlas of birds.',
        notifiedUsers: [],
        attachments: [],
        ...stamp,
      },
    ],
  });
  task.setPersisted(true);
  return task;
}
