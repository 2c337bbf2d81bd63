import { expect, it } from 'vitest';
import '../../css/index.css';
import { MemoryStore } from '../../collection/memory_store';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { ApiResult, Done } from '../../sync/service_types';
import type { UploadStore } from '../../sync/upload/attachments';
import { makeAttachmentsDraggable, makeAttachmentTarget } from './attachment_drag';

it('copies an attachment of a chat that is dragged onto another entity', async () => {
  const asked: object[] = [];
  const api = {
    duplicateAttachment(request: object, done: Done<never>) {
      asked.push(request);
      done({ status: 200, body: { newUrl: 'copy' } } as unknown as ApiResult<never>);
    },
  };
  const store = Object.assign(new MemoryStore({ _id: 'ann' }), {
    getAPI: () => api as unknown as ReturnType<UploadStore['getAPI']>,
  });
  const task = store.put('TASK', { projectId: store.put('PROJECT', {}).id });

  const chat = document.createElement('div');
  const file = document.createElement('p');
  file.className = 'attachment-draggable';
  file.textContent = 'A file';
  file.dataset['attachment'] = JSON.stringify({ _id: 'a', filename: 'plan.pdf' });
  file.dataset['sourceEntity'] = JSON.stringify({ id: 'd', type: 'DISCUSSION' });
  const target = document.createElement('div');
  target.textContent = 'A task';
  chat.append(file);
  document.body.append(chat, target);
  const told: string[] = [];
  const ends = [
    makeAttachmentsDraggable(chat),
    makeAttachmentTarget(target, {
      entityManager: store,
      model: task,
      over: ({ helper }) => told.push(`over with ${helper.textContent}`),
      dropExtra: () => told.push(`drop, ${task.get('attachments').length} yet`),
      out: () => told.push('out'),
    }),
  ];
  await new TestMouse().drag(file, target);
  expect(told).toEqual(['over with plan.pdf', 'drop, 0 yet', 'out']);
  expect(asked).toEqual([{ attachmentId: 'a', entityId: 'd', entityType: 'DISCUSSION' }]);
  expect(task.get('attachments')).toMatchObject([{ url: 'copy', filename: 'plan.pdf' }]);
  for (const end of ends) end();
});
